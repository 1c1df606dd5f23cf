#pragma once

#include <cstdint>
#include <functional>
#include <polyclipping/clipper.hpp>
#include <vector>

namespace qor_ns::SDBAIF {

// Finds the closed lines that run round a point. Lines with the same number count as one.
class Nesting {
public:
    void AddLine(const ClipperLib::Path& line, std::uint32_t number);

    // The point lies half a unit above y, where no line has a corner.
    void AddPoint(double x, ClipperLib::cInt y) { m_points.push_back({x, y + 0.5, std::uint32_t(m_points.size())}); }
    // A point on an edge of the line.
    void AddPointOn(const ClipperLib::Path& line);

    // Calls tell(point, line, turns) for each point, numbered from 0 as it was added, and each line round it. A line
    // that runs round it counter-clockwise makes one turn, a clockwise one makes -1.
    void Find(const std::function<void(std::uint32_t, std::uint32_t, int)>& tell);

private:
    struct Edge {
        ClipperLib::IntPoint bottom;
        ClipperLib::IntPoint top;
        std::uint32_t line;
        int turns; // of a point to the right of it
    };
    struct Point {
        double x;
        double y;
        std::uint32_t number;
    };
    std::vector<Edge> m_edges;
    std::vector<Point> m_points;
    std::uint32_t m_lines = 0;
};

} // namespace qor_ns::SDBAIF
