#include "platform/database/geometry/polygon.h"

#include "platform/database/geometry/arc.h"
#include "platform/database/geometry/outline.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace qor_ns::SDBAIF {

using ClipperLib::IntPoint;
using std::numbers::pi;

namespace {

bool IsClockwise(const std::vector<Vertex>& line)
{
    double area = 0; // twice what lies to the left
    for (std::size_t i = 0; i < line.size(); ++i) {
        const Vertex& from = line[i];
        const Vertex& to = line[(i + 1) % line.size()];
        area += (from.x - line[0].x) * (to.y - line[0].y) - (to.x - line[0].x) * (from.y - line[0].y);
        if (!to.arc)
            continue;
        const Arc arc(from, to);
        area += arc.Radius() * arc.Radius() * (arc.Sweep() - std::sin(arc.Sweep()));
    }
    return area < 0;
}

double DistanceToLine(const IntPoint& point, const IntPoint& from, const IntPoint& to)
{
    const double x = double(to.X - from.X), y = double(to.Y - from.Y), length = std::hypot(x, y);
    const double toX = double(point.X - from.X), toY = double(point.Y - from.Y);
    return length > 0 ? std::abs(x * toY - y * toX) / length : std::hypot(toX, toY);
}

// The end of an arc that goes on straight is no corner. How far the line moves without it counts until the next corner:
// of several ends in one place, and of many short arcs, all look straight by themselves.
Path WithoutFlatEnds(const Path& line, const std::vector<bool>& isEnd)
{
    const std::size_t count = line.size();
    const std::size_t first = std::ranges::find(isEnd, false) - isEnd.begin();
    Path corners;
    corners.reserve(count);
    double moved = 0;
    for (std::size_t i = first; i < first + count; ++i) {
        const IntPoint& point = line[i % count];
        if (isEnd[i % count] && !corners.empty()) {
            moved += DistanceToLine(point, corners.back(), line[(i + 1) % count]);
            if (moved <= 1)
                continue;
        }
        corners.push_back(point);
        moved = 0;
    }
    return corners;
}

} // namespace

double EdgesOf(double radius, double sweep)
{
    const double halfStep = std::acos(radius / (radius + ArcTolerance));
    const double circle = 8 * std::ceil(pi / halfStep / 8);
    return std::ceil(std::abs(sweep) / (2 * pi) * circle - 1e-6);
}

Path PolygonOf(const Figure& figure)
{
    if (figure.type == EGeomType::Circle) {
        Figure polygon = figure;
        MakePolygon(polygon);
        return PolygonOf(polygon);
    }

    const std::vector<Vertex>& line = figure.vertices;
    const bool clockwise = IsClockwise(line);
    Path corners;
    std::vector<bool> isEnd; // of an arc
    for (std::size_t i = 0; i < line.size(); ++i) {
        const Vertex& from = line[i];
        const Vertex& to = line[(i + 1) % line.size()];
        corners.push_back(Rounded(from.x, from.y));
        isEnd.push_back(from.arc || to.arc);
        if (!to.arc)
            continue;

        // Corners on the arc make the polygon smaller where the arc bends outwards. So that its edges touch the arc
        // instead, the corners lie beyond it, the first half an edge after the end.
        const Arc arc(from, to);
        const double edges = EdgesOf(arc.Radius(), arc.Sweep());
        const bool outwards = (arc.Sweep() < 0) == clockwise;
        const bool beyond = outwards != figure.hole;
        const double reach = beyond ? 1 / std::cos(arc.Sweep() / edges / 2) : 1;
        arc.Divide(edges, beyond ? 0.5 : 1, [&](SYS_DoublePoint spoke) {
            corners.push_back(Rounded(to.centreX + reach * spoke.x, to.centreY + reach * spoke.y));
        });
        isEnd.resize(corners.size());
    }

    Path polygon = WithoutFlatEnds(corners, isEnd);
    if (clockwise)
        ClipperLib::ReversePath(polygon);
    return polygon;
}

Figure Directed(Figure figure, bool hole)
{
    figure.hole = hole;
    if (figure.type == EGeomType::Circle || IsClockwise(figure.vertices) == hole)
        return figure;
    figure.type = EGeomType::Polygon;
    figure.vertices = Reverse(figure.vertices);
    return figure;
}

} // namespace qor_ns::SDBAIF
