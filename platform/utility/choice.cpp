/*
 * Turns the number of an enumeration value into its name and back through a table. The property
 * hands the object pointer on as the raw value, and the convertor set in its constructor does the
 * rest.
 */
#include "platform/utility/choice.h"

#include "platform/utility/prop_filter.h"

namespace qor_ns {

SCC_Variant SCC_ChoiseConvertor<const char*>::Convert(SCC_Variant value, int direction, void* /*object*/)
{
    if (direction == ToDisplay) {
        int index = -1;
        // With three names, 0 to 2 give a name, and -1 or 3 an empty value.
        return value.Get(index) && index >= 0 && index < m_count ? SCC_Variant(m_names[index]) : SCC_Variant();
    }
    const SYS_String name(value);
    // If a name stands twice in the table, the lower number wins.
    for (int index = 0; index < m_count; ++index)
        if (name == m_names[index])
            return index;
    return {};
}

SCC_ChoiseProperty<const char*>::SCC_ChoiseProperty(const char* const* names, int count)
{
    SetConvertor(new SCC_ChoiseConvertor<const char*>(names, count));
}

int SCC_ChoiseProperty<const char*>::GetRawValue(void* object, SCC_Variant& value, void* /*context*/)
{
    value = object;
    return 1;
}

SCC_StdPropFilter* SCC_ChoiseProperty<const char*>::GetFilter()
{
    return SCC_GetPropFilterEnum(this);
}

SCC_RelationsIter SCC_ChoiseProperty<const char*>::GetRelationsIter()
{
    return SCC_GetRelationsIterEnum();
}

} // namespace qor_ns
