/*
 * Holds a plane's geometry back until the end of the update, then stores it as the shape on its
 * layer. The plane type, which decides whether the shape is filled by force, may therefore come
 * after the geometry.
 */
#include "schema/board/BeoPlaneData.h"

#include "schema/board/shape_on_layer.h"
#include "schema/ids.h"

#include <utility>

void DVQ_BeoPlaneData::StayInLayer()
{
    sdb::StayInLayer(*this);
}

void DVQ_BeoPlaneData::OnAddGeometry(DVQ_Geometry* geometry, DVQ_Database* database)
{
    const bool isNegative = GetPlaneType() == EBeePlaneType::PlaneTypeNegative;
    sdb::StoreShapeOnLayer(*this, geometry, database,
                           {.relation = SchemaIds::DBUID_BeoLayer_BeoPlaneData, .forceFilled = isNegative});
}

int DVQ_BeoPlaneData::DVQLoader::OnAddObject(DVQ_UID uid)
{
    m_isOfThisUpdate = false;
    return OwnLoader::OnAddObject(uid);
}

int DVQ_BeoPlaneData::DVQLoader::OnModifyObject(DVQ_UID uid)
{
    m_isOfThisUpdate = false;
    return OwnLoader::OnModifyObject(uid);
}

int DVQ_BeoPlaneData::DVQLoader::OnAddGeometry(DVQ_Geometry* geometry)
{
    if (!geometry)
        return Accepted;
    // The caller gets the former content in exchange. Of several geometries in one update, the
    // last one counts.
    std::swap(m_geometry, *geometry); // a plane is too large to be copied
    m_isOfThisUpdate = true;
    return Accepted;
}

int DVQ_BeoPlaneData::DVQLoader::OnEndObjectUpdate()
{
    if (!Current().IsValid())
        return Refused;
    // The flag is cleared as it is read, so an update without a geometry doesn't store the
    // previous one again.
    if (std::exchange(m_isOfThisUpdate, false))
        Current().OnAddGeometry(&m_geometry, &Exchange());
    return OwnLoader::OnEndObjectUpdate();
}
