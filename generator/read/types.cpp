/*
 * Turns the order, enum, type and property lines of a schema into the types and enumerations of
 * the draft's model. readTypes makes one pass for each sort of line: the first creates bare types,
 * and the later ones fill them in and look up what earlier passes left. A failed check calls
 * line.refuse, and the code after it relies on refuse not returning, as it goes on to use the
 * checked value.
 */
#include "generator/read/draft.h"

#include <algorithm>
#include <charconv>
#include <limits>

namespace generator {

namespace {

// Enumerations are absent because their word carries a name, as in enum:Color, which readKind
// takes apart itself.
const std::map<std::string_view, Kind> Kinds = {
    {"bool", Kind::Bool},         {"flag", Kind::Flag},     {"int", Kind::Int},     {"short", Kind::Short},
    {"int64", Kind::Int64},       {"double", Kind::Double}, {"text", Kind::Text},   {"measure", Kind::Measure},
    {"dmeasure", Kind::DMeasure}, {"angle", Kind::Angle},   {"point", Kind::Point}, {"ipoint", Kind::IPoint},
    {"uid", Kind::Uid},           {"points", Kind::Points}, {"ints", Kind::Ints},
};

// The units in which objects hold the quantities of platform/utility/unit.h.
const std::map<std::string_view, std::string_view> Units = {
    {"Capacitance", "F"}, {"Current", "A"},      {"Distance", "10 nm"}, {"Frequency", "MHz"},
    {"Inductance", "H"},  {"Resistance", "Ohm"}, {"Time", "s"},         {"Voltage", "V"},
};

// The whole text has to be the number: 12 and -3 pass, while 12x, +3 and a leading blank are
// refused.
template <class Number = int> Number number(const Line& line, const std::string& text)
{
    Number value = 0;
    const char* end = text.data() + text.size();
    // from_chars stops at once on an empty text, which is also its end, so the comparison alone
    // would let it pass as 0.
    if (text.empty() || std::from_chars(text.data(), end, value).ptr != end)
        line.refuse("'" + text + "' is no number");
    return value;
}

std::optional<int> code(const Line& line)
{
    const std::string text = line.value("code");
    return text.empty() ? std::nullopt : std::optional(number(line, text));
}

std::optional<std::pair<int, int>> range(const Line& line)
{
    const std::string text = line.value("range");
    if (text.empty())
        return {};
    if (text == "any")
        return std::pair(std::numeric_limits<int>::min(), std::numeric_limits<int>::max());
    // 2..7 splits into 2 and 7, and -3..4 into -3 and 4. An end left out, as in 2.., reaches
    // number as an empty text and is refused.
    const auto points = text.find("..");
    if (points == std::string::npos)
        line.refuse("'" + text + "' is no range");
    return std::pair(number(line, text.substr(0, points)), number(line, text.substr(points + 2)));
}

// Fixes the sequence of the types in the model. The place is provisional, since readType replaces
// it with that of the type's own line.
void readOrder(Draft& draft, const Line& line)
{
    for (const std::string& name : line.words) {
        draft.claim(line, "order", name);
        Type& type = draft.model.types.emplace_back();
        type.place = line.place;
        type.name = name;
    }
}

void readEnumeration(Draft& draft, const Line& line)
{
    if (line.words.empty())
        line.refuse("'enum' needs a name");
    const std::string& name = line.words.front();
    draft.claim(line, "enum", name);
    for (std::size_t value = 1; value < line.words.size(); ++value)
        draft.claim(line, name, line.words[value]);
    // The position in this list is the number of a value: for the words Color Red Green, Red is 0
    // and Green is 1.
    draft.model.enumerations.push_back({name, line.family, {line.words.begin() + 1, line.words.end()}});
}

// section=3,full sets section 3 and saves Full; section=3 alone leaves saves at its default.
void readSection(const Line& line, Type& type)
{
    const std::vector<std::string> section = split(line.value("section"), ',');
    if (section.empty())
        return;
    type.section = number(line, section.front());
    if (section.size() == 1)
        return;
    if (section.back() == "full")
        type.saves = Type::Saves::Full;
    else if (section.back() == "empty")
        type.saves = Type::Saves::None;
    else
        line.refuse("a section can be full or empty, but not '" + section.back() + "'");
}

void readType(Draft& draft, const Line& line)
{
    const std::string& name = line.words.front();
    if (name != line.type)
        line.refuse("'" + name + "' is not the name of its file");
    draft.claim(line, "type", name);
    // The type must have come from an order line already, because this pass fills types in and
    // creates none.
    if (!draft.model.type(name))
        line.refuse("'" + name + "' is missing in the order of the types");

    Type& type = draft.owner(line);
    type.place = line.place;
    type.family = line.family;
    type.comment = line.comment;
    type.schemaName = line.value("schema", name);
    draft.claim(line, "schema name", type.schemaName);
    type.code = code(line);
    if (type.code)
        draft.claim(line, "type code", std::to_string(*type.code));
    readSection(line, type);
    // A type code brings a UID with it, even the code 0, since the optional is asked for its
    // presence and not for its number.
    type.hasUid = type.code || line.has("uid");
    type.hasLastingUids = line.has("lasting");
    if (type.hasLastingUids && !type.hasUid)
        line.refuse("'lasting' means nothing without a UID");
    type.hasShape = line.has("shape");
    type.hasAttachments = line.has("attachments");
}

// The kind is the last word. For enum:Color the part after the colon is looked up among the
// enumerations read so far, so their pass has to come first.
void readKind(Draft& draft, const Line& line, Property& property)
{
    const std::string& kind = line.words.back();
    if (const auto known = Kinds.find(kind); known != Kinds.end()) {
        property.kind = known->second;
        return;
    }
    if (!kind.starts_with("enum:"))
        line.refuse("unknown kind '" + kind + "'");

    const std::string name = kind.substr(kind.find(':') + 1);
    const auto enumeration = std::ranges::find(draft.model.enumerations, name, &Enumeration::name);
    if (enumeration == draft.model.enumerations.end())
        line.refuse("there is no enumeration '" + name + "'");
    property.kind = Kind::Enum;
    // Points into the model's list, so the enumerations must stay where they are for as long as
    // the property is used.
    property.enumeration = &*enumeration;
}

// Other properties would be read as if it weren't there.
void checkAttributes(const Line& line, const Property& property)
{
    const auto isOneOf = [&](std::initializer_list<Kind> kinds) {
        return std::ranges::count(kinds, property.kind) > 0;
    };
    const bool isName = property.name == "Name";
    // Pairs an attribute with whether it means something for this property. The kind must be known
    // by then: unit=Time passes for a double and is refused for a text.
    const std::pair<std::string, bool> meanings[] = {
        {"default", !isOneOf({Kind::Text, Kind::Point, Kind::IPoint, Kind::Points, Kind::Uid})},
        {"unit", isOneOf({Kind::Int, Kind::Short, Kind::Double})},
        {"range", isOneOf({Kind::Enum, Kind::Flag})},
        {"empty", isOneOf({Kind::Enum})},
        {"qualified", isName},
        {"within", isName},
        {"else", isName},
    };
    for (const auto& [attribute, isMeant] : meanings)
        if (!isMeant && !line.value(attribute).empty())
            line.refuse("'" + attribute + "' means nothing for '" + property.name + " " + line.words.back() + "'");
}

// It goes into the generated code as it stands here.
std::string initial(const Line& line, const Property& property)
{
    const std::string value = line.value("default");
    if (value.empty())
        return value;
    // Parsing serves as a check here, and the number itself is thrown away. Flags and enumerations
    // take a whole number too.
    if (property.kind == Kind::Double || property.kind == Kind::DMeasure)
        number<double>(line, value);
    else if (property.kind != Kind::Bool)
        number(line, value);
    else if (value != "true")
        line.refuse("the default of a bool can only be true");
    return value;
}

std::string_view unitOf(const Line& line, const Property& property)
{
    // The kind settles the unit of lengths and angles. The others take theirs from the quantity,
    // which must have been set before: Voltage gives V, and no quantity gives no unit.
    switch (property.kind) {
    case Kind::Angle:
        return "1/10,000 degree";
    case Kind::Measure:
    case Kind::DMeasure:
    case Kind::Point:
    case Kind::IPoint:
    case Kind::Points:
        return Units.at("Distance");
    default:
        break;
    }
    if (property.quantity.empty())
        return {};
    const auto unit = Units.find(property.quantity);
    if (unit == Units.end())
        line.refuse("there is no quantity '" + property.quantity + "'");
    return unit->second;
}

void readProperty(Draft& draft, const Line& line)
{
    Type& type = draft.owner(line);
    Property& property = type.properties.emplace_back();
    property.name = line.words.front();
    draft.claim(line, type.name, property.name);
    readKind(draft, line, property);
    checkAttributes(line, property);

    const bool isQuestion = property.kind == Kind::Bool || property.kind == Kind::Flag;
    // Without the attribute a flag Locked gets IsLocked, and a measure Width gets GetWidth.
    property.getter = line.value("getter", (isQuestion ? "Is" : "Get") + property.name);
    property.initial = initial(line, property);
    property.comment = line.comment;
    property.quantity = line.value("unit");
    property.unit = unitOf(line, property);
    property.code = code(line);
    property.isOwnCode = line.has("own");
    type.hasOwnLoader |= property.isOwnCode;
    if (line.has("computed"))
        property.storage = Property::Storage::Computed;
    // Comes after computed, so it wins when a line has both.
    if (line.has("setter=ignored"))
        property.storage = Property::Storage::Ignored;
    property.isVirtual = line.has("virtual") || property.storage != Property::Storage::Kept;
    // Depends on the sequence of the enumerators of Kind: from Int64 on a property has no node,
    // whatever its line says.
    property.hasNode = property.kind < Kind::Int64 && !line.has("node=none");
    property.hasItem = !line.has("item=none");
    property.range = range(line);
    property.isEmptyZero = line.has("empty=0");
    property.implies = line.value("implies");
    property.reaches = line.value("reaches");
    property.substitute = line.value("else");
}

// Every type ends with these, unless it states them itself.
void addFlags(Type& type)
{
    // The kind and the rest keep the defaults of Property, so a change of those defaults reaches
    // these flags too.
    for (const std::string name : {"Selected", "Highlighted"}) {
        if (type.property(name))
            continue;
        Property& flag = type.properties.emplace_back();
        flag.name = name;
        flag.getter = "Is" + name;
        flag.hasItem = false;
    }
}

} // namespace

void readTypes(Draft& draft)
{
    // The sequence matters: readType needs the ordered types, readKind the enumerations, and
    // addFlags has to see the stated properties or it would add a second Selected.
    draft.each("order", readOrder);
    draft.each("enum", readEnumeration);
    draft.each("type", readType);
    draft.each("property", readProperty);
    std::ranges::for_each(draft.model.types, addFlags);
}

} // namespace generator
