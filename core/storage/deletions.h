#pragma once

#include "core/storage/client_path.h"

#include <map>
#include <unordered_map>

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
    // While the object is still whole.
    void OnDeleted(iDBObject& object);
    void Clear() { m_types.clear(); }

    const Items& Of(const TypeFacts& type) { return m_types[&type].items; }
    // Null when there is none.
    const Deletion* WithUID(const TypeFacts& type, std::int64_t uid);
    // Whether it has one of what clients know by the name, within the owner if there is one.
    bool Holds(const TypeFacts& type, const SYS_String& name, const iDBObject* owner);

private:
    struct OfOneType {
        Items items;
        std::unordered_map<std::int64_t, Items::iterator> byUID;

        void Enter(const std::string& item, const Deletion& deletion);
        Items::iterator Erase(Items::iterator item);
    };
    std::unordered_map<const TypeFacts*, OfOneType> m_types;
};

} // namespace sdb
