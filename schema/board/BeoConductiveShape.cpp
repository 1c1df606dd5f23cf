/*
 * Puts each geometry sent for a conductive shape on a layer, with a forced fill and under the
 * relation between layer and shape; the loader refuses geometry while it has no valid current
 * shape.
 */
#include "schema/board/BeoConductiveShape.h"

#include "schema/board/shape_on_layer.h"
#include "schema/ids.h"

void DVQ_BeoConductiveShape::StayInLayer()
{
    sdb::StayInLayer(*this);
}

void DVQ_BeoConductiveShape::OnAddGeometry(DVQ_Geometry* geometry, DVQ_Database* database)
{
    sdb::StoreShapeOnLayer(*this, geometry, database,
                           {.relation = SchemaIds::DBUID_BeoLayer_BeoConductiveShape, .forceFilled = true});
}

int DVQ_BeoConductiveShape::DVQLoader::OnAddGeometry(DVQ_Geometry* geometry)
{
    if (!Current().IsValid())
        return Refused;
    Current().OnAddGeometry(geometry, &Exchange());
    return Accepted;
}
