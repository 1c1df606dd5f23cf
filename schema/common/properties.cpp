#include "schema/common/handle.h"

#include <cmath>

namespace sdb {

namespace {

// The value of a property that has nothing stored.
Value Initial(const PropertyFacts& property)
{
    const double number = property.initial;
    switch (property.kind) {
    case Kind::Bool:
        return number != 0;
    case Kind::Short:
        return std::int16_t(number);
    case Kind::Flag:
    case Kind::Int:
    case Kind::Enum:
        return std::int32_t(number);
    case Kind::Int64:
        return std::int64_t(number);
    case Kind::Double:
        return number;
    case Kind::Text:
        return SYS_String();
    case Kind::Measure:
        return DVQ_Measure(std::int32_t(number));
    case Kind::DMeasure:
        return DVQ_DMeasure(number);
    case Kind::Angle:
        return DVQ_Angle(std::int32_t(number));
    case Kind::Point:
        return DVQ_Point();
    case Kind::IPoint:
        return SYS_Point();
    case Kind::Uid:
        return DVQ_UID();
    }
    return {};
}

} // namespace

Value Handle::GetValue(const PropertyFacts& property, int index) const
{
    if (property.get)
        return property.get(*this);
    Value value = Initial(property);
    if (property.isStored)
        std::visit([&](auto& initial) { value = Read(*property.id, initial, index); }, value);
    return value;
}

bool Handle::Accepts(const PropertyFacts& property, const Value& value) const
{
    return property.hasSetter && value.index() == Initial(property).index() &&
           (!property.qualifier || QualifiedName(*property.qualifier, std::get<SYS_String>(value)));
}

bool Handle::SetValue(const PropertyFacts& property, const Value& value, int index)
{
    return property.hasSetter && value.index() == Initial(property).index() &&
           std::visit([&](const auto& known) { return Assign(property, known, index); }, value);
}

} // namespace sdb
