#pragma once

#include "core/storage/finder.h"
#include "core/storage/item_names.h"
#include "platform/core/storage_tree.h"

#include <unordered_set>

namespace sdb {

// Whether a save of changes has made the whole document, so that each item says itself what it is about.
bool HasOnlyDecisions(const iStorageItem& root);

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
    ItemNames& Names();

    void RegisterDeletion(const TypeFacts& type, const SYS_String& item, bool isDeleted);
    void OnDeleted(iDBObject& object);
    void SaveDeleted(const TypeFacts& type, iStorageItem& root);

    Deletions deletions;
    std::unordered_set<const TypeFacts*> withLastingUIDs; // from clients, as the host says

private:
    // What still waits of a document of decisions.
    struct Waiting {
        std::unique_ptr<qor_ns::SCL::cStorageTree> tree = std::make_unique<qor_ns::SCL::cStorageTree>();
        bool isLate = true;  // then what users have decided meanwhile wins
        bool isOpen = false; // for what clients take away

        iStorageItem& Root() const { return *tree->GetRoot(); }
    };
    void LoadSections(iStorageItem& root);
    void LoadDecisions(iStorageItem& root);
    void KeepDecisions(iDBObject& object);
    void SaveDecisions(iStorageItem& root);
    void SaveSections(iStorageItem& root, bool modifiedOnly);

    SDB_Database& m_design;
    std::weak_ptr<ItemFinder> m_finder;
    std::vector<Waiting> m_waiting; // the latest first
    ItemNames m_itemsOfObjects;
    std::weak_ptr<ItemNames> m_names; // of the decisions that are being saved
};

} // namespace sdb
