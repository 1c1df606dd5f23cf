#pragma once

#include "core/storage/item_name.h"
#include "platform/core/name_index.h"
#include "platform/core/storage_item.h"
#include "schema/common/handle.h"

#include <deque>
#include <functional>
#include <map>
#include <optional>
#include <unordered_map>
#include <unordered_set>

namespace sdb {

using qor_ns::SCL::iStorageItem;

bool IsDeleted(const iStorageItem& item);
// Whether the item was written for one of several bearers of a name.
bool IsMarked(std::string_view item);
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
    // Among several of those, PairNamesakes chooses.
    iDBObject* Find(const TypeFacts& type, iStorageItem& item);
    // From now on the object is that of the item.
    void Assign(const TypeFacts& type, iDBObject& object, const SYS_String& item);

    // Null for an object that the tree says is deleted.
    iDBObject* Find(const Reference& reference) { return Resolve(reference, false); }
    iDBObject* FindOrMake(const Reference& reference) { return Resolve(reference, true); }
    // Null when the tree has none of the name.
    iStorageItem* Item(const TypeFacts& type, const SYS_String& name);

    // Whether it is being worked out just now which bearer of a name belongs to which item of the type.
    bool IsPairing(const TypeFacts& type) { return SectionOf(type).isPairing; }

    // What the former state of other objects stands in the way of is tried again at the end of the section, in order.
    void Postpone(std::function<void()> work) { m_postponed.push_back(std::move(work)); }
    void CatchUp();

    // Loading one object changes others: a pin its net's counts, a link both its ends. So the flag of the whole object
    // is set once more when the load ends.
    void SetModified(iDBObject& object, bool isModified);

private:
    using Bearers = std::multimap<std::string, iDBObject*>; // by name, the oldest first

    struct Section {
        iStorageItem* item = nullptr;
        // Objects may have gone or changed since they were entered.
        qor_ns::NameIndex<iDBObject, LoadedItemName> objects; // by item
        std::unordered_map<std::string, iDBObject*> saved;    // by marked item, those that were never loaded
        std::optional<Bearers> unclaimed;                     // made when the first bearer of a name won't do
        // The namesakes that were there before the load.
        std::optional<std::unordered_map<const iStorageItem*, cHandle>> pairs;
        std::unordered_set<const iDBObject*> paired;
        bool isPairing = false;
        std::optional<bool> hasDeletions;
    };

    Section& SectionOf(const TypeFacts& type);
    bool HasDeletions(const TypeFacts& type);
    iDBObject* ReadFrom(const TypeFacts& type, const SYS_String& item);
    iDBObject* SavedTo(const Reference& reference);
    iDBObject* PairedWith(const TypeFacts& type, const iStorageItem& item);
    void Pair(const TypeFacts& type, Section& section);
    bool IsTaken(const TypeFacts& type, const iDBObject& object, iStorageItem* section);
    bool IsFreeForName(const TypeFacts& type, const iDBObject& object, iStorageItem* section);
    iDBObject* Resolve(const Reference& reference, bool make);
    iDBObject* NextUnclaimed(const TypeFacts& type, const SYS_String& name, iStorageItem* section);
    iDBObject* Make(const TypeFacts& type, const SYS_String& name);

    qor_ns::SDBAIF::iDatabase* const m_database;
    iStorageItem* const m_root;
    std::unordered_map<const TypeFacts*, Section> m_sections;
    std::deque<std::pair<cHandle, bool>> m_modified;
    std::deque<std::function<void()>> m_postponed;
};

} // namespace sdb
