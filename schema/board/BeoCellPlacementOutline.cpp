#include "schema/board/BeoCellPlacementOutline.h"

// The geometry layers know only the copper; the groups of components are named after the layer of the exchange.
int DVQ_BeoCellPlacementOutline::DVQLoader::OnAddGeometry(DVQ_Geometry* geometry)
{
    const int answer = OwnLoader::OnAddGeometry(geometry);
    if (geometry)
        Current().SetLayer(geometry->GetLayer());
    return answer;
}
