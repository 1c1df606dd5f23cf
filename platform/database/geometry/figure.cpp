/*
 * Turns what an iterator tells into figures, and brings these into the forms that other code
 * relies on. ReadGeometry flattens nested geometries and leaves each single figure to ReadFigure,
 * which collects the vertices and then corrects the type by them. Parts splits such a flat list
 * into outlines with their holes.
 */
#include "platform/database/geometry/figure.h"

#include <algorithm>
#include <cmath>

namespace qor_ns::SDBAIF {

namespace {

// A single vertex doesn't count as a repeated one, so DropRepeatedEnd always leaves one.
bool EndsAtFirst(const std::vector<Vertex>& line)
{
    return line.size() > 1 && line.back().x == line[0].x && line.back().y == line[0].y;
}

// An arc that leads from the last vertex to the same place is a full circle, which needs both.
void DropRepeatedEnd(std::vector<Vertex>& line)
{
    while (EndsAtFirst(line) && !line[0].arc) {
        // The last vertex takes the place of the first because it knows the arc that leads there.
        // The first one has none, as the loop has checked.
        line[0] = line.back();
        line.pop_back();
    }
}

std::vector<Vertex> ReadVertices(iInputGeomIter& iterator, bool closed)
{
    std::vector<Vertex> vertices;
    Vertex vertex;
    for (bool more = iterator.GetFirstVertex(vertex.x, vertex.y); more;) {
        vertices.push_back(vertex);
        vertex = {};
        // At each vertex the iterator tells the way to the next one, so the answer belongs to the
        // entry read after it. What it tells at the last vertex is dropped: an arc that closes a
        // figure is kept only if the first vertex is repeated.
        vertex.arc = iterator.GetArc(vertex.centreX, vertex.centreY, vertex.radius);
        more = iterator.GetNextVertex(vertex.x, vertex.y);
    }
    if (closed)
        DropRepeatedEnd(vertices);
    return vertices;
}

// The circle that the iterator tells, or that its arcs show.
bool ReadCircle(iInputGeomIter& iterator, Vertex& circle)
{
    if (iterator.GetCircle(circle.x, circle.y, circle.radius))
        return true;
    const std::vector<Vertex> vertices = ReadVertices(iterator, true);
    // The first arc found stands for the whole circle.
    const auto arc = std::ranges::find(vertices, true, &Vertex::arc);
    if (arc == vertices.end())
        return false;
    circle = {.x = arc->centreX, .y = arc->centreY, .radius = arc->radius};
    return true;
}

bool SettleRectangle(std::vector<Vertex>& corners)
{
    if (corners.size() != 4)
        return false;
    // Corners 0 and 2 must be opposite ones. These names refer into the corners, so the settled
    // list has to be complete before it replaces them.
    const auto [left, right] = std::minmax(corners[0].x, corners[2].x);
    const auto [bottom, top] = std::minmax(corners[0].y, corners[2].y);
    std::vector<Vertex> settled = {{left, bottom}, {right, bottom}, {right, top}, {left, top}};
    // Any first corner and either direction will do: (5, 0), (5, 3), (0, 3), (0, 0) is settled to
    // begin at (0, 0). A corner reached by an arc never matches.
    if (!std::ranges::is_permutation(corners, settled))
        return false;
    corners = std::move(settled);
    return true;
}

} // namespace

std::array<Vertex, 2> Halves(const Vertex& circle)
{
    const auto [x, y, arc, centreX, centreY, radius] = circle;
    // Each vertex is reached from the other one, counter-clockwise for a positive radius: the
    // right one by way of the bottom, the left one by way of the top.
    return {{{x + radius, y, true, x, y, radius}, {x - radius, y, true, x, y, radius}}};
}

void MakePolygon(Figure& figure)
{
    if (figure.type == EGeomType::Circle) {
        // The halves are complete before the vertex they come from is replaced.
        const auto halves = Halves(figure.vertices[0]);
        figure.vertices.assign(halves.begin(), halves.end());
    }
    figure.type = EGeomType::Polygon;
}

void SettleType(Figure& figure)
{
    const bool line = !figure.closed && figure.vertices.size() == 2 && !figure.vertices[1].arc;
    if (line)
        figure.type = EGeomType::Segment;
    else if (figure.type == EGeomType::Segment)
        figure.type = EGeomType::Polygon;
    else if (figure.type == EGeomType::Rectangle && !(figure.closed && SettleRectangle(figure.vertices)))
        figure.type = EGeomType::Polygon;
}

std::vector<Geometry> Parts(Geometry geometry)
{
    std::vector<Geometry> parts;
    for (Figure& figure : geometry) {
        if (!figure.closed && figure.width <= 0 && EndsAtFirst(figure.vertices)) {
            figure.closed = true;
            DropRepeatedEnd(figure.vertices);
            // A segment from a point to itself, for example, is now a closed polygon with one
            // vertex.
            SettleType(figure);
        }
        // Only an area can have holes. After anything else the figure loses its mark and begins a
        // part of its own, so the first figure of a part is never a hole.
        figure.hole = figure.hole && !parts.empty() && parts.back()[0].IsArea();
        if (!figure.hole)
            parts.emplace_back();
        parts.back().push_back(std::move(figure));
    }
    return parts;
}

Figure ReadFigure(iInputGeomIter& iterator)
{
    Figure figure;
    figure.type = iterator.GetGeometryType();
    figure.closed = iterator.IsClosed() || figure.type == EGeomType::Circle || figure.type == EGeomType::Rectangle;
    figure.filled = iterator.IsFilled();
    figure.hole = iterator.IsHole();
    figure.width = iterator.GetWidth();
    Vertex circle;
    if (figure.type == EGeomType::Circle && ReadCircle(iterator, circle)) {
        // The sign tells the direction of an arc, but a circle's radius is used as a size, for
        // example in its extents.
        circle.radius = std::abs(circle.radius);
        figure.vertices = {circle};
        return figure;
    }
    // The type promised a circle, but none was found. The vertices are read from the start again,
    // as a closed polygon.
    if (figure.type == EGeomType::Circle)
        figure.type = EGeomType::Polygon;
    figure.vertices = ReadVertices(iterator, figure.closed);
    SettleType(figure);
    return figure;
}

Geometry ReadGeometry(iInputGeomIter& iterator)
{
    Geometry geometry;
    for (bool more = iterator.GetFirstGeom(); more; more = iterator.GetNextGeom()) {
        SCL::cSharedPtr<iInputGeomIter> nested;
        if (iterator.GetGeomIter(nested.Receive())) {
            std::ranges::move(ReadGeometry(*nested), std::back_inserter(geometry));
            continue;
        }
        Figure figure = ReadFigure(iterator);
        // A hole needs an outline before it in the same geometry. A nested one that begins with a
        // hole loses it, even if figures precede it outside.
        if (!figure.vertices.empty() && !(figure.hole && geometry.empty()))
            geometry.push_back(std::move(figure));
    }
    return geometry;
}

} // namespace qor_ns::SDBAIF
