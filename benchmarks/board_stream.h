#pragma once

#include "benchmarks/board_plan.h"
#include "platform/exchange/input.h"

// The numbers of the exchange that the board is sent with.
namespace code {

enum Type : std::int16_t {
    Component = 2013,
    ConductiveShape = 2014,
    Layer = 2029,
    Net = 2032,
    PadInstance = 2036,
    Pin = 2039,
    PlacementOutline = 2040,
    PlaneData = 2041,
    Trace = 2056,
    Via = 2058,
};
enum Attribute : std::int16_t {
    LayerNumber = 45,
    Name = 53,
    Position = 67,
    LayerType = 2038,
    Negative = 2049,
    PinChainedType = 2061,
    LayerElectrical = 2092,
    PlaneType = 2099,
};

} // namespace code

// Sends the components, the nets, and then the pins, each with its short name, position, type, component and net.
void Send(const BoardPlan& plan, DVQ_InputInterface& to);
