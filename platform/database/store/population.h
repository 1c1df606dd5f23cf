#pragma once

#include "platform/core/event_source.h"
#include "platform/database/store/client_names.h"
#include "platform/database/store/index.h"
#include "platform/database/store/name_numbers.h"
#include "platform/database/uid.h"

namespace qor_ns::SDBAIF {

// The head of a page full of objects of one type and size. The order of the pages and of the objects in them is the
// order of creation; a place is not used again while anything in its page lives.
struct alignas(64) ObjectHome {
    Population* population;
    ObjectHome* next;
    ObjectHome* previous;
    std::uint32_t order;
    std::uint32_t epoch;
    std::uint16_t objectSize;
    std::uint16_t created;
    std::uint16_t living;
    std::uint16_t firstLiving; // none before it is
    const Object* lastWalked;  // whose children were walked last
    int fetched;
    std::uint32_t emptied;      // in which round of news
    std::int64_t createdBefore; // objects of the type

    static ObjectHome& Of(const Object& object)
    {
        return *reinterpret_cast<ObjectHome*>(reinterpret_cast<std::uintptr_t>(&object) &
                                              ~std::uintptr_t(Space::PageSize - 1));
    }
    // Also of places that are not filled yet.
    Object* At(int place) { return reinterpret_cast<Object*>(reinterpret_cast<char*>(this + 1) + place * objectSize); }
    Object* After(const Object& object, int places = 1)
    {
        return reinterpret_cast<Object*>(reinterpret_cast<std::uintptr_t>(&object) + places * objectSize);
    }
    Object* Before(const Object& object)
    {
        return reinterpret_cast<Object*>(reinterpret_cast<std::uintptr_t>(&object) - objectSize);
    }
    bool IsFull() const { return sizeof(ObjectHome) + (created + 1) * std::size_t(objectSize) > Space::PageSize; }
};

// All objects of one type in one design.
class Population {
public:
    Population(Design& design, int type);
    Population(const Population&) = delete;
    ~Population();

    Design& In() const { return m_design; }
    int Type() const { return m_type; }
    std::int64_t Count() const { return m_count; }

    Object* Create();
    // For an object that holds nothing any more. A dead one takes its place.
    void Remove(Object& object);

    Object* First() const;
    // Null beyond the last one.
    Object* At(std::int64_t position) const;
    Object* Next(const Object& object) const;
    Object* Previous(const Object& object) const;

    // The birth of an object is greater than those of all that were created before it.
    using Birth = std::pair<std::uint32_t, Space::Number>;
    static Birth BirthOf(const Object& object) { return {ObjectHome::Of(object).order, object.Number()}; }
    Birth LatestBirth() const;
    // From 1 on, and never the same for two objects until the design is cleared.
    std::int64_t CreationNumberOf(const Object& object) const;
    // To be called when a design has been cleared: what it takes in next is numbered as in a new one.
    void NumberAnew();

    SCL::tEvent<SCL::iEvent>& Events() { return m_events; }
    SCL::tEvent<SCL::iEvent>& Deletions() { return m_deletions; }
    Index<ByName>& Names() { return m_names; }
    NameNumbers& Numbers() { return m_numbers; }
    ClientNames& NamesForClients() { return m_clientNames; }
    Index<ByUID>& UIDs() { return m_uids; }
    std::int64_t NextUID();

private:
    static Object* FirstFrom(ObjectHome& home, Object* place);
    std::size_t ObjectSize() const;
    ObjectHome* Open(std::size_t objectSize);

    Design& m_design;
    int m_type;
    Layout::Number m_empty;
    std::int64_t m_count = 0;
    std::int64_t m_created = 0;
    std::int64_t m_nextUID = FirstOwnUID;
    std::uint32_t m_nextOrder = 0;
    ObjectHome* m_first = nullptr;
    ObjectHome* m_last = nullptr;
    ObjectHome* m_spare = nullptr; // the first of those whose objects are all dead, but handles may still look at them
    SCL::tEvent<SCL::iEvent> m_events;
    SCL::tEvent<SCL::iEvent> m_deletions;
    Index<ByName> m_names;
    Index<ByUID> m_uids;
    NameNumbers m_numbers;
    ClientNames m_clientNames{*this};
};

inline Population& Object::GetPopulation() const
{
    return *ObjectHome::Of(*this).population;
}
inline int Object::Type() const
{
    return GetPopulation().Type();
}
inline Design& Object::In() const
{
    return GetPopulation().In();
}

} // namespace qor_ns::SDBAIF
