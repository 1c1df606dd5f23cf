#pragma once

#include "tests/core/whole/random_board.h"

#include <optional>

// Knows all that clients have sent a host, and finds each thing again on the next board. One that is lost gets a number
// below 0.
class Recognition {
public:
    explicit Recognition(bool areUIDsLasting) : areUIDsLasting(areUIDsLasting) {}

    // Not answered where the rules leave room; 0 when the board doesn't have it.
    std::optional<int> Find(int number, const RandomBoard& board) const;
    // The new numbers of what the sender has sent.
    std::map<int, int> Receive(Sender sender, const RandomBoard& board);

    const bool areUIDsLasting; // or else the client may number anything anew
    RandomBoard sent;

private:
    int m_lost = 0;
};
