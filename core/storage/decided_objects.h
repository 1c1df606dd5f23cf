#pragma once

#include "core/storage/client_view.h"
#include "platform/core/storage_tree.h"

namespace sdb {

// What users have decided, or what of that still waits.
struct DecisionDocument {
    iStorageItem& Root() const { return *tree.GetRoot(); }
    // Null when the document has none of the name.
    iStorageItem* Item(const Reference& object) const { return ItemIn(Root(), object.type, object.item); }
    // Visits the item, then that of what its object belongs to, and so on, until a visit answers true. Answers whether
    // one did.
    template <class Visit> bool AnyUpwards(const TypeFacts& type, iStorageItem& item, Visit visit) const;

    const qor_ns::SCL::cStorageTree tree;
    bool isLate = true;           // then what users have decided meanwhile wins
    bool isOfThisSession = false; // made since it began. What was deleted is away only from the next one on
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

template <class Visit> bool DecisionDocument::AnyUpwards(const TypeFacts& type, iStorageItem& item, Visit visit) const
{
    const TypeFacts* each = &type;
    iStorageItem* told = &item;
    for (int number = 0; told && number < 50; ++number) { // in a damaged file, something may belong to itself
        if (visit(*each, *told))
            return true;
        const auto owner = OwnerTold(StorageTable::Of(*each), *told);
        told = owner ? Item(*owner) : nullptr;
        each = owner ? &owner->type : nullptr;
    }
    return false;
}

// Which objects the items of a document mean. All are found before what is decided changes any of them.
class DecidedObjects {
public:
    DecidedObjects(ClientView& view, const DecisionDocument& document) : m_view(view), m_document(document) {}

    // Those that clients have sent.
    void FindSent();
    // All others, such as those that the host had made. What of these isn't there is made.
    void FindOwn();
    // Null while the object isn't there.
    iDBObject* Of(const iStorageItem& item) const;
    iDBObject* Of(const Reference& reference);

private:
    struct Sought;
    class Search;

    void Find(const TypeFacts& type);
    bool IsSought(const StorageTable& table, iStorageItem& item);
    Sought Read(const StorageTable& table, iStorageItem& item);
    // Whether clients still know the object by what the item tells.
    bool IsOfPath(const Sought& sought) const;
    std::string NameWithin(const Reference& owner, const std::string& name) const;
    bool HasLastingUID(const TypeFacts& type, iStorageItem& item) const;
    iDBObject* Make(const TypeFacts& type, iStorageItem& item);

    ClientView& m_view;
    const DecisionDocument& m_document;
    std::unordered_map<const iStorageItem*, cHandle> m_objects;
    std::unordered_set<const iDBObject*> m_assigned; // each is that of one item
    std::unordered_set<const TypeFacts*> m_searched; // first for what clients have sent, then for the host's own
    bool m_areSentFound = false;
};

} // namespace sdb
