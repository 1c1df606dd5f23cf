#include "platform/database/store/relation.h"

#include "platform/database/store/design.h"
#include "platform/database/store/read_ahead.h"

#include <unordered_set>

namespace qor_ns::SDBAIF {

const ParentLink* Relation::SharedLinkTo(const Object& child, const Object* parent) const
{
    const ParentLinks* links = child.Find<ParentLinks>(ParentKey());
    if (!links)
        return nullptr;
    const ParentLink* link = Space::At<ParentLink>(links->links);
    for (const ParentLink* const end = link + links->count; link < end; ++link)
        if (!parent || link->parent == parent->Number())
            return link;
    return nullptr;
}

// A new, empty link. The child has the field for it.
ParentLink& Relation::AddLink(Object& child)
{
    if (!m_facts.shared)
        return *child.Find<ParentLink>(ParentKey());
    ParentLinks* const links = child.Find<ParentLinks>(ParentKey());
    Blocks& blocks = child.In().GetBlocks();
    const std::size_t size = links->count * sizeof(ParentLink);
    if (!links->count || Blocks::Room(size) < size + sizeof(ParentLink)) {
        const Space::Number grown = blocks.Take(size + sizeof(ParentLink));
        if (links->count) {
            std::memcpy(Space::At<char>(grown), Space::At<char>(links->links), size);
            blocks.Give(links->links, size);
        }
        links->links = grown;
    }
    ParentLink* const link = Space::At<ParentLink>(links->links) + links->count++;
    *link = {};
    return *link;
}

void Relation::RemoveLink(Object& child, const ParentLink* link)
{
    if (!m_facts.shared) {
        *child.Find<ParentLink>(ParentKey()) = {};
        return;
    }
    ParentLinks* const links = child.Find<ParentLinks>(ParentKey());
    Blocks& blocks = child.In().GetBlocks();
    const std::size_t size = links->count * sizeof(ParentLink);
    const Space::Number old = links->links;
    const ParentLink* const first = Space::At<ParentLink>(old);
    const std::size_t before = std::size_t(link - first);
    links->links = --links->count ? blocks.Take(size - sizeof(ParentLink)) : 0;
    if (links->count) {
        ParentLink* const rest = Space::At<ParentLink>(links->links);
        std::memcpy(rest, first, before * sizeof(ParentLink));
        std::memcpy(rest + before, link + 1, (links->count - before) * sizeof(ParentLink));
    }
    blocks.Give(old, size);
}

// Whether the parent stands below the child already.
bool Relation::WouldCircle(const Object& parent, const Object& child) const
{
    if (&parent == &child)
        return true;
    const ChildList* const below = ListOf(child);
    if (!below || !below->count)
        return false;
    if (!m_facts.shared) {
        const ParentLink* link = LinkTo(parent, nullptr);
        while (link && link->parent != child.Number())
            link = LinkTo(*Object::At(link->parent), nullptr);
        return link;
    }
    std::vector<const Object*> toVisit{&parent};
    std::unordered_set<const Object*> seen{&parent};
    while (!toVisit.empty()) {
        const Object* const object = toVisit.back();
        toVisit.pop_back();
        if (object == &child)
            return true;
        const ParentLinks* const links = object->Find<ParentLinks>(ParentKey());
        for (std::uint32_t i = 0; links && i < links->count; ++i) {
            const Object* const above = Object::At(Space::At<ParentLink>(links->links)[i].parent);
            if (seen.insert(above).second)
                toVisit.push_back(above);
        }
    }
    return false;
}

// A link made or taken away changes both of its ends.
void Relation::MarkChanged(Object& parent, Object& child) const
{
    child.MarkChanged(m_facts.storedAs);
    if (m_facts.flaggedAs)
        parent.MarkChanged(m_facts.storedAs);
}

int Relation::Include(Object& parent, Object& child, std::int64_t position)
{
    if (!m_facts.positioned || position < 0)
        position = -1;
    if (!Reaches(parent) || position >= MaxPosition || WouldCircle(parent, child))
        return -1;

    const ParentLink* const present = LinkTo(child, m_facts.shared ? &parent : nullptr);
    if (present && present->parent == parent.Number() && (position < 0 || present->place == position))
        return 0;

    if (!parent.FindOrAdd<ChildList>(ChildrenKey(), Kind::Children) ||
        !child.FindOrAdd<ParentLink>(ParentKey(), m_facts.shared ? Kind::Parents : Kind::Parent))
        return -1;
    if (present)
        TakeOut(*Object::At(present->parent), child, present);
    if (position >= 0)
        if (Object* const occupant = ChildAt(parent, position))
            TakeOut(parent, *occupant, LinkTo(*occupant, &parent));

    Design& design = parent.In();
    Children children(*ListOf(parent));
    const std::uint32_t place = position < 0 ? children.End() : std::uint32_t(position);
    children.Put(design.GetLists(), child.Number(), place);
    AddLink(child) = {parent.Number(), place};

    MarkChanged(parent, child);
    design.NoteChildType(m_facts.storedAs, child.Type().Type());
    design.GetChildNames().Enter(m_facts.storedAs, child);
    design.Tell(m_facts.storedAs, iWatcher::EChange::Added, child, &parent);
    return 1;
}

int Relation::Exclude(Object& parent, Object& child)
{
    const ParentLink* const link = Reaches(parent) ? LinkTo(child, &parent) : nullptr;
    if (link)
        TakeOut(parent, child, link);
    return link ? 1 : 0;
}

void Relation::TakeOut(Object& parent, Object& child, const ParentLink* link)
{
    Design& design = parent.In();
    design.GetChildNames().Leave(m_facts.storedAs, child);
    Children children(*ListOf(parent));
    children.Remove(design.GetLists(), link->place);
    RemoveLink(child, link);
    if (!m_facts.positioned && children.IsSparse())
        CloseUp(parent, children);

    MarkChanged(parent, child);
    design.Tell(m_facts.storedAs, iWatcher::EChange::Removed, child, &parent);
}

void Relation::CloseUp(Object& parent, Children children) const
{
    children.CloseUp(parent.In().GetLists(), [&](Object& child, std::uint32_t to) {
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
    ChildList* const list = Reaches(parent) ? ListOf(parent) : nullptr;
    if (!list || position < 0 || position >= list->used)
        return nullptr;
    Children children(*list);
    if (m_facts.positioned)
        return children.At(std::uint32_t(position));
    if (!position) {
        ReadAhead::FromParent(parent, ChildrenKey());
        return children.At(children.First());
    }
    if (children.HasGaps())
        CloseUp(parent, children);
    return children.At(std::uint32_t(position));
}

Object* Relation::LastChild(const Object& parent) const
{
    ChildList* const list = ListOf(parent);
    return list && list->used ? Children(*list).At(list->used - 1) : nullptr;
}

Object* Relation::ChildByName(Object& parent, std::string_view name) const
{
    ChildList* const list = Reaches(parent) ? ListOf(parent) : nullptr;
    if (!list || !list->count || name.empty())
        return nullptr;
    const int type = parent.In().ChildType(m_facts.storedAs);
    if (list->count > ChildNames::Few && type != Design::Mixed && !m_facts.shared)
        return parent.In().GetChildNames().Find(m_facts.storedAs, parent, type, name);

    const Children children(*list);
    for (std::uint32_t place = children.First(); place != Children::None; place = children.Next(place))
        if (children.At(place)->Name() == name)
            return children.At(place);
    return nullptr;
}

Object* Relation::Next(const Object& child, const Object* parent) const
{
    const ParentLink* const link = LinkTo(child, parent);
    if (!link || !Reaches(*Object::At(link->parent)))
        return nullptr;
    const Children children(*ListOf(*Object::At(link->parent)));
    ReadAhead::FromChild(children, link->place);
    return children.At(children.Next(link->place));
}

Object* Relation::Previous(const Object& child, const Object* parent) const
{
    const ParentLink* const link = LinkTo(child, parent);
    if (!link || !Reaches(*Object::At(link->parent)))
        return nullptr;
    const Children children(*ListOf(*Object::At(link->parent)));
    return children.At(children.Previous(link->place));
}

} // namespace qor_ns::SDBAIF
