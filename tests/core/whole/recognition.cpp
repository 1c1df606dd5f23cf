#include "tests/core/whole/recognition.h"

std::optional<int> Recognition::Find(int number, const RandomBoard& board) const
{
    const Thing& thing = sent.things.at(number);
    const Sort& sort = *thing.sort;
    const bool keepsUIDs = sent.shifts.at(&sort) == board.shifts.at(&sort);
    if (keepsUIDs && number > 0 && board.things.contains(number))
        return number;
    if (sort.isKnownByUID)
        return 0;

    const std::optional<int> owner = thing.owner > 0 ? Find(thing.owner, board) : thing.owner;
    if (!owner || (thing.owner && !*owner))
        return owner;
    const std::vector<int> called = board.Called(sort, thing.name, *owner);
    const bool isAlone = called.size() == 1;
    if (keepsUIDs || number < 0)
        return isAlone ? std::nullopt : std::optional(0); // it may have been drawn again
    if (isAlone && sent.Called(sort, thing.name, thing.owner).size() == 1)
        return called.front();
    const bool hasFormerUID =
        std::ranges::any_of(called, [&](int other) { return board.things.at(other).uid == thing.uid; });
    return isAlone || hasFormerUID ? std::nullopt : std::optional(0);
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
    for (const auto& [sort, shift] : board.shifts)
        if (sort->sender == sender)
            sent.shifts[sort] = shift;
    return now;
}
