#pragma once

#include "platform/database/geometry/arc.h"

#include <algorithm>
#include <limits>

namespace qor_ns::SDBAIF {

// The smallest upright box round what is added to it. Before that it isn't valid.
struct Extents {
    double left = std::numeric_limits<double>::infinity();
    double bottom = left;
    double right = -left;
    double top = -left;

    bool IsValid() const { return left <= right && bottom <= top; }
    // Writes the sides if it is valid.
    bool Get(double& left, double& bottom, double& right, double& top) const;

    void Add(double x, double y, double margin);
    // The arc that leads to the second vertex.
    void AddArc(const Vertex& from, const Vertex& to, double margin);
    void Add(const Figure& figure);
    // A figure whose vertices are told one by one: next(vertex) answers false after the last.
    template <class Next> void Add(const Figure& figure, Next next);
};

inline void Extents::Add(double x, double y, double margin)
{
    left = std::min(left, x - margin);
    bottom = std::min(bottom, y - margin);
    right = std::max(right, x + margin);
    top = std::max(top, y + margin);
}

template <class Next> void Extents::Add(const Figure& figure, Next next)
{
    Vertex first, to;
    if (!next(first))
        return;
    const double margin = figure.Margin();
    Add(first.x, first.y, figure.type == EGeomType::Circle ? first.radius + margin : margin);
    Vertex from = first;
    for (; next(to); from = to) {
        Add(to.x, to.y, margin);
        if (to.arc)
            AddArc(from, to, margin);
    }
    if (first.arc)
        AddArc(from, first, margin);
}

} // namespace qor_ns::SDBAIF
