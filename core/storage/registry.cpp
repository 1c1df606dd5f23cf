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
    for (iDBObject* object = database ? database->GetChild(&type, 0) : nullptr; object;
         object = object->GetNextPeer(&type))
        visit(*object);
}

iStorageItem* ChildOf(iStorageItem* parent, const std::string& name)
{
    return parent && !name.empty() ? parent->GetChild(name.c_str()) : nullptr;
}

bool Is(const DBUID& flag, const iDBObject& object, int index = WholeObject)
{
    bool isSet = false;
    object.GetFlag(&flag, index, isSet);
    return isSet;
}

bool IsInherited(const iDBObject& object)
{
    return Is(DBUID_Inherited, object);
}

// What a client has sent and a user has renamed keeps the client's name there: by that one the next session will know
// it.
std::string LastingPath(const StorageTable& table, iDBObject& object)
{
    if (const SYS_String left = Note::Read<SYS_String>(&object, Note::PathLeft);
        !left.empty() && !OwnerOf(table, object))
        return left;
    std::string path = PathOf(table, object);
    if (SYS_String name; object.GetProp(&ClientNameID(), name) && !name.empty())
        path.replace(0, std::strlen(NameInPath(table, object).c_str()), name.c_str());
    return path;
}

// The item in which the next session will look for the object.
SYS_String LastingItem(const StorageTable& table, iDBObject& object)
{
    const SYS_String last = LastItem(object);
    std::string path = LastingPath(table, object);
    if (iDBObject* const owner = OwnerOf(table, object)) {
        const StorageTable& owners = StorageTable::Of(*owner);
        path.resize(path.size() - ItemOf(owners, *owner).size());
        path += LastingItem(owners, *owner).c_str();
    }
    return last.starts_with(path + '\n') ? last : SYS_String(path);
}

// An inherited item has to be overridden, or the object would come back under its former owner.
bool IsLeftOut(const StorageTable& table, const iDBObject& object, const iStorageItem* item)
{
    return HasLostOwner(table, object) && !IsInherited(object) && !(item && item->IsInherited());
}

// The item of an object is named after that of its owner.
const std::vector<const TypeFacts*>& OwnersFirst()
{
    static const auto types = [] {
        std::vector<const TypeFacts*> sorted;
        std::unordered_set<const TypeFacts*> seen;
        const std::function<void(const TypeFacts&)> place = [&](const TypeFacts& type) {
            if (!seen.insert(&type).second)
                return;
            for (const TypeFacts* other : AllTypes)
                if (StorageTable::Of(type).OwnerOfType(*other))
                    place(*other);
            sorted.push_back(&type);
        };
        for (const TypeFacts* type : AllTypes)
            place(*type);
        return sorted;
    }();
    return types;
}

// The names of the items in one section.
class TakenNames {
public:
    explicit TakenNames(const std::set<std::string>& deleted) : m_deleted(deleted) {}

    bool Has(const std::string& name) const { return m_taken.contains(name); }
    bool Keep(const std::string& name) { return m_taken.insert(name).second; }
    bool Take(const std::string& name) { return !m_deleted.contains(name) && m_taken.insert(name).second; }

    // The name itself, or else with a line feed and the UID, or else with a line feed and a number.
    std::string TakeFree(const std::string& name, const iDBObject& object)
    {
        if (Take(name))
            return name;
        if (const auto uid = SavedUID(object))
            if (std::string marked = name + '\n' + std::to_string(*uid); Take(marked))
                return marked;
        std::int64_t& next = m_nextNumbers.try_emplace(name, 2).first->second;
        while (true)
            if (std::string numbered = name + '\n' + std::to_string(next++); Take(numbered))
                return numbered;
    }

private:
    const std::set<std::string>& m_deleted;
    std::unordered_set<std::string> m_taken;
    std::unordered_map<std::string, std::int64_t> m_nextNumbers;
};

} // namespace

void ItemRegistry::RegisterDeletion(const SYS_String& type, const SYS_String& item, bool isDeleted)
{
    if (isDeleted)
        m_gone[type].deleted.insert(item);
    else
        m_gone[type].deleted.erase(item);
}

void ItemRegistry::RegisterRecall(const SYS_String& type, const SYS_String& item)
{
    m_gone[type].recalled.insert(item);
}

bool ItemRegistry::HasDeletions(const SYS_String& type) const
{
    const auto gone = m_gone.find(type);
    return gone != m_gone.end() && !gone->second.deleted.empty();
}

void ItemRegistry::SaveDeleted(const DBUID& type, iStorageItem& root) const
{
    if (!HasDeletions(type.key))
        return;
    std::set<std::string> names = m_gone.at(type.key).deleted;
    iStorageItem* const section = root.GetChild(type.key);
    ForObjects(m_database.GetObject(), type, [&](const iDBObject& object) {
        const SYS_String name = LastItem(object);
        if (name.empty() || !names.erase(name))
            return;
        if (iStorageItem* item = ChildOf(section, name); item && IsDeleted(*item))
            item->Remove();
    });
    for (const std::string& name : names) {
        if (iStorageItem* item = ChildOf(section, name))
            item->Remove();
        root.GetChild(type.key, true)->GetChild(name.c_str(), true)->SetIntAttribute("deleted", 1);
    }
}

void ItemRegistry::OnDeleted(iDBObject& object)
{
    const StorageTable& table = StorageTable::Of(object);
    Gone& gone = m_gone[table.type.id->key];
    const SYS_String read = LastItemRead(object), last = LastItem(object);
    const bool isByHost = Is(DBUID_Modified, object); // else a client has sent the deletion
    std::set<std::string>& left = isByHost ? gone.dropped : gone.recalled;
    gone.outdated.insert(last);
    const bool wasSent = IsUIDLocked(object);
    if (isByHost && wasSent && table.comesBack && !ItemOf(table, object).empty())
        gone.deleted.insert(LastingItem(table, object));
    else if (isByHost && IsInherited(object))
        gone.deleted.insert(read.empty() ? ItemOf(table, object) : read);
    for (const SYS_String& item : {read, last})
        if (!item.empty() && !gone.deleted.contains(item))
            left.insert(item);
    for (const ChildFacts& relation : table.type.children)
        for (iDBObject* child = object.GetChild(relation.id, 0); child;
             child = child->GetNextPeer(relation.id, &object))
            if (const StorageTable& children = StorageTable::Of(*child); OwnerOf(children, *child) == &object) {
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
    const bool isLastEdition = IsLastEdition(root);
    bool isNewEdition = false;
    database->AsOne([&] { // a listener may clear the tree
        for (const TypeFacts* type : OwnersFirst())
            if (type->section && type->saves == TypeFacts::Saves::All)
                isNewEdition |= NameItems(*type, root.GetChild(type->id->key), modifiedOnly, isLastEdition);
        if (!isNewEdition)
            return;
        root.SetIntAttribute("edition", ++m_edition);
        for (auto& [type, gone] : m_gone)
            gone.outdated.clear();
    });
}

bool ItemRegistry::NameItems(const TypeFacts& type, iStorageItem* section, bool modifiedOnly, bool isLastEdition)
{
    const StorageTable& table = StorageTable::Of(type);
    Gone& gone = m_gone[type.id->key];
    TakenNames taken(gone.deleted);
    std::vector<iDBObject*> others;
    ForObjects(m_database.GetObject(), *type.id, [&](iDBObject& object) {
        const SYS_String read = LastItemRead(object), last = LastItem(object);
        const SYS_String& item = isLastEdition && !gone.outdated.contains(last) ? last : read;
        if (IsLeftOut(table, object, ChildOf(section, item))) {
            gone.dropped.insert({read, last});
            gone.outdated.insert(last);
            SetItemRead(object, "");
        } else if (!item.empty() && (modifiedOnly || ChildOf(section, item)) && taken.Keep(item)) {
            SetItemSaved(object, item);
        } else {
            others.push_back(&object);
        }
    });

    // Any tree that was saved to may still hold such an item, also when another object has got the name since.
    for (const std::string& name : gone.dropped)
        if (iStorageItem* item = taken.Has(name) ? nullptr : ChildOf(section, name)) {
            if (item->IsInherited())
                gone.deleted.insert(name);
            item->Remove();
        }

    // What an earlier save has put into this tree stays where it is.
    std::erase_if(others, [&](const iDBObject* object) {
        const SYS_String item = LastItem(*object);
        return LastItemRead(*object).empty() && ChildOf(section, item) && taken.Take(item);
    });
    bool isNewEdition = false;
    for (iDBObject* object : others) {
        const SYS_String read = LastItemRead(*object), former = LastItem(*object);
        const bool isNamed = table.NameOf(*object).c_str()[0] != '\0';
        const SYS_String item = isNamed ? taken.TakeFree(LastingPath(table, *object), *object) : "";
        SetItemSaved(*object, item);
        isNewEdition |= !modifiedOnly && (gone.dropped.contains(item) || (!read.empty() && read != item));
        if (former != read && former != item)
            gone.dropped.insert(former);
    }

    // What a client has deleted gives way when it is sent again.
    for (const std::string& name : gone.recalled)
        if (iStorageItem* item = ChildOf(section, name); item && (IsDeleted(*item) || !taken.Has(name))) {
            const bool staysAway = item->IsInherited() && !taken.Has(name);
            item->Remove();
            if (!staysAway)
                continue;
            item->SetIntAttribute("deleted", 1);
            item->SetIntAttribute("recalled", 1);
        }
    return isNewEdition;
}

bool ItemRegistry::IsLastEdition(const iStorageItem& root) const
{
    return m_edition && root.GetIntAttribute("edition") == m_edition;
}

std::shared_ptr<ItemFinder> ItemRegistry::Finder(iStorageItem* root)
{
    std::shared_ptr<ItemFinder> finder = m_finder.lock();
    if (!finder) {
        m_finder = finder = std::make_shared<ItemFinder>(m_database.GetObject(), root);
        m_edition = std::max(m_edition, root ? root->GetIntAttribute("edition") : 0);
    }
    return finder;
}

} // namespace sdb
