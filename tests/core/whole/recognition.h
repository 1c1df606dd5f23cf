#pragma once

#include "tests/core/whole/random_board.h"

// Finds what a decision is about on today's board, by the rules. A board is what clients have sent so far.
struct Recognition {
    const RandomBoard& then; // when the decision was last there
    const RandomBoard& last; // when the host last saved, with those that were missing then
    const RandomBoard& now;
    const std::set<int>& deleted; // what users' decisions have taken from today's board

    // 0 when the decision waits.
    int Find(int number) const;
    // One that is drawn again stays when its former self was deleted.
    int FindDeleted(int number) const;
    // An electrical net is known by the name of its signal alone.
    int FindNamed(int number) const;

private:
    bool IsLasting(int number) const;
};
