#include "platform/database/store/child_names.h"

#include "platform/database/store/design.h"

namespace qor_ns::SDBAIF {

Object* ChildNames::Find(int relation, const Object& parent, int type, std::string_view name)
{
    Index<ByName>& names = parent.In().Of(type)->Names();
    Object* const found = names.Find(TextKey(name));
    if (!found)
        return nullptr;
    const FieldKey key(relation, Role::Parent);
    const auto placeUnderParent = [&](const Object& child) {
        const ParentLink* const link = child.Find<ParentLink>(key);
        return link && link->parent == parent.Number() ? std::int64_t(link->place) : -1;
    };
    const auto* const sharing = names.SharedBy(*found);
    if (!sharing)
        return placeUnderParent(*found) < 0 ? nullptr : found;

    if (sharing->size() <= Few) {
        Object* first = nullptr;
        for (const Space::Number bearer : *sharing) {
            const std::int64_t place = placeUnderParent(*Object::At(bearer));
            if (place >= 0 && (!first || place < placeUnderParent(*first)))
                first = Object::At(bearer);
        }
        return first;
    }
    auto list = m_lists.find({relation, std::string(name)});
    if (list == m_lists.end()) {
        list = m_lists.emplace(std::pair(relation, std::string(name)), Bearers(ByPlace{key})).first;
        for (const Space::Number bearer : *sharing)
            if (const ParentLink* link = Object::At(bearer)->Find<ParentLink>(key); link && link->parent)
                list->second.insert(bearer);
    }
    const auto first = list->second.lower_bound(ParentLink{parent.Number(), 0});
    return first != list->second.end() && placeUnderParent(*Object::At(*first)) >= 0 ? Object::At(*first) : nullptr;
}

ChildNames::Bearers* ChildNames::ListFor(int relation, const Object& child)
{
    if (m_lists.empty())
        return nullptr;
    const auto list = m_lists.find({relation, std::string(child.Name())});
    return list == m_lists.end() ? nullptr : &list->second;
}

void ChildNames::Enter(int relation, Object& child)
{
    Bearers* const list = ListFor(relation, child);
    if (list && list->key_comp().LinkOf(child.Number()).parent)
        list->insert(child.Number());
}

void ChildNames::Leave(int relation, Object& child)
{
    Bearers* const list = ListFor(relation, child);
    if (list && list->key_comp().LinkOf(child.Number()).parent)
        list->erase(child.Number());
}

void ChildNames::EnterAll(Object& child)
{
    if (!m_lists.empty())
        child.ForEachField(Kind::Parent, [&](const Field& field) { Enter(field.key.Id(), child); });
}

void ChildNames::LeaveAll(Object& child)
{
    if (!m_lists.empty())
        child.ForEachField(Kind::Parent, [&](const Field& field) { Leave(field.key.Id(), child); });
}

} // namespace qor_ns::SDBAIF
