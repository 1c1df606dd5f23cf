/*
 * Finds the shapes of a layer that lie in a box, with an index for each key that is built when a
 * query finds none and kept up by Note as objects change. If memory runs out the index is dropped
 * as a whole, and the next query builds it anew. Stackups owns layers and stackups through shared
 * pointers and tells them when the design goes.
 */
#include "platform/database/store/stackup.h"

#include "platform/database/geometry/shape.h"
#include "platform/database/store/bytes.h"
#include "platform/database/store/design.h"

namespace qor_ns::SDBAIF {

void GeomLayer::Note(const Object& object, Change change)
{
    const auto* const shape = object.Find<StoredShape>(ShapeKey);
    Extents box;
    // Without an index there is nothing to keep up, as ListAnew reads all objects later. Shapes
    // that yield no extents are left out.
    if (!m_shapes || !ShapeExtents(Bytes::At(shape->bytes), box.left, box.bottom, box.right, box.top))
        return;
    try {
        ((*m_shapes)[shape->key].*change)(box, object.Number());
    } catch (const std::bad_alloc&) {
        // A half-made change would give wrong answers, so no index is better than this one.
        m_shapes.reset();
    }
}

void GeomLayer::ListAnew()
{
    // The index must exist before the first Enter, since Note does nothing without one.
    m_shapes.emplace();
    m_design->ForEachPopulation([&](const Population& population) {
        for (const Object* object = population.First(); object; object = population.Next(*object))
            if (const auto* shape = object->Find<StoredShape>(ShapeKey); shape && shape->layer == m_index)
                Enter(*object);
    });
    // Note swallows the lack of memory and drops the index, so this is where the failure shows.
    if (!m_shapes)
        throw std::bad_alloc();
}

bool GeomLayer::GetObjects(double left, double bottom, double right, double top, const DBUID* key, int /*option*/,
                           iGeomIter** shapes)
{
    if (!m_shapes)
        ListAnew();
    const auto stored = m_shapes->find(key ? key->id : -1);
    if (!shapes || stored == m_shapes->end())
        return false;
    std::vector<Space::Number> numbers;
    try {
        numbers = stored->second.Find({left, bottom, right, top});
    } catch (const std::bad_alloc&) {
        m_shapes.reset();
        throw;
    }
    // The texts are copied, so what is handed out doesn't change with the objects.
    std::vector<std::string> found;
    for (const Space::Number number : numbers)
        found.emplace_back(Bytes::At(Object::At(number)->Find<StoredShape>(ShapeKey)->bytes));
    return !found.empty() && HandOutShapes(std::move(found), shapes);
}

void GeomLayer::LeaveDesign()
{
    m_design = nullptr;
    // An empty index, not a missing one: a later query then finds nothing and doesn't start
    // ListAnew, which needs the design.
    m_shapes.emplace();
}

iGeomLayer* GeomStackup::GetGeomLayer(std::int64_t number)
{
    if (!m_owner || number < 0 || number >= m_count)
        return nullptr;
    // A reference to the slot, so the layer made on the first request is found there the next
    // time.
    GeomLayer*& layer = m_layers[number];
    if (!layer)
        layer = m_owner->AddLayer(int(number));
    return layer;
}

Stackups::~Stackups()
{
    for (const auto& [name, stackup] : m_stackups)
        stackup->LeaveDesign();
    for (const auto& layer : m_layers)
        layer->LeaveDesign();
}

GeomStackup* Stackups::Find(const char* name, bool create)
{
    if (!name)
        return nullptr;
    const auto known = m_stackups.find(name);
    if (known != m_stackups.end())
        return known->second.get();
    if (!create)
        return nullptr;
    const SCL::cSharedPtr<GeomStackup> stackup(new GeomStackup(*this));
    return m_stackups.emplace(name, stackup).first->second.get();
}

GeomLayer* Stackups::AddLayer(int number)
{
    // The index counts through all layers from 1 and ties shapes to their layer. The number is
    // only the position in a stackup, so two stackups can both have a layer 0.
    const SCL::cSharedPtr<GeomLayer> layer(new GeomLayer(m_design, std::uint32_t(m_layers.size() + 1), number));
    return m_layers.emplace_back(layer).get();
}

} // namespace qor_ns::SDBAIF
