#pragma once

#include "core/storage/decision_documents.h"

#include <unordered_set>

namespace sdb {

// What a database keeps for its storage between one load or save and the next.
class Storage {
public:
    explicit Storage(SDB_Database& design) : decisions(design, *this), m_design(design) {}
    Storage(const Storage&) = delete;

    void Clear();

    // A document that has nothing but decisions says itself what they are about, and all others speak of the design as
    // they hold it.
    void Load(iStorageItem& root);
    void Save(iStorageItem& root, bool modifiedOnly);
    // For a save of single sections.
    void NameItems(iStorageItem& root, bool modifiedOnly);

    // With the finder of the document's kind.
    void LoadSections(iStorageItem& root, ItemFinder& finder);
    // That of the load that is running.
    std::shared_ptr<ItemFinder> Finder(iStorageItem* root);

    void RegisterDeletion(const TypeFacts& type, const SYS_String& item, bool isDeleted);
    void OnDeleted(iDBObject& object);
    void SaveDeleted(const TypeFacts& type, iStorageItem& root);

    Deletions deletions;
    DecisionDocuments decisions;
    std::unordered_set<const TypeFacts*> withLastingUIDs; // from clients, as the host says

private:
    SDB_Database& m_design;
    std::weak_ptr<ItemFinder> m_finder;
};

} // namespace sdb
