#pragma once

#include "schema/common/handle.h"

namespace sdb {

// A client sends the drawings and object references of a violation or result ahead, as temporary objects: their UIDs
// are negative, and it will use them again. The owner gets a permanent copy unless it has the like already, and the
// temporary object is deleted.
//
// False for a child that is neither a drawing of that type nor an object reference. One that isn't temporary is left
// alone, and so is any without an owner.
bool Adopt(const Handle& owner, const TypeFacts& drawingType, DVQ_UID child);

} // namespace sdb
