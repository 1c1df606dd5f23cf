#pragma once

#include "core/storage/item_path.h"
#include "platform/database/uid.h"

// How clients know an object, whatever users have renamed or moved since.
namespace sdb {

using qor_ns::SDBAIF::IsKnownToClients;

// The UID that a client has given the object, if any.
std::optional<std::int64_t> ClientUIDOf(const iDBObject& object);
SYS_String ClientNameOf(const StorageTable& table, iDBObject& object);

// Of an object whose name begins with that of its owner, which may have another one by now.
SYS_String NameBehind(const StorageTable& table, const SYS_String& owner, const SYS_String& name);

// The parent within which the name counts now.
iDBObject* PresentOwnerOf(const StorageTable& table, const iDBObject& object);

// Something that clients know by its UID, be it there or deleted.
struct ClientObject {
    const TypeFacts* type = nullptr; // null for nothing
    std::int64_t uid = -1;
    iDBObject* object = nullptr; // null once it is deleted
};
ClientObject FindClientObject(const TypeFacts* type, std::int64_t uid, const qor_ns::SDBAIF::iDatabase& design);
ClientObject AsClientObject(iDBObject* object); // or nothing

// The one within which the name counts for clients.
ClientObject ClientOwnerOf(const StorageTable& table, const iDBObject& object);
void SetClientOwner(iDBObject& object, const iDBObject& owner);
void SetClientOwner(iDBObject& object, const TypeFacts& ownerType, std::int64_t ownerUID);

// Whether a file had several objects of its path, maybe with others that users have deleted. Clients tell it otherwise.
bool HadNamesakes(const StorageTable& table, const iDBObject& object);

} // namespace sdb
