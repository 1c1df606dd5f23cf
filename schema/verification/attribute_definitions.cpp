#include "schema/verification/attribute_definitions.h"

#include "platform/core/number.h"
#include "schema/general/AttributeName.h"
#include "schema/verification/attribute_items.h"

using namespace qor_ns;

namespace sdb {

namespace {

// The other bits of a definition's number are the client's own.
constexpr int KindBits = 31;

bool Declares(const DVQ_GoAttribute& definition, const SYS_String& name)
{
    DVQ_AttributeName entry;
    return definition.GetAttributeName(&entry) && entry.GetName() == name;
}

// Texts ask for each of their items, so a long list isn't walked. It is searched by the definitions' own names, which
// are those of their AttributeNames until the host renames one.
DVQ_GoAttribute DefinitionForItem(const Handle& category, const SYS_String& name)
{
    constexpr std::int64_t few = 32;
    DVQ_GoAttribute definition;
    if (category.IsValid() && category.GetHandle()->GetCount(AttributeRelation(category)) > few)
        definition = FindAttribute(category, name);
    else
        FindDefinition(category, name, &definition);
    return definition;
}

} // namespace

bool FindDefinition(const Handle& category, const SYS_String& name, DVQ_GoAttribute* definition)
{
    if (!definition)
        return false;
    const DBUID* const relation = AttributeRelation(category);
    definition->SetHandle(category.IsValid() ? category.GetHandle()->GetChild(relation, 0) : nullptr);
    while (definition->IsValid() && !Declares(*definition, name))
        definition->SetHandle(definition->GetHandle()->GetNextPeer(relation));
    return definition->IsValid();
}

std::optional<int> DeclaredKind(const Handle& category, const SYS_String& name)
{
    const DVQ_GoAttribute definition = DefinitionForItem(category, name);
    return definition.IsValid() ? std::optional(NumberIn<int>(definition.GetValue()) & KindBits) : std::nullopt;
}

void ImportDefinitions(const Handle& category, const char* text)
{
    ForEachItem(text, [&](const SYS_String& name, OptionsItem& item) {
        DVQ_GoAttribute definition = DefinitionForItem(category, name);
        if (!definition.IsValid())
            definition = AddAttribute(category, name);
        definition.SetValue(item.GetStringAttribute("value"));
    });
}

} // namespace sdb
