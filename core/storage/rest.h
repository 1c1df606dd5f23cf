#pragma once

#include "core/storage/decisions.h"

namespace sdb {

// Copies what of a document still waits: what is about objects that aren't there, or names them, and what tells which
// ones these are.
void CopyRest(Decisions& decisions, iStorageItem& to);

} // namespace sdb
