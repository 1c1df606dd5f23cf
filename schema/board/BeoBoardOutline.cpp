/*
 * Gives the current board outline the shape of a received geometry, on the geometry layer that
 * belongs to the physical number of the geometry's layer.
 */
#include "schema/board/BeoBoardOutline.h"

#include "core/database.h"
#include "core/input_geometry.h"

int DVQ_BeoBoardOutline::DVQLoader::OnAddGeometry(DVQ_Geometry* geometry)
{
    if (!geometry || !Current().IsValid())
        return Answer();
    DVQ_InputGeomIter shape(geometry);
    Current().SetGeometry(&shape, m_database->GetGeomLayer(m_database->GetPhysicalLayerNumber(geometry->GetLayer())),
                          &SchemaIds::DBUID_BeoBoardOutline);
    return Accepted;
}
