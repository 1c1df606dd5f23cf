#pragma once

#include "platform/core/options_tree.h"
#include "schema/general/GoAttribute.h"

#include <functional>

// The texts of violations, results and their categories are lists of items, each of which stands for an attribute.
namespace sdb {

using VisitItem = std::function<void(const SYS_String& name, qor_ns::OptionsItem& item)>;

// Items without a name are passed over: what was made for them would never be found again.
void ForEachItem(qor_ns::OptionsItem& list, const VisitItem& visit);
// Visits the items below the root of a text. False when the text is malformed.
bool ForEachItem(const char* text, const VisitItem& visit);

// The owner is of any type that has attributes.
const DBUID* AttributeRelation(const Handle& owner);
DVQ_GoAttribute FindAttribute(const Handle& owner, const SYS_String& name);
// Empty when the owner is gone.
DVQ_GoAttribute AddAttribute(const Handle& owner, const SYS_String& name);

} // namespace sdb
