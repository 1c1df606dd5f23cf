#pragma once

#include "core/storage/item_path.h"

// Which item an object has.
namespace sdb {

// Whether the object comes back from storage.
bool IsSaved(const StorageTable& table, iDBObject& object);
// The saved parent within which the object's name counts.
iDBObject* SavedOwnerOf(const StorageTable& table, const iDBObject& object);
// Whether there is one, be it saved or not.
bool HasOwner(const StorageTable& table, const iDBObject& object);
// Whether it has only owners that aren't saved, and no client has given it a UID either. No load could tell that it is
// there already.
bool HasLostOwner(const StorageTable& table, const iDBObject& object);
// An attribute keeps its own while the dictionary's entry is renamed.
SYS_String NameInPath(const StorageTable& table, iDBObject& object);
// The name that a document has decided, while another object bears it. Empty once a user has renamed either of them.
SYS_String AwaitedNameOf(const iDBObject& object);
// What the object's item is called in a new document.
std::string PathOf(const StorageTable& table, iDBObject& object);

// The item that an object was last read from or saved to, or would be saved to. Empty for one that isn't saved.
SYS_String ItemOf(const StorageTable& table, iDBObject& object);
// The same without the objects that have never had an item.
SYS_String LastItem(const iDBObject& object);
// The item that it was last read from. An object that is renamed still has to override what an inherited document says
// of it.
SYS_String LastItemRead(const iDBObject& object);
void SetItemRead(iDBObject& object, const SYS_String& item);
void SetItemSaved(iDBObject& object, const SYS_String& item);

} // namespace sdb
