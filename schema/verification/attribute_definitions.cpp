#include "schema/verification/attribute_definitions.h"

#include "platform/core/number.h"
#include "schema/general/AttributeName.h"
#include "schema/verification/attribute_items.h"

using namespace qor_ns;

namespace sdb {

// The other bits of a definition's number are the client's own.
static constexpr int KindBits = 31;

AttributeDefinitions::AttributeDefinitions(const Handle& category)
    : m_category(category.GetFacts(), category.GetHandle())
{
    DVQ_AttributeName name;
    for (const DVQ_GoAttribute& definition : AttributesOf(category))
        if (definition.GetAttributeName(&name))
            m_byName.try_emplace(name.GetName(), definition);
}

bool AttributeDefinitions::Find(const SYS_String& name, DVQ_GoAttribute* definition) const
{
    if (!definition)
        return false;
    const auto found = m_byName.find(name);
    definition->SetHandle(found == m_byName.end() ? nullptr : found->second.GetHandle());
    return definition->IsValid();
}

std::optional<int> AttributeDefinitions::KindOf(const SYS_String& name) const
{
    DVQ_GoAttribute definition;
    if (!Find(name, &definition))
        return std::nullopt;
    return NumberIn<int>(definition.GetValue()) & KindBits;
}

void AttributeDefinitions::Import(const char* text)
{
    ForEachItem(text, [&](const SYS_String& name, OptionsItem& item) {
        DVQ_GoAttribute& definition = m_byName[name];
        if (!definition.IsValid())
            definition = AddAttribute(m_category, name);
        definition.SetValue(item.GetStringAttribute("value"));
    });
}

} // namespace sdb
