/*
 * Builds shapes by chained calls: points become the vertices of a polyline, and polylines the
 * outline and holes of a geometry. Every straight line or arc is added through LineTo, which with
 * Add keeps m_last set on the last element alone. Walkers step through memory until they meet that
 * flag.
 */
#include "platform/exchange/geometry.h"

#include <algorithm>

bool DVQ_Vertex::GetArcData(DVQ_Arc& arc) const
{
    // For a straight line the caller's arc stays as it was.
    if (m_isArc)
        arc = m_arc;
    return m_isArc;
}

DVQ_Polyline DVQ_Polyline::Line(const std::vector<DVQ_Point>& points)
{
    DVQ_Polyline line;
    for (DVQ_Point point : points)
        line.LineTo(point);
    return line;
}

DVQ_Polyline DVQ_Polyline::Polygon(const std::vector<DVQ_Point>& points)
{
    DVQ_Polyline polygon = Line(points);
    polygon.m_form = Form::Polygon;
    return polygon;
}

DVQ_Polyline DVQ_Polyline::Box(DVQ_Point corner, DVQ_Point oppositeCorner)
{
    DVQ_Polyline box = Line({corner, {oppositeCorner.x, corner.y}, oppositeCorner, {corner.x, oppositeCorner.y}});
    box.m_form = Form::Box;
    return box;
}

// Two half circles, so that whoever walks the vertices sees the circle too.
DVQ_Polyline DVQ_Polyline::Circle(DVQ_Point centre, std::int32_t radius)
{
    const DVQ_Point right(centre.x + radius, centre.y);
    const DVQ_Point left(centre.x - radius, centre.y);
    DVQ_Polyline circle = Line({right}).ArcTo(left, centre, radius).ArcTo(right, centre, radius);
    // Set after the arcs, since LineTo makes a polygon of any closed form.
    circle.m_form = Form::Circle;
    return circle;
}

DVQ_Polyline& DVQ_Polyline::LineTo(DVQ_Point end)
{
    if (!m_vertices.empty())
        m_vertices.back().m_last = false;
    m_vertices.push_back(DVQ_Vertex(end));
    // A box or circle with one more vertex is neither any longer, but stays closed.
    if (IsClosed())
        m_form = Form::Polygon;
    return *this;
}

DVQ_Polyline& DVQ_Polyline::ArcTo(DVQ_Point end, DVQ_Point centre, std::int32_t radius)
{
    LineTo(end);
    DVQ_Vertex& vertex = m_vertices.back();
    vertex.m_isArc = true;
    // The sign turns: a radius of 250 is stored as -250, counter-clockwise. The lowest 32-bit
    // number has no positive counterpart, so it is first raised by one.
    vertex.m_arc = {centre.x, centre.y, -std::max(radius, -INT32_MAX)};
    return *this;
}

DVQ_Polyline& DVQ_Polyline::SetWidth(std::int32_t width)
{
    m_width = width;
    return *this;
}

DVQ_Geometry& DVQ_Geometry::SetLayer(std::int32_t layer)
{
    m_layer = layer;
    return *this;
}

DVQ_Geometry& DVQ_Geometry::SetWidth(std::int32_t width)
{
    m_width = width;
    return *this;
}

DVQ_Geometry& DVQ_Geometry::SetFilled(bool filled)
{
    m_filled = filled;
    return *this;
}

DVQ_Geometry& DVQ_Geometry::Add(DVQ_Polyline polyline)
{
    // A copy taken from the middle of another geometry has the flag clear, which would lead
    // NextPolyline past the end.
    polyline.m_last = true;
    if (!m_polylines.empty())
        m_polylines.back().m_last = false;
    m_polylines.push_back(std::move(polyline));
    return *this;
}
