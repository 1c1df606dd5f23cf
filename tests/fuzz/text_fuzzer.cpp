// Sends texts to rules, templates, violations, results and both kinds of category. Each goes to all six, twice; at the
// end all six are deleted. A zero byte parts one text from the next.

#include "core/exchange_database.h"
#include "schema/common/facts.h"

#include <algorithm>
#include <cstdlib>
#include <iostream>
#include <map>
#include <pugixml.hpp>
#include <sstream>
#include <string>
#include <string_view>
#include <vector>

using namespace qor_ns;

namespace {

struct Receiver {
    DVQ_UID object;
    std::int16_t textCode;
    DVQ_UID parent = {};
};

constexpr DVQ_UID Group(2, 25), Violations(1, 2), Results(1, 27);
constexpr Receiver Receivers[] = {{{1, 26}, 135}, {{1, 25}, 136, Group},  {Violations, 114}, {{1, 3}, 115, Violations},
                                  {Results, 137}, {{1, 28}, 138, Results}};

// So that a single text reaches design objects of every kind.
constexpr const char* Definitions = "<Columns><Signal value='4'/><Net value='5'/><Component value='6'/>"
                                    "<Pin value='7'/><Layer value='9'/><Via value='21'/></Columns>";

void Require(bool holds, const std::string& what)
{
    if (holds)
        return;
    std::cerr << "Fault: " << what << '\n';
    std::abort();
}

std::vector<std::string> TextsIn(const std::uint8_t* data, std::size_t size)
{
    std::vector<std::string> texts;
    std::istringstream input(std::string(data, data + size));
    for (std::string text; std::getline(input, text, '\0');)
        texts.push_back(text);
    return texts;
}

bool IsXml(const std::string& text)
{
    pugi::xml_document document;
    return document.load_string(text.c_str(), pugi::parse_default | pugi::parse_fragment) &&
           document.document_element() == document.first_child() && document.first_child() &&
           document.first_child() == document.last_child();
}

struct Design : DVQ_Database {
    Design() : DVQ_Database(SDBAIF::CreateDatabase().get()) {}

    void Send(DVQ_UID object, std::int16_t code, const char* text, DVQ_UID parent = {})
    {
        Require(OnModifyObject(object) == 0 && OnAddParentRelation(parent) == 0 &&
                    OnSetAttributeString(code, text) == 0 && OnEndObjectUpdate() == 0,
                "a text is refused");
    }

    void Prepare()
    {
        Clear();
        Send({1, 25}, 53, "Rule");
        Send(Violations, 114, Definitions);
        Send(Results, 137, Definitions);
    }

    void SendToAll(const char* text)
    {
        for (const Receiver& receiver : Receivers)
            Send(receiver.object, receiver.textCode, text, receiver.parent);
    }
    // While the categories still have the definitions that the same text would overwrite.
    void SendToFindings(const char* text)
    {
        Send({1, 3}, 115, text, Violations);
        Send({1, 28}, 138, text, Results);
    }

    std::map<std::string_view, std::int64_t> Counts() const
    {
        std::map<std::string_view, std::int64_t> counts;
        for (const sdb::TypeFacts* type : sdb::AllTypes)
            if (const std::int64_t count = GetObject()->GetCount(type->id))
                counts[type->name] = count;
        return counts;
    }
};

} // namespace

extern "C" std::size_t LLVMFuzzerMutate(std::uint8_t* data, std::size_t size, std::size_t room);

// Nearly every blind change ends in the parser, so most are tried again until they leave XML.
extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size, std::size_t room, unsigned seed)
{
    const std::vector<std::uint8_t> original(data, data + size);
    for (int tries = seed % 8 ? 30 : 1;;) {
        const std::size_t changed = LLVMFuzzerMutate(data, size, room);
        if (--tries == 0 || std::ranges::all_of(TextsIn(data, changed), IsXml))
            return changed;
        std::ranges::copy(original, data);
    }
}

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size)
{
    static Design design; // making one takes longer than all the rest
    design.Prepare();

    for (const std::string& text : TextsIn(data, size)) {
        design.SendToFindings(text.c_str());
        design.SendToAll(text.c_str());
        const auto counts = design.Counts();
        design.SendToAll(text.c_str());
        Require(counts == design.Counts(), "a text that comes again adds or loses an object");
    }

    for (const Receiver& receiver : Receivers)
        design.OnDeleteObject(receiver.object);
    const auto left = design.Counts();
    Require(!left.contains("GoAttribute") && !left.contains("RuleParam"), "what a text made outlives its owner");
    return 0;
}
