/*
 * Turns property values into attribute texts and back. WriteValue chooses the form mainly by the
 * type that the value holds, ReadValue by the kind in the property's facts, so a change to one
 * form needs both. Points and UIDs are read through Numbers, which takes one number after another
 * and fills in what is missing. Enumerations go by name where there is one, and otherwise by
 * digits if their range allows it.
 */
#include "schema/common/storage/value.h"

#include "schema/common/value_names.h"

#include <cctype>
#include <charconv>

using qor_ns::SCL::iStorageItem;

namespace sdb {

namespace {

// Reads the whole numbers of a text, which has commas between them. Once one is missing, so are all that follow.
class Numbers {
public:
    explicit Numbers(std::string_view text) : m_next(text.data()), m_end(text.data() + text.size()) {}

    // What is too long for its type gives nothing.
    template <class Number> std::optional<Number> Next(Number missing = 0)
    {
        while (m_next != m_end && std::isspace(static_cast<unsigned char>(*m_next)))
            ++m_next;
        // from_chars takes a minus, but no plus.
        m_next += m_next != m_end && *m_next == '+';
        // Stays as it is when from_chars finds no number, which is how the missing value gets out.
        Number number = missing;
        const auto [rest, error] = std::from_chars(m_next, m_end, number);
        // Goes on only if a comma directly follows the number: "3,x,5" gives 3, then the missing
        // value twice. A number that is too long is still passed over, so the one after its comma
        // is read.
        m_next = error != std::errc::invalid_argument && rest != m_end && *rest == ',' ? rest + 1 : m_end;
        return error == std::errc::result_out_of_range ? std::nullopt : std::optional(number);
    }

private:
    const char* m_next;
    const char* m_end;
};

template <class Point> Point PointIn(std::string_view text)
{
    Numbers numbers(text);
    // Braces evaluate from left to right, so x is read before y. Parentheses wouldn't guarantee
    // that.
    return {numbers.Next<std::int32_t>().value_or(0), numbers.Next<std::int32_t>().value_or(0)};
}

// The id is written without a sign, but a text from elsewhere may have one.
DVQ_UID UidIn(std::string_view text)
{
    Numbers numbers(text);
    DVQ_UID uid;
    // WriteValue writes the id unsigned, so -1 stands as 18446744073709551615, too long for a
    // signed read. An unsigned read takes no minus, hence the two branches.
    uid.id = text.starts_with('-') ? numbers.Next(uid.id).value_or(0)
                                   : std::int64_t(numbers.Next(std::uint64_t(uid.id)).value_or(0));
    uid.type = std::int16_t(numbers.Next<std::int64_t>(uid.type).value_or(0));
    return uid;
}

SYS_String EnumerationText(const PropertyFacts& property, int number)
{
    if (number >= 0 && number < NameCount(property.names))
        return property.names[number];
    // With three names and a range of 0 to 5, 4 is written as "4", which EnumerationIn reads back
    // by its digit.
    if (property.range && property.range->Holds(number))
        return std::to_string(number);
    if (number == int(property.initial) && !property.isEmptyZero)
        return {}; // which sets nothing
    return property.names[property.range ? property.range->lowest : 0];
}

std::optional<Value> EnumerationIn(const PropertyFacts& property, std::string_view text)
{
    if (text.empty() && !property.isEmptyZero)
        return {};
    if (const auto named = ValueNamed<int>(text, property.names))
        return *named;
    const Range range = property.range.value_or(Range{0, NameCount(property.names) - 1});
    const bool isNumber = !text.empty() && std::isdigit(static_cast<unsigned char>(text.front()));
    const int number = isNumber ? Numbers(text).Next<int>().value_or(0) : 0;
    // With a range of 1 to 4, "9" gives 1 because it is outside, and so does an unknown word,
    // which counts as 0.
    return range.Holds(number) ? number : range.lowest;
}

// As "%g" writes it, whatever the host's locale.
SYS_String SixDigits(double number)
{
    char text[32];
    // to_chars writes no terminating null, so the end that it returns bounds the text. 0.1234567
    // becomes "0.123457".
    return std::string(text, std::to_chars(text, std::end(text), number, std::chars_format::general, 6).ptr);
}

} // namespace

void WriteValue(iStorageItem& item, const char* attribute, const PropertyFacts& property, const Value& value)
{
    // The type alone doesn't tell an enumeration from other numbers, so the property's kind is
    // asked once the types with a form of their own are ruled out.
    const auto write = [&]<class V>(const V& known) {
        if constexpr (std::same_as<V, SYS_String>)
            item.SetStringAttribute(attribute, known);
        else if constexpr (std::same_as<V, double>)
            item.SetDoubleAttribute(attribute, known);
        else if constexpr (std::same_as<V, DVQ_DMeasure>)
            item.SetStringAttribute(attribute, SixDigits(known));
        else if constexpr (std::same_as<V, DVQ_Point> || std::same_as<V, SYS_Point>)
            item.SetStringAttribute(attribute, std::to_string(known.x) + ',' + std::to_string(known.y));
        else if constexpr (std::same_as<V, DVQ_UID>)
            item.SetStringAttribute(attribute,
                                    std::to_string(std::uint64_t(known.id)) + ',' + std::to_string(known.type));
        else if (property.kind == Kind::Enum)
            item.SetStringAttribute(attribute, EnumerationText(property, int(known)));
        else
            item.SetStringAttribute(attribute, std::to_string(std::int64_t(known)));
    };
    std::visit(write, value);
}

std::optional<Value> ReadValue(const iStorageItem& item, const char* attribute, const PropertyFacts& property)
{
    const auto text = [&] { return item.ViewAttribute(attribute).value_or(""); };
    switch (property.kind) {
    case Kind::Bool:
        return item.GetIntAttribute(attribute) != 0;
    case Kind::Flag: {
        const int state = item.GetIntAttribute(attribute);
        // A state outside the range becomes 1, as 7 does under the default range.
        return property.range.value_or(Range{0, 2}).Holds(state) ? state : 1;
    }
    case Kind::Int:
        return item.GetIntAttribute(attribute);
    case Kind::Short:
        // Keeps the low 16 bits, so 70000 becomes 4464.
        return std::int16_t(item.GetInt64Attribute(attribute));
    case Kind::Int64:
        return item.GetInt64Attribute(attribute);
    case Kind::Double:
        return item.GetDoubleAttribute(attribute);
    case Kind::Text:
        return SYS_String(std::string(text()));
    case Kind::Enum:
        return EnumerationIn(property, text());
    case Kind::Measure:
        return DVQ_Measure(item.GetIntAttribute(attribute));
    case Kind::DMeasure:
        return DVQ_DMeasure(item.GetDoubleAttribute(attribute));
    case Kind::Angle:
        return DVQ_Angle(item.GetIntAttribute(attribute));
    case Kind::Point:
        return PointIn<DVQ_Point>(text());
    case Kind::IPoint:
        return PointIn<SYS_Point>(text());
    case Kind::Uid:
        return UidIn(text());
    }
    return {};
}

std::optional<std::int64_t> ReadUID(const iStorageItem& item)
{
    const std::string_view text = item.ViewAttribute("value").value_or("");
    // Next would turn an empty text into 0, which SavedUID counts as a UID, but WriteUID writes an
    // empty one to take the UID away.
    return text.empty() ? std::nullopt : Numbers(text).Next<std::int64_t>();
}

} // namespace sdb
