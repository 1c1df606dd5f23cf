#include "platform/database/geometry/arc.h"

#include <cmath>
#include <cstdint>
#include <numbers>

namespace qor_ns::SDBAIF {

using std::numbers::pi;

namespace {

// Adds the corners between the ends of the arc.
void AddCorners(const Vertex& from, const Vertex& to, double tolerance, std::vector<Vertex>& corners)
{
    const Arc arc(from, to);
    // Nothing is finer than one unit, and nothing coarser than an octagon.
    const double height = std::min(std::max(1.0, tolerance) / arc.Radius(), 1 - std::cos(pi / 8));
    // This equals 2 * acos(1 - height), which would lose the height of a very flat arc.
    const double step = 4 * std::asin(std::sqrt(height / 2));
    const double pieces = std::ceil(std::abs(arc.Sweep()) / step - 1e-9);
    arc.Divide(pieces, 1, [&](SYS_DoublePoint spoke) {
        corners.push_back({to.centreX + spoke.x, to.centreY + spoke.y});
    });
}

} // namespace

SYS_DoublePoint Direction(double angle)
{
    const double quarters = angle / (pi / 2);
    const double whole = std::round(quarters);
    if (std::abs(quarters - whole) > 1e-9)
        return {std::cos(angle), std::sin(angle)};
    const SYS_DoublePoint directions[] = {{1, 0}, {0, 1}, {-1, 0}, {0, -1}};
    return directions[std::int64_t(whole) & 3];
}

Arc::Arc(const Vertex& from, const Vertex& to)
{
    const SYS_DoublePoint first = {from.x - to.centreX, from.y - to.centreY};
    const SYS_DoublePoint last = {to.x - to.centreX, to.y - to.centreY};
    m_start = std::atan2(first.y, first.x);

    const double turn = to.radius < 0 ? -2 * pi : 2 * pi;
    m_sweep = std::atan2(first.x * last.y - first.y * last.x, first.x * last.x + first.y * last.y);
    if (from.x == to.x && from.y == to.y)
        m_sweep = turn;
    else if (m_sweep * turn < 0)
        m_sweep += turn;

    // An arc whose ends lie off the circle for more than rounding runs from the one distance to the other.
    m_firstRadius = std::hypot(first.x, first.y);
    m_lastRadius = std::hypot(last.x, last.y);
    const double radius = std::abs(to.radius);
    if (std::abs(m_firstRadius - radius) < ArcRounding && std::abs(m_lastRadius - radius) < ArcRounding)
        m_firstRadius = m_lastRadius = radius;
}

bool Arc::Passes(double angle) const
{
    const double way = std::remainder(m_sweep < 0 ? m_start - angle : angle - m_start, 2 * pi);
    return way != 0 && (way < 0 ? way + 2 * pi : way) < std::abs(m_sweep);
}

Figure Straighten(const Figure& figure, double tolerance)
{
    if (figure.type == EGeomType::Circle) {
        Figure outline = figure;
        MakePolygon(outline);
        return Straighten(outline, tolerance);
    }

    const auto& vertices = figure.vertices;
    Figure straight = figure;
    straight.vertices = {{vertices[0].x, vertices[0].y}};
    const std::size_t sides = vertices.size() - !figure.closed;
    for (std::size_t side = 0; side < sides; ++side) {
        const Vertex& to = vertices[(side + 1) % vertices.size()];
        if (to.arc)
            AddCorners(vertices[side], to, tolerance, straight.vertices);
        if (&to != &vertices[0])
            straight.vertices.push_back({to.x, to.y});
    }
    return straight;
}

} // namespace qor_ns::SDBAIF
