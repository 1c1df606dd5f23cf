#pragma once

#include "platform/database/geometry.h"

#include <array>
#include <vector>

namespace qor_ns::SDBAIF {

// A vertex of a figure, and how it is reached from the one before it (the first one: from the last of a closed figure).
struct Vertex {
    double x = 0;
    double y = 0;
    bool arc = false;
    // The centre and radius of the arc, kept as received. A positive radius runs counter-clockwise.
    double centreX = 0;
    double centreY = 0;
    double radius = 0;

    bool operator==(const Vertex&) const = default;
};

// One figure of a geometry: an outline, a hole in the outline before it, or an open line.
//
// A circle has one vertex, its centre, with the radius. A rectangle has its four corners, counter-clockwise from the
// lower left one. A segment is an open line of two vertices. No closed figure repeats its first vertex.
struct Figure {
    EGeomType type = EGeomType::Polygon;
    bool closed = false;
    bool filled = false;
    bool hole = false;
    double width = 0; // signed; a negative one adds nothing to the figure
    std::vector<Vertex> vertices;

    bool operator==(const Figure&) const = default;

    // The width adds so much on each side.
    double Margin() const { return width > 0 ? width / 2 : 0; }
    // Whether it takes something away, and so has no part in the extents.
    bool IsCut() const { return hole && filled; }
    // Whether it bounds an area. A line without a width can only be meant as a border.
    bool IsArea() const { return width > 0 ? closed && filled : closed || filled; }
};

// A geometry never begins with a hole, and has no figure without a vertex.
using Geometry = std::vector<Figure>;

// A circle as a line of two arcs.
std::array<Vertex, 2> Halves(const Vertex& circle);
// Turns a circle or a rectangle into a polygon of the same shape.
void MakePolygon(Figure& figure);

// Gives the figure the type that its vertices have: what is no upright rectangle, say, is a polygon.
void SettleType(Figure& figure);

// The outlines of a geometry, each with its holes. A hole in a mere line is a line itself. A line without a width that
// ends where it began is an outline.
std::vector<Geometry> Parts(Geometry geometry);

// Reads the figure at which the iterator stands.
Figure ReadFigure(iInputGeomIter& iterator);
// Reads a whole geometry; of an iterator over several geometries, all of them one after the other.
Geometry ReadGeometry(iInputGeomIter& iterator);

// A new iterator over the geometry, with one reference for the caller's slot. False without a slot.
bool HandOut(Geometry geometry, iGeomIter** slot);
// A new iterator over several geometries, each given by GetGeomIter.
bool HandOut(std::vector<Geometry> geometries, iGeomIter** slot);

} // namespace qor_ns::SDBAIF
