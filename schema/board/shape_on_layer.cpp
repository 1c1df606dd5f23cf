#include "schema/board/shape_on_layer.h"

#include "core/exchange_database.h"
#include "core/input_geometry.h"
#include "schema/board/BeoLayer.h"

#include <optional>

namespace sdb {

namespace {

// Nothing without a shape; null for a shape outside the stackup.
std::optional<iGeomLayer*> GeomLayerOf(const iDBObject& object)
{
    qor_ns::SCL::cSharedPtr<iGeomLayer> layer;
    return object.GetShape(nullptr, layer.Receive()) ? std::optional(layer.get()) : std::nullopt;
}

// A layer that is added again is a second object with the same UID.
bool IsAddedAgainAs(const iDBObject& earlier, const DVQ_BeoLayer& layer)
{
    std::int64_t earlierUid, uid;
    return earlier.GetUID(earlierUid) && layer.GetUID(uid) && uid == earlierUid;
}

} // namespace

void StoreShapeOnLayer(const Handle& object, const DVQ_Geometry* geometry, DVQ_Database* database,
                       const ShapeOnLayer& how)
{
    if (!object.IsValid() || !geometry || !database)
        return;
    const auto number = std::int64_t(database->GetPhysicalLayerNumber(geometry->GetLayer()));
    if (number < how.lowestLayer)
        return;

    const auto before = GeomLayerOf(*object.GetHandle());
    DVQ_InputGeomIter shape(geometry, how.forceFilled);
    object.GetHandle()->SetShape(&shape, database->GetGeomLayer(number), nullptr);
    iDBObject* const stored = object.GetHandle();
    if (!stored) // deleted by a listener
        return;

    const auto now = GeomLayerOf(*stored);
    DVQ_BeoLayer layer;
    if (now)
        database->GetLayer(number, &layer);
    iDBObject* const present = stored->GetParent(&how.relation);
    const bool hasMoved = before && before != now;
    if (present && !hasMoved && !IsAddedAgainAs(*present, layer))
        return;
    if (layer.IsValid())
        layer.GetHandle()->Include(&how.relation, stored);
    else if (present)
        present->Exclude(&how.relation, stored);
}

} // namespace sdb
