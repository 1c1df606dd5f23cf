/*
 * Computes the union of shapes, or what is left of one after others are cut from it. Each geometry
 * is split into groups of figures, which become parts made of rings; Overlay turns the parts into
 * separate pieces, and Add makes figures of these again. A ring holds a path of corners and, where
 * that still matches its figure, the exact figure too, which is how arcs can survive. Rings of
 * holes run against those of outlines.
 */
#include "platform/database/geometry/union.h"

#include "platform/database/geometry/outline.h"
#include "platform/database/geometry/overlay.h"
#include "platform/database/geometry/pen.h"
#include "platform/database/geometry/polygon.h"

#include <algorithm>
#include <cmath>

namespace qor_ns::SDBAIF {

namespace {

// The rings that bound an area without a width, or a hole. Only a line that crosses itself gives several.
std::vector<Ring> RingsOf(Figure area)
{
    Path polygon = PolygonOf(area);
    const double size = ClipperLib::Area(polygon);
    Paths paths;
    if (IsConvex(polygon)) {
        paths.push_back(std::move(polygon));
    } else {
        // Cuts may join thousands of clearances to a fill. In one piece it would take Clipper quadratic time.
        Paths lines;
        AddApart(std::move(polygon), lines);
        paths = Fill(lines, ClipperLib::pftNonZero);
    }

    // The exact figure is kept only if a single path came out with nearly the same area: for
    // 1,000,000 the difference may be 1. Otherwise the corners alone go on.
    const bool simple = paths.size() == 1 && std::abs(ClipperLib::Area(paths[0]) - size) <= 1e-6 * size;
    const bool hole = area.hole;
    std::vector<Ring> rings;
    for (Path& path : paths) {
        if (hole)
            ClipperLib::ReversePath(path);
        rings.push_back({std::move(path), simple ? std::move(area) : Figure()});
    }
    return rings;
}

void AddDrawn(std::vector<Part>& parts, std::vector<Paths> drawn)
{
    for (Paths& paths : drawn) {
        Part& part = parts.emplace_back();
        for (Path& path : paths)
            part.rings.push_back({std::move(path), {}});
    }
}

// Adds the area that a round pen covers when it draws the line of the figure.
void AddLine(std::vector<Part>& parts, Figure figure)
{
    if (figure.width <= 0)
        return;
    // Only the line counts here, even when the figure is an area whose border is to be drawn.
    figure.filled = false;
    const Geometry outline = ExactOutline(figure);
    if (outline.empty())
        return AddDrawn(parts, DrawLine(figure));
    Part& part = parts.emplace_back();
    for (const Figure& area : outline)
        std::ranges::move(RingsOf(area), std::back_inserter(part.rings));
}

// An outline or a line, and its holes.
void AddFigures(std::vector<Part>& parts, Geometry figures)
{
    const bool hasHoles = figures.size() > 1;
    std::vector<Part> area;
    for (Figure& figure : figures) {
        if (!figure.IsArea()) {
            AddLine(parts, figure);
            continue;
        }
        if (figure.type == EGeomType::Circle) {
            // With a margin of 10, an outline of radius 100 grows to 110, while a hole shrinks to
            // 90. A hole whose margin reaches its radius is gone.
            figure.vertices[0].radius += figure.hole ? -figure.Margin() : figure.Margin();
            if (figure.vertices[0].radius <= 0)
                continue;
        } else if (figure.width > 0) {
            // The border of a wide hole is added as a part of its own, which the hole doesn't cut,
            // so the line narrows the hole. An outline with holes but no exact outline gets its
            // border the same way. Without holes there is only this figure, so returning early
            // skips nothing.
            const Geometry outline = figure.hole ? Geometry() : ExactOutline(figure);
            if (!outline.empty())
                figure = outline[0];
            else if (hasHoles)
                AddLine(parts, figure);
            else
                return AddDrawn(parts, DrawArea(figure));
        }
        area.push_back({RingsOf(figure), figure.hole});
    }
    // Holes are settled within their group first, so they cut only their own outline and not what
    // other shapes cover there.
    if (!hasHoles)
        std::ranges::move(area, std::back_inserter(parts));
    else
        for (Piece& piece : Overlay(std::move(area)))
            parts.push_back({std::move(piece)});
}

std::vector<Part> PartsOf(Geometry shape)
{
    std::vector<Part> parts;
    for (Geometry& figures : Parts(std::move(shape)))
        AddFigures(parts, std::move(figures));
    return parts;
}

void Add(Geometry& geometry, Piece& piece)
{
    for (Ring& ring : piece) {
        Figure figure = std::move(ring.exact);
        if (figure.vertices.empty())
            for (const ClipperLib::IntPoint& corner : ring.path)
                figure.vertices.push_back({double(corner.X), double(corner.Y)});
        // The width is already part of the outline; left in place, it would count twice.
        figure.closed = figure.filled = true;
        figure.width = 0;
        geometry.push_back(Directed(std::move(figure), ring.IsHole()));
    }
}

} // namespace

std::vector<Geometry> Unite(std::vector<Geometry> shapes)
{
    std::vector<Part> parts;
    for (Geometry& shape : shapes)
        std::ranges::move(PartsOf(std::move(shape)), std::back_inserter(parts));
    std::vector<Geometry> pieces;
    for (Piece& piece : Overlay(std::move(parts)))
        Add(pieces.emplace_back(), piece);
    return pieces;
}

Geometry Subtract(const Geometry& shape, std::vector<Geometry> cutters)
{
    std::vector<Part> parts;
    for (Piece& piece : Overlay(PartsOf(shape)))
        parts.push_back({std::move(piece)});
    for (Geometry& cutter : cutters)
        for (Part& part : PartsOf(std::move(cutter))) {
            // Turned round, a cutter's outline runs like a hole and its holes like outlines. The
            // exact figures can stay as they are, since Add directs them anew.
            part.taken = true;
            for (Ring& ring : part.rings)
                ClipperLib::ReversePath(ring.path);
            parts.push_back(std::move(part));
        }
    Geometry rest;
    for (Piece& piece : Overlay(std::move(parts)))
        Add(rest, piece);
    return rest;
}

} // namespace qor_ns::SDBAIF
