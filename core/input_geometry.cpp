/*
 * Walks the polylines of an exchange geometry and shows them in database units. GetFirstGeom and
 * GetNextGeom choose m_polyline, GetFirstVertex and GetNextVertex move along it, and GetArc
 * describes the side from the current vertex to the next. SideAfter decides for all of them
 * whether a side is still an arc after rounding, so points and arcs agree. DVQ_InputGeomIter puts
 * the outline from the geometry engine in front when the geometry has a width.
 */
#include "core/input_geometry.h"

#include "core/exchange/units.h"
#include "platform/core/lasting.h"

#include <cmath>
#include <numbers>

using qor_ns::SDBAIF::EGeomType;

namespace {

using std::numbers::pi;

DVQ_Point Rounded(DVQ_Point point)
{
    return {FromExchangeUnits(point.x), FromExchangeUnits(point.y)};
}

// From 0 to 2 pi. From a point to itself an arc is a full circle.
double SweepOf(const DVQ_Arc& arc, DVQ_Point from, DVQ_Point to)
{
    const double x1 = double(from.x) - arc.x, y1 = double(from.y) - arc.y;
    const double x2 = double(to.x) - arc.x, y2 = double(to.y) - arc.y;
    // The sign of the radius gives the direction. Around the origin, from (10, 0) to (0, 10), the
    // angle is pi / 2 with a negative radius. With a positive one it is -pi / 2, which becomes 3
    // pi / 2.
    const double angle = std::atan2(x1 * y2 - y1 * x2, x1 * x2 + y1 * y2) * (arc.radius > 0 ? -1 : 1);
    return from == to ? 2 * pi : angle < 0 ? angle + 2 * pi : angle;
}

// The way to the next vertex, in the units of the database.
struct Side {
    DVQ_Point end;
    bool isArc = false;
    DVQ_Arc arc = {};
};

// Rounding can make the ends of an arc meet or swap. A short one is then a line, and not a circle; one that was nearly
// a circle is then a full one, and not a speck.
Side SideAfter(const DVQ_Vertex& from, DVQ_Point start)
{
    // The caller makes sure that there is a next vertex. It is the end vertex that carries the
    // data of the arc.
    const DVQ_Vertex& to = *from.NextVertex();
    const DVQ_Point end = Rounded(to);
    DVQ_Arc sent;
    if (!to.GetArcData(sent))
        return {end};
    const DVQ_Arc arc = {FromExchangeUnits(sent.x), FromExchangeUnits(sent.y), FromExchangeUnits(sent.radius)};
    // If the ends of a tiny arc round to one point, the sweep jumps from nearly 0 to 2 pi, and the
    // gain of about 2 pi makes it a line. If the ends of a near circle swap, the sweep drops from
    // nearly 2 pi to almost 0, and the arc is closed at its start.
    const double gain = SweepOf(arc, start, end) - SweepOf(sent, from, to);
    if (gain >= pi || (sent.radius && !arc.radius))
        return {end};
    return {gain < -pi ? start : end, true, arc};
}

} // namespace

DVQ_NativeInputGeomIter::DVQ_NativeInputGeomIter(const DVQ_Geometry* geometry, bool forceFilled)
    : m_geometry(geometry), m_forceFilled(forceFilled)
{
    // Stands in for null, so the other methods can use m_geometry without a check.
    static const DVQ_Geometry& empty = qor_ns::Lasting([] { return DVQ_Geometry(); });
    if (!geometry)
        m_geometry = &empty;
}

bool DVQ_NativeInputGeomIter::GetFirstGeom()
{
    m_polyline = m_geometry->GetOutline();
    return m_polyline;
}

bool DVQ_NativeInputGeomIter::GetNextGeom()
{
    // Without a current polyline this starts at the outline, so it also works without
    // GetFirstGeom, and begins again after the end. The current vertex isn't reset: GetFirstVertex
    // has to be called for each polyline.
    m_polyline = m_polyline ? m_polyline->NextPolyline() : m_geometry->GetOutline();
    return m_polyline;
}

double DVQ_NativeInputGeomIter::GetWidth()
{
    const std::int32_t own = m_polyline ? m_polyline->GetWidth() : 0;
    // A polyline's own width goes before that of the geometry. With 0 and 2540 the result is 254,
    // or -254 when forced filled.
    const std::int32_t width = FromExchangeUnits(own ? own : m_geometry->GetWidth());
    return m_forceFilled ? -width : width;
}

EGeomType DVQ_NativeInputGeomIter::GetGeometryType()
{
    if (m_polyline && m_polyline->IsBox())
        return EGeomType::Rectangle;
    return m_polyline && m_polyline->IsCircle() ? EGeomType::Circle : EGeomType::Polygon;
}

bool DVQ_NativeInputGeomIter::GetCircle(double& x, double& y, double& radius)
{
    const DVQ_Vertex* const first = m_polyline && m_polyline->IsCircle() ? m_polyline->FirstVertex() : nullptr;
    DVQ_Arc arc;
    if (!first || !first->NextVertex() || !first->NextVertex()->GetArcData(arc))
        return false;
    x = FromExchangeUnits(arc.x);
    y = FromExchangeUnits(arc.y);
    // The sign is turned around, as in GetArc.
    radius = -FromExchangeUnits(arc.radius);
    return true;
}

bool DVQ_NativeInputGeomIter::GetSegment(double& x1, double& y1, double& x2, double& y2)
{
    const DVQ_Vertex* const first = m_polyline ? m_polyline->FirstVertex() : nullptr;
    const DVQ_Vertex* const second = first ? first->NextVertex() : nullptr;
    // Exactly two vertices with a straight side between them, which includes an arc that rounding
    // has made a line.
    if (!second || second->NextVertex() || SideAfter(*first, Rounded(*first)).isArc)
        return false;
    x1 = FromExchangeUnits(first->x);
    y1 = FromExchangeUnits(first->y);
    x2 = FromExchangeUnits(second->x);
    y2 = FromExchangeUnits(second->y);
    return true;
}

bool DVQ_NativeInputGeomIter::GoTo(const DVQ_Vertex& vertex, DVQ_Point place, double& x, double& y)
{
    m_vertex = &vertex;
    // The place shown can differ from the rounded vertex when an arc was closed to a circle. The
    // next side has to start from it, or the figure would break apart.
    m_place = place;
    x = place.x;
    y = place.y;
    return true;
}

bool DVQ_NativeInputGeomIter::GetFirstVertex(double& x, double& y)
{
    const DVQ_Vertex* const first = m_polyline ? m_polyline->FirstVertex() : nullptr;
    return first && GoTo(*first, Rounded(*first), x, y);
}

bool DVQ_NativeInputGeomIter::GetNextVertex(double& x, double& y)
{
    if (m_vertex && m_vertex->NextVertex())
        return GoTo(*m_vertex->NextVertex(), SideAfter(*m_vertex, m_place).end, x, y);
    // After the end, GetArc and further calls answer false until GetFirstVertex.
    m_vertex = nullptr;
    return false;
}

bool DVQ_NativeInputGeomIter::GetArc(double& centreX, double& centreY, double& radius)
{
    const Side side = m_vertex && m_vertex->NextVertex() ? SideAfter(*m_vertex, m_place) : Side();
    if (!side.isArc)
        return false;
    centreX = side.arc.x;
    centreY = side.arc.y;
    radius = -side.arc.radius;
    return true;
}

int DVQ_NativeInputGeomIter::GetPointCount()
{
    int count = 0;
    for (const DVQ_Vertex* vertex = m_polyline ? m_polyline->FirstVertex() : nullptr; vertex;
         vertex = vertex->NextVertex())
        ++count;
    return count;
}

int DVQ_NativeInputGeomIter::GetArcCount()
{
    int count = 0;
    // A copy does the walking, so the caller's position stays. GetArc may overwrite x and y,
    // because the walk goes by its own vertex and place.
    DVQ_NativeInputGeomIter walk = *this;
    double x, y, radius;
    for (bool more = walk.GetFirstVertex(x, y); more; more = walk.GetNextVertex(x, y))
        count += walk.GetArc(x, y, radius);
    return count;
}

DVQ_InputGeomIter::DVQ_InputGeomIter(const DVQ_Geometry* geometry, bool forceFilled) : m_native(geometry, forceFilled)
{
    // Only the width of the geometry counts here, not that of a single polyline. If the engine
    // gives no iterator, Current falls back to m_native.
    if (geometry && geometry->GetWidth())
        qor_ns::SDBAIF::GetGeomEngine()->CreateWidthIterator(m_outline.Receive(), &m_native, 0);
}
