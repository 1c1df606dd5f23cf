#include "platform/database/store/population.h"

#include "platform/database/store/design.h"
#include "platform/database/store/schema.h"

#include <algorithm>

namespace qor_ns::SDBAIF {

namespace {

constexpr std::size_t FirstBodySize = 32;

// A deleted object that somebody still points to answers nothing.
class DeadObject final : public iDBObject {
public:
    explicit DeadObject(std::uint32_t state) { m_state = state & ~std::uint32_t(Object::Alive); }
};
static_assert(sizeof(DeadObject) <= sizeof(Object));

} // namespace

Population::Population(Design& design, int type)
    : m_design(design), m_type(type), m_empty(Layout::Empty(type)), m_names(*this), m_uids(*this)
{
}

Population::~Population()
{
    for (ObjectHome* first : {m_first, m_spare})
        while (ObjectHome* const home = first) {
            first = home->next;
            Space::FreeObjectPage({home, home->epoch}, home->objectSize);
        }
}

// The next objects will need as much room as most of the latest ones have needed in the end. A type that can have
// children will get them later than its other fields.
std::size_t Population::ObjectSize() const
{
    std::size_t body = FirstBodySize;
    bool hasChildren = false;
    if (m_last && m_last->living) {
        std::vector<std::uint16_t> sizes;
        const Layout* searched = nullptr;
        for (Object* object = m_last->At(0); (object = FirstFrom(*m_last, object)); object = m_last->After(*object)) {
            sizes.push_back(std::uint16_t(object->Fields().BodySize()));
            if (std::exchange(searched, &object->Fields()) != &object->Fields())
                object->Fields().ForEach([&](const Field& field) { hasChildren |= field.kind == Kind::Children; });
        }
        const auto most = sizes.begin() + std::ptrdiff_t(sizes.size() * 7 / 8);
        std::nth_element(sizes.begin(), most, sizes.end());
        body = *most;
    }
    if (!hasChildren && Schema::Of(m_type).hasChildren)
        body += SizeOf(Kind::Children);
    const std::size_t size = sizeof(Object) + (std::clamp<std::size_t>(body, 8, 1024) + 7) / 8 * 8;
    return size > 48 && size < 64 ? 64 : size;
}

ObjectHome* Population::Open(std::size_t objectSize)
{
    const auto isFree = [&](const ObjectHome& home) {
        return home.objectSize == objectSize && !m_design.HasNewsSince(home.emptied);
    };
    ObjectHome** spare = &m_spare;
    while (*spare && !isFree(**spare))
        spare = &(*spare)->next;
    Space::ObjectPage page;
    if (*spare) {
        page = {*spare, (*spare)->epoch + 1};
        *spare = (*spare)->next;
    } else {
        page = Space::AllocateObjectPage(objectSize);
    }
    ObjectHome* const home = new (page.address) ObjectHome{};
    home->population = this;
    home->previous = m_last;
    home->order = m_nextOrder++;
    home->epoch = page.epoch;
    home->objectSize = std::uint16_t(objectSize);
    home->createdBefore = m_created;
    (m_last ? m_last->next : m_first) = home;
    return m_last = home;
}

Object* Population::Create()
{
    ObjectHome* home = m_last;
    if (!home || home->IsFull())
        home = Open(ObjectSize());
    ++home->living;
    ++m_count;
    ++m_created;
    return new (home->At(home->created++)) Object(home->epoch, m_empty);
}

void Population::Remove(Object& object)
{
    ObjectHome& home = ObjectHome::Of(object);
    new (&object) DeadObject(object.Generation());
    --m_count;
    if (--home.living || !home.IsFull())
        return;
    (home.previous ? home.previous->next : m_first) = home.next;
    (home.next ? home.next->previous : m_last) = home.previous;
    home.emptied = m_design.GetNewsRound();
    home.next = std::exchange(m_spare, &home);
}

Object* Population::FirstFrom(ObjectHome& home, Object* place)
{
    for (Object* const end = home.At(home.created); place < end; place = home.After(*place))
        if (place->Generation() & Object::Alive)
            return place;
    return nullptr;
}

Object* Population::First() const
{
    for (ObjectHome* home = m_first; home; home = home->next)
        if (Object* object = FirstFrom(*home, home->At(home->firstLiving))) {
            while (home->At(home->firstLiving) != object)
                ++home->firstLiving;
            return object;
        }
    return nullptr;
}

Object* Population::At(std::int64_t position) const
{
    if (position < 0 || position >= m_count)
        return nullptr;
    ObjectHome* home = m_first;
    for (; position >= home->living; home = home->next)
        position -= home->living;
    if (home->living == home->created)
        return home->At(int(position));
    Object* object = FirstFrom(*home, home->At(home->firstLiving));
    while (position--)
        object = FirstFrom(*home, home->After(*object));
    return object;
}

Object* Population::Next(const Object& object) const
{
    ObjectHome* home = &ObjectHome::Of(object);
    Object* next = FirstFrom(*home, home->After(object));
    while (!next && (home = home->next))
        next = FirstFrom(*home, home->At(home->firstLiving));
    return next;
}

Object* Population::Previous(const Object& object) const
{
    ObjectHome* home = &ObjectHome::Of(object);
    Object* place = home->Before(object);
    while (true) {
        for (Object* const first = home->At(home->firstLiving); place >= first; place = home->Before(*place))
            if (place->Generation() & Object::Alive)
                return place;
        home = home->previous;
        if (!home)
            return nullptr;
        place = home->At(home->created - 1);
    }
}

Population::Birth Population::LatestBirth() const
{
    // The latest object may be dead.
    return m_last ? Birth(m_last->order, Space::NumberOf(m_last->At(m_last->created - 1))) : Birth();
}

std::int64_t Population::CreationNumberOf(const Object& object) const
{
    ObjectHome& home = ObjectHome::Of(object);
    const auto distance = reinterpret_cast<const char*>(&object) - reinterpret_cast<const char*>(home.At(0));
    return home.createdBefore + distance / home.objectSize + 1;
}

void Population::NumberAnew()
{
    if (m_count) // a listener has made some meanwhile
        return;
    if (m_last)
        m_last->createdBefore -= m_created;
    m_created = 0;
    m_nextUID = FirstOwnUID;
}

std::int64_t Population::NextUID()
{
    while (m_uids.Find(m_nextUID))
        ++m_nextUID;
    return m_nextUID++;
}

} // namespace qor_ns::SDBAIF
