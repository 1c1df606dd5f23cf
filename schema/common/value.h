#pragma once

#include "platform/database/object.h"
#include "schema/common/facts.h"

#include <concepts>
#include <type_traits>

// How the values of properties lie in the database: in one part, or in two at neighbouring indexes.
namespace sdb {

// A part as it is read, and then passed through the property's hook if it has one.
template <class Part> void ReadPart(const iDBObject& object, const DBUID& property, Part& part, int index)
{
    object.GetProp(&property, part, index);
    if (property.hook)
        part = property.hook->OnValue(part, const_cast<iDBObject*>(&object), true);
}

// The result of writing the parts of a value.
struct Written {
    bool failed = false;
    bool changed = false;
};

template <class Part>
void WritePart(iDBObject& object, const DBUID& property, const Part& part, int index, Written& done)
{
    const int answer = property.hook
                           ? object.SetProp(&property, Part(property.hook->OnValue(part, &object, false)), index)
                           : object.SetProp(&property, part, index);
    done.failed |= answer < 0;
    done.changed |= answer > 0;
}

// Calls visit(part, offset) for the parts of a value. Writing to a part changes the value.
template <class V, class Visit> void ForParts(V& value, Visit visit)
{
    using Plain = std::remove_const_t<V>;
    if constexpr (std::same_as<Plain, DVQ_Point> || std::same_as<Plain, SYS_Point>) {
        visit(value.x, 0);
        visit(value.y, 1);
    } else if constexpr (std::same_as<Plain, DVQ_UID>) {
        visit(value.id, 0);
        visit(value.type, 1);
    } else if constexpr (std::same_as<Plain, DVQ_Measure> || std::same_as<Plain, DVQ_DMeasure> ||
                         std::same_as<Plain, DVQ_Angle>) {
        visit(value.value, 0);
    } else if constexpr (std::is_enum_v<Plain>) {
        std::int32_t number = std::int32_t(value);
        visit(number, 0);
        if constexpr (!std::is_const_v<V>)
            value = Plain(number);
    } else {
        visit(value, 0);
    }
}

// Values that tell listeners when they change.
template <class V> constexpr bool SendsChange = std::same_as<V, DVQ_Point> || std::same_as<V, SYS_Point> ||
                                                std::same_as<V, DVQ_Measure> || std::same_as<V, DVQ_DMeasure> ||
                                                std::same_as<V, DVQ_Angle> || std::same_as<V, DVQ_UID>;

// How many indexes a value takes.
template <class V> constexpr int PartCount = std::same_as<V, SYS_Point> || std::same_as<V, DVQ_Point> ? 2 : 1;

} // namespace sdb
