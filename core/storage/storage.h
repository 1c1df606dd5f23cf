#pragma once

#include "core/storage/decision_documents.h"

#include <unordered_map>

namespace sdb {

class DesignFinder;

// What a database keeps for its storage between one load or save and the next.
class Storage {
public:
    explicit Storage(SDB_Database& design) : decisions(design, deletions), m_design(design) {}
    Storage(const Storage&) = delete;

    void Clear();
    // That of the load that is running, or a new one.
    std::shared_ptr<DesignFinder> Finder(iStorageItem* root);
    // Null when there is none.
    std::shared_ptr<DesignFinder> PresentFinder() const { return m_finder.lock(); }

    Deletions deletions;
    DecisionDocuments decisions;
    Renamings renamings;                                        // that other objects stood in the way of
    std::unordered_map<const TypeFacts*, bool> haveLastingUIDs; // from clients, as the host has said in this session
    bool savesChanges = false; // into documents that may still have the items of what has gone since
    bool isClearing = false;   // so nothing is kept of what goes

private:
    SDB_Database& m_design;
    std::weak_ptr<DesignFinder> m_finder;
};

} // namespace sdb
