#include "platform/database/geometry/pen.h"

#include "platform/database/geometry/arc.h"
#include "platform/database/geometry/outline.h"
#include "platform/database/geometry/polygon.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace qor_ns::SDBAIF {

namespace {

using std::numbers::pi;
using Line = std::vector<Vertex>;

// A closed line whose sides all have a direction, or a single point.
Line Tidied(const Line& line)
{
    Line tidy;
    for (std::size_t i = 0; i < line.size(); ++i) {
        const Vertex& from = line[(i + line.size() - 1) % line.size()];
        Vertex to = line[i];
        const auto isCentre = [&to](const Vertex& end) { return end.x == to.centreX && end.y == to.centreY; };
        to.arc = to.arc && !isCentre(from) && !isCentre(to);
        if (to.arc || to.x != from.x || to.y != from.y)
            tidy.push_back(to);
    }
    return tidy.empty() ? Line{{line[0].x, line[0].y}} : tidy;
}

// The way of the pen's right edge along a closed line, with all its loops. It runs round a point as often as the line
// does, and once more for each side and each corner at which the right half of the pen covers the point.
class Rim {
public:
    Rim(const Line& line, double margin) : m_margin(margin)
    {
        if (line.size() == 1 && !line[0].arc) {
            AddRound(line[0], 0, 2 * pi);
            return;
        }
        for (std::size_t i = 0; i < line.size(); ++i) {
            const Vertex& next = line[(i + 1) % line.size()];
            // With short cuts at all of its corners, a hole that the pen just fills would open again.
            AddCorner(line[(i + line.size() - 1) % line.size()], line[i], next, i > 0);
            if (next.arc)
                AddArc(line[i], next);
        }
    }

    // Where it runs round at least once.
    Paths Inside() const { return Fill({m_path}, ClipperLib::pftPositive); }

private:
    void Add(const Vertex& origin, SYS_DoublePoint direction, double distance)
    {
        m_path.push_back(Rounded(origin.x + distance * direction.x, origin.y + distance * direction.y));
    }

    void AddCorner(const Vertex& from, const Vertex& corner, const Vertex& to, bool mayCutShort)
    {
        const SYS_DoublePoint before = RightOf(from, corner, corner);
        const SYS_DoublePoint after = RightOf(corner, to, corner);
        const double sine = before.x * after.y - before.y * after.x;
        const double cosine = before.x * after.x + before.y * after.y;
        const double bend = std::atan2(sine, cosine);

        // Where the line nearly turns back, rounding decides to which side. To go round the corner is never wrong.
        if (bend > 0 || bend < -0.9 * pi)
            return AddRound(corner, std::atan2(before.y, before.x), bend > 0 ? bend : bend + 2 * pi);

        // Loops cost most of the time. There needs to be none where each side covers what the other loses without it.
        const auto reaches = [&](const Vertex& end) {
            return std::hypot(end.x - corner.x, end.y - corner.y) >= -sine * m_margin;
        };
        if (mayCutShort && !corner.arc && !to.arc && cosine >= 0 && reaches(from) && reaches(to))
            return Add(corner, {before.x + after.x, before.y + after.y}, m_margin / (1 + cosine));
        Add(corner, before, m_margin);
        if (-bend * m_margin < 0.5)
            return;
        Add(corner, {}, 0);
        Add(corner, after, m_margin);
    }

    // Edges that touch the pen from outside.
    void AddRound(const Vertex& corner, double start, double sweep)
    {
        const double edges = std::max(1.0, EdgesOf(m_margin, sweep));
        const double step = sweep / edges;
        for (double edge = 0.5; edge < edges; ++edge)
            Add(corner, {std::cos(start + edge * step), std::sin(start + edge * step)}, m_margin / std::cos(step / 2));
    }

    // In a bend to the right the pen needs to reach no farther than the centre: what lies beyond is nearer to an end.
    void AddArc(const Vertex& from, const Vertex& to)
    {
        const Arc arc(from, to);
        const bool left = to.radius >= 0;
        const double margin = left ? m_margin : -m_margin;
        const double edges = std::max(1.0, EdgesOf(std::max(arc.Radius() + margin, 0.0), arc.Sweep()));
        const double reach = left ? 1 / std::cos(arc.Sweep() / edges / 2) : 1;
        Add(from, RightOf(from, to, from), m_margin);
        arc.Divide(edges, left ? 0.5 : 0, [&](SYS_DoublePoint spoke) {
            Add({to.centreX, to.centreY}, spoke, reach * std::max(1 + margin / std::hypot(spoke.x, spoke.y), 0.0));
        });
        Add(to, RightOf(from, to, to), m_margin);
    }

    const double m_margin;
    Path m_path;
};

// A hole no wider than the rounding of the points where the rim crosses itself.
bool IsCrack(const Path& ring)
{
    const Extents box = ExtentsOf(ring);
    const double area = ClipperLib::Area(ring);
    return area <= 0 && -area <= std::hypot(box.right - box.left, box.top - box.bottom);
}

// Whether the ring runs back along its own side at some corner, as round a crack that is open at one end.
bool TurnsBack(const Path& ring)
{
    for (std::size_t i = 0, count = ring.size(); i < count; ++i) {
        const ClipperLib::IntPoint &before = ring[i], &corner = ring[(i + 1) % count], &after = ring[(i + 2) % count];
        const double x1 = double(before.X - corner.X), y1 = double(before.Y - corner.Y);
        const double x2 = double(after.X - corner.X), y2 = double(after.Y - corner.Y);
        if (x1 * x2 + y1 * y2 <= 0)
            continue;
        if (std::abs(x1 * y2 - y1 * x2) <= std::max(std::hypot(x1, y1), std::hypot(x2, y2)))
            return true;
    }
    return false;
}

Paths Covered(const Line& line, double margin)
{
    Paths rings = Rim(Tidied(line), margin).Inside();
    std::erase_if(rings, IsCrack);
    // A second round closes open cracks. United with another shape that covers them, they could leave holes.
    return std::ranges::any_of(rings, TurnsBack) ? Fill(rings, ClipperLib::pftNonZero) : rings;
}

// The closed line that runs along an open one and back.
Line ThereAndBack(Line line)
{
    const Line back = Reverse(line);
    line.insert(line.end(), back.begin() + 1, back.end());
    line.erase(line.begin());
    return line;
}

} // namespace

std::vector<Paths> DrawLine(const Figure& figure)
{
    Line line = figure.vertices;
    if (figure.closed || line.size() == 1)
        line.push_back(line[0]);

    // A line may cross itself any number of times, which takes far too long in one go.
    const std::size_t few = 50;
    std::vector<Paths> sets;
    for (std::size_t first = 0; first + 1 < line.size(); first += few) {
        const std::size_t end = std::min(first + few + 1, line.size());
        sets.push_back(Covered(ThereAndBack({line.begin() + first, line.begin() + end}), figure.Margin()));
    }
    return sets;
}

std::vector<Paths> DrawArea(const Figure& figure)
{
    const Line line = Directed(figure, false).vertices;
    std::vector<Paths> sets;
    sets.push_back(Covered(line, figure.Margin()));
    // A line that crosses itself may run round some parts the other way. The polygon of a hole, which lies inside
    // the arcs, shows even the thinnest of them.
    if (!Fill({PolygonOf(Directed(figure, true))}, ClipperLib::pftNegative).empty())
        sets.push_back(Covered(Reverse(line), figure.Margin()));
    return sets;
}

} // namespace qor_ns::SDBAIF
