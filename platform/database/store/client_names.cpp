/*
 * Looks up a client's name first among the renamed objects, then among the objects' own names,
 * where bearers that have a client's name are passed over. Enter and Leave maintain the list of
 * renamed objects. When memory runs out it is dropped, and RenamedFrom rebuilds it from the whole
 * population.
 */
#include "platform/database/store/client_names.h"

#include "platform/database/store/population.h"
#include "platform/database/store/relation.h"

namespace qor_ns::SDBAIF {

void ClientNames::Enter(const Object& object)
{
    const std::string_view name = object.ClientName();
    if (name.empty() || !m_isWhole)
        return;
    try {
        m_renamed[std::string(name)].insert(object.Number());
    } catch (const std::bad_alloc&) {
        m_renamed.clear();
        m_isWhole = false;
    }
}

void ClientNames::Leave(const Object& object)
{
    const auto renamed = m_renamed.empty() ? m_renamed.end() : m_renamed.find(object.ClientName());
    if (renamed == m_renamed.end())
        return;
    renamed->second.erase(object.Number());
    // Find takes the first bearer without a check, so no empty set may stay.
    if (renamed->second.empty())
        m_renamed.erase(renamed);
}

const ClientNames::Bearers* ClientNames::RenamedFrom(std::string_view name)
{
    if (!m_isWhole) {
        // Enter does nothing while the list isn't whole, so the flag is set first. Enter resets it
        // if memory runs out again.
        m_isWhole = true;
        for (Object* object = m_population.First(); object; object = m_population.Next(*object))
            Enter(*object);
        if (!m_isWhole)
            throw std::bad_alloc();
    }
    const auto renamed = m_renamed.find(name);
    return renamed == m_renamed.end() ? nullptr : &renamed->second;
}

Object* ClientNames::Find(std::string_view name)
{
    if (const Bearers* renamed = RenamedFrom(name))
        return Object::At(*renamed->begin());
    Object* const found = m_population.Names().Find(name);
    if (!found || found->ClientName().empty())
        return found;
    if (const Bearers* sharing = m_population.Names().SharedBy(*found))
        for (const Space::Number bearer : *sharing)
            if (Object::At(bearer)->ClientName().empty())
                return Object::At(bearer);
    return nullptr;
}

Object* ClientNames::FindChild(const Relation& relation, Object& parent, std::string_view name)
{
    const Bearers* const renamed = RenamedFrom(name);
    // The shorter way is taken: with 3 renamed bearers and 500 children, 3 links are looked up
    // instead of 500 children visited.
    if (renamed && renamed->size() > relation.Count(parent)) {
        for (Object* child = relation.ChildAt(parent, 0); child; child = relation.Next(*child, &parent))
            if (child->ClientName() == name)
                return child;
    } else if (renamed) {
        for (const Space::Number bearer : *renamed)
            if (relation.LinkTo(*Object::At(bearer), &parent))
                return Object::At(bearer);
    }
    // ChildByName goes by own names, so its first hit may be a renamed object. The walk goes on
    // from there, past children of other names too.
    Object* child = relation.ChildByName(parent, name);
    while (child && !(child->Name() == name && child->ClientName().empty()))
        child = relation.Next(*child, &parent);
    return child;
}

} // namespace qor_ns::SDBAIF
