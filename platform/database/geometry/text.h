#pragma once

#include "platform/core/string.h"
#include "platform/database/geometry/figure.h"

#include <optional>
#include <string_view>

namespace qor_ns::SDBAIF {

// A geometry as one line of text, which gives every number back exactly: the type of each figure, what it is, and its
// vertices. An arc's centre and radius stand behind the vertex that it leads to, a circle's radius behind its centre.
//
//     Polygon closed filled 0,0 1000,0 1000,1000,1000,500,500 0,1000 Circle closed filled hole 500,500,100
//     Segment width=150 0,0 2000,0
SYS_String TextOf(const Geometry& geometry);

// A text may come from anywhere: null when it isn't that of a geometry that lies within 32 bits.
std::optional<Geometry> GeometryFromText(std::string_view text);

} // namespace qor_ns::SDBAIF
