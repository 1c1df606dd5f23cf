/*
 * Keeps a sorted set of triples of object, list number and other object, in which the entries of
 * one object, and of one list within it, lie together. Each decision is entered and erased from
 * both sides, so either object can be looked up or forgotten without searching the whole set.
 */
#include "platform/database/list_decisions.h"

#include "platform/database/author.h"
#include "platform/database/uid.h"

#include <limits>

namespace qor_ns::SDBAIF {

void ListDecisions::Enter(iDBObject& object, int list, iDBObject& other)
{
    // Member B in list 7 of A gives (A, 7, B) and (B, -7, A).
    m_all.emplace(&object, list, &other);
    m_all.emplace(&other, -list, &object);
}

void ListDecisions::OnPutIn(iDBObject& object, int list, iDBObject& other)
{
    if (Authorship::CountsAsSent()) {
        m_all.erase({&object, list, &other});
        m_all.erase({&other, -list, &object});
    } else if (Authorship::Present() == Author::Host && IsKnownToClients(object) && IsKnownToClients(other)) {
        Enter(object, list, other);
    }
}

void ListDecisions::Forget(iDBObject& either)
{
    auto next = m_all.lower_bound({&either, std::numeric_limits<int>::min(), nullptr});
    while (next != m_all.end() && std::get<0>(*next) == &either) {
        const auto [object, list, other] = *next;
        // Erasing from a set leaves iterators to other entries valid, so the mirror entry can go
        // while next stays.
        m_all.erase({other, -list, object});
        next = m_all.erase(next);
    }
}

std::vector<iDBObject*> ListDecisions::Of(iDBObject& object, int list) const
{
    std::vector<iDBObject*> others;
    for (auto next = m_all.lower_bound({&object, list, nullptr});
         next != m_all.end() && std::get<0>(*next) == &object && std::get<1>(*next) == list; ++next)
        others.push_back(std::get<2>(*next));
    return others;
}

} // namespace qor_ns::SDBAIF
