#pragma once

#include "platform/core/storage_item.h"
#include "schema/common/facts.h"

// The values of properties as the attributes of storage items.
namespace sdb {

void WriteValue(qor_ns::SCL::iStorageItem& item, const char* attribute, const PropertyFacts& property,
                const Value& value);

// Any text gives a value, except the empty one of an enumeration.
std::optional<Value> ReadValue(const qor_ns::SCL::iStorageItem& item, const char* attribute,
                               const PropertyFacts& property);

// The number in an item "-UID", unless it is too long.
std::optional<std::int64_t> ReadUID(const qor_ns::SCL::iStorageItem& item);

} // namespace sdb
