#pragma once

#include "schema/common/handle.h"

class DVQ_Database;
class DVQ_Geometry;

namespace sdb {

// How one type of copper takes a geometry.
struct ShapeOnLayer {
    const DBUID& relation; // in which a BeoLayer holds the type
    bool forceFilled = false;
    int lowestLayer = 0; // a geometry on a lower physical layer is dropped
};

// A client has named the object's BeoLayer: the next geometry leaves it there.
void StayInLayer(const Handle& object);

// Stores the geometry as the object's shape, and puts the object into the BeoLayer of the shape, if there is one.
void StoreShapeOnLayer(const Handle& object, const DVQ_Geometry* geometry, DVQ_Database* database,
                       const ShapeOnLayer& how);

} // namespace sdb
