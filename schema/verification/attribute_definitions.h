#pragma once

#include "schema/common/any_handle.h"
#include "schema/general/GoAttribute.h"

#include <optional>
#include <unordered_map>

namespace sdb {

// The attributes that a category declares for its violations or results, as they are at the time of making. Each is an
// attribute of the category itself, whose value tells which kind of design object is named by attributes of its name.
class AttributeDefinitions {
public:
    explicit AttributeDefinitions(const Handle& category);

    // Empties the handle when there is none.
    bool Find(const SYS_String& name, DVQ_GoAttribute* definition) const;
    // Nothing for a name that isn't declared.
    std::optional<int> KindOf(const SYS_String& name) const;

    // Each item below the root of the text declares its name. What the text lacks stays.
    void Import(const char* text);

private:
    AnyHandle m_category;
    std::unordered_map<SYS_String, DVQ_GoAttribute> m_byName;
};

} // namespace sdb
