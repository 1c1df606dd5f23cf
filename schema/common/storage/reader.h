#pragma once

#include "core/storage/finder.h"
#include "schema/common/storage/table.h"

namespace sdb {

void LogObject(const char* deed, const Handle& object);

// Reads the child items of an object's item: first its values, then its parents and links. No listener
// must come in between.
void ReadObject(const StorageTable& table, Handle& object, iStorageItem& item, SDB_Database& database,
                ItemFinder& finder);

// Gives objects their new names, or else their former ones. What finds both taken gets a number behind the new one.
// Where another one bears the new one, it is left to be tried again.
void Rename(Renamings& all);

// Lets the types complete what a document has told.
void CompleteLoad(const SDB_Database& database);

} // namespace sdb
