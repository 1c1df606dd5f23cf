#pragma once

#include "platform/database/geometry.h"

#include <vector>

namespace qor_ns::SDBAIF {

// A vertex of a figure, and how it is reached from the one before it (the first one: from the last of a closed figure).
struct Vertex {
    double x = 0;
    double y = 0;
    bool arc = false;
    // Of the arc. A positive radius runs counter-clockwise; it is kept as received, not derived from the points.
    double centreX = 0;
    double centreY = 0;
    double radius = 0;
};

// One figure of a geometry: an outline, a hole in the outline before it, or an open line.
// A circle has one vertex, its centre, with the radius; a rectangle has its four corners, like any polygon.
struct Figure {
    EGeomType type = EGeomType::Polygon;
    bool closed = false;
    bool filled = false;
    bool hole = false;
    double width = 0; // signed; a negative one adds nothing to the figure
    std::vector<Vertex> vertices;
};

using Geometry = std::vector<Figure>;

// Reads a whole geometry; of an iterator over several geometries, all of them one after the other.
Geometry ReadGeometry(iInputGeomIter& iterator);

// A new iterator over the geometry, with one reference for the caller's slot.
void HandOut(Geometry geometry, iGeomIter** slot);
// A new iterator over several geometries, each given by GetGeomIter.
void HandOut(std::vector<Geometry> geometries, iGeomIter** slot);

} // namespace qor_ns::SDBAIF
