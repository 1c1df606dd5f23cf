#pragma once

#include "core/storage/decisions.h"
#include "core/storage/item_names.h"

namespace sdb {

// What a database keeps for its storage between one load or save and the next.
class Storage {
public:
    explicit Storage(SDB_Database& design) : m_design(design) {}
    Storage(const Storage&) = delete;

    void Clear();

    // A document that has nothing but decisions says itself what they are about, and all others speak of the design as
    // they hold it.
    void Load(iStorageItem& root);
    // Answers whether there is something now that a decision had been waiting for.
    bool LoadWaiting();
    void Save(iStorageItem& root, bool modifiedOnly);
    // For a save of single sections.
    void NameItems(iStorageItem& root, bool modifiedOnly);

    // That of the load or save that is running.
    std::shared_ptr<ItemFinder> Finder(iStorageItem* root);
    ItemNames& Names() const { return *m_names; }

    void RegisterDeletion(const TypeFacts& type, const SYS_String& item, bool isDeleted);
    void SaveDeleted(const TypeFacts& type, iStorageItem& root);

    Deletions deletions;

private:
    void LoadSections(iStorageItem& root);
    bool Load(const std::shared_ptr<Decisions>& decisions);
    void SaveDecisions(iStorageItem& root);
    void SaveSections(iStorageItem& root, bool modifiedOnly);

    SDB_Database& m_design;
    std::weak_ptr<ItemFinder> m_finder;
    std::vector<std::shared_ptr<Decisions>> m_waiting; // the latest first
    ItemNames m_itemsOfObjects;
    ItemNames* m_names = &m_itemsOfObjects;
};

} // namespace sdb
