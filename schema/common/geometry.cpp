#include "schema/common/handle.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace sdb {

namespace {

// Visits the children that belong to the geometry of an object: those at the first two places of an indexed relation,
// and the only child of a single one.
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

// Visits the shape of the object, and then those of each child in turn. Sketches nest as deep as a file likes, so the
// walk keeps a stack of its own.
template <class Visit> void ForShapes(const Handle& whole, Visit visit)
{
    std::vector<std::pair<const TypeFacts*, const iDBObject*>> waiting;
    const auto enter = [&](const TypeFacts& type, const iDBObject& object) {
        SCL::cSharedPtr<iGeomIter> shape;
        SCL::cSharedPtr<iGeomLayer> layer;
        if (type.hasShape && object.GetShape(shape.Receive(), layer.Receive()))
            visit(*shape, layer.get());
        const std::ptrdiff_t others = std::ssize(waiting);
        ForComposite(type, object, [&](const TypeFacts& childType, const iDBObject& child) {
            waiting.emplace_back(&childType, &child);
        });
        std::reverse(waiting.begin() + others, waiting.end());
    };
    if (whole.IsValid())
        enter(whole.GetFacts(), *whole.GetHandle());
    while (!waiting.empty()) {
        const auto [type, object] = waiting.back();
        waiting.pop_back();
        enter(*type, *object);
    }
}

} // namespace

bool Handle::GetExtents(SYS_Box* box) const
{
    if (!box)
        return false;
    *box = SYS_Box();
    ForShapes(*this, [&](iGeomIter& shape, const iGeomLayer*) {
        if (double left, bottom, right, top; GetGeomEngine()->GetExtents(&shape, left, bottom, right, top))
            box->Combine(
                {int(std::lround(left)), int(std::lround(bottom)), int(std::lround(right)), int(std::lround(top))});
    });
    return box->IsValid();
}

void Handle::GetFullGeometry(iGeomConvertor* convertor, iGeomLayer** only) const
{
    if (convertor)
        ForShapes(*this, [&](iGeomIter& shape, const iGeomLayer* layer) {
            if (!only || layer == *only)
                convertor->AddGeometry(&shape);
        });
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
