#pragma once

#include "platform/database/store/children.h"
#include "platform/database/store/population.h"

// Fetches what will be looked at next: a walk from parent to parent and from child to child, or a run of lookups, would
// otherwise wait for memory at each step. Nothing depends on it but speed.
namespace qor_ns::SDBAIF::ReadAhead {

// A compiler would drop the calls of a function that only prefetches; an assembly statement it must keep.
inline void Fetch(const void* address)
{
    __builtin_prefetch(address);
    asm volatile("" : : "r"(address));
}

// Both lines that an object may lie on.
inline void FetchObject(const void* object)
{
    Fetch(object);
    Fetch(static_cast<const char*>(object) + 40);
}

// A lookup has found the object, or none. A caller that resolves a list of names or UIDs will come to its neighbours
// too, in whatever order, and they arrive during the one wait for this object.
inline Object* Around(Object* found)
{
    constexpr std::uintptr_t Line = 64, Stretch = 4 * Line;
    if (found)
        for (std::uintptr_t line = 0; line < Stretch; line += Line)
            Fetch(reinterpret_cast<const char*>(reinterpret_cast<std::uintptr_t>(found) & ~(Stretch - 1)) + line);
    return found;
}

// The child itself has been fetched already.
inline void FetchParents(const Object& child)
{
    const Layout& layout = child.Fields();
    const char* const body = child.Body();
    for (int i = 0; i < layout.ParentCount(); ++i)
        FetchObject(Space::At<char>(reinterpret_cast<const ParentLink*>(body + layout.ParentOffset(i))->parent));
}

// A walk has come to the first child of the parent. If it came from the parent's neighbour it will go on to the next
// ones: their lists are fetched first, then their children, then the other parents of these.
void FromParent(const Object& parent, FieldKey children);

// A walk goes on from the child at the place.
inline void FromChild(const Children& children, std::uint32_t place)
{
    constexpr std::uint32_t Ahead = 8;
    if (const Object* child = children.At(place + 2 * Ahead)) {
        FetchObject(child);
        if (const Object* nearer = children.At(place + Ahead))
            FetchParents(*nearer);
    }
}

} // namespace qor_ns::SDBAIF::ReadAhead
