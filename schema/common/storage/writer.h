#pragma once

#include "platform/core/storage_item.h"
#include "schema/common/storage/table.h"

namespace sdb {

// Writes the child items of an object's item.
void WriteObject(const StorageTable& table, const Handle& object, qor_ns::SCL::iStorageItem& item, bool modifiedOnly);

} // namespace sdb
