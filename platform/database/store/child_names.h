#pragma once

#include "platform/database/store/object.h"

#include <map>
#include <set>
#include <string>

namespace qor_ns::SDBAIF {

// Finds the children of a parent by name. The index of names leads to the few bearers of most names. Of a name with
// many bearers (one for each component, say), those in a relation are listed in the order of parents and places, from
// the first search on.
class ChildNames {
public:
    static constexpr std::uint32_t Few = 16;

    // The first child of the name. All children in the relation are of the type.
    Object* Find(int relation, const Object& parent, int type, std::string_view name);

    // To be called after a child has got a place, and before it loses it.
    void Enter(int relation, Object& child);
    void Leave(int relation, Object& child);
    // The same for its name: in all relations in which it is a child.
    void EnterAll(Object& child);
    void LeaveAll(Object& child);

private:
    struct ByPlace {
        using is_transparent = void;
        FieldKey link;

        const ParentLink& LinkOf(Space::Number child) const { return *Object::At(child)->Find<ParentLink>(link); }
        static bool Before(const ParentLink& a, const ParentLink& b)
        {
            return a.parent == b.parent ? a.place < b.place : a.parent < b.parent;
        }
        bool operator()(Space::Number a, Space::Number b) const { return Before(LinkOf(a), LinkOf(b)); }
        bool operator()(Space::Number a, const ParentLink& b) const { return Before(LinkOf(a), b); }
        bool operator()(const ParentLink& a, Space::Number b) const { return Before(a, LinkOf(b)); }
    };
    using Bearers = std::set<Space::Number, ByPlace>;

    Bearers* ListFor(int relation, const Object& child);

    std::map<std::pair<int, std::string>, Bearers> m_lists; // by relation and name
};

} // namespace qor_ns::SDBAIF
