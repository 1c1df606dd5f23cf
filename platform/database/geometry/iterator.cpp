#include "platform/database/geometry/iterator.h"

#include <memory>

namespace qor_ns::SDBAIF {

namespace {

// Walks the figures of one geometry.
class GeometryIterator : public FigureIterator<iInputGeomIter> {
public:
    explicit GeometryIterator(std::shared_ptr<const Geometry> geometry) : m_geometry(std::move(geometry)) {}

    bool GetFirstGeom() override
    {
        m_next = 0;
        return GetNextGeom();
    }
    bool GetNextGeom() override { return GoTo(m_next < m_geometry->size() ? &(*m_geometry)[m_next++] : nullptr); }
    bool IsEmpty() const override { return m_geometry->empty(); }

private:
    const std::shared_ptr<const Geometry> m_geometry;
    std::size_t m_next = 0;
};

// Walks whole geometries, and shows the outline of the current one.
class PieceIterator : public FigureIterator<iInputGeomIter> {
public:
    explicit PieceIterator(std::vector<Geometry> pieces)
        : m_pieces(std::make_shared<const std::vector<Geometry>>(std::move(pieces)))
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
        GoTo(m_piece && !m_piece->empty() ? &m_piece->front() : nullptr);
        return m_piece;
    }
    bool GetGeomIter(iInputGeomIter** geometry) override
    {
        if (!m_piece)
            return false;
        // It shares the pieces instead of copying its own, which may be a large plane.
        const SCL::cSharedPtr<iInputGeomIter> piece(new GeometryIterator({m_pieces, m_piece}));
        return SCL::AssignRef(geometry, piece.get());
    }
    bool IsEmpty() const override { return m_pieces->empty(); }

private:
    const std::shared_ptr<const std::vector<Geometry>> m_pieces;
    const Geometry* m_piece = nullptr;
    std::size_t m_next = 0;
};

} // namespace

bool HandOut(Geometry geometry, iGeomIter** slot)
{
    const SCL::cSharedPtr<iGeomIter> iterator(
        new GeometryIterator(std::make_shared<const Geometry>(std::move(geometry))));
    return SCL::AssignRef(slot, iterator.get());
}

bool HandOut(std::vector<Geometry> geometries, iGeomIter** slot)
{
    const SCL::cSharedPtr<iGeomIter> iterator(new PieceIterator(std::move(geometries)));
    return SCL::AssignRef(slot, iterator.get());
}

} // namespace qor_ns::SDBAIF
