#include "core/storage/taken_decisions.h"

#include "core/database.h"
#include "platform/database/list_decisions.h"
#include "schema/common/any_handle.h"
#include "schema/common/storage/writer.h"

namespace sdb {

void TakenDecisions::KeepWithOthers(iDBObject& object)
{
    const auto keepOther = [&](iDBObject* other) {
        if (other && !m_kept.contains(other))
            Keep(*other, object);
    };
    Keep(object, object);
    for (const ChildFacts& relation : StorageTable::Of(object).type.children) {
        ForChildren(object, relation.id, [&](iDBObject& child) {
            if (relation.link || relation.isShared)
                return keepOther(relation.link ? child.GetParent(relation.farEnd) : &child);
            Keep(child, object);
            // A user's move here waits, but takes it from nowhere else.
            AnyHandle(StorageTable::Of(child).type, &child).SetModified(0, relation.id);
        });
        for (iDBObject* other : object.GetDatabase()->GetListDecisions().About(
                 object, (relation.link ? relation.farEnd : relation.id)->id))
            keepOther(other);
    }
    NumberSections();
}

void TakenDecisions::Leave(iDBObject& object)
{
    m_items.Leave(object);
    m_kept.erase(&object);
}

void TakenDecisions::Keep(Deletions::Deletion& deletion)
{
    const auto uid = deletion.uid;
    if (IsToldByPath(deletion))
        deletion.uid.reset(); // is free for others
    m_items.Add(deletion);
    deletion.uid = uid;
}

void TakenDecisions::Leave(Deletions::Deletion& deletion)
{
    NumberSections();
    m_items.Leave(deletion);
    deletion.isGone = true;
    m_view.deletions.SetVoid(deletion);
}

bool TakenDecisions::IsToldByPath(const Deletions::Deletion& deletion)
{
    const std::size_t key = ClientKeyOf(deletion.name, deletion.Owner(*m_view.design.GetObject()));
    return !deletion.name.empty() && !deletion.type->hasLastingUIDs && !deletion.hadNamesakes &&
           !m_view.AreSeveralCalled(*deletion.type, key);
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

void TakenDecisions::Keep(iDBObject& object, const iDBObject& leaving)
{
    const StorageTable& table = StorageTable::Of(object);
    if (!IsDecided(table, AnyHandle(table.type, &object)))
        return;
    m_kept.insert(&object);
    iStorageItem* const item = ItemIn(m_document.Root(), table.type, m_items.Of(object));
    if (item)
        Save(object, *item, leaving);
}

// A relation that was kept before may have lost since what has gone. The values and other parents of an object that
// stays are there, or its client has sent others.
void TakenDecisions::Save(iDBObject& object, iStorageItem& item, const iDBObject& leaving)
{
    const bool isLeaving = &object == &leaving;
    const StorageTable& table = StorageTable::Of(object);
    const qor_ns::SCL::cStorageTree tree;
    iStorageItem& now = *tree.GetRoot()->GetChild(item.ViewName().data(), true);
    now.SetIntAttribute("sent", item.GetIntAttribute("sent"));
    now.SetStringAttribute("owner", item.GetStringAttribute("owner"));
    WriteObject(table, AnyHandle(table.type, &object), now, true, m_items);
    ForChildren(now, [&](const iStorageItem& child) {
        const StorageTable::Entry* const entry = table.Find(child.ViewName());
        iStorageItem* const former = item.GetChild(child.ViewName().data());
        const bool isRelation = entry && entry->parent, isList = child.HasAttribute("whole");
        const bool stays = !isLeaving && !isList && !(isRelation && object.GetParent(entry->id) == &leaving);
        if (stays || (isRelation && former))
            return;
        if (former)
            former->Remove();
        qor_ns::SCL::Copy(child, *item.GetChild(child.ViewName().data(), true));
    });
}

} // namespace sdb
