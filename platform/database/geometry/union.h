#pragma once

#include "platform/database/geometry/figure.h"

namespace qor_ns::SDBAIF {

// The separate pieces of everything that the shapes cover, each an outline with its holes. Shapes that touch along an
// edge are one piece, and two if only their corners touch.
//
// A line covers what a round pen of its width draws, and a filled figure grows by half of its width. A closed line
// without a width is the border of an area. Outlines and holes that meet no others keep their arcs; elsewhere these
// become straight pieces, which leave them by at most 1 µm.
std::vector<Geometry> Unite(std::vector<Geometry> shapes);

// The part of the shape that the cutters leave: outlines, each followed by its holes.
Geometry Subtract(const Geometry& shape, std::vector<Geometry> cutters);

} // namespace qor_ns::SDBAIF
