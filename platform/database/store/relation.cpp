/*
 * Keeps each tie between a parent and a child twice: the parent's list holds the child's number at
 * a place, and the child's link holds the parent's number and that same place. Include and Exclude
 * check first, then change list, link, name index and change marks together, and only then call
 * back and tell listeners. Both take ties away through Untie. Lists may have gaps, so readers step
 * from place to place. Where positions have no meaning of their own, CloseUp removes gaps late:
 * when a list gets sparse or a later child is asked for by number.
 */
#include "platform/database/store/relation.h"

#include "platform/database/author.h"
#include "platform/database/store/design.h"
#include "platform/database/store/read_ahead.h"

#include <algorithm>
#include <cassert>
#include <unordered_set>

namespace qor_ns::SDBAIF {

std::span<const ParentLink> Relation::LinksOf(const Object& child) const
{
    if (!m_facts.shared) {
        // LinkTo gives null for a link with parent number 0, so a field emptied by RemoveLink
        // counts as no link.
        const ParentLink* const link = LinkTo(child, nullptr);
        return {link, link ? 1u : 0u};
    }
    // The span looks straight into the child's block. AddLink and RemoveLink resize that block, so
    // no span or link pointer may be kept across them.
    const ParentLinks* const links = child.Find<ParentLinks>(ParentKey());
    return links ? std::span(Space::At<const ParentLink>(links->links), links->count) : std::span<const ParentLink>();
}

const ParentLink* Relation::SharedLinkTo(const Object& child, const Object* parent) const
{
    const std::span<const ParentLink> links = LinksOf(child);
    if (!parent)
        return links.empty() ? nullptr : &links.front();
    // The latest ones are mostly sought: they go first when the child is deleted.
    const auto link = std::find_if(links.rbegin(), links.rend(),
                                   [&](const ParentLink& candidate) { return candidate.parent == parent->Number(); });
    return link == links.rend() ? nullptr : &*link;
}

// A new link to be filled. The child has the field for it.
ParentLink& Relation::AddLink(Object& child)
{
    assert(child.Find<ParentLink>(ParentKey()));
    if (!m_facts.shared)
        return *child.Find<ParentLink>(ParentKey());
    ParentLinks& links = *child.Find<ParentLinks>(ParentKey());
    // Sizes are in bytes and taken before the count rises. With 2 links the block grows from 2 to
    // 3, the new link is the one at index 2, and the count becomes 3. If Resize throws, the count
    // is still right.
    const std::size_t size = links.count * sizeof(ParentLink);
    links.links = child.In().GetBlocks().Resize(links.links, size, size + sizeof(ParentLink));
    return Space::At<ParentLink>(links.links)[links.count++];
}

void Relation::RemoveLink(Object& child, const ParentLink* link)
{
    // The single link is emptied in place and its field stays, ready for the next parent.
    if (!m_facts.shared) {
        *child.Find<ParentLink>(ParentKey()) = {};
        return;
    }
    ParentLinks& links = *child.Find<ParentLinks>(ParentKey());
    ParentLink* const first = Space::At<ParentLink>(links.links);
    // Later links move down by one, which keeps the order of inclusion that LinksOf promises. Of
    // A, B, C, removing B copies C to index 1; then the count falls to 2 and the block shrinks
    // from 3 links to 2.
    std::copy(link + 1, const_cast<const ParentLink*>(first + links.count), first + (link - first));
    const std::size_t size = links.count-- * sizeof(ParentLink);
    links.links = child.In().GetBlocks().Resize(links.links, size, size - sizeof(ParentLink));
}

bool Relation::IsTooFar(const Object& parent, std::int64_t position) const
{
    // An appended child goes behind the last used place, so there the list's length is tested
    // instead of the position. Place 1023 is still accepted, 1024 is not. Relations without
    // positions pass, as Include hands on -1 for them.
    const ChildList* const appendedTo = m_facts.positioned && position < 0 ? ListOf(parent) : nullptr;
    return (appendedTo ? appendedTo->used : position) >= MaxPosition;
}

// Walks all that stand below the top, where each has one parent. Null after the last.
const Object* Relation::NextBelow(const Object& top, const Object* object) const
{
    assert(!m_facts.shared);
    // Goes down to the last child first, and climbs only from an object without children. If T
    // holds A and B, and B holds C, the walk from T gives B, C, A and then null.
    if (const Object* last = LastChild(*object))
        return last;
    // Stopping at the top keeps the walk from going on to the top's own siblings.
    while (object != &top) {
        const ParentLink* const link = LinkTo(*object, nullptr);
        object = Object::At(link->parent);
        const Children children(*ListOf(*object));
        if (const Object* previous = children.At(children.Previous(link->place)))
            return previous;
    }
    return nullptr;
}

// Whether the parent stands below the child already.
bool Relation::WouldCircle(const Object& parent, const Object& child) const
{
    if (&parent == &child)
        return true;
    // One child type is noted for the relation until it becomes mixed. A parent of another type
    // has never been a child here, so the costly search can be spared.
    const int held = parent.In().ChildType(m_facts.storedAs);
    if (held != Design::Mixed && held != parent.Type()) // so nobody holds the parent
        return false;
    const ChildList* const below = ListOf(child);
    if (!below || !below->count)
        return false;
    if (!m_facts.shared) {
        // The way up to the child can't be longer than there are objects below it. That keeps long chains cheap.
        const ParentLink* link = LinkTo(parent, nullptr);
        // Each round visits one object below the child and climbs one parent. If the objects below
        // run out first, the way up is longer than any way down to the parent could be. A child
        // with a single leaf needs at most two rounds, however deep the parent stands.
        for (const Object* step = &child; link && step; step = NextBelow(child, step)) {
            if (link->parent == child.Number())
                return true;
            link = LinkTo(*Object::At(link->parent), nullptr);
        }
        return false;
    }
    // With several parents each, the search has to go up all ways from the parent. The set keeps
    // an ancestor that is reached by two ways from being visited twice.
    std::vector<const Object*> toVisit{&parent};
    std::unordered_set<const Object*> seen{&parent};
    while (!toVisit.empty()) {
        const Object* const object = toVisit.back();
        toVisit.pop_back();
        if (object == &child)
            return true;
        for (const ParentLink& link : LinksOf(*object))
            if (const Object* above = Object::At(link.parent); seen.insert(above).second)
                toVisit.push_back(above);
    }
    return false;
}

// A client's order counts, even if somebody else has put the new parent below the child: the branch that holds it takes
// the child's place. False where it has to stay.
bool Relation::LiftBranch(Object& parent, Object& child)
{
    if (m_facts.shared || &parent == &child || Authorship::Present() != Author::Client)
        return false;
    Object* branch = &parent;
    // Climbs to the object directly below the child. The link is used without a check, so this may
    // be called only after WouldCircle has found the parent below the child.
    for (Object* above; (above = Object::At(LinkTo(*branch, nullptr)->parent)) != &child;)
        branch = above;
    Object* const place = ParentOf(child);
    // If P holds C, C holds B and B holds N, putting C into N first moves B to P, which gives P,
    // B, N, C in the end. A child without a parent, or one whose parent doesn't take the branch,
    // just lets the branch go. A result of 0 isn't enough, since the branch then hasn't moved.
    return (place && Include(*place, *branch, -1) > 0) || Exclude(child, *branch) > 0;
}

// A link made or taken away changes both of its ends.
void Relation::MarkChanged(Object& parent, Object& child) const
{
    child.MarkChanged(m_facts.storedAs);
    if (m_facts.flaggedAs)
        parent.MarkChanged(m_facts.storedAs);
}

// Returns 1 when the tie was made, 0 when it is there already or a spared object forbids the
// change, and -1 when it is refused.
int Relation::Include(Object& parent, Object& child, std::int64_t position)
{
    // From here on -1 means to append. A position given for a relation without positions is
    // dropped.
    if (!m_facts.positioned || position < 0)
        position = -1;
    if (!Reaches(parent) || parent.Is(Object::Leaving) || child.Is(Object::Leaving))
        return -1;

    // A shared child keeps its other parents, so only a tie to this one matters. Otherwise the one
    // link is taken whatever its parent, and that parent loses the child below.
    const ParentLink* const present = LinkTo(child, m_facts.shared ? &parent : nullptr);
    if (present && present->parent == parent.Number() && (position < 0 || present->place == position)) {
        child.MarkSame(m_facts.storedAs);
        if (m_facts.within && Authorship::Present() == Author::Client)
            child.KeepClientOwner(); // a user has moved it there before
        return 0;
    }
    if (IsTooFar(parent, position))
        return -1;
    const Object* const inPlace = position < 0 ? nullptr : ChildAt(parent, position);
    // Neither a spared child may be moved, nor a spared one be pushed out of the wanted place.
    if (child.IsSpared(m_facts.storedAs) || (inPlace && inPlace->IsSpared(m_facts.storedAs)))
        return 0;
    // After a successful lift the parent is no longer below the child, so all checks run again on
    // the new ties.
    if (WouldCircle(parent, child))
        return LiftBranch(parent, child) ? Include(parent, child, position) : -1;
    // Has to be read before Untie, which empties or shifts the link that is looked at here.
    Object* const oldParent = present ? Object::At(present->parent) : nullptr;

    Design& design = parent.In();
    // Both fields are made before any tie changes, so a failure here leaves the old ties as they
    // were.
    if (!parent.FindOrAdd<ChildList>(ChildrenKey(), Kind::Children) ||
        !child.FindOrAdd<ParentLink>(ParentKey(), m_facts.shared ? Kind::Parents : Kind::Parent))
        return -1;
    if (m_facts.within)
        child.KeepClientOwner();
    MarkChanged(parent, child);
    // WouldCircle and ChildByName choose their way by this type, so it has to be noted before the
    // child is in the list.
    design.NoteChildType(m_facts.storedAs, child.Type());

    // Whatever fails from here on, both sides agree.
    if (oldParent)
        Untie(*oldParent, child);
    // Looked up once the old tie is gone. A child that moves within its parent from place 2 to 5
    // has left 2 by now, and only the one at 5 is put out. Nothing is found for -1.
    Object* const occupant = ChildAt(parent, position);
    if (occupant)
        Untie(parent, *occupant);

    Children children(*ListOf(parent));
    // The end is read this late because untying from the same parent may have closed up the list.
    const std::uint32_t place = position < 0 ? children.End() : std::uint32_t(position);
    children.Put(design.GetLists(), child.Number(), place);
    try {
        AddLink(child) = {parent.Number(), place};
    } catch (const std::bad_alloc&) {
        // The list has the child already but the child has no link, so the entry is taken back
        // before the error goes on. The old parent doesn't get the child back.
        children.Remove(design.GetLists(), place);
        throw;
    }
    design.GetChildNames().Enter(*this, parent, child);

    if (m_facts.moved && occupant)
        m_facts.moved(occupant, &parent, nullptr);
    if (m_facts.moved)
        m_facts.moved(&child, oldParent, &parent);
    // Listeners are told when all data is final, removals before the addition, so what they read
    // is the new state.
    if (design.IsWatched()) {
        design.Tell(m_facts.storedAs, SCL::iContainer::ElementRemoved, oldParent ? &child : nullptr, oldParent);
        design.Tell(m_facts.storedAs, SCL::iContainer::ElementRemoved, occupant, &parent);
        design.Tell(m_facts.storedAs, SCL::iContainer::ElementAdded, &child, &parent);
        for (Object* changed : {&child, &parent, occupant, oldParent})
            design.TellOfChange(changed);
    }
    return 1;
}

int Relation::Exclude(Object& parent, Object& child)
{
    // The link is sought for this very parent, so a child held by another one is left alone and
    // gives 0.
    if (!Reaches(parent) || !LinkTo(child, &parent) || child.IsSpared(m_facts.storedAs))
        return 0;
    Design& design = parent.In();
    Untie(parent, child);
    if (m_facts.moved)
        m_facts.moved(&child, &parent, nullptr);
    if (design.IsWatched()) {
        design.Tell(m_facts.storedAs, SCL::iContainer::ElementRemoved, &child, &parent);
        design.TellOfChange(&child);
        design.TellOfChange(&parent);
    }
    return 1;
}

void Relation::Untie(Object& parent, Object& child)
{
    Design& design = parent.In();
    if (m_facts.within)
        child.KeepClientOwner();
    design.GetChildNames().Leave(*this, parent, child);
    // The link lies in the child and gives the place to clear in the list. RemoveLink therefore
    // comes after the list's removal, and the link can't be used afterwards.
    const ParentLink* const link = LinkTo(child, &parent);
    Children children(*ListOf(parent));
    assert(link && children.At(link->place) == &child);
    children.Remove(design.GetLists(), link->place);
    RemoveLink(child, link);
    // Places in positioned relations are meant by the callers and must stay, gaps included.
    if (!m_facts.positioned && children.IsSparse())
        CloseUp(parent, children, children.End());
    MarkChanged(parent, child);
}

void Relation::CloseUp(Object& parent, Children children, std::uint32_t count) const
{
    // Every child that moves gets its new place written into its link. Without that, Next,
    // Previous and Untie would look at the wrong place.
    children.CloseUp(parent.In().GetLists(), count, [&](Object& child, std::uint32_t to) {
        const_cast<ParentLink*>(LinkTo(child, &parent))->place = to;
    });
}

std::uint32_t Relation::Count(const Object& parent) const
{
    const ChildList* const list = Reaches(parent) ? ListOf(parent) : nullptr;
    return list ? list->count : 0;
}

Object* Relation::ChildAt(Object& parent, std::int64_t position) const
{
    ChildList* const list = position >= 0 && Reaches(parent) ? ListOf(parent) : nullptr;
    // Compared in 64 bits, before the position is narrowed for the list.
    if (!list || position >= list->used)
        return nullptr;
    Children children(*list);
    if (m_facts.positioned)
        return children.At(std::uint32_t(position));
    // The first child is found without closing gaps, so a loop that starts here and goes on with
    // Next moves nothing.
    if (!position) {
        ReadAhead::FromParent(parent, ChildrenKey());
        return children.At(children.First());
    }
    // Closes just the front part, after which place and number are the same. With A, a gap and B,
    // asking for 1 moves B to place 1.
    CloseUp(parent, children, std::uint32_t(position) + 1);
    return children.At(std::uint32_t(position));
}

Object* Relation::Member(Object& parent, std::int64_t number) const
{
    // Gaps count in ChildAt for positioned relations, but not here. With children at places 0 and
    // 5, number 1 gives the one at 5, where ChildAt gives null for 1.
    if (!m_facts.positioned)
        return ChildAt(parent, number);
    if (number < 0 || number >= Count(parent))
        return nullptr;
    const Children children(*ListOf(parent));
    std::uint32_t place = children.First();
    while (number--)
        place = children.Next(place);
    return children.At(place);
}

Object* Relation::LastChild(const Object& parent) const
{
    ChildList* const list = ListOf(parent);
    // Relies on the last used place holding a child; NextBelow takes null for an object without
    // children.
    return list && list->used ? Children(*list).At(list->used - 1) : nullptr;
}

Object* Relation::ChildByName(Object& parent, std::string_view name) const
{
    ChildList* const list = Reaches(parent) ? ListOf(parent) : nullptr;
    if (!list || !list->count || name.empty())
        return nullptr;
    const int type = parent.In().ChildType(m_facts.storedAs);
    // The name index is asked by child type, so mixed children are walked through however many
    // there are. In the walk the first of several equal names wins.
    if (list->count > ChildNames::Few && type != Design::Mixed)
        return parent.In().GetChildNames().Find(*this, parent, type, name);

    const Children children(*list);
    for (std::uint32_t place = children.First(); place != Children::None; place = children.Next(place))
        if (children.At(place)->Name() == name)
            return children.At(place);
    return nullptr;
}

Object* Relation::Next(const Object& child, const Object* parent) const
{
    // In a shared relation the sibling depends on which parent is meant; without one, the first
    // link decides.
    const ParentLink* const link = LinkTo(child, m_facts.shared ? parent : nullptr);
    if (!link || !Reaches(*Object::At(link->parent)))
        return nullptr;
    const Children children(*ListOf(*Object::At(link->parent)));
    ReadAhead::FromChild(children, link->place);
    return children.At(children.Next(link->place));
}

Object* Relation::Previous(const Object& child, const Object* parent) const
{
    const ParentLink* const link = LinkTo(child, m_facts.shared ? parent : nullptr);
    if (!link || !Reaches(*Object::At(link->parent)))
        return nullptr;
    const Children children(*ListOf(*Object::At(link->parent)));
    return children.At(children.Previous(link->place));
}

} // namespace qor_ns::SDBAIF
