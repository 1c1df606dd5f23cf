#pragma once

#include "platform/exchange/values.h"

#include <utility>
#include <vector>

// The arc that leads to a vertex: its centre and its negated radius. At -250 it runs counter-clockwise, at 250
// clockwise.
struct DVQ_Arc {
    std::int32_t x = 0;
    std::int32_t y = 0;
    std::int32_t radius = 0;
};

// A vertex or polyline finds the next one beside it in memory. Look at it where it is: a copy must never be asked for
// the next one.

class DVQ_Vertex : public DVQ_Point {
public:
    const DVQ_Vertex* NextVertex() const { return m_last ? nullptr : this + 1; }
    bool IsArc() const { return m_isArc; }
    // False for a vertex that a straight line leads to.
    bool GetArcData(DVQ_Arc& arc) const;

private:
    friend class DVQ_Polyline;
    explicit DVQ_Vertex(DVQ_Point point) : DVQ_Point(point) {}

    DVQ_Arc m_arc;
    bool m_isArc = false;
    bool m_last = true;
};

class DVQ_Polyline {
public:
    static DVQ_Polyline Line(const std::vector<DVQ_Point>& points);
    static DVQ_Polyline Polygon(const std::vector<DVQ_Point>& points);
    static DVQ_Polyline Box(DVQ_Point corner, DVQ_Point oppositeCorner);
    static DVQ_Polyline Circle(DVQ_Point centre, std::int32_t radius);

    DVQ_Polyline& LineTo(DVQ_Point end);
    // With a positive radius the arc runs counter-clockwise, with a negative one clockwise.
    DVQ_Polyline& ArcTo(DVQ_Point end, DVQ_Point centre, std::int32_t radius);
    // Without a width of its own, a polyline has that of its geometry.
    DVQ_Polyline& SetWidth(std::int32_t width);

    const DVQ_Polyline* NextPolyline() const { return m_last ? nullptr : this + 1; }
    const DVQ_Vertex* FirstVertex() const { return m_vertices.empty() ? nullptr : m_vertices.data(); }
    std::int32_t GetWidth() const { return m_width; }
    bool IsClosed() const { return m_form != Form::Line; }
    bool IsBox() const { return m_form == Form::Box; }
    bool IsCircle() const { return m_form == Form::Circle; }

private:
    friend class DVQ_Geometry;
    enum class Form : std::uint8_t { Line, Polygon, Box, Circle };

    std::vector<DVQ_Vertex> m_vertices;
    std::int32_t m_width = 0;
    Form m_form = Form::Line;
    bool m_last = true;
};

// The shape of one object on one layer, for example
//     DVQ_Geometry().SetLayer(1).SetFilled().Add(DVQ_Polyline::Box({0, 0}, {900, 500}))
class DVQ_Geometry {
public:
    DVQ_Geometry& SetLayer(std::int32_t layer);
    DVQ_Geometry& SetWidth(std::int32_t width);
    DVQ_Geometry& SetFilled(bool filled = true);
    // The first polyline is the outline, all others are holes in it.
    DVQ_Geometry& Add(DVQ_Polyline polyline);

    std::int32_t GetLayer() const { return m_layer; }
    std::int32_t GetWidth() const { return m_width; }
    bool IsFilled() const { return m_filled; }
    const DVQ_Polyline* GetOutline() const { return m_polylines.empty() ? nullptr : m_polylines.data(); }

private:
    std::vector<DVQ_Polyline> m_polylines;
    std::int32_t m_layer = 0;
    std::int32_t m_width = 0;
    bool m_filled = false;
};
