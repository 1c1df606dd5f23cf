#pragma once

#include "benchmarks/board_plan.h"
#include "platform/exchange/input.h"

// The numbers of the exchange that the board is sent with.
namespace code {

enum Type : std::int16_t { Component = 2013, Net = 2032, Pin = 2039 };
enum Attribute : std::int16_t { Name = 53, Position = 67, PinChainedType = 2061 };

} // namespace code

// Sends the components, the nets, and then the pins, each with its short name, position, type, component and net.
void Send(const BoardPlan& plan, DVQ_InputInterface& to);
