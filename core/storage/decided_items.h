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

private:
    // What an item says of its object.
    struct Name {
        const TypeFacts& type;
        std::string name;
        std::optional<std::int64_t> uid; // stands in the item's name only where that is needed
        bool isSent;
        const TypeFacts* ownerType = nullptr;
        SYS_String owner = {}; // its item
        SYS_String last = {};  // item of one of the host's own, which what waits for it goes on naming
    };
    // Objects that clients call alike have one key.
    SYS_String Make(const Name& name, std::size_t key);
    SYS_String Of(const ClientOwner& owner);
    SYS_String Of(const TypeFacts& type, const Deletions::Deletion& deletion);
    bool HasNamesakes(const TypeFacts& type, std::size_t key);

    const qor_ns::SDBAIF::iDatabase& m_design;
    Deletions& m_deletions;
    iStorageItem& m_root;
    std::unordered_map<const void*, SYS_String> m_names;                   // by object or deletion
    std::unordered_map<const TypeFacts*, std::vector<std::size_t>> m_keys; // of all objects, in order
};

} // namespace sdb
