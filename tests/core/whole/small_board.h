#pragma once

#include "tests/schema/client.h"

// A board of 40 by 20 mm with something of everything, as a client sends it.
//
//     +--------------------------------------+     A plane of GND fills the bottom, and a shape takes it on into
//     |  o        U1 --------'      J1 o     +--+  the tab. The pins of J1 go through it.
//     |  MH3         ---------------   o     +--+
//     |      R1      . via                   |     R2 isn't placed, and Logo has no pins.
//     +--------------------------------------+
std::vector<client::Update> SmallBoard();
// The findings of a verification on it.
std::vector<client::Update> SmallFindings();
