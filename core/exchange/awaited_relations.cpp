/*
 * Keeps relations to objects that are awaited, in two maps that have to change together: one finds
 * them by awaited object in the order of their numbers, the other finds the number by what was
 * said. Adding fills both, and taking or forgetting empties both.
 */
#include "core/exchange/awaited_relations.h"

namespace sdb {

void AwaitedRelations::Add(DVQ_UID awaited, const Relation& relation)
{
    auto& relations = m_relations[KeyOf(awaited)];
    std::uint64_t& number = m_numbers[{KeyOf(relation.sender), relation.isToParent, relation.id, KeyOf(awaited)}];
    // A new entry has number 0, which is never given out, so nothing is erased. Said again, a
    // relation with number 3 moves behind all others, say to 8.
    relations.erase(number);
    number = ++m_lastNumber;
    relations.emplace(number, relation);
}

std::vector<AwaitedRelations::Relation> AwaitedRelations::Take(DVQ_UID awaited)
{
    std::vector<Relation> taken;
    // Taken out as a whole first, so the caller can add relations for the same object while it
    // works through the answer.
    const auto relations = m_relations.extract(KeyOf(awaited));
    if (!relations)
        return taken;
    for (const auto& [number, relation] : relations.mapped()) {
        m_numbers.erase({KeyOf(relation.sender), relation.isToParent, relation.id, KeyOf(awaited)});
        taken.push_back(relation);
    }
    return taken;
}

AwaitedRelations::Numbers::iterator AwaitedRelations::Erase(Numbers::iterator said)
{
    const auto relations = m_relations.find(std::get<3>(said->first));
    relations->second.erase(said->second);
    if (relations->second.empty())
        m_relations.erase(relations);
    return m_numbers.erase(said);
}

void AwaitedRelations::Forget(DVQ_UID sender)
{
    // False sorts before true, so the walk starts with the sender's relations to children and goes
    // on to those to parents.
    auto each = m_numbers.lower_bound({KeyOf(sender), false, -1, {}});
    while (each != m_numbers.end() && std::get<0>(each->first) == KeyOf(sender))
        each = Erase(each);
}

void AwaitedRelations::ForgetParentOf(DVQ_UID child, int relation)
{
    const auto isOfChild = [&](const Said& said) {
        const auto& [sender, isToParent, id, awaited] = said;
        return sender == KeyOf(child) && isToParent && id == relation;
    };
    auto each = m_numbers.lower_bound({KeyOf(child), true, relation, Object(-1, 0)}); // no type has this code
    while (each != m_numbers.end() && isOfChild(each->first))
        each = Erase(each);

    // Collected first, because Erase changes the very map that is walked here and removes it with
    // its last entry. The collected iterators stay valid while others are erased.
    std::vector<Numbers::iterator> ofOthers;
    if (const auto awaiting = m_relations.find(KeyOf(child)); awaiting != m_relations.end())
        for (const auto& [number, other] : awaiting->second)
            if (!other.isToParent && other.id == relation)
                ofOthers.push_back(m_numbers.find({KeyOf(other.sender), false, relation, KeyOf(child)}));
    for (const auto said : ofOthers)
        Erase(said);
}

} // namespace sdb
