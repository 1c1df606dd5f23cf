/*
 * Answers a search for a child by name in one of three ways: a single bearer needs one look at its
 * links, a few bearers are compared by place, and many are kept in a sorted list for the relation
 * and name. Only a search makes a list; the other methods keep existing ones up to date. A list
 * may be missing, but must not be incomplete.
 */
#include "platform/database/store/child_names.h"

#include "platform/database/store/design.h"

namespace qor_ns::SDBAIF {

namespace {

Object* FirstOf(const Index<ByName>::Bearers& bearers, const Relation& relation, const Object& parent)
{
    Object* first = nullptr;
    std::uint32_t firstPlace = 0;
    for (const Space::Number bearer : bearers) {
        const ParentLink* const link = relation.LinkTo(*Object::At(bearer), &parent);
        if (link && (!first || link->place < firstPlace)) {
            first = Object::At(bearer);
            firstPlace = link->place;
        }
    }
    return first;
}

} // namespace

Object* ChildNames::Find(const Relation& relation, const Object& parent, int type, std::string_view name)
{
    Index<ByName>& names = parent.In().Of(type)->Names();
    Object* const found = names.Find(name);
    if (!found)
        return nullptr;
    const auto* const sharing = names.SharedBy(*found);
    if (!sharing)
        return relation.LinkTo(*found, &parent) ? found : nullptr;

    if (sharing->size() <= Few)
        return FirstOf(*sharing, relation, parent);

    auto list = m_lists.find(Key(relation.StoredAs(), name));
    if (list == m_lists.end()) {
        // The list is filled before it enters the map, so that running out of memory leaves no
        // partial list behind.
        Ties made(ByPlace{relation});
        for (const Space::Number bearer : *sharing)
            for (const ParentLink& link : relation.LinksOf(*Object::At(bearer)))
                made.insert({link.parent, bearer});
        list = m_lists.emplace(Key(relation.StoredAs(), name), std::move(made)).first;
    }
    const Ties& ties = list->second;
    // Ties are sorted by parent and then by place, so this is the parent's first child. With ties
    // for parents 3 and 7, a search for 5 stops at 7, and the comparison below rejects it.
    const auto first = ties.lower_bound(parent.Number());
    return first != ties.end() && first->parent == parent.Number() ? Object::At(first->child) : nullptr;
}

ChildNames::Ties* ChildNames::ListFor(const Relation& relation, const Object& child)
{
    if (m_lists.empty())
        return nullptr;
    const auto list = m_lists.find(Key(relation.StoredAs(), child.Name()));
    return list == m_lists.end() ? nullptr : &list->second;
}

template <class Do> void ChildNames::OrForget(Do enter)
{
    try {
        enter();
    } catch (const std::bad_alloc&) {
        // A list without the new tie would give wrong answers; without any list, the next search
        // reads the links again.
        m_lists.clear();
    }
}

void ChildNames::Enter(const Relation& relation, const Object& parent, const Object& child)
{
    if (Ties* const list = ListFor(relation, child))
        OrForget([&] { list->insert({parent.Number(), child.Number()}); });
}

void ChildNames::Leave(const Relation& relation, const Object& parent, const Object& child)
{
    if (Ties* const list = ListFor(relation, child))
        list->erase({parent.Number(), child.Number()});
}

template <class Visit> void ChildNames::ForEachTie(const Object& child, Visit visit)
{
    if (m_lists.empty())
        return;
    child.Fields().ForEach([&](const Field& field) {
        if (field.key.InRole() != Role::Parent)
            return;
        const Relation relation(Schema::Of(field.key.Id()).record);
        if (Ties* const list = ListFor(relation, child))
            for (const ParentLink& link : relation.LinksOf(child))
                visit(*list, Tie{link.parent, child.Number()});
    });
}

void ChildNames::EnterAll(const Object& child)
{
    // One catch spans the whole walk, because no list may be visited once they have all been
    // cleared.
    OrForget([&] { ForEachTie(child, [](Ties& list, Tie tie) { list.insert(tie); }); });
}

void ChildNames::LeaveAll(const Object& child)
{
    ForEachTie(child, [](Ties& list, Tie tie) { list.erase(tie); });
}

} // namespace qor_ns::SDBAIF
