#pragma once

#include "core/storage/finder.h"
#include "core/storage/object_item.h"
#include "platform/core/name_index.h"

#include <unordered_map>

namespace sdb {

// For a document that holds a whole design, or says what differs from one.
class DesignFinder final : public ItemFinder {
public:
    DesignFinder(qor_ns::SDBAIF::iDatabase& database, iStorageItem* root) : m_database(database), m_root(root) {}
    DesignFinder(const DesignFinder&) = delete;

    // The object that was last read from the item or saved to it, or else the one that matches it best.
    iDBObject* Find(const TypeFacts& type, iStorageItem& item);
    iDBObject* Find(const Reference& reference, bool make = false) override;
    iStorageItem* Item(const TypeFacts& type, const SYS_String& name) override;
    // Whether an object is to be made for an item that has none.
    bool Makes(const StorageTable& table, iStorageItem& item);

    // Without those that setters have made during the load.
    iDBObject* Known(const TypeFacts& type, const SYS_String& item) { return SectionOf(type).objects.Find(item); }
    // Whether no item of the document is that of the object.
    bool IsFree(const iDBObject& object);
    // From now on the object is that of the item.
    void Assign(const TypeFacts& type, iDBObject& object, const SYS_String& item);

private:
    struct Section {
        iStorageItem* item = nullptr;
        // Objects may have gone or changed since they were entered.
        qor_ns::NameIndex<iDBObject, LastItem> objects; // by item
    };

    Section& SectionOf(const TypeFacts& type);
    iDBObject* FindNameless(const StorageTable& table, iStorageItem& item);

    qor_ns::SDBAIF::iDatabase& m_database;
    iStorageItem* const m_root;
    std::unordered_map<const TypeFacts*, Section> m_sections;
};

} // namespace sdb
