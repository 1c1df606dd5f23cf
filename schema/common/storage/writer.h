#pragma once

#include "core/storage/item_names.h"
#include "schema/common/storage/table.h"

namespace sdb {

// Whether a user has decided anything on the object that a later session could find again. The whole object also counts
// as modified for what others have lost with it.
bool IsDecided(const StorageTable& table, const Handle& object);

// Writes the child items of an object's item.
void WriteObject(const StorageTable& table, const Handle& object, iStorageItem& item, bool modifiedOnly,
                 ItemNames& names);

// Writes only one of them.
void WriteEntry(const StorageTable::Entry& entry, const Handle& object, iStorageItem& item, ItemNames& names);

// Writes of a list only what it says of one other object: that its child, the object itself or a link, makes it a
// member, or without a child that users have taken it out.
void WriteMember(const StorageTable::Entry& list, const Handle& object, iStorageItem& item, ItemNames& names,
                 iDBObject& other, iDBObject* child);

} // namespace sdb
