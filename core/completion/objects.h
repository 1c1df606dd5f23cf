#pragma once

#include "core/database.h"
#include "schema/common/children.h"

#include <vector>

namespace sdb {

template <class T> T FindOrMake(const SDB_Database& design, const qor_ns::SYS_String& name)
{
    T object;
    if (!object.GetByName(&design, name.c_str())) {
        object.Create(&design);
        object.SetName(name);
    }
    return object;
}

// For deleting: a walk that has lost its object would start again.
template <class T, class Condition> std::vector<T> AllWhere(const SDB_Database& design, Condition holds)
{
    std::vector<T> found;
    for (T object; object.GetNext(&design);)
        if (holds(object))
            found.push_back(object);
    return found;
}

} // namespace sdb
