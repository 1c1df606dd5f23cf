#pragma once

#include "core/storage/design_finder.h"

#include <vector>

namespace sdb {

// Assigns the objects that belong to no item of a section to those items that have no object yet: by their paths, and
// what is left by UIDs.
void MatchItems(const StorageTable& table, iStorageItem& section, const std::vector<iDBObject*>& objects,
                DesignFinder& finder);

} // namespace sdb
