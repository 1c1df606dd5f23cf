#pragma once

#include "platform/database/geometry/clipping.h"
#include "platform/database/geometry/figure.h"

namespace qor_ns::SDBAIF {

// How far the edges of a polygon may leave an arc.
inline constexpr double ArcTolerance = 100; // 1 µm

// The number of edges for an arc. A full circle has a multiple of eight, so the round ends of lines in the usual
// directions have the same corners where they meet.
double EdgesOf(double radius, double sweep);

// The area that a closed figure encloses, as a counter-clockwise polygon. Its edges leave an arc only outwards, and
// those of a hole only inwards: where two shapes touch, their polygons touch, too.
Path PolygonOf(const Figure& figure);

// The figure as an outline, which runs counter-clockwise, or as a hole, which runs clockwise.
Figure Directed(Figure figure, bool hole);

} // namespace qor_ns::SDBAIF
