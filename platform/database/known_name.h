#pragma once

#include "platform/database/author.h"
#include "platform/database/object.h"

namespace qor_ns::SDBAIF {

// The name by which the present author knows the object. GetByKnownName finds it.
inline SYS_String KnownNameOf(const iDBObject& object)
{
    SYS_String name;
    if (Authorship::CountsAsSent())
        object.GetProp(&ClientNameID(), name);
    if (name.empty() || name == NoName)
        object.GetName(name);
    return name;
}

} // namespace qor_ns::SDBAIF
