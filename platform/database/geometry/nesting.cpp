/*
 * Counts how often numbered closed lines run round given points. Edges and points are collected
 * first; Find then sorts both by height and sweeps upwards, keeping the edges that cross the
 * current level. The signed turns of the edges to the left of a point add up to its count for each
 * line.
 */
#include "platform/database/geometry/nesting.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace qor_ns::SDBAIF {

using ClipperLib::IntPoint;
using ClipperLib::Path;

void Nesting::AddLine(const Path& line, std::uint32_t number)
{
    m_lines = std::max(m_lines, number + 1);
    for (std::size_t i = 0; i < line.size(); ++i) {
        const IntPoint& from = line[i];
        const IntPoint& to = line[(i + 1) % line.size()];
        // In a counter-clockwise square the left side runs down and counts 1, the right side up
        // and counts -1: a point inside gets 1, one further right 0. Level edges cross no point's
        // height and are dropped.
        if (from.Y > to.Y)
            m_edges.push_back({to, from, number, 1});
        else if (from.Y < to.Y)
            m_edges.push_back({from, to, number, -1});
    }
}

void Nesting::AddPointOn(const Path& line)
{
    // The middle of the tallest edge is well away from the corners, where other lines may touch this one.
    IntPoint from, to;
    for (std::size_t i = 0; i < line.size(); ++i) {
        const IntPoint& corner = line[i];
        const IntPoint& next = line[(i + 1) % line.size()];
        if (std::abs(next.Y - corner.Y) > std::abs(to.Y - from.Y)) {
            from = corner;
            to = next;
        }
    }
    // AddPoint adds the half again: heights 0 to 5 give y = 2 and a point at 2.5, for which x is
    // worked out.
    const ClipperLib::cInt y = std::min(from.Y, to.Y) + std::abs(to.Y - from.Y) / 2;
    AddPoint(std::lerp(from.X, to.X, (y + 0.5 - from.Y) / (to.Y - from.Y)), y);
}

void Nesting::Find(const std::function<void(std::uint32_t, std::uint32_t, int)>& tell)
{
    std::ranges::sort(m_edges, {}, [](const Edge& edge) { return edge.bottom.Y; });
    std::ranges::sort(m_points, {}, &Point::y);

    // From the lowest point to the highest, with the edges that cross its level.
    std::vector<Edge> level;
    std::vector<int> turns(m_lines);
    std::vector<std::uint32_t> left;
    auto next = m_edges.begin();
    for (const Point& point : m_points) {
        std::erase_if(level, [&](const Edge& edge) { return edge.top.Y < point.y; });
        for (; next != m_edges.end() && next->bottom.Y < point.y; ++next)
            if (next->top.Y > point.y)
                level.push_back(*next);

        for (const Edge& edge : level) {
            const double slope = double(edge.top.X - edge.bottom.X) / double(edge.top.Y - edge.bottom.Y);
            if (edge.bottom.X + slope * (point.y - edge.bottom.Y) >= point.x)
                continue;
            turns[edge.line] += edge.turns;
            left.push_back(edge.line);
        }
        // The exchange clears the count, so a line with several edges here is told once, and the
        // next point starts from zeros.
        for (const std::uint32_t line : left)
            if (const int count = std::exchange(turns[line], 0))
                tell(point.number, line, count);
        left.clear();
    }
}

} // namespace qor_ns::SDBAIF
