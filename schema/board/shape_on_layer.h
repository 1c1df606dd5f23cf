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

// Stores the geometry as the object's shape. An object that is in no BeoLayer joins that of the shape, and one whose
// shape moves to another geometry layer, or goes, leaves the one that it was in.
void StoreShapeOnLayer(const Handle& object, const DVQ_Geometry* geometry, DVQ_Database* database,
                       const ShapeOnLayer& how);

} // namespace sdb
