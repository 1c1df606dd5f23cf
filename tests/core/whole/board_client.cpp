#include "tests/core/whole/board_client.h"

BoardClient::BoardClient(unsigned seed) : m_random(seed)
{
    const auto steady = [&](const std::vector<const Sort*>& sorts, int i) {
        const auto first = std::ranges::find(AllSorts, sorts.empty() ? nullptr : sorts.front()) - AllSorts.begin();
        const int number = FirstSteady + int(first) * SteadyOfEachSort + i;
        return board.things.contains(number) ? number : 0;
    };
    for (int number = FirstSteady; const Sort* sort : AllSorts) {
        board.shifts[sort] = 0;
        for (int i = 0; i < SteadyOfEachSort; ++i, ++number)
            board.things[number] = {
                sort, "Last" + std::to_string(number), steady(sort->owners, i), steady(sort->places, i), "", number};
    }
    for (int i = int(seed % 8 + 1) * 4; i > 0; --i)
        Add(*AllSorts[Below(int(AllSorts.size()))]);
}

int BoardClient::Any(const std::function<bool(const Thing&)>& fits)
{
    std::vector<int> found;
    for (const auto& [number, thing] : board.things)
        if (!IsSteady(number) && fits(thing))
            found.push_back(number);
    return found.empty() ? 0 : found[Below(int(found.size()))];
}
int BoardClient::AnyOf(const std::vector<const Sort*>& sorts)
{
    return Any([&](const Thing& thing) { return std::ranges::find(sorts, thing.sort) != sorts.end(); });
}

void BoardClient::Add(const Sort& sort)
{
    const int owner = AnyOf(sort.owners);
    if (!owner && !sort.owners.empty())
        return;
    const int number = ++m_last;
    board.things[number] = {&sort, NameFor(sort), owner, 0, NewText("v"), number + board.shifts[&sort]};
    Place(number);
    if (&sort == &Component)
        board.things[FirstSteady - number] = {&Pin, "1", number, 0, "", FirstSteady - number + board.shifts[&Pin]};
}

std::string BoardClient::NameFor(const Sort& sort)
{
    if (&sort == &Via)
        return "";
    const int choice = Below(int(sort.namesakes.size()) + 1);
    return choice < int(sort.namesakes.size()) ? sort.namesakes[choice] : NewText("N");
}

// A rule goes only under an older one, so that no group comes to lie in itself.
void BoardClient::Place(int number)
{
    const int place = AnyOf(board.things.at(number).sort->places);
    board.things.at(number).place = place < number ? place : 0;
}

std::string BoardClient::Change()
{
    const int number = AnyOf(AllSorts);
    if (!number || Below(5) == 0) {
        Add(*AllSorts[Below(int(AllSorts.size()))]);
        return board.Tell(m_last) + " comes; ";
    }
    const std::string before = board.Tell(number);
    Thing& thing = board.things.at(number);
    switch (Below(5)) {
    case 0:
        thing.name = NameFor(*thing.sort);
        break;
    case 1:
        thing.owner = AnyOf(thing.sort->owners);
        Place(number);
        break;
    case 2:
        thing.value = NewText("v");
        return before + " changes; ";
    case 3:
        PassNamesOn(thing);
        return before + " passes its name on; ";
    default:
        Remove(number);
        return before + " goes; ";
    }
    return before + " becomes " + board.Tell(number) + "; ";
}

// As when parts are annotated anew, or a sheet is inserted.
void BoardClient::PassNamesOn(const Thing& first)
{
    Thing* last = nullptr;
    for (auto& [number, thing] : board.things)
        if (!IsSteady(number) && thing.sort == first.sort && thing.owner == first.owner) {
            if (last)
                std::swap(last->name, thing.name);
            last = &thing;
        }
}

// With what belongs to it.
void BoardClient::Remove(int number)
{
    board.things.erase(number);
    std::vector<int> owned;
    for (auto& [other, thing] : board.things) {
        if (thing.owner == number)
            owned.push_back(other);
        if (thing.place == number)
            thing.place = 0;
    }
    for (const int each : owned)
        Remove(each);
}

std::string BoardClient::GiveNewUIDs(const Sort& sort)
{
    if (sort.isKnownByUID)
        return "";
    const int shift = Below(3) + 1;
    board.shifts[&sort] += shift;
    for (auto& [number, thing] : board.things)
        if (thing.sort == &sort)
            thing.uid += shift;
    return std::string("new UIDs for ") + sort.type.name + "; ";
}
