/*
 * Walks the named items of a list or text, and finds or makes attributes under the relation that
 * the owner's type has for them.
 */
#include "schema/verification/attribute_items.h"

#include "schema/common/children.h"

using namespace qor_ns;

namespace sdb {

void ForEachItem(OptionsItem& list, const VisitItem& visit)
{
    for (OptionsItem* item : ItemsIn(&list))
        if (const SYS_String name = item->GetName(); !name.empty())
            visit(name, *item);
}

bool ForEachItem(const char* text, const VisitItem& visit)
{
    // The items live in this local tree, so a visitor must not keep pointers to them after the
    // call.
    OptionsTree tree;
    OptionsItem* const root = tree.LoadXML(text) ? tree.GetItem() : nullptr;
    if (root)
        ForEachItem(*root, visit);
    // A root without items below it still answers true.
    return root;
}

const DBUID* AttributeRelation(const Handle& owner)
{
    return &RelationOf(owner, "GoAttribute");
}

DVQ_GoAttribute FindAttribute(const Handle& owner, const SYS_String& name)
{
    DVQ_GoAttribute attribute;
    if (owner.IsValid())
        attribute.SetHandle(owner.GetHandle()->GetByKnownName(AttributeRelation(owner), name.c_str()));
    return attribute;
}

DVQ_GoAttribute AddAttribute(const Handle& owner, const SYS_String& name)
{
    DVQ_GoAttribute attribute;
    if (!owner.IsValid())
        return attribute;
    // The database is reached through the owner, hence the check above.
    attribute.SetHandle(owner.GetHandle()->GetDatabase()->Create(attribute.GetTypeId()));
    attribute.SetName(name);
    IncludeOrDelete(owner, *AttributeRelation(owner), attribute);
    return attribute;
}

} // namespace sdb
