#include "tests/core/whole/recognition.h"

#include <set>

// What a client without lasting UIDs has called the things of one sort, each with its owner, and how it has numbered
// them.
static auto Numbering(const Sort& sort, const RandomBoard& board)
{
    std::set<std::tuple<std::int64_t, std::string, std::int64_t, std::string>> all;
    for (const auto& [number, thing] : board.things)
        if (thing.sort == &sort && number > 0) {
            const Thing owner = thing.owner ? board.things.at(thing.owner) : Thing();
            all.emplace(thing.uid, thing.name, owner.uid, owner.name);
        }
    return all;
}

std::optional<int> Recognition::Find(int number, const RandomBoard& board) const
{
    const Thing& thing = sent.things.at(number);
    const Sort& sort = *thing.sort;
    if ((areUIDsLasting || sort.type.hasLastingUIDs) && number > 0 && board.things.contains(number))
        return number;
    if (!areUIDsLasting && number > 0 && Numbering(sort, sent) == Numbering(sort, board))
        for (const auto& [other, same] : board.things)
            if (same.sort == &sort && same.uid == thing.uid)
                return other;
    if (sort.isKnownByUID)
        return 0;

    const std::optional<int> owner = thing.owner > 0 ? Find(thing.owner, board) : thing.owner;
    if (!owner || (thing.owner && !*owner))
        return owner;
    const std::vector<int> called = board.Called(sort, thing.name, *owner);
    const bool isAlone = called.size() == 1;
    if (areUIDsLasting || number < 0)
        return isAlone ? std::nullopt : std::optional(0); // it may have been drawn again
    if (isAlone && !thing.name.empty() && sent.Called(sort, thing.name, thing.owner).size() == 1)
        return called.front();
    return 0;
}

std::map<int, int> Recognition::Receive(Sender sender, const RandomBoard& board)
{
    std::map<int, int> now;
    std::map<int, Thing> lost;
    for (const auto& [number, thing] : sent.things)
        if (thing.sort->sender == sender)
            if (now[number] = Find(number, board).value_or(0); !now[number]) {
                now[number] = number < 0 ? number : --m_lost;
                lost[now[number]] = thing;
            }
    for (auto& [number, thing] : lost)
        if (thing.owner > 0)
            thing.owner = now.at(thing.owner);

    std::erase_if(sent.things, [&](const auto& each) { return each.second.sort->sender == sender; });
    sent.things.insert(lost.begin(), lost.end());
    for (const auto& [number, thing] : board.things)
        if (thing.sort->sender == sender)
            sent.things[number] = thing;
    return now;
}
