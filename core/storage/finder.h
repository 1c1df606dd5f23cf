#pragma once

#include "core/storage/item_name.h"
#include "platform/core/name_index.h"
#include "platform/core/storage_item.h"
#include "schema/common/handle.h"

#include <deque>
#include <functional>
#include <optional>
#include <unordered_map>

namespace sdb {

bool IsDeleted(const iStorageItem& item);

// Finds the objects that the items of one tree stand for, as long as a load lasts.
class ItemFinder {
public:
    // Without a root, only the objects are known that have been loaded before.
    ItemFinder(qor_ns::SDBAIF::iDatabase* database, iStorageItem* root) : m_database(database), m_root(root) {}
    ItemFinder(const ItemFinder&) = delete;

    // The object that was last read from the item or saved to it, or else the one that MatchItems gives it.
    iDBObject* Find(const TypeFacts& type, iStorageItem& item);
    // Without those that setters have made during the load.
    iDBObject* Known(const TypeFacts& type, const SYS_String& item) { return SectionOf(type).objects.Find(item); }
    // Whether no item of the tree is that of the object.
    bool IsFree(const iDBObject& object);
    // From now on the object is that of the item.
    void Assign(const TypeFacts& type, iDBObject& object, const SYS_String& item);

    // Null for one that the tree says is deleted, unless it is still there.
    iDBObject* Find(const Reference& reference, bool make = false);
    // Null when the tree has none of the name.
    iStorageItem* Item(const TypeFacts& type, const SYS_String& name);

    // What an item tells of its object's owner, in a parent's item or by its own name.
    std::optional<Reference> OwnerIn(const StorageTable& table, iStorageItem& item);
    // Whether the item's name tells of an owner that neither the tree nor the design has.
    bool HasLostOwner(const StorageTable& table, iStorageItem& item);

    // What the former state of other objects stands in the way of is tried again at the end of the section, in order.
    void Postpone(std::function<void()> work) { m_postponed.push_back(std::move(work)); }
    void CatchUp();

private:
    struct Section {
        iStorageItem* item = nullptr;
        // Objects may have gone or changed since they were entered.
        qor_ns::NameIndex<iDBObject, LastItem> objects; // by item
    };

    Section& SectionOf(const TypeFacts& type);
    iDBObject* FindNameless(const StorageTable& table, iStorageItem& item);

    qor_ns::SDBAIF::iDatabase* const m_database;
    iStorageItem* const m_root;
    std::unordered_map<const TypeFacts*, Section> m_sections;
    std::deque<std::function<void()>> m_postponed;
};

} // namespace sdb
