#pragma once

#include "core/database.h"

#include <set>
#include <string>

// A line for each value, shape and child of each object. Objects are told by their names and UIDs, so two designs with
// the same objects have the same lines in whatever order they were made.
using Snapshot = std::multiset<std::string>;
Snapshot SnapshotOf(const SDB_Database& design);
// Without what a file doesn't hold: whether a rule is a root.
Snapshot Filed(Snapshot lines);

// The lines that only one of them has, each after a "-" or a "+".
std::string Differences(const Snapshot& before, const Snapshot& after);
