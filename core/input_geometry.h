#pragma once

#include "platform/database/geometry.h"
#include "platform/exchange/geometry.h"

// Shows a geometry of the exchange to the database, in the database's units. It lives on the stack, and the geometry
// has to outlive it. An arc that is too short for these units is shown as a line.
class DVQ_NativeInputGeomIter : public qor_ns::SDBAIF::iInputGeomIter {
public:
    // A geometry that is forced filled has a negative width: one that adds nothing to it. Null is an empty one.
    explicit DVQ_NativeInputGeomIter(const DVQ_Geometry* geometry, bool forceFilled = false);

    unsigned AddRef(const void*) override { return 1; }
    unsigned Release(const void*) override { return 1; }

    bool GetFirstGeom() override;
    bool GetNextGeom() override;
    bool GetGeomIter(iInputGeomIter**) override { return false; }

    bool IsClosed() override { return m_polyline && m_polyline->IsClosed(); }
    bool IsFilled() override { return m_forceFilled || m_geometry->IsFilled(); }
    bool IsHole() override { return m_polyline && m_polyline != m_geometry->GetOutline(); }
    double GetWidth() override;
    qor_ns::SDBAIF::EGeomType GetGeometryType() override;

    // Boxes and other figures show only their vertices.
    bool GetCircle(double& x, double& y, double& radius) override;
    bool GetRectangle(double&, double&, double&, double&) override { return false; }
    bool GetSegment(double& x1, double& y1, double& x2, double& y2) override;
    bool GetOctagon(double&, double&, double&, double&, double&, double&) override { return false; }

    bool GetFirstVertex(double& x, double& y) override;
    bool GetNextVertex(double& x, double& y) override;
    bool GetArc(double& centreX, double& centreY, double& radius) override;
    int GetPointCount() override;
    int GetArcCount() override;

    bool IsEmpty() const override { return !m_polyline; }

private:
    bool GoTo(const DVQ_Vertex& vertex, DVQ_Point place, double& x, double& y);

    const DVQ_Geometry* m_geometry;
    bool m_forceFilled;
    const DVQ_Polyline* m_polyline = nullptr;
    const DVQ_Vertex* m_vertex = nullptr;
    DVQ_Point m_place; // where that is shown
};

// Shows a geometry with a width by the outline that the width gives it, and any other as DVQ_NativeInputGeomIter does.
class DVQ_InputGeomIter : public qor_ns::SDBAIF::iInputGeomIter {
public:
    explicit DVQ_InputGeomIter(const DVQ_Geometry* geometry, bool forceFilled = false);

    unsigned AddRef(const void*) override { return 1; }
    unsigned Release(const void*) override { return 1; }

    bool GetFirstGeom() override { return Current().GetFirstGeom(); }
    bool GetNextGeom() override { return Current().GetNextGeom(); }
    bool GetGeomIter(iInputGeomIter** geometry) override { return Current().GetGeomIter(geometry); }
    bool IsClosed() override { return Current().IsClosed(); }
    bool IsFilled() override { return Current().IsFilled(); }
    bool IsHole() override { return Current().IsHole(); }
    double GetWidth() override { return Current().GetWidth(); }
    qor_ns::SDBAIF::EGeomType GetGeometryType() override { return Current().GetGeometryType(); }
    bool GetCircle(double& x, double& y, double& radius) override { return Current().GetCircle(x, y, radius); }
    bool GetRectangle(double& x1, double& y1, double& x2, double& y2) override
    {
        return Current().GetRectangle(x1, y1, x2, y2);
    }
    bool GetSegment(double& x1, double& y1, double& x2, double& y2) override
    {
        return Current().GetSegment(x1, y1, x2, y2);
    }
    bool GetOctagon(double& x1, double& y1, double& x2, double& y2, double& cutX, double& cutY) override
    {
        return Current().GetOctagon(x1, y1, x2, y2, cutX, cutY);
    }
    bool GetFirstVertex(double& x, double& y) override { return Current().GetFirstVertex(x, y); }
    bool GetNextVertex(double& x, double& y) override { return Current().GetNextVertex(x, y); }
    bool GetArc(double& x, double& y, double& radius) override { return Current().GetArc(x, y, radius); }
    int GetPointCount() override { return Current().GetPointCount(); }
    int GetArcCount() override { return Current().GetArcCount(); }
    bool IsEmpty() const override { return false; }

private:
    iInputGeomIter& Current() { return m_outline ? *m_outline : static_cast<iInputGeomIter&>(m_native); }

    DVQ_NativeInputGeomIter m_native;
    qor_ns::SCL::cSharedPtr<iInputGeomIter> m_outline; // of a geometry with a width
};
