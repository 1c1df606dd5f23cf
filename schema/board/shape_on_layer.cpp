#include "schema/board/shape_on_layer.h"

#include "core/exchange_database.h"
#include "core/input_geometry.h"
#include "core/notes.h"
#include "schema/board/BeoLayer.h"

namespace sdb {

namespace {

// A line bounds an area if it is closed, ends where it began, or is sent filled, and if it doesn't go the same way
// back.
bool EnclosesAnything(const DVQ_Polyline& line, bool isFilled)
{
    const DVQ_Vertex* const first = line.FirstVertex();
    const DVQ_Vertex* last = first;
    double area = 0;
    bool hasArc = false;
    for (const DVQ_Vertex* next; last && (next = last->NextVertex()); last = next) {
        area += (double(last->x) - first->x) * (double(next->y) - first->y) -
                (double(next->x) - first->x) * (double(last->y) - first->y);
        hasArc = hasArc || next->IsArc();
    }
    return first && (line.IsClosed() || isFilled || *last == *first) && (hasArc || area != 0);
}

// The client sends the outer edge of copper: a pen adds nothing to it. Only a mere line is what its pen draws.
bool IsDrawn(const DVQ_Geometry& geometry)
{
    const DVQ_Polyline* const outline = geometry.GetOutline();
    return outline && (geometry.GetWidth() || outline->GetWidth()) && !EnclosesAnything(*outline, geometry.IsFilled());
}

} // namespace

void StayInLayer(const Handle& object)
{
    Note::Write(object, Note::LayerIsNamed, true);
}

void StoreShapeOnLayer(const Handle& object, const DVQ_Geometry* geometry, DVQ_Database* database,
                       const ShapeOnLayer& how)
{
    if (!object.IsValid() || !geometry || !database)
        return;
    const auto number = std::int64_t(database->GetPhysicalLayerNumber(geometry->GetLayer()));
    if (number < how.lowestLayer)
        return;
    DVQ_InputGeomIter shape(geometry, how.forceFilled && !IsDrawn(*geometry));
    object.GetHandle()->SetShape(&shape, database->GetGeomLayer(number), nullptr);
    iDBObject* const stored = object.GetHandle();
    if (!stored) // deleted by a listener
        return;

    if (Note::Read<bool>(object, Note::LayerIsNamed))
        return Note::Write(object, Note::LayerIsNamed, false);
    DVQ_BeoLayer layer;
    if (stored->GetShape(nullptr))
        database->GetLayer(number, &layer);
    if (layer.IsValid())
        layer.GetHandle()->Include(&how.relation, stored);
    else if (iDBObject* former = stored->GetParent(&how.relation))
        former->Exclude(&how.relation, stored);
}

} // namespace sdb
