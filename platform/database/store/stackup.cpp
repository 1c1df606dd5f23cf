#include "platform/database/store/stackup.h"

#include "platform/database/geometry/shape.h"
#include "platform/database/store/bytes.h"
#include "platform/database/store/design.h"

namespace qor_ns::SDBAIF {

bool GeomLayer::GetObjects(double left, double bottom, double right, double top, const DBUID* key, int /*option*/,
                           iGeomIter** shapes)
{
    const auto stored = m_shapes.find(key ? key->id : -1);
    if (!shapes || stored == m_shapes.end())
        return false;
    std::vector<std::string> found;
    for (const Space::Number number : stored->second.Find({left, bottom, right, top})) {
        const auto* const shape = Object::At(number)->Find<StoredShape>(ShapeKey);
        found.emplace_back(Bytes::At(shape->bytes));
    }
    return !found.empty() && HandOutShapes(std::move(found), shapes);
}

void GeomLayer::LeaveDesign()
{
    m_design = nullptr;
    m_shapes.clear();
}

iGeomLayer* GeomStackup::GetGeomLayer(std::int64_t number)
{
    if (!m_owner || number < 0 || number >= m_count)
        return nullptr;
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
    return create ? m_stackups.emplace(name, new GeomStackup(*this)).first->second.get() : nullptr;
}

GeomLayer* Stackups::AddLayer(int number)
{
    m_layers.emplace_back(new GeomLayer(m_design, std::uint32_t(m_layers.size() + 1), number));
    return m_layers.back().get();
}

} // namespace qor_ns::SDBAIF
