#include "core/storage/taken_decisions.h"

#include "core/database.h"
#include "platform/database/list_decisions.h"
#include "schema/common/any_handle.h"
#include "schema/common/storage/relations.h"
#include "schema/common/storage/writer.h"

namespace sdb {

void TakenDecisions::KeepWithOthers(iDBObject& object)
{
    Keep(object, object);
    for (const ChildFacts& relation : StorageTable::Of(object).type.children) {
        ForChildren(object, relation.id, [&](iDBObject& child) {
            if (iDBObject* const other = relation.link ? child.GetParent(relation.farEnd) : &child)
                Keep(*other, object);
            if (!relation.link && !relation.isShared) // a user's move here waits, but takes it from nowhere else
                AnyHandle(StorageTable::Of(child).type, &child).SetModified(0, relation.id);
        });
        for (iDBObject* other : object.GetDatabase()->GetListDecisions().About(
                 object, (relation.link ? relation.farEnd : relation.id)->id))
            Keep(*other, object);
    }
    NumberSections();
}

void TakenDecisions::Leave(Deletions::Deletion& deletion)
{
    NumberSections();
    m_items.Leave(deletion);
    deletion.isGone = true;
    m_view.deletions.SetVoid(deletion);
}

// Those that the document didn't have yet.
void TakenDecisions::NumberSections()
{
    ForSections(m_document.Root(), [&](const TypeFacts& type, iStorageItem& section) {
        if (section.HasAttribute("uids") || section.HasAttribute("numbering"))
            return;
        if (UIDList& uids = m_view.former[&type].uids; uids.IsEmpty())
            uids = UIDList(m_view.NumberingOf(type).uids);
        m_view.WriteNumbering(type, section);
    });
}

void TakenDecisions::Keep(iDBObject& object, iDBObject& leaving)
{
    const StorageTable& table = StorageTable::Of(object);
    if (!IsDecided(table, AnyHandle(table.type, &object)))
        return;
    iStorageItem* const item = ItemIn(m_document.Root(), table.type, m_items.Of(object));
    if (item)
        Save(object, *item, leaving);
}

// Of an object that stays, only what names the one that leaves: the rest is there, or its client has sent it otherwise.
// What was kept before may be gone by now.
void TakenDecisions::Save(iDBObject& object, iStorageItem& item, iDBObject& leaving)
{
    const bool isLeaving = &object == &leaving;
    const StorageTable& table = StorageTable::Of(object);
    const qor_ns::SCL::cStorageTree tree;
    iStorageItem& now = *tree.GetRoot()->GetChild(item.ViewName().data(), true);
    now.SetIntAttribute("sent", item.GetIntAttribute("sent"));
    now.SetStringAttribute("owner", item.GetStringAttribute("owner"));
    WriteObject(table, AnyHandle(table.type, &object), now, true, m_items);
    const SYS_String gone = m_items.Of(leaving);
    ForChildren(now, [&](iStorageItem& child) {
        const char* const name = child.ViewName().data();
        const StorageTable::Entry* const entry = table.Find(name);
        const bool isRelation = entry && entry->parent;
        iStorageItem* const former = item.GetChild(name);
        if (child.HasAttribute("whole") && (former || !isLeaving))
            return ForReferences(*entry, child, [&](const Reference& other, iStorageItem& told) {
                if (!isLeaving && (other.item != gone.c_str() || &other.type != &StorageTable::Of(leaving).type))
                    return;
                iStorageItem& list = *item.GetChild(name, true);
                list.SetIntAttribute("whole", 0);
                iStorageItem& listed = *list.GetChild(other.item.c_str(), true);
                if (&told != &child)
                    qor_ns::SCL::Copy(told, listed);
                else if (child.HasAttribute("end"))
                    listed.SetIntAttribute("end", child.GetIntAttribute("end"));
            });
        if (isRelation ? former || (!isLeaving && object.GetParent(entry->id) != &leaving) : !isLeaving)
            return;
        if (former)
            former->Remove();
        qor_ns::SCL::Copy(child, *item.GetChild(name, true));
    });
}

} // namespace sdb
