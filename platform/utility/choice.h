#pragma once

#include "platform/utility/property.h"

namespace qor_ns {

template <class Name> class SCC_ChoiseConvertor;
template <class Name> class SCC_ChoiseProperty;

// Shows the number of a value as its name. The table of names isn't copied.
template <> class SCC_ChoiseConvertor<const char*> : public SCC_Convertor {
public:
    SCC_ChoiseConvertor(const char* const* names, int count) : m_count(count), m_names(names) {}
    SCC_Variant Convert(SCC_Variant value, int direction, void* object) override;

private:
    int m_count;
    const char* const* m_names;
};

// The list of names from which the value of an enumeration is chosen. Its data source holds the number.
template <> class SCC_ChoiseProperty<const char*> : public SCC_StdProperty {
public:
    SCC_ChoiseProperty(const char* const* names, int count);
    // The object itself.
    int GetRawValue(void* object, SCC_Variant& value, void* context = nullptr) override;
    SCC_StdPropFilter* GetFilter() override;
    SCC_RelationsIter GetRelationsIter() override;

protected:
    bool HasOwnValue() const override { return false; }
};

} // namespace qor_ns
