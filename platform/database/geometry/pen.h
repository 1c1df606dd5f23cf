#pragma once

#include "platform/database/geometry/clipping.h"
#include "platform/database/geometry/figure.h"

namespace qor_ns::SDBAIF {

// The area that a round pen of a figure's width covers, as several sets of outlines and holes that may overlap. Their
// edges leave the true border only outwards, and by no more than the tolerance for arcs. The figure is no circle.

// When it draws the line of the figure.
std::vector<Paths> DrawLine(const Figure& figure);
// When it also fills what the line encloses.
std::vector<Paths> DrawArea(const Figure& figure);

} // namespace qor_ns::SDBAIF
