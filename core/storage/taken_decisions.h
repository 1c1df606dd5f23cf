#pragma once

#include "core/storage/decided_items.h"
#include "core/storage/decisions.h"

namespace sdb {

// What users have decided on objects that clients and the library take away, from one load to the next. They may come
// again, as a finding that one run doesn't find.
class TakenDecisions {
public:
    TakenDecisions(ClientView& view, const DecisionDocument& document)
        : m_view(view), m_document(document), m_items(view, document.Root())
    {
    }
    TakenDecisions(const TakenDecisions&) = delete;

    // While the object is still whole: what belongs to it, or lists it, tells of it only now.
    void KeepWithOthers(iDBObject& object);
    void Leave(iDBObject& object) { m_items.Leave(object); }
    // An object that the host has deleted. It leaves after its parts, which tell of it.
    void Keep(const Deletions::Deletion& deletion) { m_items.Add(deletion, true); }
    void Leave(Deletions::Deletion& deletion);

private:
    void NumberSections();
    // Null where users have decided nothing.
    iStorageItem* DecidedItemOf(iDBObject& object);
    void Keep(iDBObject& object);
    void KeepPlace(iDBObject& object, const iDBObject& leaving);
    void KeepInLists(iDBObject& leaving, const ChildFacts& relation);

    ClientView& m_view;
    const DecisionDocument& m_document;
    DecidedItems m_items;
};

} // namespace sdb
