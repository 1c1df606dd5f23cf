#include "tests/core/whole/recognition.h"

// How clients call all things of a sort, each with its owner, and how they number them.
static auto PathsAndUIDs(const Sort& sort, const RandomBoard& board)
{
    std::set<std::tuple<std::int64_t, std::string, std::int64_t, std::string>> all;
    for (const auto& [number, thing] : board.things)
        if (thing.sort == &sort) {
            const Thing owner = thing.owner ? board.things.at(thing.owner) : Thing();
            all.emplace(thing.uid, thing.name, owner.uid, owner.name);
        }
    return all;
}

// What belongs to something lasts only where that does.
bool Recognition::GoesByUID(int number) const
{
    const Thing& thing = then.things.at(number);
    return PathsAndUIDs(*thing.sort, then) == PathsAndUIDs(*thing.sort, now) ||
           (lasting.contains(thing.sort) && (!thing.owner || GoesByUID(thing.owner)));
}

int Recognition::Find(int number) const
{
    const Thing& thing = then.things.at(number);
    const Sort& sort = *thing.sort;
    const bool goesByUID = GoesByUID(number);
    if (const int same = goesByUID ? now.WithUID(sort, thing.uid) : 0)
        return same;

    const int owner = thing.owner ? Find(thing.owner) : 0;
    if (sort.type.hasLastingUIDs || thing.name.empty() || (thing.owner && !owner))
        return 0;
    const std::vector<int> called = now.Called(sort, thing.name, owner);
    if (called.size() != 1 || then.Called(sort, thing.name, thing.owner).size() != 1)
        return 0;
    const bool isNew = !then.WithUID(sort, now.things.at(called.front()).uid);
    return isNew || !goesByUID ? called.front() : 0;
}

int Recognition::FindDeleted(int number) const
{
    const Thing& thing = then.things.at(number);
    return GoesByUID(number) ? now.WithUID(*thing.sort, thing.uid) : Find(number);
}
