#pragma once

#include "core/storage/decided_objects.h"
#include "core/storage/finder.h"

namespace sdb {

// One document while it is loaded. What it is about may come later, so its items make nothing that clients send, but
// wait for it.
class Decisions final : public ItemFinder {
public:
    Decisions(ClientView& view, const DecisionDocument& document)
        : document(document), objects(view, document), m_design(view.design)
    {
    }

    // Tells the objects what is decided on them. Answers whether there was anything.
    bool Apply();
    // Copies what still waits: what is about objects that aren't there, or names them, and what tells which ones these
    // are.
    void CopyRest(iStorageItem& to, bool isForFile = false);

    iDBObject* Find(const Reference& reference, bool /*make*/ = false) override { return objects.Of(reference); }
    iStorageItem* Item(const TypeFacts& type, const SYS_String& name) override
    {
        return ItemIn(document.Root(), type, name);
    }
    bool Waits(const StorageTable::Entry& relation, iStorageItem& child) override;
    bool HasOnlyDecisions() const override { return true; }
    bool IsLate() const override { return document.isLate; }

    const DecisionDocument& document;
    DecidedObjects objects;

private:
    // How many objects a relation names: those that are there, that may still come, and that never will. What users
    // have taken out of a list isn't there.
    struct Named {
        int there = 0, awaited = 0, gone = 0;
    };
    Named Count(const StorageTable::Entry& relation, iStorageItem& child, bool isOwnerThere);
    bool IsDue(const StorageTable& table, iStorageItem& item);
    bool TakesOut(const StorageTable::Entry& relation, iDBObject& object, iStorageItem& child);

    iStorageItem& CopyHead(const TypeFacts& type, iStorageItem& item);
    void CopyHeadOf(const Reference& reference);
    void CopyRelation(const TypeFacts& type, const StorageTable::Entry& relation, iStorageItem& item,
                      iStorageItem& child);

    SDB_Database& m_design;
    iStorageItem* m_rest = nullptr; // while that is copied
    bool m_isForFile = false;       // which may be read in another session
};

} // namespace sdb
