/*
 * Measures how far a point lies outside or inside a geometry. The constructor turns the figures
 * into straight lines once; Distance then takes the nearest line, less the margin of its figure,
 * and counts the turns of the outlines round the point to find the sign. An empty geometry gives
 * infinity, which is outside.
 */
#pragma once

#include "platform/database/geometry/arc.h"

#include <algorithm>
#include <cmath>

namespace qor_ns::SDBAIF {

// Tells for any point what a geometry covers, from its lines alone.
class Cover {
public:
    explicit Cover(const Geometry& geometry, double tolerance = 1)
    {
        for (const Figure& figure : geometry) {
            m_figures.push_back(Straighten(figure, tolerance));
            // From here on filled means that the inside counts as covered, as IsArea decides.
            m_figures.back().filled = figure.IsArea();
        }
    }

    // How far the point lies outside, negative inside.
    double Distance(SYS_DoublePoint point) const
    {
        double distance = INFINITY;
        int around = 0; // the outlines round the point, less the holes
        for (const Figure& figure : m_figures) {
            double line = INFINITY;
            int turns = 0;
            const auto& vertices = figure.vertices;
            // An open figure stops one side early. Adding to i instead of subtracting from size()
            // keeps an empty figure from wrapping round.
            for (std::size_t i = 0; i + !figure.closed < vertices.size(); ++i) {
                const Vertex &from = vertices[i], &to = vertices[(i + 1) % vertices.size()];
                line = std::min(line, DistanceToSide(point, from, to));
                // Looks along a ray to the right. Asking for one end above and one not above
                // counts a corner on the ray once and leaves out level sides, which would divide
                // by zero.
                if ((from.y > point.y) != (to.y > point.y) &&
                    point.x < from.x + (point.y - from.y) / (to.y - from.y) * (to.x - from.x))
                    turns += to.y > from.y ? 1 : -1;
            }
            if (figure.filled && turns)
                around += figure.hole ? -1 : 1;
            distance = std::min(distance, line - figure.Margin());
        }
        return around > 0 ? -std::abs(distance) : distance;
    }

private:
    static double DistanceToSide(SYS_DoublePoint point, const Vertex& from, const Vertex& to)
    {
        const double x = to.x - from.x, y = to.y - from.y, length = x * x + y * y;
        // length is the square of the length. It is zero where both ends coincide, and then the
        // distance to from is taken.
        const double way = length ? ((point.x - from.x) * x + (point.y - from.y) * y) / length : 0;
        const double part = std::clamp(way, 0.0, 1.0);
        return std::hypot(from.x + part * x - point.x, from.y + part * y - point.y);
    }

    Geometry m_figures;
};

} // namespace qor_ns::SDBAIF
