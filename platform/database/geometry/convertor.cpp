/*
 * Collects geometries, puts each in its place as it is added, and gives them out again figure by
 * figure. A geometry gets the placement in force when it is added, and later turns and moves leave
 * it alone. GetFirstGeom and GetNextGeom pick the current figure for GoTo, while Merge and
 * SubtractFrom work on all that is stored.
 */
#include "platform/database/geometry/convertor.h"

#include "platform/database/geometry/arc.h"
#include "platform/database/geometry/union.h"

namespace qor_ns::SDBAIF {

void Placement::Turn(double angle, int hand)
{
    const SYS_DoublePoint right = Direction(angle);
    // This is the first vector turned by a quarter, to the left for hand 1 and to the right for
    // -1.
    const SYS_DoublePoint up = {-hand * right.y, hand * right.x};
    // The origin turns along, so earlier moves are turned, too, and the order of calls counts.
    for (SYS_DoublePoint* point : {&m_right, &m_up, &m_origin})
        *point = {point->x * right.x + point->y * up.x, point->x * right.y + point->y * up.y};
}

void Placement::Translate(double dx, double dy)
{
    m_origin.x += dx;
    m_origin.y += dy;
}

void Placement::Apply(double& x, double& y) const
{
    const SYS_DoublePoint point = {x, y};
    x = point.x * m_right.x + point.y * m_up.x + m_origin.x;
    y = point.x * m_right.y + point.y * m_up.y + m_origin.y;
}

void Placement::Apply(Figure& figure) const
{
    // A negative determinant means that the placement mirrors. Arcs then run the other way round,
    // which the sign of the radius tells.
    const bool mirrored = m_right.x * m_up.y < m_right.y * m_up.x;
    for (Vertex& vertex : figure.vertices) {
        Apply(vertex.x, vertex.y);
        if (!vertex.arc)
            continue;
        Apply(vertex.centreX, vertex.centreY);
        if (mirrored)
            vertex.radius = -vertex.radius;
    }
    // A rectangle may now stand askew, or begin at another corner.
    SettleType(figure);
}

void Convertor::AddGeometry(iInputGeomIter* geometry)
{
    if (!geometry)
        return;
    Geometry added = ReadGeometry(*geometry);
    GoTo(nullptr); // the current figure may move
    for (Figure& figure : added) {
        m_placement.Apply(figure);
        m_geometry.push_back(std::move(figure));
    }
}

bool Convertor::GetFirstGeom()
{
    m_next = 0;
    return GetNextGeom();
}

bool Convertor::GetNextGeom()
{
    if (m_next == m_geometry.size())
        return GoTo(nullptr);
    const Figure& figure = m_geometry[m_next++];
    if (!m_straighten)
        return GoTo(&figure);
    // The copy is a member because GoTo gets a pointer to it. The next call overwrites it.
    m_straight = Straighten(figure, m_tolerance);
    return GoTo(&m_straight);
}

bool Convertor::Merge(iGeomIter** pieces)
{
    std::vector<Geometry> merged = Unite(Parts(m_geometry));
    // This must be asked before the pieces are moved away.
    const bool any = !merged.empty();
    return HandOut(std::move(merged), pieces) && any;
}

bool Convertor::SubtractFrom(iInputGeomIter* geometry, iGeomIter** rest)
{
    return geometry && HandOut(Subtract(ReadGeometry(*geometry), Parts(m_geometry)), rest);
}

} // namespace qor_ns::SDBAIF
