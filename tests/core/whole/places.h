#pragma once

#include "schema/common/handle.h"

// How a user puts one object into another, whatever the relation.

// Null if the one never holds the other.
const sdb::ChildFacts* RelationOf(const sdb::TypeFacts& parent, const sdb::TypeFacts& child);
// False where the child is there already.
bool MoveTo(sdb::Handle& parent, sdb::Handle& child);
bool TakeOut(sdb::Handle& parent, sdb::Handle& child);
