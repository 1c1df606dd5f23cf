/*
 * Decides at each save which item of its section an object gets, and keeps account by type of the
 * items that objects have left. Deletions and recalls feed that account. NameItems then goes
 * through the types, owners first, lets objects keep their items where it can, clears away what
 * was left and names the rest. An edition number, in the registry and in the tree, tells whether
 * the items last saved hold for that tree or just those last read.
 */
#include "core/storage/registry.h"

#include "core/notes.h"
#include "core/storage/finder.h"
#include "core/storage/item_name.h"
#include "platform/database/author.h"
#include "platform/database/uid.h"
#include "schema/common/storage/table.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <unordered_map>
#include <unordered_set>

using namespace qor_ns;
using namespace qor_ns::SDBAIF;
using SCL::iStorageItem;

namespace sdb {

namespace {

template <class Visit> void ForObjects(const iDatabase* database, const DBUID& type, Visit visit)
{
    // The next peer is asked for after the visit, so a visit must not delete its object.
    for (iDBObject* object = database ? database->GetChild(&type, 0) : nullptr; object;
         object = object->GetNextPeer(&type))
        visit(*object);
}

iStorageItem* ChildOf(iStorageItem* parent, const std::string& name)
{
    return parent && !name.empty() ? parent->GetChild(name.c_str()) : nullptr;
}

bool Is(const DBUID& flag, const iDBObject& object)
{
    bool isSet = false;
    object.GetFlag(&flag, WholeObject, isSet);
    return isSet;
}

// The names of the items in one section, each with the number that a further bearer may get.
using TakenNames = std::unordered_map<std::string, std::int64_t>;

// Answers whether the name was still free. Numbering starts at 2, as the plain name has the first
// bearer.
bool Take(const std::string& name, TakenNames& taken)
{
    return taken.try_emplace(name, 2).second;
}

// The name itself, or else with a line feed and the UID, or else with a line feed and a number.
std::string TakeFree(const std::string& name, const iDBObject& object, TakenNames& taken)
{
    if (Take(name, taken))
        return name;
    if (const auto uid = SavedUID(object))
        if (std::string marked = name + '\n' + std::to_string(*uid); Take(marked, taken))
            return marked;
    // If "A" is taken, an object with the UID 7 gets "A\n7", and one without gets "A\n2" or the
    // next free number. The entry is there because taking the name failed above, and the reference
    // outlasts the insertions.
    for (std::int64_t& next = taken.at(name);;)
        if (std::string numbered = name + '\n' + std::to_string(next++); Take(numbered, taken))
            return numbered;
}

} // namespace

void ItemRegistry::Gone::Enter(const std::string& item, Leave leave)
{
    // The greatest leave entered for an item stays, so a later and lesser one can't undo a
    // deletion.
    if (!item.empty())
        items[item] = std::max(items[item], leave);
}

void ItemRegistry::RegisterDeletion(const SYS_String& type, const SYS_String& item, bool isDeleted)
{
    if (isDeleted)
        m_gone[type].Enter(item, Leave::Deleted);
    else
        m_gone[type].items.erase(item);
}

void ItemRegistry::RegisterRecall(const SYS_String& type, const SYS_String& item)
{
    m_gone[type].Enter(item, Leave::Recalled);
}

std::set<std::string> ItemRegistry::Deletions(const SYS_String& type) const
{
    std::set<std::string> names;
    if (const auto gone = m_gone.find(type); gone != m_gone.end())
        for (const auto& [name, leave] : gone->second.items)
            if (leave == Leave::Deleted)
                names.insert(name);
    return names;
}

bool ItemRegistry::IsDeletedByHost(const DBUID& type, const SYS_String& name, iDBObject* owner) const
{
    const auto gone = m_gone.find(type.key);
    if (gone == m_gone.end() || gone->second.items.empty())
        return false;
    // Builds the path in the form that the entries have: "A" owned by an object of type "T" with
    // the item "B" gives "A\nT\nB".
    std::string path = name;
    if (owner)
        path.append("\n")
            .append(owner->GetTypeID()->key)
            .append("\n")
            .append(LastingItem(StorageTable::Of(*owner), *owner));
    const auto item = gone->second.items.find(path);
    return item != gone->second.items.end() && item->second == Leave::Deleted;
}

void ItemRegistry::SaveDeleted(const DBUID& type, iStorageItem& root) const
{
    std::set<std::string> names = Deletions(type.key);
    // A name that an object bears again must not be marked, or the mark would delete that object's
    // item.
    if (!names.empty())
        ForObjects(m_database.GetObject(), type, [&](const iDBObject& object) { names.erase(LastItem(object)); });
    for (const std::string& name : names)
        root.GetChild(type.key, true)->GetChild(name.c_str(), true)->SetIntAttribute("deleted", 1);
}

void ItemRegistry::OnDeleted(iDBObject& object)
{
    const StorageTable& table = StorageTable::Of(object);
    Gone& gone = m_gone[table.type.id->key];
    const SYS_String read = LastItemRead(object), last = LastItem(object);
    const bool isByHost = Is(DBUID_Modified, object); // else a client has sent the deletion
    // From now on NameItems goes by what an object was read from if this was its last item.
    gone.outdated.insert(last);
    const bool wasSent = IsUIDLocked(object);
    // A deletion has to be remembered just for what would come back by itself, from a client or
    // from an inherited document. What the host alone has made is simply dropped below.
    if (isByHost && (wasSent || Is(DBUID_Inherited, object)) && !ItemOf(table, object).empty())
        gone.Enter(wasSent || read.empty() ? LastingItem(table, object) : read, Leave::Deleted);
    for (const SYS_String& item : {read, last})
        gone.Enter(item, isByHost ? Leave::Dropped : Leave::Recalled);
    for (const ChildFacts& relation : table.type.children)
        for (iDBObject* child = object.GetChild(relation.id, 0); child;
             child = child->GetNextPeer(relation.id, &object))
            if (const StorageTable& children = StorageTable::Of(*child); OwnerOf(children, *child) == &object) {
                // The child's path ends with this owner, so it is noted while the owner can still
                // be asked.
                Note::Write(child, Note::PathLeft, LastingItem(children, *child));
                if (isByHost) // an inherited item may still tell of the owner
                    child->SetFlag(&DBUID_Modified, WholeObject, true);
            }
}

void ItemRegistry::NameItems(iStorageItem& root, bool modifiedOnly)
{
    iDatabase* const database = m_database.GetObject();
    if (!database)
        return;
    // An edition of 0 means that there has been none, so a tree without a number doesn't count as
    // the last one.
    const bool isLastEdition = m_edition && root.GetIntAttribute("edition") == m_edition;
    bool isNewEdition = false;
    std::unordered_set<const TypeFacts*> named;
    const std::function<void(const TypeFacts&)> name = [&](const TypeFacts& type) {
        const StorageTable& table = StorageTable::Of(type);
        // The type is entered before its owners are visited, which ends the recursion where types
        // own each other.
        if (!table.comesBack || !named.insert(&type).second)
            return;
        for (const TypeFacts* other : AllTypes) // the name of an item ends with that of its owner
            if (!table.owners.empty() && table.OwnerOfType(*other))
                name(*other);
        // The operator doesn't short-circuit, so each type is named even after one has called for
        // a new edition.
        isNewEdition |= NameItems(type, root.GetChild(type.id->key), modifiedOnly, isLastEdition);
    };
    database->AsOne([&] { // a listener may clear the tree
        std::ranges::for_each(AllTypes, [&](const TypeFacts* type) { name(*type); });
        if (!isNewEdition)
            return;
        // Trees with a lower number no longer count as the last edition and go by the items read,
        // so the outdated ones need no more tracking.
        root.SetIntAttribute("edition", ++m_edition);
        for (auto& [type, gone] : m_gone)
            gone.outdated.clear();
    });
}

bool ItemRegistry::NameItems(const TypeFacts& type, iStorageItem* section, bool modifiedOnly, bool isLastEdition)
{
    const StorageTable& table = StorageTable::Of(type);
    Gone& gone = m_gone[type.id->key];
    TakenNames taken;
    // An item still marked as deleted is removed first, or the object would be saved into it and
    // keep the mark.
    const auto give = [&](iDBObject& object, const SYS_String& name) {
        SetItemSaved(object, name);
        if (iStorageItem* item = ChildOf(section, name); item && IsDeleted(*item))
            item->Remove();
    };
    std::vector<iDBObject*> others;
    ForObjects(m_database.GetObject(), *type.id, [&](iDBObject& object) {
        const SYS_String read = LastItemRead(object), last = LastItem(object);
        // The item last saved holds for a tree of the last edition. Any other tree is judged by
        // the item that the object was read from.
        const SYS_String& item = isLastEdition && !gone.outdated.contains(last) ? last : read;
        const iStorageItem* const present = ChildOf(section, item);
        // An inherited item has to be overridden, or the object would come back under its former owner.
        if (HasLostOwner(table, object) && !Is(DBUID_Inherited, object) && !(present && present->IsInherited())) {
            // Such an object gets no item, and clearing the note on reading clears the one on
            // saving with it.
            gone.Enter(read, Leave::Dropped);
            gone.Enter(last, Leave::Dropped);
            SetItemRead(object, "");
        } else if (!item.empty() && (modifiedOnly || present) && Take(item, taken)) {
            give(object, item);
        } else {
            others.push_back(&object);
        }
    });

    // What an earlier save has put into this tree stays where it is.
    std::erase_if(others, [&](const iDBObject* object) {
        // Taking the name comes last, so that it is reserved just for an object that really stays.
        const SYS_String item = LastItem(*object);
        return !gone.items.contains(item) && ChildOf(section, item) && Take(item, taken);
    });

    // Any tree that was saved to may still hold such an item, also when another object has got the name since.
    for (auto& [name, leave] : gone.items) {
        // A name taken by now belongs to an object, whose item must not be removed.
        iStorageItem* const item = taken.contains(name) ? nullptr : ChildOf(section, name);
        const bool isInherited = item && item->IsInherited();
        if (item)
            item->Remove();
        // The entry itself changes, so Deletions lists the item from then on.
        if (isInherited && leave == Leave::Dropped)
            leave = Leave::Deleted;
        // Reserving the name keeps the objects named below from getting an item that is to be
        // saved as deleted.
        if (leave == Leave::Deleted)
            Take(name, taken);
        if (!isInherited || leave != Leave::Recalled)
            continue;
        item->SetIntAttribute("deleted", 1);
        item->SetIntAttribute("recalled", 1);
    }

    bool isNewEdition = false;
    for (iDBObject* object : others) {
        // Both have to be read before the new item is given, which overwrites the last one.
        const SYS_String read = LastItemRead(*object), former = LastItem(*object);
        const bool isNamed = table.NameOf(*object).c_str()[0] != '\0';
        const SYS_String item = isNamed ? TakeFree(PathOf(table, *object), *object, taken) : "";
        give(*object, item);
        // Just a full save can start an edition: when an object gets an item that something else
        // has left, or another one than it was read from.
        isNewEdition |= !modifiedOnly && (gone.items.contains(item) || (!read.empty() && read != item));
        // Other trees may still hold the item that was saved in between, so it is to be removed
        // there and no longer trusted.
        if (former != read && former != item) {
            gone.Enter(former, Leave::Dropped);
            gone.outdated.insert(former);
        }
    }
    return isNewEdition;
}

std::shared_ptr<ItemFinder> ItemRegistry::Finder(iStorageItem* root)
{
    // As long as someone holds the finder, further callers share it, and the root that they pass
    // isn't used.
    std::shared_ptr<ItemFinder> finder = m_finder.lock();
    if (!finder) {
        m_finder = finder = std::make_shared<ItemFinder>(m_database.GetObject(), root);
        // Never goes below the number in the tree, so that the next edition is higher than both.
        m_edition = std::max(m_edition, root ? root->GetIntAttribute("edition") : 0);
    }
    return finder;
}

} // namespace sdb
