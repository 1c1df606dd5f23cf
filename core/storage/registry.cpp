#include "core/storage/registry.h"

#include "core/storage/attributes.h"
#include "core/storage/finder.h"
#include "core/storage/item_name.h"
#include "schema/common/storage/table.h"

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

bool IsInherited(const iDBObject& object)
{
    bool isInherited = false;
    object.GetFlag(&DBUID_Inherited, WholeObject, isInherited);
    return isInherited;
}

// An inherited item has to be overridden, or the attribute would come back under its former owner.
bool IsLeftOut(const iDBObject& object, iStorageItem* section)
{
    if (!IsTransientAttribute(object) || IsInherited(object))
        return false;
    const iStorageItem* const item = ChildOf(section, ItemName(object));
    return !item || !item->IsInherited();
}

// The names of the items in one section.
class TakenNames {
public:
    explicit TakenNames(const std::set<std::string>& deleted) : m_deleted(deleted) {}

    bool Has(const std::string& name) const { return m_taken.contains(name); }
    void Keep(const std::string& name) { m_taken.insert(name); }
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
        const SYS_String name = LoadedItemName(object);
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

void ItemRegistry::OnDeleted(const iDBObject& object)
{
    const bool isInherited = IsInherited(object);
    SYS_String item = ItemName(object);
    if (isInherited && item.empty())
        item = StoredName(object);
    if (item.empty())
        return;
    Gone& gone = m_gone[object.GetTypeID()->key];
    (isInherited ? gone.deleted : gone.dropped).insert(item);
}

void ItemRegistry::NameItems(iStorageItem& root)
{
    iDatabase* const database = m_database.GetObject();
    if (!database)
        return;
    database->AsOne([&] { // a listener may clear the tree
        for (const TypeFacts* type : AllTypes)
            if (type->section && type->saves == TypeFacts::Saves::All)
                NameItems(*type, root.GetChild(type->id->key));
    });
}

void ItemRegistry::NameItems(const TypeFacts& type, iStorageItem* section)
{
    Gone& gone = m_gone[type.id->key];
    TakenNames taken(gone.deleted);
    std::vector<iDBObject*> unloaded;
    ForObjects(m_database.GetObject(), *type.id, [&](iDBObject& object) {
        if (IsAttribute(type) && IsLeftOut(object, section)) {
            if (const SYS_String former = ItemName(object); !former.empty()) {
                gone.dropped.insert(former);
                SetLoadedItemName(object, "");
            }
        } else if (const SYS_String item = LoadedItemName(object); item.empty()) {
            unloaded.push_back(&object);
        } else {
            taken.Keep(item);
        }
    });

    // Any tree that was saved to may still hold such an item, also when another object has got the name since.
    std::erase_if(gone.dropped, [&](const std::string& name) { return taken.Has(name); });
    for (const std::string& name : gone.dropped)
        if (iStorageItem* item = ChildOf(section, name)) {
            if (item->IsInherited())
                gone.deleted.insert(name);
            item->Remove();
        }

    // What an earlier save has put into this tree stays where it is.
    std::erase_if(unloaded, [&](const iDBObject* object) {
        const SYS_String item = ItemName(*object);
        return ChildOf(section, item) && taken.Take(item);
    });
    const StorageTable& table = StorageTable::Of(type);
    for (iDBObject* object : unloaded) {
        const std::string name = table.NameOf(*object).c_str(); // that of an item ends at a zero byte
        const SYS_String item = name.empty() ? name : taken.TakeFree(name, *object);
        const SYS_String former = ItemName(*object);
        if (item == former)
            continue;
        if (!former.empty())
            gone.dropped.insert(former);
        SetSavedItemName(*object, item);
    }
}

std::shared_ptr<ItemFinder> ItemRegistry::Finder(iStorageItem* root)
{
    std::shared_ptr<ItemFinder> finder = m_finder.lock();
    if (!finder)
        m_finder = finder = std::make_shared<ItemFinder>(m_database.GetObject(), root);
    return finder;
}

} // namespace sdb
