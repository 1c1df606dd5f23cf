#pragma once

#include "platform/core/counted.h"
#include "platform/core/string.h"
#include "platform/database/schema_id.h"

namespace qor_ns::SDBAIF {

// Whatever hands out an object here adds a reference for the caller, and releases what the given pointer still holds: a
// plain one has to be null before.

enum class EGeomType { Polygon = 1, Circle = 2, Rectangle = 3, Segment = 4, Octagon = 5 };

// Walks a geometry figure by figure, and a figure vertex by vertex. An outline comes before its holes.
//
// Some iterators walk whole geometries instead of figures, such as the pieces of a union or the answer to a box
// query: GetGeomIter gives the current one as an iterator of its own.
class iInputGeomIter : public SCL::iRefCounted {
public:
    virtual bool GetFirstGeom() = 0;
    virtual bool GetNextGeom() = 0;
    virtual bool GetGeomIter(iInputGeomIter** geometry) = 0;

    // These tell of the current figure. One that is forced filled has a negative width, which adds nothing to it.
    virtual bool IsClosed() = 0;
    virtual bool IsFilled() = 0;
    virtual bool IsHole() = 0;
    virtual double GetWidth() = 0;
    virtual double GetZ() { return 0; }
    virtual EGeomType GetGeometryType() = 0;

    // The figure in the short form of its type; false for another type, or when only its vertices are known.
    virtual bool GetCircle(double& x, double& y, double& radius) = 0;
    virtual bool GetRectangle(double& x1, double& y1, double& x2, double& y2) = 0;
    virtual bool GetSegment(double& x1, double& y1, double& x2, double& y2) = 0;
    virtual bool GetOctagon(double& x1, double& y1, double& x2, double& y2, double& cutX, double& cutY) = 0;

    // Every figure can be walked vertex by vertex. A closed one may end the walk where it began.
    virtual bool GetFirstVertex(double& x, double& y) = 0;
    virtual bool GetNextVertex(double& x, double& y) = 0;
    // Whether an arc leads to the next vertex. With a positive radius it runs counter-clockwise.
    virtual bool GetArc(double& centreX, double& centreY, double& radius) = 0;
    virtual int GetPointCount() = 0;
    virtual int GetArcCount() = 0;

    virtual bool IsEmpty() const = 0;
};

// A stored shape can be stored again: an iterator over it is an input geometry, too.
using iGeomIter = iInputGeomIter;

// One layer of a geometry stackup, compared by identity. It finds the shapes that objects have on it.
class iGeomLayer : public SCL::iRefCounted {
public:
    virtual int GetNumber() const = 0;
    // The shapes stored under the key (null: those without one) whose extents meet the box, each as a geometry of its
    // own. False when there is none.
    virtual bool GetObjects(double left, double bottom, double right, double top, const DBUID* key, int option,
                            iGeomIter** shapes) = 0;
};

// Gathers geometries, and walks the figures of all of them. Mirror, rotation and translation act, in the order in which
// they were called, on what is added afterwards.
class iGeomConvertor : public iInputGeomIter {
public:
    // At the line through the origin that is at half the angle to the x axis: pi turns x into -x.
    virtual void Mirror(double angle) = 0;
    virtual void Rotate(double radians) = 0; // counter-clockwise
    virtual void Translate(double dx, double dy) = 0;
    virtual void AddGeometry(iInputGeomIter* geometry) = 0;

    // How arcs are read back: as they are, or as straight pieces that leave them by at most the tolerance.
    virtual void SetApproximateArcs(bool approximate) = 0;
    virtual void SetTolerance(double tolerance) = 0;

    // The union of everything added, as its separate pieces; an outline with its holes is one piece.
    virtual bool Merge(iGeomIter** pieces) = 0;
    // The geometry without anything added here. Nothing may be left of it: the answer is then an empty geometry.
    virtual bool SubtractFrom(iInputGeomIter* geometry, iGeomIter** rest) = 0;
};

// Makes and measures geometries.
class iGeomEngine {
public:
    virtual ~iGeomEngine() = default;

    virtual bool CreateConvertor(iGeomConvertor** convertor) = 0;
    // Exact, with widths and arcs. False when there is nothing to measure.
    virtual bool GetExtents(iInputGeomIter* geometry, double& left, double& bottom, double& right, double& top) = 0;
    // An iterator of its own over the same geometry, which stays usable when the shape is replaced.
    virtual bool CreateInputIterator(iInputGeomIter** copy, iGeomIter* geometry) = 0;
    // The area that the geometry covers with its widths, each enlarged by the extra width, as filled polygons without a
    // width. Figures whose width adds nothing stay as they are.
    virtual bool CreateWidthIterator(iInputGeomIter** outline, iInputGeomIter* geometry, double extraWidth) = 0;

    // A path starts at a point and goes on by arcs and lines; unless it is open, it returns to its start. Its width has
    // round ends. A positive sweep turns counter-clockwise.
    virtual bool CreateStroke(iInputGeomIter** stroke, double x1, double y1, double x2, double y2, double width,
                              bool open, bool filled) = 0;
    virtual bool StartPath(iInputGeomIter** path, double x, double y, double width, bool open, bool filled) = 0;
    virtual bool AddArc(iInputGeomIter* path, double centreX, double centreY, double sweep) = 0;
    virtual bool AddLineTo(iInputGeomIter* path, double x, double y) = 0;

    // Geometries whose figures are equal, vertex by vertex, have equal texts. The coordinates are relative to the first
    // vertex unless absolute, multiplied by the scale and then rounded to the decimals.
    virtual SYS_String GeometryToText(iInputGeomIter* geometry, bool absolute, int decimals, double scale) = 0;
    // The same for equal geometries, and in all likelihood for no others. It holds while the program runs.
    virtual std::int64_t HashOf(iInputGeomIter* geometry) = 0;
};

iGeomEngine* GetGeomEngine();

} // namespace qor_ns::SDBAIF
