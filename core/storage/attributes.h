#pragma once

#include "schema/common/facts.h"

// The name of an attribute says nothing without its owner: each component has a "Value".
namespace sdb {

bool IsAttribute(const TypeFacts& type);
// Null for all other objects.
iDBObject* OwnerOfAttribute(const iDBObject& object);
// Whether it is an attribute that no client has given a UID, and whose owner doesn't come back from storage. No load
// could tell that it is there already.
bool IsTransientAttribute(const iDBObject& object);

} // namespace sdb
