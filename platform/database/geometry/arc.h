#pragma once

#include "platform/database/geometry/figure.h"
#include "platform/utility/point.h"

#include <algorithm>
#include <cmath>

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
    // Cuts the arc into equal pieces, and calls visit(spoke) with the way from the centre to each cut: the first one so
    // many pieces after the start, the last one before the end.
    template <class Visit> void Divide(double pieces, double first, Visit visit) const;
    // Whether it has a point at this angle, from 0 to 2 pi, between its ends.
    bool Passes(double angle) const;

private:
    double m_start; // the angle of the first vertex
    double m_sweep;
    double m_firstRadius;
    double m_lastRadius;
};

template <class Visit> void Arc::Divide(double pieces, double first, Visit visit) const
{
    // Turning a vector step by step is much faster than a sine for each cut.
    const double step = m_sweep / pieces, angle = m_start + first * step;
    const SYS_DoublePoint turn = {std::cos(step), std::sin(step)};
    SYS_DoublePoint unit = {std::cos(angle), std::sin(angle)};
    const double growth = (m_lastRadius - m_firstRadius) / pieces;
    for (double cut = first; cut < pieces; ++cut) {
        const double radius = m_firstRadius + cut * growth;
        visit(SYS_DoublePoint{radius * unit.x, radius * unit.y});
        unit = {unit.x * turn.x - unit.y * turn.y, unit.x * turn.y + unit.y * turn.x};
    }
}

// The figure with straight pieces in place of its arcs or its circle. All corners lie on the curve, which leaves the
// pieces by at most the tolerance.
Figure Straighten(const Figure& figure, double tolerance);

} // namespace qor_ns::SDBAIF
