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

} // namespace sdb
