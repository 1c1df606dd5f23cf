#pragma once

#include "schema/common/handle.h"

#include <functional>

namespace sdb {

// Answers whether it has used the item up, so that it makes no attribute.
using TakeItem = std::function<bool(const SYS_String& name, const SYS_String& value)>;

// Reads the text of a violation or result into its attributes, and joins these to the design objects that they name, as
// the category declares. Attributes that the text lacks stay as they are.
void ImportAttributes(const SDB_Database& design, const Handle& owner, const Handle& category, const char* text,
                      const TakeItem& take = nullptr);

} // namespace sdb
