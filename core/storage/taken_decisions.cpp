/*
 * Writes what users have decided about a leaving object into the document, where it can wait for
 * the object's return. KeepWithOthers stores the object's own values, the place of the parts that
 * hang on it, and its membership in the lists of others. It has to run while these relations still
 * exist, so Leave comes after it. Objects without decisions get nothing written.
 */
#include "core/storage/taken_decisions.h"

#include "core/database.h"
#include "platform/database/list_decisions.h"
#include "schema/common/any_handle.h"
#include "schema/common/storage/relations.h"
#include "schema/common/storage/writer.h"

#include <algorithm>

namespace sdb {

void TakenDecisions::KeepWithOthers(iDBObject& object)
{
    Keep(object);
    for (const ChildFacts& relation : StorageTable::Of(object).type.children) {
        // Across a link or a shared relation, the decision stands in a list and not in the place
        // of a part.
        if (relation.link || relation.isShared) {
            KeepInLists(object, relation);
            continue;
        }
        ForChildren(object, relation.id, [&](iDBObject& child) {
            // The place is written before the mark of its change is cleared.
            KeepPlace(child, object);
            // A user's move here waits, but takes it from nowhere else.
            AnyHandle(StorageTable::Of(child).type, &child).SetModified(0, relation.id);
        });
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
        // Sections that have their numbering are left alone, so this can run again after each
        // object.
        if (section.HasAttribute("uids") || section.HasAttribute("numbering"))
            return;
        FormerNumbering& former = m_view.former[&type];
        former.uidsOfLoad = UIDList(m_view.NumberingOf(type).uids);
        if (former.uids.IsEmpty()) // nothing has been saved yet
            former.uids = former.uidsOfLoad;
        m_view.WriteNumbering(type, section);
    });
}

iStorageItem* TakenDecisions::DecidedItemOf(iDBObject& object)
{
    const StorageTable& table = StorageTable::Of(object);
    const bool isDecided = IsDecided(table, AnyHandle(table.type, &object));
    return isDecided ? ItemIn(m_document.Root(), table.type, m_items.Of(object)) : nullptr;
}

// What was kept with others before may be gone by now.
void TakenDecisions::Keep(iDBObject& object)
{
    iStorageItem* const item = DecidedItemOf(object);
    if (!item)
        return;
    const StorageTable& table = StorageTable::Of(object);
    const qor_ns::SCL::cStorageTree tree;
    // A scratch tree comes first, since lists have to be merged with what the item already holds.
    // The two attributes are set before WriteObject runs, so it meets them as they are in the
    // document.
    iStorageItem& now = *tree.GetRoot()->GetChild(item->ViewName().data(), true);
    now.SetIntAttribute("sent", item->GetIntAttribute("sent"));
    now.SetStringAttribute("owner", item->GetStringAttribute("owner"));
    WriteObject(table, AnyHandle(table.type, &object), now, true, m_items);
    ForChildren(now, [&](iStorageItem& child) {
        const char* const name = child.ViewName().data();
        const StorageTable::Entry* const entry = table.Find(name);
        iStorageItem* const former = item->GetChild(name);
        // A whole list is merged member by member, as the object may no longer list what was kept
        // earlier. If the item has A and B and the object now lists B and C, the item ends up with
        // A, B and C.
        if (former && entry && entry->parent && child.HasAttribute("whole"))
            return ForReferences(*entry, child, [&](const Reference& other, iStorageItem& told) {
                iStorageItem& listed = *former->GetChild(other.item.c_str(), true);
                if (&told != &child)
                    qor_ns::SCL::Copy(told, listed);
                else if (child.HasAttribute("end"))
                    listed.SetIntAttribute("end", child.GetIntAttribute("end"));
            });
        // Anything else is replaced. Removing the old child first keeps its values from mixing
        // with the new ones.
        if (former)
            former->Remove();
        qor_ns::SCL::Copy(child, *item->GetChild(name, true));
    });
}

// Of what stays, only what names the one that leaves: the rest is there, or its client has sent it otherwise.
void TakenDecisions::KeepPlace(iDBObject& object, const iDBObject& leaving)
{
    iStorageItem* const item = DecidedItemOf(object);
    if (!item)
        return;
    const StorageTable& table = StorageTable::Of(object);
    for (const StorageTable::Entry& entry : table.entries)
        if (entry.form == StorageTable::Entry::Form::Parent && !entry.IsShared() &&
            object.GetParent(entry.id) == &leaving)
            WriteEntry(entry, AnyHandle(table.type, &object), *item, m_items);
}

void TakenDecisions::KeepInLists(iDBObject& leaving, const ChildFacts& relation)
{
    const DBUID* const list = relation.link ? relation.farEnd : relation.id;
    const auto keep = [&](iDBObject* other, iDBObject* child) {
        const StorageTable& table = StorageTable::Of(*other);
        const AnyHandle handle(table.type, other);
        const auto entry = std::ranges::find(table.entries, list, &StorageTable::Entry::id);
        const bool isDecided = entry != table.entries.end() && handle.IsModified(list);
        if (iStorageItem* const item = isDecided ? DecidedItemOf(*other) : nullptr)
            WriteMember(*entry, handle, *item, m_items, leaving, child);
    };
    // The order matters: an object that both passes reach is written last with its child, not with
    // null.
    for (iDBObject* other : leaving.GetDatabase()->GetListDecisions().About(leaving, list->id))
        keep(other, nullptr); // the members among them tell so next
    ForChildren(leaving, relation.id, [&](iDBObject& child) {
        // A link without a far end leads to no other object and is passed over.
        if (iDBObject* const other = relation.link ? child.GetParent(relation.farEnd) : &child)
            keep(other, &child);
    });
}

} // namespace sdb
