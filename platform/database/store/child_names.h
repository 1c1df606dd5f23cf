#pragma once

#include "platform/database/store/relation.h"

#include <map>
#include <set>
#include <string>

namespace qor_ns::SDBAIF {

// Finds the children of a parent by name. The index of names leads to the few bearers of most names. When many objects
// bear a name (one for each component, say), those in a relation are listed in the order of parents and places, from
// the first search on.
class ChildNames {
public:
    static constexpr std::uint32_t Few = 16;

    // The first child of the name. All children in the relation are of the type.
    Object* Find(const Relation& relation, const Object& parent, int type, std::string_view name);

    // To be called after a child has got a place under the parent, and before it loses it.
    void Enter(const Relation& relation, const Object& parent, const Object& child);
    void Leave(const Relation& relation, const Object& parent, const Object& child);
    // To be called after a child has got a name, and before it loses it: the name counts under all its parents.
    void EnterAll(const Object& child);
    void LeaveAll(const Object& child);

private:
    struct Tie {
        Space::Number parent;
        Space::Number child;
    };
    struct ByPlace {
        using is_transparent = void;
        Relation relation;

        std::uint32_t PlaceOf(Tie tie) const
        {
            return relation.LinkTo(*Object::At(tie.child), Object::At(tie.parent))->place;
        }
        bool operator()(Tie a, Tie b) const
        {
            return a.parent == b.parent ? PlaceOf(a) < PlaceOf(b) : a.parent < b.parent;
        }
        bool operator()(Tie tie, Space::Number parent) const { return tie.parent < parent; }
        bool operator()(Space::Number parent, Tie tie) const { return parent < tie.parent; }
    };
    using Ties = std::set<Tie, ByPlace>;

    using Key = std::pair<int, std::string_view>;
    struct ByRelationAndName {
        using is_transparent = void;
        bool operator()(const Key& a, const Key& b) const { return a < b; }
    };

    Ties* ListFor(const Relation& relation, const Object& child);
    template <class Visit> void ForEachTie(const Object& child, Visit visit);
    // Without memory for one more tie, all lists go. The next search lists it too.
    template <class Do> void OrForget(Do enter);

    std::map<std::pair<int, std::string>, Ties, ByRelationAndName> m_lists;
};

} // namespace qor_ns::SDBAIF
