#pragma once

#include "core/database.h"
#include "platform/database/known_name.h"
#include "platform/database/uid.h"
#include "schema/common/children.h"

#include <vector>

namespace sdb {

// The completion knows objects by the names that clients know.
inline qor_ns::SYS_String NameForClients(const cHandle& object)
{
    return object.IsValid() ? qor_ns::SDBAIF::KnownNameOf(*object.GetHandle()) : qor_ns::SYS_String();
}

// Whether a client has sent the object, and no file has brought it. An object from a file was complete, or a user has
// left it so.
inline bool IsReceived(const Handle& object)
{
    return qor_ns::SDBAIF::IsKnownToClients(*object.GetHandle()) && !object.IsInherited();
}

// The objects of a type by the names that clients know.
template <class T> class ObjectsByName {
public:
    explicit ObjectsByName(const SDB_Database& design) : m_design(design) {}

    T Find(const qor_ns::SYS_String& name) const
    {
        T object;
        object.SetHandle(m_design.GetObject()->GetByKnownName(object.GetTypeId(), name.c_str()));
        return object;
    }

    // Nothing if a user has deleted it.
    T FindOrMake(const qor_ns::SYS_String& name) const
    {
        T object = Find(name);
        if (!object.IsValid() && !m_design.IsDeletedByHost(object.GetTypeId(), name)) {
            object.Create(&m_design);
            object.SetName(name);
        }
        return object;
    }

private:
    const SDB_Database& m_design;
};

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
