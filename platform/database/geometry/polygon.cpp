#include "platform/database/geometry/polygon.h"

#include "platform/database/geometry/arc.h"
#include "platform/database/geometry/outline.h"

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

// Whether a corner lies on the line between its neighbours.
bool IsFlat(const IntPoint& before, const IntPoint& corner, const IntPoint& after)
{
    const double x = double(after.X - before.X);
    const double y = double(after.Y - before.Y);
    return std::abs(x * double(corner.Y - before.Y) - y * double(corner.X - before.X)) <= std::hypot(x, y);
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
    std::vector<bool> ends; // whether the corner is the end of an arc
    for (std::size_t i = 0; i < line.size(); ++i) {
        const Vertex& from = line[i];
        const Vertex& to = line[(i + 1) % line.size()];
        corners.push_back(Rounded(from.x, from.y));
        ends.push_back(from.arc || to.arc);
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
        ends.resize(corners.size());
    }

    // The end of an arc that goes on straight is no corner.
    Path polygon;
    polygon.reserve(corners.size());
    for (std::size_t i = 0, count = corners.size(); i < count; ++i)
        if (!ends[i] || !IsFlat(corners[(i + count - 1) % count], corners[i], corners[(i + 1) % count]))
            polygon.push_back(corners[i]);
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
