#pragma once

#include "platform/database/geometry/figure.h"

#include <algorithm>
#include <array>
#include <memory>
#include <span>
#include <utility>
#include <vector>

namespace qor_ns::SDBAIF {

// Answers for one figure at a time, to which the deriving class goes. The walk along a closed figure ends at the vertex
// where it began, so that every step is a side; a circle is walked in two halves.
template <class Interface> class FigureIterator : public SCL::tRefCounted<Interface> {
public:
    bool GetGeomIter(iInputGeomIter**) override { return false; }

    bool IsClosed() override { return m_figure && m_figure->closed; }
    bool IsFilled() override { return m_figure && m_figure->filled; }
    bool IsHole() override { return m_figure && m_figure->hole; }
    double GetWidth() override { return m_figure ? m_figure->width : 0; }
    EGeomType GetGeometryType() override { return m_figure ? m_figure->type : EGeomType::Polygon; }

    bool GetCircle(double& x, double& y, double& radius) override
    {
        if (!m_figure || m_figure->type != EGeomType::Circle)
            return false;
        const Vertex& circle = m_figure->vertices[0];
        x = circle.x;
        y = circle.y;
        radius = circle.radius;
        return true;
    }
    bool GetRectangle(double& x1, double& y1, double& x2, double& y2) override
    {
        return GetCorners(EGeomType::Rectangle, 2, x1, y1, x2, y2);
    }
    bool GetSegment(double& x1, double& y1, double& x2, double& y2) override
    {
        return GetCorners(EGeomType::Segment, 1, x1, y1, x2, y2);
    }
    bool GetOctagon(double&, double&, double&, double&, double&, double&) override { return false; }

    bool GetFirstVertex(double& x, double& y) override
    {
        m_place = 0;
        return GetVertex(x, y);
    }
    bool GetNextVertex(double& x, double& y) override
    {
        m_place = std::min(m_place + 1, GetPointCount());
        return GetVertex(x, y);
    }
    bool GetArc(double& centreX, double& centreY, double& radius) override
    {
        if (m_place + 1 >= GetPointCount() || !At(m_place + 1).arc)
            return false;
        const Vertex& next = At(m_place + 1);
        centreX = next.centreX;
        centreY = next.centreY;
        radius = next.radius;
        return true;
    }
    int GetPointCount() override { return m_figure ? int(m_vertices.size()) + m_figure->closed : 0; }
    int GetArcCount() override { return int(std::ranges::count(m_vertices, true, &Vertex::arc)); }

    const Figure* Shown() const { return m_figure; }

protected:
    // The figure must stay where it is for as long as it is the current one. With null there is none.
    bool GoTo(const Figure* figure)
    {
        m_figure = figure;
        m_vertices = {};
        m_place = 0;
        if (figure && figure->type == EGeomType::Circle)
            m_vertices = m_halves = Halves(figure->vertices[0]);
        else if (figure)
            m_vertices = figure->vertices;
        return figure;
    }

private:
    const Vertex& At(int place) const { return m_vertices[place % m_vertices.size()]; }

    bool GetVertex(double& x, double& y)
    {
        if (m_place >= GetPointCount())
            return false;
        x = At(m_place).x;
        y = At(m_place).y;
        return true;
    }
    bool GetCorners(EGeomType type, int opposite, double& x1, double& y1, double& x2, double& y2) const
    {
        if (!m_figure || m_figure->type != type)
            return false;
        x1 = m_vertices[0].x;
        y1 = m_vertices[0].y;
        x2 = m_vertices[opposite].x;
        y2 = m_vertices[opposite].y;
        return true;
    }

    const Figure* m_figure = nullptr;
    std::span<const Vertex> m_vertices;
    std::array<Vertex, 2> m_halves;
    int m_place = 0;
};

// Walks whole geometries, and shows the outline of the current one. `Iterator` walks the figures of a single one.
template <class Piece, class Iterator> class PieceIterator : public FigureIterator<iInputGeomIter> {
public:
    explicit PieceIterator(std::vector<Piece> pieces)
        : m_pieces(std::make_shared<const std::vector<Piece>>(std::move(pieces)))
    {
    }

    bool GetFirstGeom() override
    {
        m_next = 0;
        return GetNextGeom();
    }
    bool GetNextGeom() override
    {
        m_piece = m_next < m_pieces->size() ? &(*m_pieces)[m_next++] : nullptr;
        m_outline = m_piece ? NewIterator() : nullptr;
        GoTo(m_piece && m_outline->GetFirstGeom() ? m_outline->Shown() : nullptr);
        return m_piece;
    }
    bool GetGeomIter(iInputGeomIter** geometry) override
    {
        return m_piece && SCL::AssignRef<iInputGeomIter>(geometry, SCL::cSharedPtr<Iterator>(NewIterator()).get());
    }
    bool IsEmpty() const override { return m_pieces->empty(); }

private:
    // It shares the pieces instead of copying its own, which may be a large plane.
    Iterator* NewIterator() const { return new Iterator({m_pieces, m_piece}); }

    const std::shared_ptr<const std::vector<Piece>> m_pieces;
    const Piece* m_piece = nullptr;
    SCL::cSharedPtr<Iterator> m_outline;
    std::size_t m_next = 0;
};

} // namespace qor_ns::SDBAIF
