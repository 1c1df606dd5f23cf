/*
 * Makes a random board and changes it as a client might between revisions. Numbers tell things
 * apart here, while UIDs are worked out from them by the Numbering of each sort. Enter and Remove
 * keep board.things and m_file in step, and what TakeAway removes waits in m_away under its old
 * number until BringBack. Component n has the first pin -n. Changes come first, then Number gives
 * the UIDs of the next revision.
 */
#include "tests/core/whole/board_client.h"

// A kind from 0 to 2 gives one numbering to all sorts without lasting UIDs. The size counts tries:
// the board comes out smaller when Add finds no owner.
BoardClient::BoardClient(unsigned size, Chance& chance) : m_chance(&chance)
{
    using enum Numbering;
    const int kind = m_chance->Below(4); // the last one numbers each sort in its own way
    for (const Sort* sort : AllSorts)
        m_numberings[sort] = sort->type.hasLastingUIDs ? Lasting : Numbering(kind < 3 ? kind : m_chance->Below(3));
    for (unsigned i = 0; i < size; ++i)
        Add(*AllSorts[m_chance->Below(int(AllSorts.size()))]);
}

int AnyThing(const RandomBoard& board, Chance& chance, const std::function<bool(const Thing&)>& fits)
{
    std::vector<int> found;
    for (const auto& [number, thing] : board.things)
        if (!BoardClient::IsFirstPin(number) && fits(thing))
            found.push_back(number);
    // Below divides by its argument, so it isn't asked about an empty list.
    return found.empty() ? 0 : found[chance.Below(int(found.size()))];
}

int BoardClient::AnyOf(const std::vector<const Sort*>& sorts) const
{
    return AnyThing(board, *m_chance,
                    [&](const Thing& thing) { return std::ranges::find(sorts, thing.sort) != sorts.end(); });
}

void BoardClient::Add(const Sort& sort)
{
    const int owner = AnyOf(sort.owners);
    if (!owner && !sort.owners.empty())
        return;
    const int number = ++m_last;
    Enter(number, {&sort, NameFor(sort), owner, 0, m_chance->NewText("v")});
    Place(number);
    if (&sort == &Component)
        Enter(-number, {&Pin, "1", number});
}

// Anywhere in the file. Until the next revision its UID is that of no other.
void BoardClient::Enter(int number, const Thing& thing)
{
    // Thing 7 gets UID 7 and first pin -7 gets 507, plus the shift of their sort. Where Number
    // counts in file order, 1000 more keeps newcomers above the small UIDs given so far.
    constexpr int New = 1000;
    board.things[number] = thing;
    board.things[number].uid = m_shifts[thing.sort] + (number < 0 ? New / 2 - number : number) +
                               (m_numberings.at(thing.sort) == Numbering::InFileOrder ? New : 0);
    m_file.insert(m_file.begin() + m_chance->Below(int(m_file.size()) + 1), number);
}

void BoardClient::Number()
{
    for (const Sort* sort : AllSorts) {
        const Numbering numbering = m_numberings.at(sort);
        const int shift = numbering == Numbering::New ? m_chance->Below(3) : 0;
        // The sum is kept for things that Enter adds later. A shift of 1 turns UIDs 7 and 8 into 8
        // and 9, so that 8 now means another thing.
        m_shifts[sort] += shift;
        for (int last = 0; const int number : m_file)
            if (Thing& thing = board.things.at(number); thing.sort == sort)
                thing.uid = numbering == Numbering::InFileOrder ? ++last : thing.uid + shift;
    }
}

std::string BoardClient::NameFor(const Sort& sort)
{
    if (!sort.hasName)
        return "";
    const int choice = m_chance->Below(int(sort.namesakes.size()) + 1);
    return choice < int(sort.namesakes.size()) ? sort.namesakes[choice] : m_chance->NewText("N");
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
    if (!number || m_chance->Below(5) == 0) {
        Add(*AllSorts[m_chance->Below(int(AllSorts.size()))]);
        return board.Tell(m_last) + " comes; ";
    }
    const std::string before = board.Tell(number);
    Thing& thing = board.things.at(number);
    // Both 7 and 8 lead to the default, so a component is placed or unplaced twice as often as it
    // gets each of the other changes.
    switch (m_chance->Below(thing.sort == &Component ? 9 : 7)) {
    case 0:
        thing.name = NameFor(*thing.sort);
        break;
    case 1:
        thing.owner = AnyOf(thing.sort->owners);
        Place(number);
        break;
    case 2:
        thing.value = m_chance->NewText("v");
        return before + " changes; ";
    case 3:
        PassNamesOn(thing);
        return before + " passes its name on; ";
    case 4:
        std::erase(m_file, number);
        m_file.insert(m_file.begin() + m_chance->Below(int(m_file.size()) + 1), number);
        return before + " moves in the file; ";
    case 5:
        // Remove ends the life of what thing refers to, so the story has its text from before.
        DrawAgain(number, thing.owner);
        return before + " is drawn again; ";
    case 6:
        return TakeAway(number);
    default:
        thing.isUnplaced = !thing.isUnplaced;
        return before + (thing.isUnplaced ? " isn't placed; " : " is placed; ");
    }
    return before + " becomes " + board.Tell(number) + "; ";
}

// As when parts are annotated anew, or a sheet is inserted.
void BoardClient::PassNamesOn(const Thing& first)
{
    Thing* last = nullptr;
    for (auto& [number, thing] : board.things)
        if (!IsFirstPin(number) && thing.sort == first.sort && thing.owner == first.owner) {
            // Swaps along the row: N1, N2, N3 become N2, N3, N1.
            if (last)
                std::swap(last->name, thing.name);
            last = &thing;
        }
}

// With all that belongs to it.
void BoardClient::DrawAgain(int number, int owner)
{
    const std::vector<int> owned = Owned(number);
    Thing thing = Remove(number);
    thing.owner = owner;
    // A first pin follows its component: when 4 is drawn again as 9, its pin -4 becomes -9.
    const int again = IsFirstPin(number) ? -owner : ++m_last;
    Enter(again, thing);
    for (const int each : owned)
        DrawAgain(each, again);
}

std::string BoardClient::TakeAway(int number)
{
    const std::string story = board.Tell(number) + " goes; ";
    for (const int each : Owned(number))
        TakeAway(each);
    // It keeps the number of its owner, by which BringBack knows when it can return.
    m_away[number] = Remove(number);
    return story;
}

std::string BoardClient::Miss(int number)
{
    if (board.things.at(number).sort != &Component || m_chance->Below(2))
        return TakeAway(number);
    board.things.at(number).isUnplaced = true;
    return board.Tell(number) + " isn't placed; ";
}

std::vector<int> BoardClient::Owned(int number) const
{
    std::vector<int> owned;
    for (const auto& [other, thing] : board.things)
        if (thing.owner == number)
            owned.push_back(other);
    return owned;
}

// The number must be on the board. Nothing is left placed in the thing, but what it owns is up to
// the caller.
Thing BoardClient::Remove(int number)
{
    for (auto& [other, thing] : board.things)
        if (thing.place == number)
            thing.place = 0;
    std::erase(m_file, number);
    return board.things.extract(number).mapped();
}

std::string BoardClient::BringBack()
{
    std::string story;
    for (const Sort* sort : AllSorts)
        for (auto each = m_away.begin(); each != m_away.end();) {
            auto [number, thing] = *each;
            // A thing waits while its owner is away. A first pin needs no luck once its component
            // is there; the others come back by chance.
            if (thing.sort != sort || (thing.owner && !board.things.contains(thing.owner)) ||
                (!IsFirstPin(number) && m_chance->Below(2))) {
                ++each;
                continue;
            }
            if (!board.things.contains(thing.place))
                thing.place = 0;
            Enter(number, thing);
            story += board.Tell(number) + " comes back; ";
            each = m_away.erase(each);
        }
    return story;
}
