/*
 * Grows a single figure vertex by vertex and offers it through the iterator interface; adding a
 * vertex also ends the current iteration, so a reader has to begin again with GetFirstGeom.
 */
#pragma once

#include "platform/database/geometry/iterator.h"

namespace qor_ns::SDBAIF {

// One figure that is drawn step by step.
class DrawnPath : public FigureIterator<iInputGeomIter> {
public:
    DrawnPath(double x, double y, double width, bool open, bool filled);

    bool AddArc(double centreX, double centreY, double sweep);
    bool AddLineTo(double x, double y);

    bool GetFirstGeom() override { return GoTo(&m_figure); }
    bool GetNextGeom() override { return GoTo(nullptr); }
    bool IsEmpty() const override { return false; }

private:
    bool Add(const Vertex& vertex);

    Figure m_figure;
};

} // namespace qor_ns::SDBAIF
