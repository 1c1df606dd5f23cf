#pragma once

#include "core/storage/deletions.h"

#include <unordered_map>

class SDB_Database;

namespace sdb {

// What a section of decisions tells of the UIDs that clients have given the objects of its type. Where these last, it
// lists them. Else it has a "numbering": the same as long as clients give all objects the same paths and UIDs.
class Numberings {
public:
    Numberings(const SDB_Database& design, Deletions& deletions) : m_design(design), m_deletions(deletions) {}

    void Write(const TypeFacts& type, iStorageItem& section);
    // Whether clients still give the objects the UIDs that they had.
    bool AreKept(const TypeFacts& type, const iStorageItem& section);
    // Whether the object was there when the section was written, be it under another name.
    bool Had(const iStorageItem& section, const iDBObject& object) const;

private:
    using Visit = std::function<void(const std::string& name, std::int64_t uid, const ClientOwner& owner)>;
    void ForObjects(const TypeFacts& type, const Visit& visit) const;
    const std::string& Of(const TypeFacts& type);

    const SDB_Database& m_design;
    Deletions& m_deletions;
    std::unordered_map<const TypeFacts*, std::string> m_known;
};

} // namespace sdb
