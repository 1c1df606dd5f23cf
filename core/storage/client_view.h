#pragma once

#include "core/storage/deletions.h"
#include "core/storage/own_keys.h"
#include "core/storage/uid_list.h"

#include <span>
#include <unordered_set>
#include <vector>

class SDB_Database;

namespace sdb {

// By type, how clients had numbered its objects at the last save of decisions.
struct FormerNumbering {
    SYS_String checksum;
    UIDList uids;
    UIDList uidsOfLoad;      // at the end of the last load from which clients have taken what is decided on
    std::int64_t latest = 0; // the number of the latest object at the end of the last load
};
using FormerNumberings = std::unordered_map<const TypeFacts*, FormerNumbering>;

// The design as clients know it when a load or save of decisions begins, with what the host has deleted of it.
class ClientView {
public:
    ClientView(SDB_Database& design, Deletions& deletions, OwnKeys& ownKeys, FormerNumberings& former)
        : design(design), deletions(deletions), ownKeys(ownKeys), former(former)
    {
    }

    struct Known {
        std::size_t key;   // of the path
        iDBObject* object; // null when the host has deleted it
        bool isSent;       // by clients: neither the host's own, nor deleted by a client, too
        bool IsOwn() const { return object && !isSent; }
    };
    using Namesakes = std::span<const Known>;

    // The same for all that clients call alike within one owner, also once they have taken that away. Of a name that
    // begins with that of the owner, the rest counts.
    std::size_t PathKey(std::string_view name, const ClientObject& owner);
    // What clients call alike within one owner, in the order of the objects. The host's own stand behind.
    Namesakes Called(const TypeFacts& type, std::size_t key);
    // Whether clients call several alike.
    bool AreSeveralCalled(const TypeFacts& type, std::size_t key);
    // Whether something that clients call so is there or may come again.
    bool MayBeCalled(const TypeFacts& type, std::size_t key);
    // Whether the host has deleted what the object belonged to, maybe with others between them.
    bool IsOfDeleted(iDBObject& part) const;
    // The object of a key, or null.
    iDBObject*& OfKey(const TypeFacts& type, const SYS_String& key);

    // The UIDs that clients have given the objects of a type.
    struct Numbering {
        std::vector<std::int64_t> uids;
        SYS_String checksum; // the same as long as all objects have the same paths and UIDs, on all machines
    };
    const Numbering& NumberingOf(const TypeFacts& type);
    // What tells in a later session whether UIDs still stand for the same objects.
    void WriteNumbering(const TypeFacts& type, iStorageItem& section);

    SDB_Database& design;
    Deletions& deletions;
    OwnKeys& ownKeys;
    FormerNumberings& former;                    // a design from files alone still has them
    std::unordered_set<const iDBObject*> doomed; // a document that is being loaded deletes them
    bool isOfLastLoad = false;                   // without what has come since
    // What clients have taken away since the view began, by UID.
    std::unordered_map<const TypeFacts*, std::unordered_map<std::int64_t, Deletions::Deletion>> gone;

private:
    template <class Visit> void ForKnown(const TypeFacts& type, Visit visit);
    bool IsFromFiles(const TypeFacts& type) const;
    // As clients know it, also after they have taken it away.
    SYS_String NameOf(const ClientObject& object);

    std::unordered_map<const TypeFacts*, std::vector<Known>> m_objects; // by key
    std::unordered_map<const TypeFacts*, std::unordered_map<std::string, iDBObject*>> m_keys;
    std::unordered_map<const TypeFacts*, Numbering> m_numberings;
};

} // namespace sdb
