/*
 * Keeps a hash table that leads from a name or UID to an object's number. Build fills it from the
 * population at the first search, and Insert and Remove keep it in step afterwards. Each key takes
 * one slot; where several objects bear it, m_shared holds them all under the number that stands in
 * the slot. When memory runs out, Forget drops the whole table, and the next search makes it
 * again.
 */
#include "platform/database/store/index.h"

#include "platform/database/store/population.h"

#include <cassert>

namespace qor_ns::SDBAIF {

// The order of the pages decides first, and numbers only within one page: an object numbered 900
// on page 1 comes before one numbered 100 on page 2.
bool CreatedBefore::operator()(Space::Number a, Space::Number b) const
{
    const std::uint32_t pageOfA = ObjectHome::Of(*Object::At(a)).order;
    const std::uint32_t pageOfB = ObjectHome::Of(*Object::At(b)).order;
    return pageOfA == pageOfB ? a < b : pageOfA < pageOfB;
}

// The step is odd and the number of groups a power of two, so the walk reaches each group before
// it repeats: of 8 groups, start 3 and step 5 give 3, 0, 5, 2, 7, 4, 1, 6. It ends only when visit
// answers true.
template <class By> template <class Visit> inline void Index<By>::ForGroups(const Key& key, Visit visit) const
{
    const std::size_t mask = m_groupCount - 1;
    Group* group = &FirstGroup(key);
    // UIDs that are given out one by one fill long rows of groups, which steps of 1 would have to walk to their end.
    for (std::size_t next = key.Hash() >> 32 & mask; !visit(*group); next = (next + (key.Hash() | 1)) & mask)
        group = &m_groups[next];
}

template <class By> inline typename Index<By>::Slot Index<By>::SlotOf(const Key& key) const
{
    const Tag tag = TagOf(key.Hash());
    Slot slot{nullptr, 0};
    ForGroups(key, [&](Group& group) {
        for (std::uint64_t same = group.With(tag); same; same &= same - 1) {
            const int place = std::countr_zero(same) / 8;
            // Equal tags prove little, and With may also set a bit without reason, so the key
            // itself decides.
            if (key.Is(KeyIn(*Space::At<Object>(group.numbers[place])))) {
                slot = {&group, place};
                return true;
            }
        }
        // Enter takes the first unused slot on this same path, so the key can't lie beyond a free
        // one. A removed slot doesn't end the search.
        return group.With(Free) != 0;
    });
    return slot;
}

template <class By> Object* Index<By>::Search(Value value)
{
    if (!m_groupCount)
        Build();
    const auto [group, place] = SlotOf(Key(value));
    return group ? Object::At(group->numbers[place]) : nullptr;
}

// The mark may be left over from a table since forgotten, so a marked object can still be missing
// from m_shared.
template <class By> const typename Index<By>::Bearers* Index<By>::SharedBy(const Object& found) const
{
    if (!found.Is(By::Shared))
        return nullptr;
    const auto shared = m_shared.find(found.Number());
    return shared == m_shared.end() ? nullptr : &shared->second;
}

template <class By> void Index<By>::Build()
{
    // Filled to 13/16 at most, so that the next making is far enough away to pay for this one.
    const std::size_t count = std::bit_ceil(std::size_t(m_population.Count()) * 16 / 13 / Group::Slots + 1);
    // New groups are zeroed, which makes each slot Free. 100 objects get 16 groups, or 128 slots.
    m_groups = std::make_unique<Group[]>(count);
    m_groupCount = count;
    m_taken = 0;
    m_shared.clear();
    try {
        for (Object* object = m_population.First(); object; object = m_population.Next(*object)) {
            if (object->Is(By::Shared))
                object->Mark(By::Shared, false);
            if (HasKey(*object))
                Enter(*object);
        }
    } catch (const std::bad_alloc&) {
        // A table filled in part would deny objects that exist.
        Forget();
        throw;
    }
}

// The objects keep their marks, which mean nothing until the next making.
template <class By> void Index<By>::Forget()
{
    m_groupCount = 0;
    m_groups.reset();
    m_shared.clear();
}

template <class By> void Index<By>::Insert(Object& object)
{
    if (!m_groupCount || !HasKey(object))
        return;
    try {
        Enter(object);
    } catch (const std::bad_alloc&) {
        Forget();
    }
}

template <class By> void Index<By>::Enter(Object& object)
{
    const Key key(KeyIn(object).Get());
    if (const Slot slot = SlotOf(key); slot.group) {
        Space::Number& found = slot.group->numbers[slot.place];
        auto shared = m_shared.extract(found);
        if (!shared) {
            m_shared[found] = {found};
            shared = m_shared.extract(found);
            Object::At(found)->Mark(By::Shared, true);
        }
        Bearers& bearers = shared.mapped();
        assert(!bearers.contains(object.Number()));
        bearers.insert(object.Number());
        object.Mark(By::Shared, true);
        // The slot and the key in m_shared must change together. If object 9 joins the older
        // object 5, a UID then leads to 9, while a name still leads to 5.
        found = shared.key() = By::FindsFirst ? *bearers.begin() : *bearers.rbegin();
        m_shared.insert(std::move(shared));
        return;
    }
    assert(m_taken < m_groupCount * Group::Slots);
    ForGroups(key, [&](Group& group) {
        const std::uint64_t unused = group.With(Free) | group.With(Removed);
        if (!unused)
            return false;
        const int place = std::countr_zero(unused) / 8;
        // A removed slot that is used again was already counted.
        m_taken += group.tags[place] == Free;
        group.tags[place] = TagOf(key.Hash());
        group.numbers[place] = object.Number();
        return true;
    });
}

template <class By> void Index<By>::Remove(Object& object)
{
    if (!m_groupCount || !HasKey(object))
        return;
    const auto [group, place] = SlotOf(Key(KeyIn(object).Get()));
    assert(group);
    if (!object.Is(By::Shared)) {
        assert(group->numbers[place] == object.Number());
        // Not Free, since that would end searches here for keys that were placed further along the
        // path.
        group->tags[place] = Removed;
        return;
    }
    auto shared = m_shared.extract(group->numbers[place]);
    assert(shared && shared.mapped().contains(object.Number()));
    Bearers& bearers = shared.mapped();
    bearers.erase(object.Number());
    object.Mark(By::Shared, false);
    group->numbers[place] = shared.key() = By::FindsFirst ? *bearers.begin() : *bearers.rbegin();
    // A single bearer needs no set: its number already stands in the slot, and only its mark must
    // go.
    if (bearers.size() > 1)
        m_shared.insert(std::move(shared));
    else
        Object::At(group->numbers[place])->Mark(By::Shared, false);
}

// The header declares these extern, so a further kind of key needs a line in both places.
template class Index<ByName>;
template class Index<ByUID>;

} // namespace qor_ns::SDBAIF
