/*
 * Declares a store of figures that can be read back like any other geometry. A Placement gathers
 * turns and moves into one map, which Convertor applies once, when a figure is added. Arcs are
 * straightened only when a figure is fetched, so that switch and its tolerance also act on figures
 * stored before.
 */
#pragma once

#include "platform/database/geometry/iterator.h"
#include "platform/utility/point.h"

namespace qor_ns::SDBAIF {

// Where a geometry is put: turned or mirrored, then moved.
class Placement {
public:
    // The mirror line goes through the origin at half this angle: pi / 2 swaps x and y.
    void Mirror(double angle) { Turn(angle, -1); }
    void Rotate(double angle) { Turn(angle, 1); }
    void Translate(double dx, double dy);
    void Apply(Figure& figure) const;

private:
    void Turn(double angle, int hand);
    void Apply(double& x, double& y) const;

    // Where the unit vectors and the origin go.
    SYS_DoublePoint m_right = {1, 0};
    SYS_DoublePoint m_up = {0, 1};
    SYS_DoublePoint m_origin;
};

class Convertor : public FigureIterator<iGeomConvertor> {
public:
    void Mirror(double angle) override { m_placement.Mirror(angle); }
    void Rotate(double radians) override { m_placement.Rotate(radians); }
    void Translate(double dx, double dy) override { m_placement.Translate(dx, dy); }
    void AddGeometry(iInputGeomIter* geometry) override;

    void SetApproximateArcs(bool approximate) override { m_straighten = approximate; }
    // A tolerance below one unit acts like one unit.
    void SetTolerance(double tolerance) override { m_tolerance = tolerance; }

    bool GetFirstGeom() override;
    bool GetNextGeom() override;
    bool IsEmpty() const override { return m_geometry.empty(); }

    bool Merge(iGeomIter** pieces) override;
    bool SubtractFrom(iInputGeomIter* geometry, iGeomIter** rest) override;

private:
    Placement m_placement;
    Geometry m_geometry;
    // The index of the figure to fetch next, one past the current one.
    std::size_t m_next = 0;
    bool m_straighten = false;
    double m_tolerance = 100; // 1 µm
    Figure m_straight;        // the current figure without its arcs
};

} // namespace qor_ns::SDBAIF
