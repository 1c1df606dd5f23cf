#pragma once

#include "tests/core/whole/random_board.h"

#include <set>

// Finds what a decision is about on today's board, by the rules. A board is what clients have sent so far.
struct Recognition {
    const RandomBoard& then; // when the decision was saved
    const RandomBoard& now;
    const std::set<const Sort*>& lasting; // the sorts whose UIDs the host calls lasting

    // 0 when the decision waits.
    int Find(int number) const;
    // One that is drawn again stays when its former self was deleted.
    int FindDeleted(int number) const;

private:
    bool GoesByUID(int number) const;
};
