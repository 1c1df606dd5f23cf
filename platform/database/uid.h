#pragma once

#include "platform/database/object.h"

namespace qor_ns::SDBAIF {

// The UIDs that the database gives begin here. Clients give smaller ones.
inline constexpr std::int64_t FirstOwnUID = std::int64_t(1) << 62;

// An object that a client has sent for itself has its UID from the client, and one that the library has made may have
// one from the database. Others have none.
inline bool IsNumberedByClient(const iDBObject& object)
{
    std::int64_t uid;
    return object.GetUID(uid) && uid < FirstOwnUID;
}
inline bool IsNumberedByDatabase(const iDBObject& object)
{
    std::int64_t uid;
    return object.GetUID(uid) && uid >= FirstOwnUID;
}

// A client that names an object by its UID expects to find it by that UID again, so no file may change it.
inline void LockUID(iDBObject* object)
{
    if (object)
        object->SetFlag(&DBUID_Locked, DBUID_UID.id, true);
}
inline bool IsUIDLocked(const iDBObject& object)
{
    bool isLocked = false;
    object.GetFlag(&DBUID_Locked, DBUID_UID.id, isLocked);
    return isLocked;
}

// Clients know every object, except those that the host has made and no client has named by its UID.
inline bool IsKnownToClients(const iDBObject& object)
{
    return !object.IsMadeByHost() || IsUIDLocked(object);
}

} // namespace qor_ns::SDBAIF
