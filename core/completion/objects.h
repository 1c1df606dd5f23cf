#pragma once

#include "core/database.h"
#include "platform/database/author.h"
#include "platform/database/uid.h"
#include "schema/common/children.h"

#include <string>
#include <unordered_map>
#include <vector>

namespace sdb {

// The name by which clients know the object, whatever a user has called it since.
inline qor_ns::SYS_String NameForClients(const cHandle& object)
{
    qor_ns::SYS_String name;
    if (object.IsValid())
        object.GetHandle()->GetProp(&qor_ns::SDBAIF::ClientNameID(), name);
    if (name.empty() || name == qor_ns::SDBAIF::NoName)
        name = object.GetName();
    return name;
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
    explicit ObjectsByName(const SDB_Database& design) : m_design(design)
    {
        for (T object; object.GetNext(&design);)
            if (IsRenamed(object))
                m_renamed.emplace(NameForClients(object), object);
    }

    T Find(const qor_ns::SYS_String& name) const
    {
        if (const auto renamed = m_renamed.find(name); renamed != m_renamed.end())
            return renamed->second;
        T object;
        object.GetByName(&m_design, name.c_str());
        while (object.IsValid() && (IsRenamed(object) || object.GetName() != name))
            object.GetNext(&m_design);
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
    static bool IsRenamed(const T& object)
    {
        qor_ns::SYS_String name;
        return object.GetHandle()->GetProp(&qor_ns::SDBAIF::ClientNameID(), name) && !name.empty();
    }

    const SDB_Database& m_design;
    std::unordered_map<std::string, T> m_renamed;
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
