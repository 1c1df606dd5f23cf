#pragma once

#include "platform/database/geometry/figure.h"
#include "platform/utility/point.h"

#include <algorithm>

namespace qor_ns::SDBAIF {

// The ends of an arc may lie this far off its circle when all its coordinates were rounded to whole units.
inline constexpr double ArcRounding = 3;

// The unit vector at an angle, exact in quarter turns: the cosine of pi / 2 isn't 0.
SYS_DoublePoint Direction(double angle);

// The curve by which an arc leads from one vertex to the next. From a vertex to itself it is a full circle.
class Arc {
public:
    Arc(const Vertex& from, const Vertex& to);

    double Sweep() const { return m_sweep; } // positive when it runs counter-clockwise
    double Radius() const { return std::max(m_firstRadius, m_lastRadius); }
    // The point after a part of the way, from 0 to 1.
    SYS_DoublePoint At(double part) const;
    // Whether it has a point at this angle, from 0 to 2 pi, between its ends.
    bool Passes(double angle) const;

private:
    SYS_DoublePoint m_centre;
    double m_start; // the angle of the first vertex
    double m_sweep;
    double m_firstRadius;
    double m_lastRadius;
};

// The figure with straight pieces in place of its arcs or its circle. All corners lie on the curve, which leaves the
// pieces by at most the tolerance.
Figure Straighten(const Figure& figure, double tolerance);

} // namespace qor_ns::SDBAIF
