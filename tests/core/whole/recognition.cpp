#include "tests/core/whole/recognition.h"

// How clients call all things of a sort, each with its owner, and how they number them. They also know one that they
// have only spoken of so far.
static auto PathsAndUIDs(const Sort& sort, const RandomBoard& board)
{
    std::set<std::tuple<std::int64_t, std::string, std::int64_t>> all;
    for (const auto& [number, thing] : board.things) {
        if (thing.place && thing.sort->places.front() == &sort && !board.things.contains(thing.place))
            all.emplace(-thing.place, "", 0);
        if (thing.sort == &sort)
            all.emplace(thing.uid, board.Path(number), thing.owner ? board.things.at(thing.owner).uid : 0);
    }
    return all;
}

// From the one board to the other. What belongs to something lasts only where that does.
bool Recognition::IsLasting(int number) const
{
    const Thing& thing = then.things.at(number);
    return then.lasting.contains(thing.sort) && now.lasting.contains(thing.sort) &&
           (!thing.owner || IsLasting(thing.owner));
}

int Recognition::Find(int number) const
{
    const Thing& thing = then.things.at(number);
    const Sort& sort = *thing.sort;
    const bool isLasting = IsLasting(number);
    const bool onlyUIDTells = thing.name.empty() || then.Called(sort, thing.name, thing.owner).size() > 1;
    const int same = now.WithUID(sort, thing.uid);
    if ((isLasting && same) || sort.type.hasLastingUIDs)
        return same;
    if (onlyUIDTells)
        return PathsAndUIDs(sort, then) == PathsAndUIDs(sort, now) ? same : 0;

    const int owner = thing.owner ? Find(thing.owner) : 0;
    if (thing.owner && (!owner || deleted.contains(owner)))
        return 0;
    const std::vector<int> called = now.Called(sort, thing.name, owner);
    const bool isOther = called.size() != 1 || (isLasting && last.WithUID(sort, now.things.at(called.front()).uid));
    return isOther ? 0 : called.front();
}

int Recognition::FindDeleted(int number) const
{
    const Thing& thing = then.things.at(number);
    return IsLasting(number) ? now.WithUID(*thing.sort, thing.uid) : Find(number);
}

int Recognition::FindNamed(int number) const
{
    const std::vector<int> called = now.Called(*then.things.at(number).sort, then.things.at(number).name, 0);
    return called.empty() ? 0 : called.front();
}
