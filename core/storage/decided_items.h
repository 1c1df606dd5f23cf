#pragma once

#include "core/storage/deletions.h"
#include "core/storage/item_names.h"

#include <unordered_map>
#include <vector>

namespace sdb {

// The items of a document that has nothing but decisions. Each says itself what it is about: by the path that clients
// know, and by the UID.
class DecidedItems final : public ItemNames {
public:
    DecidedItems(const qor_ns::SDBAIF::iDatabase& design, Deletions& deletions, iStorageItem& root)
        : m_design(design), m_deletions(deletions), m_root(root)
    {
    }

    // Makes the item if there is none yet. Empty for an object that no later session could find.
    SYS_String Of(iDBObject& object) override;
    // Of the objects that the host has deleted. One that a client has sent again may be spoken of by now: then a user
    // counts on it.
    void AddDeletions();
    // For each type that the document speaks of, some objects that clients have sent. They will tell whether the
    // clients have kept their UIDs.
    void AddWitnesses();

    // What an item is called.
    struct Name {
        const TypeFacts& type;
        std::string name;
        std::optional<std::int64_t> uid; // stands in it only where that is needed
        std::string owner;               // with its type and the line feeds
    };
    iStorageItem& Make(const Name& name, bool hasNamesakes);
    iStorageItem* Item(const TypeFacts& type, const SYS_String& name) const;
    // How the name of an item ends where it counts within an owner.
    static std::string EndFor(const TypeFacts& owner, const SYS_String& item);

private:
    std::string EndFor(const ClientOwner& owner);
    SYS_String Of(const TypeFacts& type, const Deletions::Deletion& deletion);
    bool HasNamesakes(const TypeFacts& type, std::size_t key);

    const qor_ns::SDBAIF::iDatabase& m_design;
    Deletions& m_deletions;
    iStorageItem& m_root;
    std::unordered_map<const void*, SYS_String> m_names;                   // by object or deletion
    std::unordered_map<const TypeFacts*, std::vector<std::size_t>> m_keys; // of all objects, in order
};

} // namespace sdb
