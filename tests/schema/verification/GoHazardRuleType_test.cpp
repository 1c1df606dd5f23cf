/*
 * Sends a rule type two texts in turn and checks from the listing of its parameters which of them
 * are read-only after the second.
 */
#include "tests/schema/verification/findings.h"
#include "tests/schema/verification/rules.h"

using namespace findings;

TEST(TemplateText, TellsWhichParametersAreReadOnly)
{
    const std::pair<const char*, const char*> cases[] = {
        {"<Readonly value='1'/>", "Was=! Not=!"},
        {"<Readonly value=' -3'/>", "Was=! Not=!"},
        {"<Readonly value='0'/>", "Was= Not="},
        {"<Readonly value='yes'/>", "Was= Not="},
        {"<Readonly/>", "Was= Not="},
        {"", "Was=! Not="},
        {"<ReadOnly value='1'/>", "Was=! Not="},
        {"<ValueType value='Float'/>", "Was=! Not="},
    };
    Design design;
    for (std::int64_t id = 0; const auto& [item, parameters] : cases) {
        const DVQ_UID type = Uid<DVQ_GoHazardRuleType>(++id);
        const auto listing = [](const std::string& was, const std::string& wasNot) {
            return Text(135, "<RuleType><T><Parameters><Was>" + was + "</Was><Not>" + wasNot +
                                 "</Not></Parameters></T></RuleType>");
        };
        // This text makes Was read-only and leaves Not as it is, so that the second one shows what
        // it changes. An item that says nothing on the matter, like the differently cased
        // ReadOnly, gives "Was=! Not=": the earlier state stays.
        design.Receive({type, {listing("<Readonly value='7'/>", "")}});
        design.Receive({type, {listing(item, item)}});
        EXPECT_EQ(parameters, rules::ParametersOf(design.Get<DVQ_GoHazardRuleType>(id))) << item;
    }
}
