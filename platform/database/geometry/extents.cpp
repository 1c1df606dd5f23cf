/*
 * Finds how far an arc bulges beyond its ends, feeds stored figures to the common walk over
 * vertices, and tells the sides of a valid box.
 */
#include "platform/database/geometry/extents.h"

#include <algorithm>
#include <numbers>

namespace qor_ns::SDBAIF {

bool Extents::Get(double& l, double& b, double& r, double& t) const
{
    if (!IsValid())
        return false;
    l = left;
    b = bottom;
    r = right;
    t = top;
    return true;
}

// The caller adds the ends. Between them an arc reaches furthest where it passes one of the four
// axis directions: a half circle from angle 0 to pi passes only pi / 2, so only the top moves.
void Extents::AddArc(const Vertex& from, const Vertex& to, double margin)
{
    const Arc arc(from, to);
    const double reach = arc.Radius() + margin;
    if (arc.Passes(0))
        right = std::max(right, to.centreX + reach);
    if (arc.Passes(std::numbers::pi / 2))
        top = std::max(top, to.centreY + reach);
    if (arc.Passes(std::numbers::pi))
        left = std::min(left, to.centreX - reach);
    if (arc.Passes(std::numbers::pi * 1.5))
        bottom = std::min(bottom, to.centreY - reach);
}

void Extents::Add(const Figure& figure)
{
    Add(figure, [next = figure.vertices.begin(), end = figure.vertices.end()](Vertex& vertex) mutable {
        if (next == end)
            return false;
        vertex = *next++;
        return true;
    });
}

} // namespace qor_ns::SDBAIF
