#include "core/input_geometry.h"

#include "core/exchange/units.h"

using qor_ns::SDBAIF::EGeomType;

bool DVQ_NativeInputGeomIter::GetFirstGeom()
{
    m_polyline = m_geometry->GetOutline();
    return m_polyline;
}

bool DVQ_NativeInputGeomIter::GetNextGeom()
{
    m_polyline = m_polyline ? m_polyline->NextPolyline() : m_geometry->GetOutline();
    return m_polyline;
}

double DVQ_NativeInputGeomIter::GetWidth()
{
    const std::int32_t own = m_polyline ? m_polyline->GetWidth() : 0;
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
    radius = -FromExchangeUnits(arc.radius);
    return true;
}

bool DVQ_NativeInputGeomIter::GetSegment(double& x1, double& y1, double& x2, double& y2)
{
    const DVQ_Vertex* const first = m_polyline ? m_polyline->FirstVertex() : nullptr;
    const DVQ_Vertex* const second = first ? first->NextVertex() : nullptr;
    if (!second || second->NextVertex() || second->IsArc())
        return false;
    x1 = FromExchangeUnits(first->x);
    y1 = FromExchangeUnits(first->y);
    x2 = FromExchangeUnits(second->x);
    y2 = FromExchangeUnits(second->y);
    return true;
}

bool DVQ_NativeInputGeomIter::Show(const DVQ_Vertex* vertex, double& x, double& y)
{
    m_vertex = vertex;
    if (!vertex)
        return false;
    x = FromExchangeUnits(vertex->x);
    y = FromExchangeUnits(vertex->y);
    return true;
}

bool DVQ_NativeInputGeomIter::GetFirstVertex(double& x, double& y)
{
    return m_polyline && m_polyline->FirstVertex() && Show(m_polyline->FirstVertex(), x, y);
}

bool DVQ_NativeInputGeomIter::GetNextVertex(double& x, double& y)
{
    return m_vertex && Show(m_vertex->NextVertex(), x, y);
}

bool DVQ_NativeInputGeomIter::GetArc(double& centreX, double& centreY, double& radius)
{
    const DVQ_Vertex* const next = m_vertex ? m_vertex->NextVertex() : nullptr;
    DVQ_Arc arc;
    if (!next || !next->GetArcData(arc))
        return false;
    centreX = FromExchangeUnits(arc.x);
    centreY = FromExchangeUnits(arc.y);
    radius = -FromExchangeUnits(arc.radius);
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
    const DVQ_Vertex* vertex = m_polyline ? m_polyline->FirstVertex() : nullptr;
    while (vertex && (vertex = vertex->NextVertex()))
        count += vertex->IsArc();
    return count;
}

DVQ_InputGeomIter::DVQ_InputGeomIter(const DVQ_Geometry* geometry, bool forceFilled) : m_native(geometry, forceFilled)
{
    if (geometry->GetWidth())
        qor_ns::SDBAIF::GetGeomEngine()->CreateWidthIterator(m_outline.Receive(), &m_native, 0);
}
