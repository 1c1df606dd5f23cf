#pragma once

#include "core/database.h"
#include "platform/database/uid.h"
#include "schema/common/children.h"
#include "schema/general/GoAttribute.h"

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

// With the attributes that no client has sent: nobody else would take them away.
inline void DeleteWithAttributes(Handle& object)
{
    for (DVQ_GoAttribute& attribute : ChildrenOf<DVQ_GoAttribute>(object, RelationOf(object, "GoAttribute")))
        if (std::int64_t uid; !attribute.GetUID(uid) || uid >= qor_ns::SDBAIF::FirstOwnUID)
            attribute.Delete();
    object.Delete();
}

} // namespace sdb
