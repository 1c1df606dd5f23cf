/*
 * Wraps one geometry, or a list of them, in a reference-counted iterator and hands it out through
 * the caller's slot.
 */
#include "platform/database/geometry/iterator.h"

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
    // Past the last figure m_next stays at the size, so further calls keep returning false until
    // GetFirstGeom rewinds it.
    bool GetNextGeom() override { return GoTo(m_next < m_geometry->size() ? &(*m_geometry)[m_next++] : nullptr); }
    bool IsEmpty() const override { return m_geometry->empty(); }

private:
    // The base class keeps a bare pointer to the current figure, so the geometry must neither
    // change nor go away.
    const std::shared_ptr<const Geometry> m_geometry;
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
    const SCL::cSharedPtr<iGeomIter> iterator(new PieceIterator<Geometry, GeometryIterator>(std::move(geometries)));
    return SCL::AssignRef(slot, iterator.get());
}

} // namespace qor_ns::SDBAIF
