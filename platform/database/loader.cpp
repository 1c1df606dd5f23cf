/*
 * Stores the shapes of objects as text in a storage tree and reads them back. SaveGeometry goes
 * through ReadGeometry and TextOf; LoadGeometry takes the way back through GeometryFromText,
 * EncodeShape and HandOutShape to SetShape. An empty text stands for no shape in both directions.
 */
#include "platform/database/loader.h"

#include "platform/database/geometry/shape.h"
#include "platform/database/geometry/text.h"

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

bool SDBAIF::ShapeFromText(const char* text, std::string& shape)
{
    // Null is ruled out first, as a string_view can't be made from a null pointer.
    const auto geometry = text ? GeometryFromText(text) : std::nullopt;
    if (geometry)
        shape = EncodeShape(*geometry);
    return geometry.has_value();
}

namespace SYSDB::External {

namespace {

constexpr const char* shapeAttribute = "shape";

} // namespace

void cLoader::SaveGeometry(SCL::iStorageItem* item, const cHandle& handle)
{
    if (!item)
        return;
    SCL::cSharedPtr<iGeomIter> shape;
    SCL::cSharedPtr<iGeomLayer> layer;
    const iDBObject* const object = handle.GetHandle();
    const bool found = object && object->GetShape(shape.Receive(), layer.Receive());
    item->SetStringAttribute(shapeAttribute, found ? TextOf(ReadGeometry(*shape)) : SYS_String());
    if (found) // also without a layer, or an inherited number would count
        item->SetIntAttribute("LayerId", layer ? layer->GetNumber() : 0);
}

void cLoader::LoadGeometry(SCL::iStorageItem* item, const cHandle& handle, iGeomLayer* layer)
{
    iDBObject* const object = handle.GetHandle();
    if (!item || !object)
        return;
    const SYS_String text = item->GetStringAttribute(shapeAttribute);
    // The new shape is complete before SetShape is called, so a failure on the way leaves the
    // object with its old one.
    std::string bytes;
    SCL::cSharedPtr<iGeomIter> shape;
    if (text.empty())
        object->SetShape(nullptr, nullptr, nullptr);
    else if (ShapeFromText(text.c_str(), bytes) && HandOutShape(bytes, shape.Receive()))
        object->SetShape(shape.get(), layer, nullptr);
}

} // namespace SYSDB::External
