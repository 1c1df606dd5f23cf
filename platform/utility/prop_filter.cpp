/*
 * Decides whether an object's value stands in the chosen relation to a given one. SetCondition
 * stores relation and value, and Meets fetches the object's own value and has Holds compare both
 * as the type that the kind asks for.
 */
#include "platform/utility/prop_filter.h"

#include "platform/utility/choice.h"
#include "platform/utility/name_compare.h"

namespace qor_ns {

namespace {

int Compare(const SYS_String& a, const SYS_String& b)
{
    return _tcsnumcmp(a, b);
}

int Compare(double a, double b)
{
    return a < b ? -1 : a > b;
}

template <class T> bool Holds(const SCC_Variant& own, SCC_Relation relation, const SCC_Variant& given)
{
    T a{};
    T b{};
    // A value that can't be read as T meets no relation, not even Different.
    if (!own.Get(a) || !given.Get(b))
        return false;
    switch (relation) {
    case SCC_Relation::Equal:
        return a == b;
    case SCC_Relation::Different:
        return a != b;
    case SCC_Relation::Less:
        return Compare(a, b) < 0;
    case SCC_Relation::Greater:
        return Compare(a, b) > 0;
    case SCC_Relation::Contains:
        // Looks for the text of one value in that of the other, whatever T is.
        return SYS_String(own).find(SYS_String(given)) != SYS_String::npos;
    }
    return false;
}

} // namespace

void SCC_StdPropFilter::SetCondition(SCC_Relation relation, const SCC_Variant& value)
{
    m_relation = relation;
    m_value = value;
}

bool SCC_StdPropFilter::Meets(void* object) const
{
    // Setting an empty value thus lifts the condition, and the property isn't even asked.
    if (m_value.IsEmpty())
        return true;
    SCC_Variant own;
    if (!m_property || !m_property->GetValue(object, own))
        return false;
    switch (m_kind) {
    case SCC_ValueKind::Flag:
        return Holds<bool>(own, m_relation, m_value);
    case SCC_ValueKind::Number:
        return Holds<double>(own, m_relation, m_value);
    // Choices are compared by their names as text, not by their numbers.
    default:
        return Holds<SYS_String>(own, m_relation, m_value);
    }
}

SCC_StdProperty* SCC_NewRelationsChoice(SCC_ValueKind kind)
{
    // Static, because the convertor keeps only a pointer to the table. A kind with fewer relations
    // gets the first names, so the order matters.
    static const char* const names[] = {"=", "<>", "<", ">", "contains"};
    return new SCC_ChoiseProperty<const char*>(names, SCC_RelationCount(kind));
}

} // namespace qor_ns
