#pragma once

#include "platform/core/storage_item.h"
#include "schema/common/handle.h"

#include <deque>
#include <map>
#include <optional>
#include <unordered_map>

namespace sdb {

using qor_ns::SCL::iStorageItem;

bool IsDeleted(const iStorageItem& item);
// The name by which the object of an item is sought.
SYS_String SoughtName(iStorageItem& item);

// Finds the objects that the items of one tree stand for, as long as a load lasts.
class ItemFinder {
public:
    // How one item speaks of the object of another.
    struct Reference {
        const TypeFacts& type;
        SYS_String name;
        SYS_String item;
        int level;
    };

    // Without a root, only the objects are known that have been loaded before.
    ItemFinder(qor_ns::SDBAIF::iDatabase* database, iStorageItem* root) : m_database(database), m_root(root) {}
    ItemFinder(const ItemFinder&) = delete;
    ~ItemFinder();

    // The object that was read from the item or made for it, or else one of its name that has no other item there.
    iDBObject* Find(const TypeFacts& type, iStorageItem& item);
    // From now on the object is that of the item.
    void Assign(const TypeFacts& type, iDBObject& object, const SYS_String& item);

    // Null for an object that the tree says is deleted.
    iDBObject* FindOrMake(const Reference& reference);
    // Null when the tree has none of the name.
    iStorageItem* Item(const TypeFacts& type, const SYS_String& name);

    // Loading one object changes others: a pin its net's counts, a link both its ends. So the flag of the whole object
    // is set once more when the load ends.
    void SetModified(iDBObject& object, bool isModified);

private:
    using Bearers = std::multimap<std::string, iDBObject*>; // by name, the oldest first

    struct Section {
        iStorageItem* item = nullptr;
        // Objects may have gone or changed since they were entered.
        std::unordered_map<std::string, iDBObject*> objects; // by item
        std::optional<Bearers> unclaimed;                    // made when the first bearer of a name won't do
    };

    Section& SectionOf(const TypeFacts& type);
    iDBObject* ReadFrom(const TypeFacts& type, const SYS_String& item);
    iDBObject* NextUnclaimed(const TypeFacts& type, const SYS_String& name, iStorageItem* section);
    iDBObject* Make(const TypeFacts& type, const SYS_String& name);

    qor_ns::SDBAIF::iDatabase* const m_database;
    iStorageItem* const m_root;
    std::unordered_map<const TypeFacts*, Section> m_sections;
    std::deque<std::pair<cHandle, bool>> m_modified;
};

} // namespace sdb
