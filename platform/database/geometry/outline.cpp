#include "platform/database/geometry/outline.h"

#include "platform/database/geometry/arc.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace qor_ns::SDBAIF {

namespace {

using std::numbers::pi;
using Line = std::vector<Vertex>;

Figure Area(Line line, bool hole = false)
{
    return {.closed = true, .filled = true, .hole = hole, .vertices = std::move(line)};
}

Figure Disc(const Vertex& centre, double radius, bool hole = false)
{
    const auto halves = Halves({.x = centre.x, .y = centre.y, .radius = radius});
    return Area({halves.begin(), halves.end()}, hole);
}

// Whether the inner side of a bent stroke stays a line of its own: the stroke is narrower than the bend, and its round
// ends don't meet.
bool StaysOpen(const Arc& arc, double margin)
{
    return margin < arc.Radius() && std::abs(arc.Sweep()) + 2 * std::asin(margin / arc.Radius()) < 2 * pi;
}

// The line that runs round a closed one at its right, at the distance of the margin. Empty if it would cross itself.
Line Surround(const Line& line, double margin)
{
    Line outer;
    double turn = 0;
    for (std::size_t i = 0; i < line.size(); ++i) {
        const Vertex& from = line[(i + line.size() - 1) % line.size()];
        const Vertex& corner = line[i];
        const Vertex& to = line[(i + 1) % line.size()];
        const SYS_DoublePoint before = RightOf(from, corner, corner);
        const SYS_DoublePoint after = RightOf(corner, to, corner);
        double bend = std::atan2(before.x * after.y - before.y * after.x, before.x * after.x + before.y * after.y);
        // A line that turns back, as at the ends of a stroke, turns to the left.
        if (bend < 1e-9 - pi)
            bend = pi;
        turn += bend;

        Vertex vertex = corner;
        vertex.x += margin * before.x;
        vertex.y += margin * before.y;
        if (corner.arc) {
            const Arc arc(from, corner);
            if (arc.Sweep() < 0 && (line.size() > 2 || !StaysOpen(arc, margin)))
                return {};
            // At a slight bend before it, the ends of a tiny arc could swap.
            if (std::abs(arc.Sweep()) * (arc.Radius() + margin) < 1)
                return {};
            vertex.radius += margin;
            turn += arc.Sweep();
        }
        outer.push_back(vertex);

        // Arcs between whole vertices leave their neighbours at a slight bend.
        const double rounding = 0.5;
        if (bend * margin < -rounding)
            return {};
        if (bend * margin > rounding)
            outer.push_back(
                {corner.x + margin * after.x, corner.y + margin * after.y, true, corner.x, corner.y, margin});
    }
    return std::abs(turn - 2 * pi) < 0.1 ? outer : Line();
}

} // namespace

SYS_DoublePoint RightOf(const Vertex& from, const Vertex& to, const Vertex& end)
{
    const double x = to.arc ? end.x - to.centreX : to.y - from.y;
    const double y = to.arc ? end.y - to.centreY : from.x - to.x;
    const double length = to.arc && to.radius < 0 ? -std::hypot(x, y) : std::hypot(x, y);
    return {x / length, y / length};
}

std::vector<Vertex> Reverse(const std::vector<Vertex>& line)
{
    std::vector<Vertex> reversed;
    for (std::size_t i = line.size(); i-- > 0;) {
        Vertex vertex = line[(i + 1) % line.size()];
        vertex.x = line[i].x;
        vertex.y = line[i].y;
        vertex.radius = -vertex.radius;
        reversed.push_back(vertex);
    }
    return reversed;
}

Geometry ExactOutline(const Figure& figure)
{
    const double margin = figure.Margin();
    if (figure.type == EGeomType::Circle) {
        const Vertex& circle = figure.vertices[0];
        Geometry outline = {Disc(circle, circle.radius + margin)};
        if (!figure.filled && circle.radius > margin)
            outline.push_back(Disc(circle, circle.radius - margin, true));
        return outline;
    }

    Line line = figure.vertices;
    const auto repeats = [](const Vertex& a, const Vertex& b) { return a.x == b.x && a.y == b.y && !b.arc; };
    line.erase(std::unique(line.begin(), line.end(), repeats), line.end());
    if (line.size() == 1 && !line[0].arc)
        return {Disc(line[0], margin)};
    if (line.size() == 2 && !figure.closed) {
        // There and back.
        const auto [x, y, arc, centreX, centreY, radius] = line[1];
        line[0] = {line[0].x, line[0].y, arc, centreX, centreY, -radius};
    } else if (!figure.IsArea()) {
        return {};
    }
    Line outer = Surround(line, margin);
    if (outer.empty())
        outer = Surround(Reverse(line), margin);
    return outer.empty() ? Geometry() : Geometry{Area(std::move(outer))};
}

} // namespace qor_ns::SDBAIF
