#include "schema/board/BeoHole.h"

#include "core/input_geometry.h"

#include <algorithm>
#include <climits>
#include <cmath>

int DVQ_BeoHole::DVQLoader::OnAddGeometry(DVQ_Geometry* geometry)
{
    if (geometry && Current().IsValid()) {
        DVQ_InputGeomIter shape(geometry);
        // This is the diagonal, not the diameter, even of a round hole: stored designs and tools may rely on that.
        if (double left, bottom, right, top;
            qor_ns::SDBAIF::GetGeomEngine()->GetExtents(&shape, left, bottom, right, top))
            Current().SetDrillSize(int(std::min<double>(INT_MAX, std::round(std::hypot(right - left, top - bottom)))));
    }
    return OwnLoader::OnAddGeometry(geometry);
}
