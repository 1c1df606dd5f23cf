#pragma once

#include "core/storage/finder.h"

#include <utility>
#include <vector>

namespace sdb {

// Tells which items stand for which objects where a name alone can't: among several bearers, and among attributes. The
// objects have not been loaded from the tree; they may have been saved to it, or received anew with other UIDs.
std::vector<std::pair<iStorageItem*, iDBObject*>> PairNamesakes(const TypeFacts& type,
                                                                const std::vector<iStorageItem*>& items,
                                                                const std::vector<iDBObject*>& objects,
                                                                ItemFinder& finder);

} // namespace sdb
