#pragma once

#include "platform/utility/property.h"

#include <concepts>
#include <type_traits>

namespace qor_ns {

template <class V> constexpr SCC_ValueKind SCC_KindOf = std::same_as<V, bool>     ? SCC_ValueKind::Flag
                                                        : std::is_arithmetic_v<V> ? SCC_ValueKind::Number
                                                        : std::is_enum_v<V>       ? SCC_ValueKind::Choice
                                                                                  : SCC_ValueKind::Text;

// The objects whose displayed value stands in a relation to a given one:
//     SCC_SharedPointer<SCC_StdPropFilter> filter(property->GetFilter());
//     filter->SetCondition(SCC_Relation::Greater, 100);
//     collection.SetFilter(filter.get());
class SCC_StdPropFilter : public SCL::tRefCounted<SCL::iRefCounted>, public SCL::iFilter {
public:
    SCC_StdPropFilter(SCC_StdProperty* property, SCC_ValueKind kind) : m_property(property), m_kind(kind) {}
    void SetCondition(SCC_Relation relation, const SCC_Variant& value);
    // Without a condition, every object does.
    bool Meets(void* object) const override;

private:
    SCL::cSharedPtr<SCC_StdProperty> m_property;
    SCC_ValueKind m_kind;
    SCC_Relation m_relation = SCC_Relation::Equal;
    SCC_Variant m_value;
};

// A new choice of the names that the relations of a kind of value have.
SCC_StdProperty* SCC_NewRelationsChoice(SCC_ValueKind kind);

// A search by a property with values of type V uses these. A handle type has its own.

template <class V> SCC_StdPropFilter* SCC_GetPropFilter(SCC_StdProperty* property)
{
    if constexpr (std::derived_from<V, SCL::iHandle>)
        return V::GetPropFilter(property);
    else
        return new SCC_StdPropFilter(property, SCC_KindOf<V>);
}

template <class V> SCC_StdProperty* SCC_GetRelations()
{
    if constexpr (std::derived_from<V, SCL::iHandle>)
        return V::GetRelations();
    else
        return SCC_NewRelationsChoice(SCC_KindOf<V>);
}

template <class V> SCC_RelationsIter SCC_GetRelationsIter()
{
    if constexpr (std::derived_from<V, SCL::iHandle>)
        return V::GetRelationsIter();
    else
        return SCC_RelationsIter(SCC_KindOf<V>);
}

inline SCC_StdPropFilter* SCC_GetPropFilterEnum(SCC_StdProperty* property)
{
    return new SCC_StdPropFilter(property, SCC_ValueKind::Choice);
}

inline SCC_StdProperty* SCC_GetRelationsEnum()
{
    return SCC_NewRelationsChoice(SCC_ValueKind::Choice);
}

inline SCC_RelationsIter SCC_GetRelationsIterEnum()
{
    return SCC_RelationsIter(SCC_ValueKind::Choice);
}

} // namespace qor_ns
