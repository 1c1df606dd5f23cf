#pragma once

#include "tests/core/whole/chance.h"
#include "tests/core/whole/random_board.h"

#include <functional>

// How a client numbers its things in each revision.
enum class Numbering { Lasting, New, InFileOrder };

// 0 when there is none.
int AnyThing(const RandomBoard& board, Chance& chance, const std::function<bool(const Thing&)>& fits);

// Makes a board and changes it at random.
class BoardClient {
public:
    BoardClient(unsigned size, Chance& chance);

    bool HasLastingUIDs(const Sort& sort) const { return m_numberings.at(&sort) == Numbering::Lasting; }
    // Each component has a pin that nobody changes, since it goes with its last one.
    static bool IsFirstPin(int number) { return number < 0; }
    bool IsOwner(int number) const { return !Owned(number).empty(); }

    // They answer what has happened.
    std::string Change();
    std::string TakeAway(int number);
    std::string BringBack();
    // Takes it away, or only from the board.
    std::string Miss(int number);

    // Gives the next revision its UIDs.
    void Number();

    RandomBoard board;

private:
    int AnyOf(const std::vector<const Sort*>& sorts) const;
    void Add(const Sort& sort);
    void Enter(int number, const Thing& thing);
    std::string NameFor(const Sort& sort);
    void Place(int number);
    void PassNamesOn(const Thing& first);
    void DrawAgain(int number, int owner);
    std::vector<int> Owned(int number) const;
    Thing Remove(int number);

    Chance* m_chance;
    int m_last = 0;
    std::map<const Sort*, Numbering> m_numberings;
    std::map<const Sort*, int> m_shifts; // of new UIDs against the numbers
    std::vector<int> m_file;             // all things, in its order
    std::map<int, Thing> m_away;         // may come again
};
