#include "platform/database/geometry/path.h"

#include "platform/database/geometry/arc.h"

#include <cmath>
#include <numbers>

namespace qor_ns::SDBAIF {

using std::numbers::pi;

DrawnPath::DrawnPath(double x, double y, double width, bool open, bool filled)
    : m_figure{.closed = !open, .filled = filled, .width = width, .vertices = {{x, y}}}
{
}

bool DrawnPath::AddArc(double centreX, double centreY, double sweep)
{
    if (sweep == 0)
        return true;
    const Vertex& start = m_figure.vertices.back();
    const double x = start.x - centreX, y = start.y - centreY;
    const Vertex circle = {start.x, start.y, true, centreX, centreY, std::copysign(std::hypot(x, y), sweep)};
    if (std::abs(sweep) >= 2 * pi)
        return Add(circle);

    const SYS_DoublePoint turn = Direction(sweep);
    Vertex end = circle;
    end.x = centreX + x * turn.x - y * turn.y;
    end.y = centreY + x * turn.y + y * turn.x;
    const double gain = std::abs(Arc(start, end).Sweep()) - std::abs(sweep);
    // Ends that have met or swapped would make a circle of a speck, or a speck of a circle.
    return Add(gain > pi ? Vertex{end.x, end.y} : gain < -pi ? circle : end);
}

bool DrawnPath::AddLineTo(double x, double y)
{
    // The sweep of an arc hits its end only nearly. A line that would merely close the gap moves the end instead, but
    // not past the start.
    Vertex& last = m_figure.vertices.back();
    if (!last.arc || std::hypot(x - last.x, y - last.y) >= ArcRounding)
        return Add({x, y});
    const Vertex& start = m_figure.vertices.end()[-2];
    Vertex moved = last;
    moved.x = x;
    moved.y = y;
    if (std::abs(Arc(start, moved).Sweep() - Arc(start, last).Sweep()) > pi)
        return Add({x, y});
    last = moved;
    return true;
}

bool DrawnPath::Add(const Vertex& vertex)
{
    GoTo(nullptr); // the vertices may move
    m_figure.vertices.push_back(vertex);
    SettleType(m_figure);
    return true;
}

} // namespace qor_ns::SDBAIF
