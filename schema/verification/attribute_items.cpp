#include "schema/verification/attribute_items.h"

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
    OptionsTree tree;
    OptionsItem* const root = tree.LoadXML(text) ? tree.GetItem() : nullptr;
    if (root)
        ForEachItem(*root, visit);
    return root;
}

const DBUID* AttributeRelation(const Handle& owner)
{
    return owner.GetFacts().Child("GoAttribute")->id;
}

std::vector<DVQ_GoAttribute> AttributesOf(const Handle& owner)
{
    std::vector<DVQ_GoAttribute> attributes;
    if (!owner.IsValid())
        return attributes;
    const DBUID* const relation = AttributeRelation(owner);
    attributes.reserve(std::size_t(owner.GetHandle()->GetCount(relation)));
    for (iDBObject* child = owner.GetHandle()->GetChild(relation, 0); child; child = child->GetNextPeer(relation))
        attributes.emplace_back().SetHandle(child);
    return attributes;
}

DVQ_GoAttribute FindAttribute(const Handle& owner, const SYS_String& name)
{
    DVQ_GoAttribute attribute;
    if (owner.IsValid())
        attribute.SetHandle(owner.GetHandle()->GetByName(AttributeRelation(owner), name.c_str()));
    return attribute;
}

DVQ_GoAttribute AddAttribute(const Handle& owner, const SYS_String& name)
{
    DVQ_GoAttribute attribute;
    if (!owner.IsValid())
        return attribute;
    attribute.SetHandle(owner.GetHandle()->GetDatabase()->Create(attribute.GetTypeId()));
    attribute.SetName(name);
    // A listener may have deleted the owner by now.
    if (!owner.IsValid() || owner.GetHandle()->Include(AttributeRelation(owner), attribute.GetHandle()) < 0)
        attribute.Delete();
    return attribute;
}

} // namespace sdb
