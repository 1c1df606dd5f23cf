#pragma once

#include "tests/core/whole/random_board.h"

#include <optional>

// What clients have sent a host, and what of that is which thing of the next board. What is lost gets a number below 0.
class Recognition {
public:
    // Not answered where the rules leave room; 0 when the board doesn't have it.
    std::optional<int> Find(int number, const RandomBoard& board) const;
    // The new numbers of what the sender has sent.
    std::map<int, int> Receive(Sender sender, const RandomBoard& board);

    RandomBoard sent;

private:
    int m_lost = 0;
};
