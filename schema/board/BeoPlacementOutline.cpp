/*
 * Filters the geometries that arrive for placement outlines and tells the component when its
 * outline may have changed. Parent relations and geometries first go to the base loader, and the
 * component then gets OnAddOutline. It is told from both sides, as either may come first.
 */
#include "schema/board/BeoPlacementOutline.h"

#include "core/exchange_database.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoLayer.h"

namespace {

// This source also sends other shapes as placement outlines: only those on a layer for component outlines count.
constexpr DVQ_Database::SourceType SourceWithStrayOutlines = 1;

bool IsStray(const DVQ_Geometry& geometry, const DVQ_Database& database)
{
    const auto type = EBeeLayerType(database.GetLayerType(geometry.GetLayer()));
    return database.GetSource() == SourceWithStrayOutlines && type != EBeeLayerType::LayerTypeComponentoutlineTop &&
           type != EBeeLayerType::LayerTypeComponentoutlineBottom;
}

} // namespace

void DVQ_BeoPlacementOutline::DVQLoader::UpdateGeometryOf(DVQ_UID parent)
{
    // Find fails for a parent that isn't a component, so such relations have no further effect.
    if (DVQ_BeoComponent component; Find(parent, &component))
        component.OnAddOutline(m_database);
}

int DVQ_BeoPlacementOutline::DVQLoader::OnAddParentRelation(DVQ_UID parent)
{
    const int answer = OwnLoader::OnAddParentRelation(parent);
    if (answer == Accepted)
        UpdateGeometryOf(parent);
    return answer;
}

int DVQ_BeoPlacementOutline::DVQLoader::OnAddStrongParentRelation(DVQ_UID parent)
{
    const int answer = OwnLoader::OnAddStrongParentRelation(parent);
    if (answer == Accepted)
        UpdateGeometryOf(parent);
    return answer;
}

int DVQ_BeoPlacementOutline::DVQLoader::OnAddGeometry(DVQ_Geometry* geometry)
{
    // A dropped geometry is still answered with Accepted, but nothing is stored and no component
    // is told.
    if (!geometry || IsStray(*geometry, Exchange()))
        return Accepted;
    const int answer = OwnLoader::OnAddGeometry(geometry);
    if (DVQ_BeoComponent component; Current().GetBeoComponent(&component))
        component.OnAddOutline(m_database);
    return answer;
}
