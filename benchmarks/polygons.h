#pragma once

#include "platform/database/geometry.h"
#include "platform/exchange/geometry.h"

#include <polyclipping/clipper.hpp>

// How far polygons may leave arcs: 1 µm, as in the library.
constexpr double arcTolerance = 100;

// The outline of a geometry as it is sent, in the units of the database and with its corners on the arcs.
ClipperLib::Path PolygonOf(const DVQ_Geometry& geometry);

// The size of some copper, to tell whether two ways have led to the same.
struct CopperSize {
    double area = 0;
    double border = 0; // its length
    int outlines = 0;
    int holes = 0;

    void Add(const ClipperLib::Paths& polygons);
    // Filled figures without a width.
    void Add(qor_ns::SDBAIF::iInputGeomIter& geometry);

    // The borders may lie on different sides of the true arcs.
    bool Matches(const CopperSize& other) const;

private:
    void AddRing(double ringArea, double length, bool isHole);
};
