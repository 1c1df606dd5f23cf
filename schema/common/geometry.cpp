#include "schema/common/handle.h"

#include <cmath>

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace sdb {

namespace {

// Visits the children that belong to the geometry of an object: of an indexed relation those at the first two places,
// of a single one the only child.
template <class Visit> void ForComposite(const TypeFacts& type, const iDBObject& object, Visit visit)
{
    for (const ChildFacts& relation : type.children) {
        if (!relation.addsGeometry)
            continue;
        const TypeFacts& childType = *relation.types.front();
        const iDBObject* child = object.GetChild(relation.id, 0);
        if (relation.form == ChildFacts::Form::Plain) {
            for (; child; child = child->GetNextPeer(relation.id, &object))
                visit(childType, *child);
            continue;
        }
        if (child)
            visit(childType, *child);
        if (relation.form == ChildFacts::Form::Indexed)
            if (const iDBObject* second = object.GetChild(relation.id, 1))
                visit(childType, *second);
    }
}

SYS_Box ExtentsOf(const TypeFacts& type, const iDBObject& object)
{
    SYS_Box box;
    SCL::cSharedPtr<iGeomIter> shape;
    double left, bottom, right, top;
    if (type.hasShape && object.GetShape(shape.Receive()) &&
        GetGeomEngine()->GetExtents(shape.get(), left, bottom, right, top))
        box = {int(std::lround(left)), int(std::lround(bottom)), int(std::lround(right)), int(std::lround(top))};
    ForComposite(type, object, [&](const TypeFacts& childType, const iDBObject& child) {
        if (const SYS_Box childBox = ExtentsOf(childType, child); childBox.IsValid())
            box.Combine(childBox);
    });
    return box;
}

void AddGeometryOf(const TypeFacts& type, const iDBObject& object, iGeomConvertor& convertor, iGeomLayer** only)
{
    SCL::cSharedPtr<iGeomIter> shape;
    SCL::cSharedPtr<iGeomLayer> layer;
    if (type.hasShape && object.GetShape(shape.Receive(), layer.Receive()) && (!only || layer == *only))
        convertor.AddGeometry(shape.get());
    ForComposite(type, object, [&](const TypeFacts& childType, const iDBObject& child) {
        AddGeometryOf(childType, child, convertor, only);
    });
}

} // namespace

bool Handle::GetExtents(SYS_Box* box) const
{
    *box = IsValid() ? ExtentsOf(GetFacts(), *GetHandle()) : SYS_Box();
    return box->IsValid();
}

void Handle::GetFullGeometry(iGeomConvertor* convertor, iGeomLayer** layer) const
{
    if (IsValid() && convertor)
        AddGeometryOf(GetFacts(), *GetHandle(), *convertor, layer);
}

bool Handle::GetGeometry(iGeomIter** shape, iGeomLayer** layer) const
{
    return IsValid() && GetHandle()->GetShape(shape, layer);
}

void Handle::SetGeometry(iInputGeomIter* shape, iGeomLayer* layer, const DBUID* key)
{
    if (iDBObject* object = GetHandle())
        object->SetShape(shape, layer, key);
}

void Handle::RemoveGeometry()
{
    SetGeometry(nullptr, nullptr, nullptr);
}

bool Handle::AddDrawingParameters(const DBUID* key)
{
    return IsValid() && GetHandle()->AddDrawingParameters(key);
}

bool Handle::RemoveDrawingParameters(const DBUID* key)
{
    return IsValid() && GetHandle()->RemoveDrawingParameters(key);
}

bool Handle::GetDrawingParameters(iDrawingParameters::EVisibility& visibility, int& a, int& b, int& c, int key) const
{
    return IsValid() && GetHandle()->GetDrawingParameters(visibility, a, b, c, key);
}

} // namespace sdb
