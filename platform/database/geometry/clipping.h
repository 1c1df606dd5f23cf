#pragma once

#include "platform/database/geometry/extents.h"

#include <cmath>
#include <polyclipping/clipper.hpp>
#include <span>

namespace qor_ns::SDBAIF {

// Closed lines in whole units. Outlines run counter-clockwise, holes clockwise.
using ClipperLib::Path;
using ClipperLib::Paths;

// Halves go away from zero.
inline ClipperLib::IntPoint Rounded(double x, double y)
{
    return {ClipperLib::cInt(x + std::copysign(0.5, x)), ClipperLib::cInt(y + std::copysign(0.5, y))};
}

Extents ExtentsOf(const Path& line);
void Add(Extents& extents, const Path& line);

// Whether the line turns to one side only and runs round once.
bool IsConvex(const Path& line);

// Adds the ring, or the several rings that it consists of if it touches itself at corners. A line that leads to a
// corner and back on the same way is left out.
void AddApart(Path ring, Paths& rings);

// The outlines and holes of where the lines count enough by the rule. Pieces that touch at a corner stay apart.
Paths Fill(const Paths& lines, ClipperLib::PolyFillType rule);

struct LineSet {
    Paths lines;
    Extents box;
};

// The outlines and holes of what any of the sets encloses. Changes the order of the sets.
Paths Unite(std::span<LineSet> sets);

} // namespace qor_ns::SDBAIF
