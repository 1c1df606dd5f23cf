#pragma once

#include "core/storage/decided_objects.h"
#include "core/storage/finder.h"
#include "core/storage/numberings.h"
#include "schema/common/storage/table.h"

#include <unordered_set>

namespace sdb {

// What users have decided, as one document tells it, while that is loaded. What it is about may come later, so its
// items make nothing that clients send, but wait for it.
class Decisions final : public ItemFinder {
public:
    // What users have decided meanwhile wins over a late document.
    Decisions(SDB_Database& design, Numberings& numberings, iStorageItem& root, bool isLate)
        : m_design(design), m_numberings(numberings), m_root(root), m_isLate(isLate)
    {
    }

    // Makes those that the host had made. Answers whether the document has something to say to any.
    bool FindObjects();
    // Copies what is about objects that haven't been found, or names them, and what tells which ones these are.
    void CopyWaiting(iStorageItem& to);

    iDBObject* Find(const TypeFacts& type, iStorageItem& item) override;
    iDBObject* Find(const Reference& reference, bool make = false) override;
    iStorageItem* Item(const TypeFacts& type, const SYS_String& name) override { return ItemIn(m_root, type, name); }
    bool Waits(const StorageTable::Entry& relation, iStorageItem& child) override;
    bool Makes(const StorageTable&, iStorageItem&) override { return false; }
    void Assign(const TypeFacts& type, iDBObject& object, iStorageItem& item) override;
    bool Spares(const Handle& object, const DBUID* id) const override;

private:
    // How many objects a relation names: those that are there, that may still come, and that never will.
    struct Named {
        int there = 0, awaited = 0, gone = 0;
    };

    void Search(const TypeFacts& type);
    std::vector<Sought> Read(const StorageTable& table, iStorageItem& section) const;
    void FindOwner(const StorageTable& table, Sought& sought);
    bool IsDue(const StorageTable& table, iStorageItem& item);
    bool IsReplaced(const StorageTable& table, iStorageItem& item) const;

    bool MayCome(const Reference& named);
    Named Count(const StorageTable::Entry& relation, iStorageItem& child, bool isOwnerThere);
    iStorageItem& CopyHead(const TypeFacts& type, iStorageItem& item, iStorageItem& to);
    void CopyChild(const StorageTable& table, iStorageItem& item, iStorageItem& child, iStorageItem& to);

    SDB_Database& m_design;
    Numberings& m_numberings;
    iStorageItem& m_root;
    const bool m_isLate;
    std::unordered_map<const iStorageItem*, cHandle> m_objects;
    std::unordered_set<const iStorageItem*> m_toMake;
    std::unordered_set<const TypeFacts*> m_searched;
};

} // namespace sdb
