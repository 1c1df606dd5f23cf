#pragma once

#include "core/storage/item_names.h"
#include "schema/common/storage/table.h"

namespace sdb {

// Writes the child items of an object's item.
void WriteObject(const StorageTable& table, const Handle& object, iStorageItem& item, bool modifiedOnly,
                 ItemNames& names);

} // namespace sdb
