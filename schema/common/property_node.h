#pragma once

#include "platform/utility/prop_node.h"
#include "schema/common/facts.h"

namespace sdb {

// The properties that a type offers to a user interface: a root without a name and, under it, a node for each of them.
qor_ns::SCC_PropNode* PropertyNodes(const TypeFacts& type);

} // namespace sdb
