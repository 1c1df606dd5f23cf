#include "schema/board/BeoTeardrop.h"

#include "schema/board/shape_on_layer.h"
#include "schema/ids.h"

int DVQ_BeoTeardrop::DVQLoader::OnAddGeometry(DVQ_Geometry* geometry)
{
    sdb::StoreShapeOnLayer(Current(), geometry, &Exchange(),
                           {.relation = SchemaIds::DBUID_BeoLayer_BeoTeardrop, .lowestLayer = 1});
    return Accepted;
}
