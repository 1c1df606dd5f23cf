#pragma once

#include "core/storage/decided_items.h"
#include "core/storage/decisions.h"
#include "platform/core/storage_tree.h"

namespace sdb {

class Storage;

// Whether a save of changes has made the whole document, so that each item says itself what it is about.
bool HasOnlyDecisions(const iStorageItem& root);

// What users have decided, as documents tell it. What is about objects that aren't there waits as it came, in a
// document of its own for each time that something was missing.
class DecisionDocuments {
public:
    DecisionDocuments(SDB_Database& design, Storage& storage) : m_design(design), m_storage(storage) {}

    void Clear();
    void Load(const iStorageItem& root);
    // Answers whether there is something now that a decision had been waiting for.
    bool LoadWaiting();
    void Save(iStorageItem& root);

    void WithdrawDeletion(const TypeFacts& type, const SYS_String& item);
    // While the object is still whole.
    void OnDeleted(iDBObject& object);

private:
    struct Document {
        std::shared_ptr<FormerUIDs> formerUIDs = std::make_shared<FormerUIDs>(); // those of one file are the same
        bool isLate = true; // then what users have decided meanwhile wins
        std::unique_ptr<qor_ns::SCL::cStorageTree> tree = std::make_unique<qor_ns::SCL::cStorageTree>();

        iStorageItem& Root() const { return *tree->GetRoot(); }
    };
    // What clients and the library have taken away since the last load.
    struct Taken {
        ClientView view;
        Document& document;
        std::shared_ptr<DecidedItems> items;
        std::unordered_set<const iDBObject*> objects;
    };

    ClientView View() const;
    void Replace(const Document& later);
    void KeepWithOthers(iDBObject& object);
    void Keep(iDBObject& object);
    void SaveWaiting(iStorageItem& root);
    void WriteUIDs(ClientView& view, iStorageItem& root) const;
    void WriteNumbering(const TypeFacts& type, ClientView& view, iStorageItem& section) const;
    bool IsReplaced(const Document& document, const TypeFacts& type, iStorageItem& item) const;

    SDB_Database& m_design;
    Storage& m_storage;
    std::vector<std::unique_ptr<Document>> m_waiting; // the latest first
    std::unique_ptr<Taken> m_taken;
    ClientView::Numberings m_formerNumberings;
};

} // namespace sdb
