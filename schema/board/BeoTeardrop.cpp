/*
 * Stores a teardrop's geometry as its shape as soon as it arrives; one on a physical layer below 1
 * is dropped.
 */
#include "schema/board/BeoTeardrop.h"

#include "schema/board/shape_on_layer.h"
#include "schema/ids.h"

void DVQ_BeoTeardrop::StayInLayer()
{
    sdb::StayInLayer(*this);
}

int DVQ_BeoTeardrop::DVQLoader::OnAddGeometry(DVQ_Geometry* geometry)
{
    sdb::StoreShapeOnLayer(Current(), geometry, &Exchange(),
                           {.relation = SchemaIds::DBUID_BeoLayer_BeoTeardrop, .lowestLayer = 1});
    return Accepted;
}
