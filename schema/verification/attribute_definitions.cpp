/*
 * Stores and reads what a category declares about the attributes of its violations or results. An
 * import finds or makes a definition for a name and overwrites its value. Later lookups walk the
 * category's attributes for that name and cut the kind out of the value.
 */
#include "schema/verification/attribute_definitions.h"

#include "platform/core/number.h"
#include "platform/database/known_name.h"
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
    return definition.GetAttributeName(&entry) && SDBAIF::KnownNameOf(*entry.GetHandle()) == name;
}

} // namespace

bool FindDefinition(const Handle& category, const SYS_String& name, DVQ_GoAttribute* definition)
{
    if (!definition)
        return false;
    const DBUID* const relation = AttributeRelation(category);
    definition->SetHandle(category.IsValid() ? category.GetHandle()->GetChild(relation, 0) : nullptr);
    // The caller's handle is the cursor, so a walk that finds nothing ends with it empty.
    while (definition->IsValid() && !Declares(*definition, name))
        definition->SetHandle(definition->GetHandle()->GetNextPeer(relation));
    return definition->IsValid();
}

std::optional<int> DeclaredKind(const Handle& category, const SYS_String& name)
{
    DVQ_GoAttribute definition;
    // Masking keeps the five low bits: a value of 36 is 32 + 4 and gives kind 4.
    return FindDefinition(category, name, &definition) ? std::optional(NumberIn<int>(definition.GetValue()) & KindBits)
                                                       : std::nullopt;
}

void ImportDefinitions(const Handle& category, const char* text)
{
    ForEachItem(text, [&](const SYS_String& name, OptionsItem& item) {
        DVQ_GoAttribute definition;
        if (!FindDefinition(category, name, &definition))
            definition = AddAttribute(category, name);
        definition.SetValue(item.GetStringAttribute("value"));
    });
}

} // namespace sdb
