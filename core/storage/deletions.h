#pragma once

#include "core/storage/client_path.h"

#include <map>

namespace sdb {

// The objects that the host has deleted, and that the next session would bring back.
class Deletions {
public:
    struct Deletion {
        std::string name; // as clients know the object
        std::optional<std::int64_t> uid = {};
        const TypeFacts* ownerType = nullptr; // null where the name tells all
        std::int64_t ownerUID = -1;
        bool isDecided = true; // on something that clients send
    };
    using Items = std::map<std::string, Deletion>; // by the item that the object had

    // What only a document tells isn't decided here.
    void Register(const TypeFacts& type, const std::string& item, bool isDecided);
    // Documents may tell it from its namesakes by the UID or not.
    void Withdraw(const TypeFacts& type, const std::string& item);
    // While the object is still whole. Answers whether the host deletes it for itself.
    bool OnDeleted(iDBObject& object);
    void Clear() { m_items.clear(); }
    // Whether it has one of what clients know by the name, within the owner if there is one.
    bool Holds(const TypeFacts& type, const SYS_String& name, const iDBObject* owner);

    const Items& Of(const TypeFacts& type) { return m_items[&type]; }

private:
    std::map<const TypeFacts*, Items> m_items;
};

} // namespace sdb
