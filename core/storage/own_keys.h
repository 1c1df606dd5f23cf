#pragma once

#include "core/storage/deletions.h"
#include "core/storage/object_item.h"

#include <unordered_map>

// Objects that no client has sent have a key for good, however users rename and move them. In a document of decisions,
// their items are called so, and a whole design tells it where their items are called otherwise.
namespace sdb {

// Of the host's own, empty before it is needed. What a file has without a key and without a UID, as from an importer
// that makes all anew each time, goes by its item there.
SYS_String KeyOf(const iDBObject& object);
// Whether the host or its users have made the object on top of what clients and files had.
bool HasOwnKey(const iDBObject& object);
// The path in such a key. Empty for any other.
SYS_String PathInOwnKey(const SYS_String& key);
// Whether the name of an item is such a key, or ends with that of an owner.
bool TellsOwnKey(const SYS_String& item);
// Of an item of decisions. Empty for what goes by its UID.
SYS_String KeyIn(iStorageItem& item);

// Gives the host's own their keys: the path that each has by then, with a number behind the name where another one of
// the type has had that.
class OwnKeys {
public:
    // One that a document tells, be its object there, deleted or awaited.
    void Learn(const TypeFacts& type, const SYS_String& key) { m_taken[&type].try_emplace(key.c_str(), 1); }
    void Enter(iDBObject& object, const SYS_String& key);
    // Answers the key that the object has by now, if any.
    SYS_String Give(iDBObject& object);
    // Before a design is saved. If the host alone has made it, another run may do so again, and no item tells a key.
    void GiveAll(const qor_ns::SDBAIF::iDatabase& design, Deletions& deletions);
    // What the object's item in a whole design has to tell.
    SYS_String ToldIn(const iStorageItem& item, const iDBObject& object) const;
    void Clear() { *this = {}; }

private:
    bool m_areTold = false;
    // By type, each with the number that a further bearer may get.
    std::unordered_map<const TypeFacts*, std::unordered_map<std::string, int>> m_taken;
};

} // namespace sdb
