#pragma once

#include "platform/database/geometry/spatial_index.h"
#include "platform/database/store/object.h"

#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace qor_ns::SDBAIF {

// A geometry layer that knows which objects have a shape on it, by the key of the shape. It outlives the design when
// somebody still refers to it, and is then empty.
class GeomLayer final : public SCL::tRefCounted<iGeomLayer> {
public:
    GeomLayer(Design& design, std::uint32_t index, int number) : m_design(&design), m_index(index), m_number(number) {}

    // Among all layers of the design; 0 is none.
    std::uint32_t Index() const { return m_index; }
    bool IsIn(const Design& design) const { return m_design == &design; }
    // To be called after an object's shape has come to lie here, and before it leaves. Without memory to note it, the
    // next search lists all shapes anew.
    void Enter(const Object& object) { Note(object, &SpatialIndex::Insert); }
    void Leave(const Object& object) { Note(object, &SpatialIndex::Remove); }
    void LeaveDesign();

    int GetNumber() const override { return m_number; }
    bool GetObjects(double left, double bottom, double right, double top, const DBUID* key, int option,
                    iGeomIter** shapes) override;

private:
    using Change = void (SpatialIndex::*)(const Extents& box, std::uint32_t number);

    void Note(const Object& object, Change change);
    void ListAnew();

    Design* m_design;
    std::uint32_t m_index;
    int m_number;
    std::optional<std::map<int, SpatialIndex>> m_shapes{std::in_place}; // by key; none until they are listed anew
};

class Stackups;

class GeomStackup final : public SCL::tRefCounted<iGeomStackup> {
public:
    explicit GeomStackup(Stackups& owner) : m_owner(&owner) {}

    void LeaveDesign() { m_owner = nullptr; }

    std::int64_t GetGeomLayerCount() const override { return m_count; }
    void SetGeomLayerCount(std::int64_t count) override { m_count = count; }
    iGeomLayer* GetGeomLayer(std::int64_t number) override;

private:
    Stackups* m_owner;
    std::int64_t m_count = 0;
    std::map<std::int64_t, GeomLayer*> m_layers; // made when they are first asked for
};

// The geometry stackups of one design, and the layers of all of them.
class Stackups {
public:
    explicit Stackups(Design& design) : m_design(design) {}
    Stackups(const Stackups&) = delete;
    ~Stackups();

    GeomStackup* Find(const char* name, bool create);
    GeomLayer* AddLayer(int number);
    GeomLayer* LayerAt(std::uint32_t index) const { return index ? m_layers[index - 1].get() : nullptr; }

private:
    Design& m_design;
    std::map<std::string, SCL::cSharedPtr<GeomStackup>> m_stackups;
    std::vector<SCL::cSharedPtr<GeomLayer>> m_layers;
};

} // namespace qor_ns::SDBAIF
