#pragma once

#include "core/storage/client_view.h"
#include "core/storage/item_names.h"

namespace sdb {

// The items of a document that has nothing but decisions. Each says itself what it is about: by the path that clients
// know and by the UID, or by its key.
class DecidedItems final : public ItemNames {
public:
    DecidedItems(ClientView& view, iStorageItem& root) : m_view(view), m_root(root) {}

    // Makes the item if there is none yet. Empty for an object that no later session could find.
    SYS_String Of(iDBObject& object) override;
    bool AreListsWhole() const override { return false; }
    // What users have decided on the object.
    void Write(Handle& object);
    // What a user has moved out of it goes on telling of it.
    void Leave(iDBObject& object);
    void Leave(const Deletions::Deletion& deletion) { m_names.erase(&deletion); }
    // Of the objects that the host has deleted. One that a client has sent again may be spoken of by now: then a user
    // counts on it.
    void AddDeletions();
    // Once a client takes the object away, too, it is told by the path that it had when it was deleted.
    void Add(const Deletions::Deletion& deletion, bool isTaken = false);

private:
    // What an item says of its object.
    struct Name {
        const TypeFacts& type;
        std::string name;
        std::optional<std::int64_t> uid; // stands in the item's name only where that is needed
        SYS_String key;                  // of what no client has sent
        bool isSent;
        ClientObject owner;
        bool hadNamesakes;    // as the item of a file tells, which lacks what users have deleted
        bool isBeside = true; // one of its path, as whatever has that after a deletion
    };
    SYS_String NameItem(iDBObject& object);
    SYS_String Of(const ClientObject& owner);
    SYS_String Of(const Deletions::Deletion& deletion);
    SYS_String Make(const Name& name);

    ClientView& m_view;
    iStorageItem& m_root;
    std::unordered_set<const iDBObject*> m_wanted;       // decided on, or named by what is
    std::unordered_map<const void*, SYS_String> m_names; // by object or deletion
};

} // namespace sdb
