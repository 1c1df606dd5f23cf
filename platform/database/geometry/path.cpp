#include "platform/database/geometry/path.h"

#include "platform/database/geometry/arc.h"

#include <cmath>
#include <numbers>

namespace qor_ns::SDBAIF {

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
    Vertex end = {start.x, start.y, true, centreX, centreY, std::copysign(std::hypot(x, y), sweep)};
    if (std::abs(sweep) < 2 * std::numbers::pi) {
        const SYS_DoublePoint turn = Direction(sweep);
        end.x = centreX + x * turn.x - y * turn.y;
        end.y = centreY + x * turn.y + y * turn.x;
    }
    return Add(end);
}

bool DrawnPath::AddLineTo(double x, double y)
{
    // The sweep of an arc hits its end only nearly. A line that would merely close the gap moves the end instead.
    Vertex& last = m_figure.vertices.back();
    if (!last.arc || std::hypot(x - last.x, y - last.y) >= ArcRounding)
        return Add({x, y});
    last.x = x;
    last.y = y;
    return true;
}

bool DrawnPath::Add(const Vertex& vertex)
{
    Show(nullptr); // the vertices may move
    m_figure.vertices.push_back(vertex);
    SettleType(m_figure);
    return true;
}

} // namespace qor_ns::SDBAIF
