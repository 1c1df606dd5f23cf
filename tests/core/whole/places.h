#pragma once

#include "schema/common/any_handle.h"

// How a user puts one object into another, whatever the relation.

// Null if the one never holds the other.
const sdb::ChildFacts* RelationOf(const sdb::TypeFacts& parent, const sdb::TypeFacts& child);
void PutInto(const sdb::ChildFacts& relation, sdb::AnyHandle parent, sdb::AnyHandle child);
// False where the child is there already.
bool MoveTo(sdb::Handle& parent, sdb::Handle& child);
bool TakeOut(sdb::Handle& parent, sdb::Handle& child);
