#include "platform/database/store/read_ahead.h"

#include <algorithm>

namespace qor_ns::SDBAIF::ReadAhead {

namespace {

constexpr int Batch = 8;
constexpr std::uint32_t MostChildren = 16;

// Visits the lists of a batch of neighbours.
template <class Visit> void ForLists(ObjectHome& home, const Object& parent, int further, FieldKey key, Visit visit)
{
    const Object* const end = home.At(home.created);
    const Object* ahead = home.After(parent, further);
    for (int i = 0; i < Batch && ahead < end; ++i, ahead = home.After(*ahead))
        if (ahead->Generation() & Object::Alive)
            if (ChildList* list = ahead->Find<ChildList>(key))
                visit(*list);
}

} // namespace

void FromParent(const Object& parent, FieldKey key)
{
    ObjectHome& home = ObjectHome::Of(parent);
    const Object* const last = std::exchange(home.lastWalked, &parent);
    if (last != home.Before(parent)) {
        home.fetched = 0;
        return;
    }
    if (home.fetched-- > 0)
        return;
    home.fetched = Batch - 1;
    ForLists(home, parent, 2 * Batch, key, [](ChildList& list) { Fetch(Space::At<char>(list.list)); });
    ForLists(home, parent, Batch, key, [](ChildList& list) {
        for (std::uint32_t i = 0; i < std::min(list.used, MostChildren); ++i)
            if (const Object* child = Children(list).At(i))
                FetchObject(child);
    });
    ForLists(home, parent, 0, key, [](ChildList& list) {
        for (std::uint32_t i = 0; i < std::min(list.used, MostChildren); ++i)
            if (const Object* child = Children(list).At(i))
                FetchParents(*child);
    });
}

} // namespace qor_ns::SDBAIF::ReadAhead
