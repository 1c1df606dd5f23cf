#pragma once

#include "core/storage/decided_objects.h"
#include "core/storage/finder.h"
#include "platform/core/storage_tree.h"

#include <unordered_set>

namespace sdb {

// By type, those that there were when decisions on the objects were saved.
using FormerUIDs = std::unordered_map<const TypeFacts*, UIDList>;

// What users have decided, or what of that still waits.
struct DecisionDocument {
    // Those of one file are the same.
    explicit DecisionDocument(std::shared_ptr<FormerUIDs> former = std::make_shared<FormerUIDs>()) : formerUIDs(former)
    {
    }
    iStorageItem& Root() const { return *tree.GetRoot(); }
    const UIDList& FormerUIDsOf(const TypeFacts& type) const;

    const std::shared_ptr<FormerUIDs> formerUIDs;
    const qor_ns::SCL::cStorageTree tree;
    bool isLate = true; // then what users have decided meanwhile wins
};

// Visits the items, each with its type.
template <class Visit> void ForItems(iStorageItem& root, Visit visit)
{
    ForSections(root, [&](const TypeFacts& type, iStorageItem& section) {
        ForChildren(section, [&](iStorageItem& item) { visit(type, item); });
    });
}
// Whether an item makes no object, so that it may be there only for others to speak of.
bool IsReference(const iStorageItem& item);
// The object within which the name of the item's object counts.
std::optional<Reference> OwnerTold(const StorageTable& table, const iStorageItem& item);

// One document while it is loaded. What it is about may come later, so its items make nothing that clients send, but
// wait for it.
class Decisions final : public ItemFinder {
public:
    Decisions(ClientView& view, const DecisionDocument& document) : document(document), m_view(view) {}

    // Those that clients have sent.
    void FindSent();
    // Those that the host had made. What isn't there is made.
    void FindOwn();
    // Whether the document has something to say to any object.
    bool HasDue();
    // Tells the objects what is decided on them.
    void Apply();
    bool IsThere(const iStorageItem& item) const
    {
        const auto found = m_objects.find(&item);
        return found != m_objects.end() && found->second.IsValid();
    }
    // How many objects a relation names: those that are there, that may still come, and that never will. What users
    // have taken out of a list isn't there.
    struct Named {
        int there = 0, awaited = 0, gone = 0;
    };
    Named Count(const StorageTable::Entry& relation, iStorageItem& child, bool isOwnerThere);

    iDBObject* Find(const Reference& reference, bool make = false) override;
    iStorageItem* Item(const TypeFacts& type, const SYS_String& name) override
    {
        return ItemIn(document.Root(), type, name);
    }
    bool Waits(const StorageTable::Entry& relation, iStorageItem& child) override;
    bool Spares(const Handle& object, const DBUID* id) const override;

    const DecisionDocument& document;

private:
    void Search(const TypeFacts& type);
    iDBObject* Make(const TypeFacts& type, iStorageItem& item);
    Sought Read(const StorageTable& table, iStorageItem& item);
    std::string NameWithin(const Reference& owner, const std::string& name);
    bool HasLastingUID(const TypeFacts& type, const iStorageItem& item);
    bool IsDue(const StorageTable& table, iStorageItem& item);
    bool IsToTakeOut(const StorageTable::Entry& relation, const iDBObject& object, iStorageItem& child);

    ClientView& m_view;
    std::unordered_map<const iStorageItem*, cHandle> m_objects;
    std::unordered_set<const iDBObject*> m_taken;    // each is that of one item
    std::unordered_set<const TypeFacts*> m_searched; // first for what clients have sent, then for the host's own
    bool m_areSentFound = false;
};

} // namespace sdb
