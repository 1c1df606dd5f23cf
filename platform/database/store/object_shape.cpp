#include "platform/database/geometry/shape.h"
#include "platform/database/store/bytes.h"
#include "platform/database/store/design.h"

namespace qor_ns::SDBAIF {

bool Object::GetShape(iGeomIter** shape, iGeomLayer** layer) const
{
    const auto* const stored = Find<StoredShape>(ShapeKey);
    if (!stored || !stored->bytes)
        return false;
    if (layer)
        SCL::AssignRef<iGeomLayer>(layer, In().GetStackups().LayerAt(stored->layer));
    return !shape || HandOutShape(Bytes::At(stored->bytes), shape);
}

bool Object::SetShape(iInputGeomIter* shape, iGeomLayer* layer, const DBUID* key)
{
    if (IsSpared(GeometryID))
        return true;
    // The iterator may walk the very shape that is replaced.
    const std::string bytes = shape ? EncodeShape(ReadGeometry(*shape)) : std::string();
    auto* const geomLayer = dynamic_cast<GeomLayer*>(layer);
    if (layer && !(geomLayer && geomLayer->IsIn(In())))
        return false;
    if (bytes.empty() && !Find<StoredShape>(ShapeKey))
        return true;
    auto* const stored = FindOrAdd<StoredShape>(ShapeKey, Kind::Shape);
    if (!stored)
        return false;

    const std::uint32_t layerIndex = bytes.empty() || !geomLayer ? 0 : geomLayer->Index();
    const int keyId = bytes.empty() || !key ? -1 : key->id;
    if (Bytes::At(stored->bytes) == bytes && stored->layer == layerIndex && (bytes.empty() || stored->key == keyId)) {
        MarkSame(GeometryID);
        return true;
    }

    Space::Number block = 0;
    Bytes::Store(In().GetBlocks(), block, bytes);
    LeaveLayer();
    std::swap(stored->bytes, block);
    stored->layer = layerIndex;
    stored->key = keyId;
    if (layerIndex)
        geomLayer->Enter(*this);
    Bytes::Store(In().GetBlocks(), block, {});
    MarkChanged(GeometryID);
    if (In().IsWatched())
        In().AsOne([&] { In().TellOfChange(this); });
    return true;
}

void Object::LeaveLayer()
{
    const auto* const stored = Find<StoredShape>(ShapeKey);
    if (stored && stored->layer)
        In().GetStackups().LayerAt(stored->layer)->Leave(*this);
}

} // namespace qor_ns::SDBAIF
