#include "core/storage/decisions.h"

#include "core/database.h"
#include "core/storage/client_path.h"
#include "platform/core/log.h"
#include "platform/core/storage_tree.h"
#include "schema/common/any_handle.h"
#include "schema/common/storage/relations.h"

using namespace qor_ns;

namespace sdb {

namespace {

using Entry = StorageTable::Entry;

// Whether the item makes no object, so that it may be there only for others to speak of.
bool IsReference(const iStorageItem& item)
{
    return item.GetIntAttribute("sent") || item.GetIntAttribute("made");
}

// What has no name of its own may have no item either.
bool IsUID(const SYS_String& item)
{
    return item.starts_with('\n');
}

// The object within which the name of an item's object counts.
std::optional<Reference> OwnerTold(const StorageTable& table, const iStorageItem& item)
{
    const DBUID* const qualifier = table.name->qualifier;
    if (!qualifier)
        return ItemPath(table, item.ViewName()).owner;
    const auto owner = std::ranges::find(table.type.parents, qualifier, &ParentFacts::relation);
    const SYS_String name = item.GetStringAttribute("owner");
    return name.empty() ? std::nullopt : std::optional(Reference{*owner->type, name, name});
}

} // namespace

bool Decisions::FindObjects()
{
    for (const TypeFacts* type : AllTypes)
        Search(*type);
    bool isDue = !m_toMake.empty();
    ForItems(m_root, [&](const TypeFacts& type, iStorageItem& item) {
        if (m_toMake.contains(&item)) {
            AnyHandle made(type, nullptr);
            made.Create(&m_design);
            if (DBG::LoggingStarted())
                DBG::LogMessage("Loader: Created object %s", made.GetLogString().c_str());
            m_objects[&item].SetHandle(made.GetHandle());
        }
        isDue = isDue || IsDue(StorageTable::Of(type), item);
    });
    return isDue;
}

// All of a type at once, before what is decided changes any of them.
void Decisions::Search(const TypeFacts& type)
{
    const StorageTable& table = StorageTable::Of(type);
    iStorageItem* const section = table.isFoundByName ? m_root.GetChild(type.id->key) : nullptr;
    if (!section || !m_searched.insert(&type).second)
        return;
    std::vector<Sought> all = Read(table, *section);
    for (Sought& each : all)
        FindOwner(table, each);
    FindDecided(table, *m_design.GetObject(), all, m_numberings.AreKept(type, *section));
    for (Sought& each : all) // by its path, one may have been found that bore another
        if (each.isSent && each.object && ClientUIDOf(*each.object) != each.uid &&
            m_numberings.Had(*section, *each.object))
            each.object = nullptr;
    for (const Sought& each : all) {
        m_objects[each.item].SetHandle(each.object);
        const auto owner = OwnerTold(table, *each.item);
        const iStorageItem* const ownerItem = owner ? Item(owner->type, owner->item) : nullptr;
        const bool canBeMade =
            each.isOwnerMissing ? m_toMake.contains(ownerItem) : !(ownerItem && IsDeleted(*ownerItem));
        if (!each.object && !IsReference(*each.item) && canBeMade)
            m_toMake.insert(each.item);
    }
}

std::vector<Sought> Decisions::Read(const StorageTable& table, iStorageItem& section) const
{
    std::vector<Sought> all;
    ForChildren(section, [&](iStorageItem& item) {
        const auto uid = UIDIn(item);
        const ItemPath path(table, item.ViewName());
        const std::string_view name = path.NameWithout(uid);
        const bool isSent = item.GetIntAttribute("sent");
        all.push_back({&item, isSent ? std::string(name) : std::string(NameIn(table, item)), uid,
                       name.size() != path.name.size(), isSent, nullptr, false});
    });
    return all;
}

void Decisions::FindOwner(const StorageTable& table, Sought& sought)
{
    const auto told = OwnerTold(table, *sought.item);
    sought.owner = told ? Find(*told) : nullptr;
    sought.isOwnerMissing = told && !sought.owner;
    if (!told)
        return;
    // Its present name may be another one.
    iStorageItem* const owner = Item(told->type, told->item);
    const ItemPath path(StorageTable::Of(told->type), told->item);
    const std::string beginning(path.NameWithout(owner ? UIDIn(*owner) : std::nullopt));
    if (table.name->qualifier && sought.name.starts_with(beginning + "."))
        sought.name.erase(0, beginning.size() + 1);
}

// Whether the item has something to say to an object that is there.
bool Decisions::IsDue(const StorageTable& table, iStorageItem& item)
{
    if (!m_objects[&item].IsValid())
        return false;
    bool isDue = IsDeleted(item) || !IsReference(item);
    ForChildren(item, [&](iStorageItem& child) {
        const Entry* const entry = table.Find(child.ViewName());
        isDue = isDue || (child.ViewName() != "-UID" && !(entry && entry->parent && Waits(*entry, child)));
    });
    return isDue;
}

iDBObject* Decisions::Find(const TypeFacts& type, iStorageItem& item)
{
    return IsDue(StorageTable::Of(type), item) ? m_objects[&item].GetHandle() : nullptr;
}

iDBObject* Decisions::Find(const Reference& reference, bool)
{
    Search(reference.type);
    if (const iStorageItem* item = Item(reference.type, reference.item))
        return m_objects[item].GetHandle();
    return IsUID(reference.item)
               ? m_design.GetObject()->GetByUID(reference.type.id, std::atoll(reference.item.c_str() + 1))
               : nullptr;
}

void Decisions::Assign(const TypeFacts& type, iDBObject& object, iStorageItem& item)
{
    const StorageTable& table = StorageTable::Of(type);
    if (item.GetIntAttribute("sent")) {
        const auto owner = OwnerTold(table, item);
        return LearnClientPath(table, object, item, owner ? Find(*owner) : nullptr);
    }
    SetItemRead(object, item.GetName());
    object.SetMadeByHost(true);
}

bool Decisions::Spares(const Handle& object, const DBUID* id) const
{
    return m_isLate && object.IsModified(id);
}

// Visits what a relation names: the first parent, which the child item itself tells, and the objects that it lists.
template <class Visit> static void ForReferences(const Entry& relation, iStorageItem& child, Visit visit)
{
    if (const auto first = relation.parent->link ? std::nullopt : ParentIn(relation, child))
        visit(*first, child);
    if (relation.parent->type)
        ForChildren(child, [&](iStorageItem& listed) {
            const SYS_String name = listed.GetName();
            visit(Reference{*relation.parent->type, name, name}, listed);
        });
}

Decisions::Named Decisions::Count(const Entry& relation, iStorageItem& child, bool isOwnerThere)
{
    Named named;
    ForReferences(relation, child, [&](const Reference& other, iStorageItem&) {
        ++(isOwnerThere && Find(other) ? named.there : MayCome(other) ? named.awaited : named.gone);
    });
    return named;
}

// Not one of the host's own that the host has deleted since.
bool Decisions::MayCome(const Reference& named)
{
    return IsUID(named.item) || Item(named.type, named.item);
}

bool Decisions::Waits(const Entry& relation, iStorageItem& child)
{
    const Named named = Count(relation, child, true);
    return !named.there && (named.awaited || named.gone);
}

void Decisions::CopyWaiting(iStorageItem& to)
{
    ForItems(m_root, [&](const TypeFacts& type, iStorageItem& item) {
        const StorageTable& table = StorageTable::Of(type);
        const bool isThere = m_objects[&item].IsValid();
        const auto uid = UIDIn(item);
        const bool isDone = IsDeleted(item) && uid && m_design.IsDeletedByHost(type.id, *uid);
        if (!isThere && (isDone || IsReplaced(table, item)))
            return;
        if (!isThere && (IsDeleted(item) || !IsReference(item)))
            CopyHead(type, item, to);
        ForChildren(item, [&](iStorageItem& child) {
            if (child.ViewName() != "-UID")
                CopyChild(table, item, child, to);
        });
    });
}

// The host puts a finding that a verification has numbered anew under the identity of the former one.
bool Decisions::IsReplaced(const StorageTable& table, iStorageItem& item) const
{
    return table.type.hasLastingUIDs && std::ranges::any_of(table.type.properties, [&](const PropertyFacts& property) {
               const iStorageItem* const told = property.reaches ? item.GetChild(property.reaches) : nullptr;
               const Entry* const relation = told ? table.Find(property.reaches) : nullptr;
               const iDBObject* const identity =
                   relation ? m_design.GetObject()->GetByName(relation->parent->type->id,
                                                              told->GetStringAttribute("value").c_str())
                            : nullptr;
               return identity && identity->GetChild(relation->id, 0);
           });
}

// What tells which object an item is about, and what becomes of it as a whole.
iStorageItem& Decisions::CopyHead(const TypeFacts& type, iStorageItem& item, iStorageItem& to)
{
    const bool isThere = m_objects[&item].IsValid();
    iStorageItem& section = *to.GetChild(type.id->key, true);
    if (iStorageItem* known = section.GetChild(item.ViewName().data()))
        return *known;
    const auto copyAttribute = [](const char* name, const iStorageItem& from, iStorageItem& to) {
        if (from.HasAttribute(name))
            to.SetStringAttribute(name, from.GetStringAttribute(name));
    };
    for (const char* name : {"numbering", "uids"})
        copyAttribute(name, *item.GetParent(), section);
    iStorageItem& copy = *section.GetChild(item.ViewName().data(), true);
    for (const char* name : {"sent", "made", "owner"})
        copyAttribute(name, item, copy);
    if (isThere && !item.GetIntAttribute("sent"))
        copy.SetIntAttribute("made", 1);
    if (!isThere && IsDeleted(item))
        copy.SetIntAttribute("deleted", 1);
    if (const iStorageItem* uid = item.GetChild("-UID"))
        SCL::Copy(*uid, *copy.GetChild("-UID", true));
    if (const auto owner = OwnerTold(StorageTable::Of(type), item))
        if (iStorageItem* told = Item(owner->type, owner->item))
            CopyHead(owner->type, *told, to);
    return copy;
}

// Of a list, what is there or gone leaves it.
void Decisions::CopyChild(const StorageTable& table, iStorageItem& item, iStorageItem& child, iStorageItem& to)
{
    const bool isThere = m_objects[&item].IsValid();
    const Entry* const entry = table.Find(child.ViewName());
    const bool isRelation = entry && entry->parent;
    const Named named = isRelation ? Count(*entry, child, isThere) : Named();
    // One of the host's own that has lost its owner by a deletion comes back with that.
    const bool isLost = isRelation && entry->parent->isOwner && !item.GetIntAttribute("sent");
    if (!named.awaited && (isThere || named.gone || isLost))
        return;
    iStorageItem& copy = *CopyHead(table.type, item, to).GetChild(child.ViewName().data(), true);
    SCL::Copy(child, copy);
    if (!isRelation)
        return;
    ForReferences(*entry, copy, [&](const Reference& other, iStorageItem& told) {
        if ((isThere && Find(other)) || !MayCome(other)) {
            if (&told != &copy)
                return told.Remove();
            copy.SetStringAttribute("value", "");
            copy.SetStringAttribute("item", "");
        } else if (iStorageItem* of = Item(other.type, other.item)) {
            CopyHead(other.type, *of, to);
        }
    });
    if (named.there && copy.HasAttribute("whole"))
        copy.SetIntAttribute("whole", 0);
}

} // namespace sdb
