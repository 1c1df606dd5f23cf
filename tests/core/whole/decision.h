#pragma once

#include "tests/core/whole/own_thing.h"

// A change that a user makes to one thing.
struct Decision {
    enum Kind { Value, Lock, NewName, Own, Model, Selection, Group, PutIn, TakeOut, Coupling, Move, Net, Deletion };

    Kind kind;
    int thing;
    std::string text;
    int target = 0; // where it moves to, what it is put into or taken out of, or the other signal
    std::shared_ptr<OwnThing> own = nullptr; // which lies in the thing
    bool isTakenBack = false;                // from the next session on
    bool isSentAgain = false;                // by the client, in this session
    bool isLeftOver = false;                 // in the design, since a client has taken away where it was
    // While it waits: the board of its thing and target, and that of the last save.
    std::shared_ptr<const RandomBoard> then = nullptr;
    std::shared_ptr<const RandomBoard> last = nullptr;
    // Of a deletion, the board on which it was last carried out. No file has the thing, so it is known by that one.
    std::shared_ptr<const RandomBoard> done = nullptr;

    // Puts the thing, with others, into one of the host's own, which is called by the text.
    bool IsAboutOwn() const { return kind == Model || kind == Selection || kind == Group; }
    // On one of the places in which a thing can be at once.
    bool IsAboutList() const { return kind == PutIn || kind == TakeOut; }
    std::string Tell(const RandomBoard& board) const;
};

// Null when it isn't there.
std::unique_ptr<sdb::Handle> Find(int number, const RandomBoard& board, const client::Design& design);

// Whether the user can decide so on what bears the UIDs of the board. Of a decision that waits, only what the host has
// made for it is there.
bool Decide(const Decision& decision, const RandomBoard& board, client::Design& design);
// He takes it back: the value that the client has sent counts again.
void TakeBack(const Decision& decision, const RandomBoard& board, client::Design& design);
