#include "tests/core/whole/board_client.h"

using namespace client;

void Board::Send(int number, Design& to) const
{
    const Thing& thing = things.at(number);
    Update update{Uid(number), {Name(thing.name.c_str())}};
    if (const std::int16_t code = thing.sort == Attribute ? 92 : thing.sort == Component ? 2121 : 0)
        update.calls.push_back([&, code](auto& in) { return in.OnSetAttributeString(code, thing.value.c_str()); });
    for (const int parent : {thing.owner, thing.net})
        if (parent)
            update.calls.push_back(Parent(Uid(parent)));
    to.Receive(update);
}

BoardClient::BoardClient(unsigned seed) : m_random(seed)
{
    for (int i = 0; i < 4; ++i)
        Add(Below(2) ? Net : Component);
    for (int i = 0; i < 12; ++i)
        Add(Any({Violation, Attribute, Attribute, Component, Net, Pin}));
    Shuffle();
}

int BoardClient::AnyOf(std::initializer_list<Sort> sorts)
{
    std::vector<int> found;
    for (const auto& [number, thing] : board.things)
        if (std::ranges::find(sorts, thing.sort) != sorts.end())
            found.push_back(number);
    return found.empty() ? 0 : found[Below(int(found.size()))];
}

int BoardClient::Add(Sort sort)
{
    Thing thing{sort, NewText("N")};
    if (sort == Attribute)
        thing.owner = AnyOf({Component, Net, Pin});
    if (sort == Pin)
        thing.owner = AnyOf({Component});
    if ((sort == Attribute || sort == Pin) && !thing.owner)
        return 0;
    if (sort == Pin)
        thing.net = AnyOf({Net});
    if (sort == Attribute && Below(2))
        thing.name = "Value";
    thing.value = NewText("v");
    // Decisions about objects of one path are told apart by UIDs alone, and don't outlast new ones.
    if (board.At(PathOf(thing)))
        return 0;
    board.things.emplace(++m_last, thing);
    if (sort == Component) // the end of a load takes away those without pins
        board.things.emplace(m_last + 1, Thing{Pin, "1", m_last, AnyOf({Net})}), ++m_last;
    return m_last;
}
std::string BoardClient::PathOf(const Thing& thing) const
{
    Board with = board;
    with.things.emplace(0, thing);
    return with.Path(0);
}

void BoardClient::Change()
{
    const int number = AnyOf({Violation, Attribute, Component, Net, Pin});
    Thing& thing = board.things.at(number);
    history << board.Path(number) << ' ';
    switch (Below(6)) {
    case 0:
        thing.name = NewText("R");
        history << "becomes " << thing.name << "; ";
        return;
    case 1: {
        const int other = AnyOf({thing.sort});
        Thing& second = board.things.at(other);
        if (second.owner == thing.owner || (thing.sort != Attribute && thing.sort != Pin))
            std::swap(thing.name, second.name);
        history << "swaps with " << board.Path(other) << "; ";
        return;
    }
    case 2: {
        Thing moved = thing;
        moved.owner = thing.sort == Attribute ? AnyOf({Component, Net, Pin}) : moved.owner;
        moved.net = thing.sort == Pin ? AnyOf({Net}) : 0;
        if (!board.At(PathOf(moved)))
            thing = moved;
        history << "is now " << board.Path(number) << "; ";
        return;
    }
    case 3:
        if (thing.sort != Pin)
            Remove(number);
        history << "goes; ";
        return;
    case 4:
        thing.value = NewText("v");
        history << "changes; ";
        return;
    default:
        history << "comes; ";
        Add(Any({Violation, Attribute, Attribute, Component, Net, Pin}));
    }
}
std::vector<int> BoardClient::Remove(int number)
{
    std::vector<int> gone{number};
    for (std::size_t i = 0; i < gone.size(); ++i)
        for (auto& [other, thing] : board.things) {
            if (thing.owner == gone[i])
                gone.push_back(other);
            if (thing.net == gone[i])
                thing.net = 0;
        }
    for (const int each : gone)
        board.things.erase(each);
    return gone;
}

void BoardClient::Revise()
{
    for (int steps = Below(8); steps > 0; --steps)
        Change();
    if (Below(2))
        board.firstUID = Below(5) + 1;
    Shuffle();
    history << "UIDs from " << board.firstUID << "; ";
}

void BoardClient::Send(Design& design) const
{
    design.OnStartLoad();
    for (const int number : m_order)
        board.Send(number, design);
    design.OnEndLoad();
}

void BoardClient::Shuffle()
{
    m_order.clear();
    for (const auto& [number, thing] : board.things)
        m_order.push_back(number);
    std::ranges::shuffle(m_order, m_random);
}
