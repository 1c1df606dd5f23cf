#pragma once

#include "platform/core/string.h"
#include "platform/database/geometry/figure.h"

#include <string_view>

namespace qor_ns::SDBAIF {

// A geometry as it is stored: a short string of bytes, without loss. A track takes 24 bytes, and so does its outline; a
// circle takes 16, a rectangle 20, and a polygon 8 for each vertex, 12 more for each arc and about 8 besides. Numbers
// that aren't whole take twice as much.
std::string EncodeShape(const Geometry& geometry);
Geometry DecodeShape(std::string_view shape);

// A new iterator, which stays usable when the bytes are gone.
bool HandOutShape(std::string_view shape, iGeomIter** slot);
// One over several shapes, each given by GetGeomIter.
bool HandOutShapes(std::vector<std::string> shapes, iGeomIter** slot);

// False when there is nothing in the shape. Allocates nothing.
bool ShapeExtents(std::string_view shape, double& left, double& bottom, double& right, double& top);

} // namespace qor_ns::SDBAIF
