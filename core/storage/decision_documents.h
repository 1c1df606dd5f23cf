#pragma once

#include "core/storage/taken_decisions.h"

#include <array>
#include <list>
#include <memory>

namespace sdb {

// Whether a save of changes has made the whole document, so that each item says itself what it is about.
bool HasOnlyDecisions(const iStorageItem& root);

// What users have decided, as documents tell it. What is about objects that aren't there waits as it came, in a
// document of its own for each time that something was missing.
class DecisionDocuments {
public:
    DecisionDocuments(SDB_Database& design, Deletions& deletions) : m_design(design), m_deletions(deletions) {}

    void Clear();
    // Waits like the others at first.
    void Load(const iStorageItem& root);
    // Answers whether there is something now that a decision had been waiting for. What that renames is still to do.
    bool LoadWaiting(Renamings& renamings);
    void Save(iStorageItem& root);

    void WithdrawDeletion(const TypeFacts& type, const SYS_String& path);
    // While the object is still whole.
    void OnDeleted(iDBObject& object);
    // A client takes away what the host has deleted.
    void OnDeletedAgain(const TypeFacts& type, std::int64_t uid) { KeepDeletions(type, uid); }
    // What waits for one of the host's own, which the host deletes.
    void ForgetOwn(const iDBObject& object);

    OwnKeys ownKeys;
    bool isFromFile = false; // the session has begun with a whole design

private:
    ClientView View();
    void TakeBack();
    void EndTaken();
    TakenDecisions& Taken(bool isOfThisSession = true);
    // What the host has deleted of an object, and the object itself.
    void KeepDeletions(const TypeFacts& type, std::int64_t uid);
    void Replace(const DecisionDocument& later);
    void SaveWaiting(ClientView& view, iStorageItem& root);
    void ListUIDs(ClientView& view, iStorageItem& root);

    SDB_Database& m_design;
    Deletions& m_deletions;
    std::list<DecisionDocument> m_waiting;                  // the latest first
    std::optional<ClientView> m_lastLoad;                   // from which clients take away
    std::array<std::unique_ptr<TakenDecisions>, 2> m_taken; // into the first ones: by whether it is of this session
    std::unordered_map<const TypeFacts*, std::unordered_set<std::string>> m_withdrawn; // paths of deletions
    FormerNumberings m_former;
    std::unordered_map<const TypeFacts*, UIDList> m_saved; // become the former ones once what waits has been tried
};

} // namespace sdb
