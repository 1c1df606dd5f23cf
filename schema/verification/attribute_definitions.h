#pragma once

#include "schema/general/GoAttribute.h"

#include <optional>

// A category declares the attributes of its violations or results. Each definition is an attribute of the category
// itself, whose value tells which kind of design object is named by the attributes of its name.
namespace sdb {

// The first one whose AttributeName has the name. Empties the handle when there is none.
bool FindDefinition(const Handle& category, const SYS_String& name, DVQ_GoAttribute* definition);

// Nothing for a name that isn't declared.
std::optional<int> DeclaredKind(const Handle& category, const SYS_String& name);

// Each item of the text declares its name. Definitions that the text lacks stay.
void ImportDefinitions(const Handle& category, const char* text);

} // namespace sdb
