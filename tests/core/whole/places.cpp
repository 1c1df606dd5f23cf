/*
 * Puts objects into one another and takes them out by the relation that their types declare.
 * RelationOf finds that relation, HeldIn shows whether it already joins the two, and MoveTo and
 * TakeOut act on the answer and return whether they changed anything. Both need types that have a
 * relation, as its absence isn't checked.
 */
#include "tests/core/whole/places.h"

#include "schema/common/children.h"

#include <algorithm>

using namespace sdb;
using SYSDB::External::cHandle;

const ChildFacts* RelationOf(const TypeFacts& parent, const TypeFacts& child)
{
    // If several relations accept the child, the first one counts.
    const auto found = std::ranges::find_if(parent.children, [&](const ChildFacts& relation) {
        return std::ranges::find(relation.types, &child) != relation.types.end();
    });
    return found == parent.children.end() ? nullptr : &*found;
}

// The child itself, or the links between the two.
static std::vector<cHandle> HeldIn(const Handle& parent, const Handle& child, const ChildFacts& relation)
{
    std::vector<cHandle> held = ChildrenOf<cHandle>(parent, *relation.id);
    std::erase_if(held, [&](const cHandle& each) {
        // With a link, the objects held are the links, so the child is compared with their far
        // end.
        return child.GetHandle() != (relation.link ? each.GetHandle()->GetParent(relation.farEnd) : each.GetHandle());
    });
    return held;
}

void PutInto(const ChildFacts& relation, AnyHandle parent, AnyHandle child)
{
    // A function of the relation's own goes first, then a link, then plain inclusion.
    if (relation.include)
        relation.include(parent, child);
    else if (relation.link)
        Link({*relation.id, *relation.farEnd, *relation.link->id}, *parent.GetHandle(), *child.GetHandle());
    else
        parent.GetHandle()->Include(relation.id, child.GetHandle());
}

bool MoveTo(Handle& parent, Handle& child)
{
    const ChildFacts& relation = *RelationOf(parent.GetFacts(), child.GetFacts());
    if (!HeldIn(parent, child, relation).empty())
        return false;
    PutInto(relation, {parent.GetFacts(), parent.GetHandle()}, {child.GetFacts(), child.GetHandle()});
    return true;
}

bool TakeOut(Handle& parent, Handle& child)
{
    const ChildFacts& relation = *RelationOf(parent.GetFacts(), child.GetFacts());
    const std::vector<cHandle> held = HeldIn(parent, child, relation);
    for (const cHandle& each : held)
        if (relation.link)
            each.GetHandle()->Delete();
        else
            parent.GetHandle()->Exclude(relation.id, child.GetHandle());
    return !held.empty();
}
