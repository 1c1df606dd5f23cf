#pragma once

#include "platform/database/object.h"

// An object knows its item in storage by the item's name. That is mostly its own name, but several objects may bear one
// name, and an object that is renamed still has to override what an inherited document says of it.
namespace sdb {

void DeclareItemName(qor_ns::SDBAIF::iDatabase& database);

// The item that the object was last loaded from or saved to; empty without one.
qor_ns::SYS_String ItemName(const qor_ns::SDBAIF::iDBObject& object);
// Empty for an object that has only been saved.
qor_ns::SYS_String LoadedItemName(const qor_ns::SDBAIF::iDBObject& object);

void SetSavedItemName(qor_ns::SDBAIF::iDBObject& object, const qor_ns::SYS_String& name);
void SetLoadedItemName(qor_ns::SDBAIF::iDBObject& object, const qor_ns::SYS_String& name);

} // namespace sdb
