#pragma once

#include "core/storage/decided_items.h"
#include "core/storage/decided_objects.h"
#include "core/storage/finder.h"
#include "platform/core/storage_tree.h"

#include <unordered_set>

namespace sdb {

// Whether a save of changes has made the whole document, so that each item says itself what it is about.
bool HasOnlyDecisions(const iStorageItem& root);

// What users have decided, as one document tells it. What it is about may come later, so its items make nothing that
// clients send, but wait for it.
class Decisions final : public ItemFinder {
public:
    Decisions(SDB_Database& design, const iStorageItem& root);
    Decisions(const Decisions&) = delete;

    iStorageItem& Root() const { return *m_tree.GetRoot(); }
    // Answers whether any objects have come for which something waits.
    bool FindObjects();
    // Once the sections have been loaded: leaves only what still waits. Answers whether there is anything.
    bool Settle();
    // Leaves it to the host or to a later document to tell of the item's object.
    void Withdraw(const TypeFacts& type, const SYS_String& item);
    void Withdraw(const Decisions& later);

    // Writes what still waits, unless users have decided otherwise meanwhile.
    void Save(DecidedItems& items);

    iDBObject* Find(const TypeFacts& type, iStorageItem& item) override;
    iDBObject* Find(const Reference& reference, bool make = false) override;
    iStorageItem* Item(const TypeFacts& type, const SYS_String& name) override;
    bool IsPatient() const override { return true; }
    bool Makes(const StorageTable&, iStorageItem&) override { return false; }
    void Assign(const TypeFacts& type, iDBObject& object, iStorageItem& item) override;
    bool Spares(const Handle& object, const DBUID* id) const override;

private:
    iStorageItem* SectionOf(const TypeFacts& type) const;
    template <class Visit> void ForItems(Visit visit) const;
    void Search();
    void Search(const TypeFacts& type);
    std::vector<Sought> Read(const StorageTable& table, iStorageItem& section) const;
    void FindOwner(const StorageTable& table, Sought& sought);
    bool SaysNothing(iStorageItem& item) const;
    bool IsDue(const StorageTable& table, iStorageItem& item);
    bool Waits(const StorageTable& table, iStorageItem& child);

    bool IsPassing(const TypeFacts& type, iStorageItem& item) const;
    SYS_String NameIn(DecidedItems& items, const Reference& reference);
    void Copy(const StorageTable& table, iStorageItem& from, iStorageItem& to, DecidedItems& items);

    SDB_Database& m_design;
    const qor_ns::SCL::cStorageTree m_tree;
    std::unordered_map<const iStorageItem*, cHandle> m_objects;
    std::unordered_set<const iStorageItem*> m_begun;  // those that have been loaded
    std::unordered_set<const iStorageItem*> m_done;   // and those that have nothing more to say
    std::unordered_set<const iStorageItem*> m_toMake; // whose objects the host had made
    std::unordered_map<const TypeFacts*, UIDs> m_uids;
    UIDs m_ofMostTypes = UIDs::Unknown;
    std::unordered_set<const TypeFacts*> m_searched;             // this time
    std::unordered_map<const iStorageItem*, SYS_String> m_saved; // what the items are called in the latest document
    bool m_isLate = false;
};

} // namespace sdb
