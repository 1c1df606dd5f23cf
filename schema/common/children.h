#pragma once

#include "platform/core/attempts.h"
#include "platform/database/uid.h"
#include "schema/common/any_handle.h"

#include <string_view>
#include <vector>

// For rules that make and change the children of an object. Each change is told to listeners, who may change anything.
namespace sdb {

// The parent is of any type that has the relation.
inline const DBUID& RelationOf(const Handle& parent, std::string_view name)
{
    return *parent.GetFacts().Child(name)->id;
}

// All at once: a walk that has lost its child would start again.
template <class Child> std::vector<Child> ChildrenOf(const Handle& parent, const DBUID& relation)
{
    std::vector<Child> children;
    if (const iDBObject* const object = parent.GetHandle()) {
        children.reserve(std::size_t(object->GetCount(&relation)));
        for (iDBObject* child = object->GetChild(&relation, 0); child; child = child->GetNextPeer(&relation, object))
            children.emplace_back().SetHandle(child);
    }
    return children;
}

// Gives a new child to the parent that it was made for. Where that has been deleted meanwhile, the child follows.
inline void IncludeOrDelete(const Handle& parent, const DBUID& relation, Handle& child)
{
    if (!parent.IsValid() || parent.GetHandle()->Include(&relation, child.GetHandle()) < 0)
        child.Delete();
}

// For the library and for clients: with the attributes and constraints that no client has sent. Nobody else would take
// them away. All of them go, whatever a listener throws.
inline void DeleteWithAttributes(Handle& object)
{
    qor_ns::SCL::cAttempts attempts;
    for (const char* const name : {"GoAttribute", "CsoConstraint", "CsoAttribute"}) {
        const ChildFacts* const relation = object.GetFacts().Child(name);
        if (!relation)
            continue;
        for (const cHandle& child : ChildrenOf<cHandle>(object, *relation->id))
            if (child.IsValid() && !qor_ns::SDBAIF::IsNumberedByClient(*child.GetHandle())) {
                AnyHandle own(*relation->types.front(), child.GetHandle());
                attempts.Try([&] { DeleteWithAttributes(own); });
            }
    }
    attempts.Try([&] { object.Delete(); });
    attempts.Finish();
}

} // namespace sdb
