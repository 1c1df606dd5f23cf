#pragma once

#include "core/storage/deletions.h"
#include "core/storage/object_item.h"

#include <unordered_map>

// What no client has sent has a key for good, however users rename and move it: the path at its first save, behind a
// mark where the host or its users have made it beside what clients and files had. The items of a document of decisions
// are called so, and a whole design tells the key where its item is called otherwise.
namespace sdb {

// Empty for what goes by its UID, and for the host's own before it is needed.
SYS_String KeyOf(const iDBObject& object);
// Of an item of decisions.
SYS_String KeyIn(iStorageItem& item);

// Whether the key has the mark.
bool IsOwnKey(const SYS_String& key);
// What stands behind that, or else nothing.
std::string PathInOwnKey(std::string_view key);
// The name in it without its owner.
SYS_String NameInOwnKey(const SYS_String& key);

// Whether the object is the host's own, also where only a file tells so.
bool IsOwn(const iDBObject& object);
// Whether decisions tell all of it, and make it where it isn't there, be it that a client sends it, too.
bool IsDecidedWhole(const iDBObject& object);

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
