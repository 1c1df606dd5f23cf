#pragma once

#include "benchmarks/board_plan.h"
#include "platform/exchange/geometry.h"
#include "platform/exchange/input.h"

// The copper of the benchmark board, as it is sent: in nanometres. It is made before any clock runs.
//
// At the scale 1 the board is 400 mm square. Its outer layers have 200,000 conductive shapes in 20,000 nets. Each of
// the 20 layers between them is a plane, through which 10,000 vias lead with an antipad each. The first plane has
// 5,000 clearances besides, which are joined to its edge by cuts, as many clients send them. The scale multiplies the
// area, the shapes, their nets, the vias and the clearances.
struct CopperPlan {
    struct Shape {
        std::int64_t net; // its UID
        DVQ_Geometry geometry;
    };
    struct Via {
        std::int64_t net;
        DVQ_Point position;
        std::int32_t clearance; // the radius of its antipads
    };

    // The nets are those of the board; where it has too few, they are used again.
    CopperPlan(const BoardPlan& board, double scale);

    std::int32_t size;
    std::vector<Shape> shapes;
    std::vector<Shape> planes;
    std::vector<Via> vias;
    std::vector<DVQ_Point> clearances; // in the first plane

    static constexpr std::int32_t clearanceRadius = 250'000;
    // From 1 on. A layer's number is also its electrical number and its UID.
    static constexpr int layers = 22;
    // The other objects are numbered from here on, far beyond those of the board.
    static constexpr std::int64_t firstUID = 1'000'000'000;
};

// Sends the layers, and then the copper on them. The nets should have come before.
void Send(const CopperPlan& plan, DVQ_InputInterface& to);
