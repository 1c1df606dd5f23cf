#include "core/storage/decisions.h"

#include "core/database.h"
#include "core/storage/client_path.h"
#include "platform/core/log.h"
#include "schema/common/any_handle.h"
#include "schema/common/storage/relations.h"

using namespace qor_ns;

namespace sdb {

namespace {

using Entry = StorageTable::Entry;

template <class Visit> void ForChildren(iStorageItem& parent, Visit visit)
{
    iStorageItem* child;
    for (SCL::tHandle<void> cursor; parent.GetNextChild(cursor, &child);)
        visit(*child);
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

bool HasOnlyDecisions(const iStorageItem& root)
{
    return root.GetIntAttribute("changes") && root.GetLevel("changes") == 0;
}

Decisions::Decisions(SDB_Database& design, const iStorageItem& root) : m_design(design)
{
    SCL::Copy(root, *m_tree.GetRoot());
}

iStorageItem* Decisions::SectionOf(const TypeFacts& type) const
{
    return StorageTable::Of(type).isFoundByName ? Root().GetChild(type.id->key) : nullptr;
}

template <class Visit> void Decisions::ForItems(Visit visit) const
{
    for (const TypeFacts* type : AllTypes)
        if (iStorageItem* section = SectionOf(*type))
            ForChildren(*section, [&](iStorageItem& item) { visit(*type, item); });
}

bool Decisions::FindObjects()
{
    Search();
    bool isDue = false;
    ForItems([&](const TypeFacts& type, iStorageItem& item) {
        cHandle& object = m_objects[&item];
        if (const auto own = m_toMake.find(&item); own != m_toMake.end()) {
            AnyHandle made(type, nullptr);
            made.Create(&m_design);
            if (DBG::LoggingStarted())
                DBG::LogMessage("Loader: Created object %s", made.GetLogString().c_str());
            object.SetHandle(made.GetHandle());
        }
        if (!IsDue(StorageTable::Of(type), item))
            return;
        m_begun.insert(&item);
        isDue = true;
    });
    return isDue;
}

void Decisions::Search()
{
    m_searched.clear();
    m_toMake.clear();
    int kept = 0;
    for (const TypeFacts* type : AllTypes)
        if (iStorageItem* section = SectionOf(*type); section && !type->hasLastingUIDs) {
            const StorageTable& table = StorageTable::Of(*type);
            UIDs& uids = m_uids[type];
            if (uids == UIDs::Unknown)
                uids = JudgeByNames(table, *m_design.GetObject(), Read(table, *section));
            kept += (uids == UIDs::Kept) - (uids == UIDs::Anew);
        }
    m_ofMostTypes = kept > 0 ? UIDs::Kept : kept < 0 ? UIDs::Anew : UIDs::Unknown;
    for (const TypeFacts* type : AllTypes)
        Search(*type);
}

// All of a type at once, before what is decided changes any of them.
void Decisions::Search(const TypeFacts& type)
{
    const StorageTable& table = StorageTable::Of(type);
    iStorageItem* const section = SectionOf(type);
    if (!section || !m_searched.insert(&type).second)
        return;
    std::vector<Sought> all = Read(table, *section);
    if (std::ranges::none_of(all, [](const Sought& each) { return !each.object; }))
        return;
    for (Sought& each : all)
        FindOwner(table, each);
    FindDecided(table, *m_design.GetObject(), all, m_uids[&type], m_ofMostTypes);
    for (const Sought& each : all) {
        m_objects[each.item].SetHandle(each.object);
        if (each.isSent && SaysNothing(*each.item))
            m_done.insert(each.item);
        const auto owner = each.isOwnerMissing ? OwnerTold(table, *each.item) : std::nullopt;
        const bool canBeMade = !owner || m_toMake.contains(Item(owner->type, owner->item));
        if (!each.object && !each.isSent && canBeMade && !m_done.contains(each.item))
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
        const auto known = m_objects.find(&item);
        all.push_back({&item, isSent ? std::string(name) : std::string(sdb::NameIn(table, item)), uid,
                       name.size() != path.name.size(), isSent, nullptr, false,
                       known == m_objects.end() ? nullptr : known->second.GetHandle()});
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

// There are items only so that others can speak of their objects.
bool Decisions::SaysNothing(iStorageItem& item) const
{
    bool saysNothing = !IsDeleted(item);
    ForChildren(item, [&](const iStorageItem& child) { saysNothing &= child.ViewName() == "-UID"; });
    return saysNothing;
}

iDBObject* Decisions::Find(const TypeFacts&, iStorageItem& item)
{
    const auto found = m_objects.find(&item);
    return found == m_objects.end() || m_done.contains(&item) ? nullptr : found->second.GetHandle();
}

iDBObject* Decisions::Find(const Reference& reference, bool)
{
    Search(reference.type);
    if (const iStorageItem* item = Item(reference.type, reference.item))
        return m_objects[item].GetHandle();
    // What has no name of its own may have no item either.
    const bool isUID = reference.item.starts_with('\n');
    return isUID ? m_design.GetObject()->GetByUID(reference.type.id, std::atoll(reference.item.c_str() + 1)) : nullptr;
}

iStorageItem* Decisions::Item(const TypeFacts& type, const SYS_String& name)
{
    iStorageItem* const section = Root().GetChild(type.id->key);
    return section && !name.empty() ? section->GetChild(name.c_str()) : nullptr;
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

// Visits what a child item names: the first parent, which that item itself tells, and the objects that it lists.
template <class Visit> static void ForReferences(const Entry& entry, iStorageItem& item, Visit visit)
{
    if (const auto first = entry.parent->link ? std::nullopt : ParentIn(entry, item))
        visit(*first, item);
    if (entry.parent->type)
        ForChildren(item, [&](iStorageItem& listed) {
            const SYS_String name = listed.GetName();
            visit(Reference{*entry.parent->type, name, name}, listed);
        });
}

// After the first time, an item only waits for others that it names.
bool Decisions::IsDue(const StorageTable& table, iStorageItem& item)
{
    if (m_done.contains(&item) || !m_objects[&item].IsValid())
        return false;
    bool isDue = !m_begun.contains(&item);
    ForChildren(item, [&](iStorageItem& child) {
        if (const Entry* entry = table.Find(child.ViewName()); entry && entry->parent && !isDue)
            ForReferences(*entry, child,
                          [&](const Reference& named, iStorageItem&) { isDue |= Find(named) != nullptr; });
    });
    return isDue;
}

bool Decisions::Settle()
{
    m_isLate = true;
    bool isWaiting = false;
    ForItems([&](const TypeFacts& type, iStorageItem& item) {
        if (!m_done.contains(&item) && m_begun.contains(&item)) {
            ForChildren(item, [&](iStorageItem& child) {
                if (child.ViewName() != "-UID" && !Waits(StorageTable::Of(type), child))
                    child.Remove();
            });
            if (IsDeleted(item) || SaysNothing(item))
                m_done.insert(&item);
        }
        isWaiting |= !m_done.contains(&item);
    });
    return isWaiting;
}

// Whether a child item names objects that aren't there yet. Those that are leave the list.
bool Decisions::Waits(const StorageTable& table, iStorageItem& child)
{
    const Entry* const entry = table.Find(child.ViewName());
    if (!entry || !entry->parent)
        return false;
    bool waits = false;
    ForReferences(*entry, child, [&](const Reference& named, iStorageItem& item) {
        const bool isThere = Find(named);
        waits |= !isThere;
        if (isThere && &item != &child)
            item.Remove();
    });
    if (waits && child.HasAttribute("whole"))
        child.SetIntAttribute("whole", 0);
    return waits;
}

void Decisions::Withdraw(const TypeFacts& type, const SYS_String& item)
{
    if (const iStorageItem* found = Item(type, item))
        m_done.insert(found);
}

void Decisions::Withdraw(const Decisions& later)
{
    later.ForItems([&](const TypeFacts& type, const iStorageItem& item) { Withdraw(type, item.GetName()); });
}

void Decisions::Save(DecidedItems& items)
{
    Search(); // no load may have ended since they came
    m_saved.clear();
    ForItems([&](const TypeFacts& type, iStorageItem& item) {
        const auto uid = m_uids[&type] == UIDs::Anew ? std::nullopt : UIDIn(item);
        if (m_done.contains(&item) || IsPassing(type, item) || (uid && m_design.IsDeletedByHost(type.id, *uid)))
            return;
        const SYS_String name = NameIn(items, {type, item.GetName(), item.GetName()});
        Copy(StorageTable::Of(type), item, *items.Item(type, name), items);
    });
    if (m_saved.empty())
        return;
    // While no object of a type is there, those that were noted before go on telling of its UIDs.
    ForItems([&](const TypeFacts& type, iStorageItem& item) {
        if (!type.hasLastingUIDs && m_uids[&type] == UIDs::Unknown && !m_objects[&item].IsValid())
            NameIn(items, {type, item.GetName(), item.GetName()});
    });
}

// Where a verification numbers its findings anew, the host tells after each run which of them are the same.
bool Decisions::IsPassing(const TypeFacts& type, iStorageItem& item) const
{
    const auto isIdentity = [&](const iStorageItem& child) {
        return std::ranges::any_of(type.properties, [&](const PropertyFacts& property) {
            return property.reaches && child.ViewName() == property.reaches;
        });
    };
    bool saysMore = IsDeleted(item) || !m_design.GetObject()->GetChild(type.id, 0);
    ForChildren(item, [&](const iStorageItem& child) { saysMore |= child.ViewName() != "-UID" && !isIdentity(child); });
    return !saysMore;
}

// What the other document calls the object.
SYS_String Decisions::NameIn(DecidedItems& items, const Reference& reference)
{
    if (iDBObject* object = Find(reference))
        return items.Of(*object);
    iStorageItem* const item = Item(reference.type, reference.item);
    if (!item)
        return reference.item;
    if (const auto known = m_saved.find(item); known != m_saved.end())
        return known->second;

    const StorageTable& table = StorageTable::Of(reference.type);
    const auto uid = UIDIn(*item);
    const ItemPath path(table, item->ViewName());
    const auto owner = OwnerTold(table, *item);
    const SYS_String ownerItem = owner ? NameIn(items, *owner) : SYS_String();
    DecidedItems::Name name{reference.type, std::string(path.NameWithout(uid)), uid,
                            path.owner ? DecidedItems::EndFor(owner->type, ownerItem) : ""};
    const bool isSent = item->GetIntAttribute("sent");
    const bool hadNamesakes = name.name.size() != path.name.size();
    if (isSent && uid && m_uids[&reference.type] == UIDs::Anew) // another object may have it by now
        name.uid = hadNamesakes ? std::optional(-std::abs(*uid)) : std::nullopt;
    iStorageItem& saved = items.Make(name, hadNamesakes);
    if (isSent)
        saved.SetIntAttribute("sent", 1);
    if (owner && !path.owner)
        saved.SetStringAttribute("owner", ownerItem);
    return m_saved[item] = saved.GetName();
}

void Decisions::Copy(const StorageTable& table, iStorageItem& from, iStorageItem& to, DecidedItems& items)
{
    if (IsDeleted(from))
        to.SetIntAttribute("deleted", 1);
    ForChildren(from, [&](iStorageItem& child) {
        if (child.ViewName() == "-UID" || to.GetChild(child.ViewName().data()))
            return; // what a user has decided meanwhile
        const Entry* const entry = table.Find(child.ViewName());
        iStorageItem& copy = *to.GetChild(child.ViewName().data(), true);
        if (!entry || !entry->parent)
            return SCL::Copy(child, copy);
        for (const char* attribute : {"value", "type", "end", "whole"})
            if (child.HasAttribute(attribute))
                copy.SetStringAttribute(attribute, child.GetStringAttribute(attribute));
        if (const auto first = entry->parent->link ? std::nullopt : ParentIn(*entry, child))
            copy.SetStringAttribute("item", NameIn(items, *first));
        ForChildren(child, [&](iStorageItem& listed) {
            const SYS_String name = listed.GetName();
            SCL::Copy(listed, *copy.GetChild(NameIn(items, {*entry->parent->type, name, name}).c_str(), true));
        });
        copy.SetFinal(child.IsFinal());
    });
}

} // namespace sdb
