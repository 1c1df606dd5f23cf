#pragma once

#include "platform/database/geometry/figure.h"
#include "platform/utility/point.h"

namespace qor_ns::SDBAIF {

// The area that a figure with a width covers, as filled polygons without one, exact to the arc. Only a line or an arc
// with its round ends, a circle and a convex area have such an outline. It is empty for any other figure, whose parts
// have to be united.
Geometry ExactOutline(const Figure& figure);

// The unit vector to the right of a side, at one of its ends.
SYS_DoublePoint RightOf(const Vertex& from, const Vertex& to, const Vertex& end);

// A closed line, run through the other way.
std::vector<Vertex> Reverse(const std::vector<Vertex>& line);

} // namespace qor_ns::SDBAIF
