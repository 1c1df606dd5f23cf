#pragma once

#include "tests/core/whole/random_board.h"

// A change that a user makes to one thing.
struct Decision {
    enum Kind { Value, Lock, NewName, Note, Model, Move, Deletion } kind;
    int thing;
    std::string text;
    int target = 0; // where it moves to
};

// Whether the user can decide so on what bears the UIDs of the board.
bool Decide(const Decision& decision, const RandomBoard& board, client::Design& design);
// He takes it back: the value that the client has sent counts again.
void TakeBack(const Decision& decision, const RandomBoard& board, client::Design& design);
