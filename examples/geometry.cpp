// Finds what comes too close to a track, and what a fill keeps beside it. docs/geometry.md explains the functions.

#include "core/exchange_database.h"
#include "schema/analysis/Path.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoConductiveShape.h"
#include "schema/board/BeoLayer.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoPadInstance.h"
#include "schema/board/BeoPin.h"
#include "schema/board/BeoTrace.h"
#include "schema/general/Area.h"
#include "schema/ids.h"

#include <iostream>
#include <map>
#include <set>

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace {

using Shape = SCL::cSharedPtr<iGeomIter>;
using Layer = SCL::cSharedPtr<iGeomLayer>;

constexpr double millimetre = 100'000;

// The shape with so much more on every side.
Shape Widen(iGeomIter& shape, double distance)
{
    Shape wider;
    GetGeomEngine()->CreateWidthIterator(wider.Receive(), &shape, 2 * distance);
    return wider;
}

Shape Subtract(iGeomIter& shape, iGeomIter& other)
{
    SCL::cSharedPtr<iGeomConvertor> cutter;
    GetGeomEngine()->CreateConvertor(cutter.Receive());
    cutter->AddGeometry(&other);
    Shape rest;
    cutter->SubtractFrom(&shape, rest.Receive());
    return rest;
}

// Into how many pieces the shapes fall when they are united.
int CountPieces(std::initializer_list<iGeomIter*> shapes)
{
    SCL::cSharedPtr<iGeomConvertor> all;
    GetGeomEngine()->CreateConvertor(all.Receive());
    for (iGeomIter* shape : shapes)
        all->AddGeometry(shape);
    int count = 0;
    if (Shape pieces; all->Merge(pieces.Receive()))
        for (bool more = pieces->GetFirstGeom(); more; more = pieces->GetNextGeom())
            ++count;
    return count;
}

// Calls the visitor with each shape under the key that touches this one.
template <class Visit> void ForTouching(iGeomIter& shape, iGeomLayer& layer, const DBUID* key, Visit visit)
{
    double left, bottom, right, top;
    Shape found, one;
    if (!GetGeomEngine()->GetExtents(&shape, left, bottom, right, top) ||
        !layer.GetObjects(left, bottom, right, top, key, 0, found.Receive()))
        return;
    for (bool more = found->GetFirstGeom(); more; more = found->GetNextGeom())
        if (found->GetGeomIter(one.Receive()) && CountPieces({&shape, one.get()}) == 1)
            visit(*one);
}

// The objects of a type on a layer, by their shapes.
template <class Object> class Finder {
public:
    Finder(const SDB_Database& design, const iGeomLayer* layer)
    {
        Shape shape;
        Layer place;
        for (Object object; object.GetNext(&design);)
            if (object.GetGeometry(shape.Receive(), place.Receive()) && place == layer)
                m_objects.emplace(TextOf(*shape), object);
    }

    // An empty handle when the shape is that of another type.
    Object Find(iGeomIter& shape) const
    {
        const auto found = m_objects.find(TextOf(shape));
        return found == m_objects.end() ? Object() : found->second;
    }

private:
    static SYS_String TextOf(iGeomIter& shape) { return GetGeomEngine()->GeometryToText(&shape, true, 0, 1); }

    std::map<SYS_String, Object> m_objects;
};

// The nets and pins whose copper comes closer to a track than the distance. The tables are those of its layer.
std::set<SYS_String> FindNeighbours(const DVQ_Path& track, double distance, const Finder<DVQ_Path>& tracks,
                                    const Finder<DVQ_BeoPadInstance>& pads)
{
    Shape shape;
    Layer layer;
    std::set<SYS_String> names;
    if (!track.GetGeometry(shape.Receive(), layer.Receive()) || !layer)
        return names;
    const Shape room = Widen(*shape, distance);

    DVQ_BeoNet own, net;
    track.GetBeoNet(&own);
    ForTouching(*room, *layer, nullptr, [&](iGeomIter& found) {
        if (tracks.Find(found).GetBeoNet(&net) && net.GetHandle() != own.GetHandle())
            names.insert(net.GetName());
    });
    ForTouching(*room, *layer, &SchemaIds::DBUID_BeoPin, [&](iGeomIter& found) {
        if (DVQ_BeoPin pin; pads.Find(found).GetParent(&pin))
            names.insert(pin.GetName());
    });
    return names;
}

// The numbers by which the exchange knows types and attributes stand in the tables of the types.
template <class Object> DVQ_UID Uid(std::int64_t id)
{
    return {id, Object::Facts.code};
}

template <class Object> std::int16_t Code(const char* property)
{
    return Object::Facts.Property(property)->code;
}

DVQ_Point At(double x, double y)
{
    return {std::int32_t(x * 1'000'000), std::int32_t(y * 1'000'000)};
}

void SendBoard(DVQ_InputInterface& to)
{
    to.OnAddObject(Uid<DVQ_BeoLayer>(1));
    to.OnSetAttributeLong(Code<DVQ_BeoLayer>("LayerNumber"), 1);
    to.OnSetAttributeLong(Code<DVQ_BeoLayer>("LayerElectrical"), 1);
    to.OnEndObjectUpdate();

    const auto send = [&](DVQ_UID object, DVQ_UID owner, DVQ_Geometry geometry) {
        to.OnAddObject(object);
        to.OnAddParentRelation(owner);
        to.OnAddGeometry(&geometry.SetLayer(1));
        to.OnEndObjectUpdate();
    };
    const auto track = [](DVQ_Point start, DVQ_Point end) {
        return DVQ_Geometry().SetWidth(200'000).Add(DVQ_Polyline::Line({start, end}));
    };
    const DVQ_UID clock = Uid<DVQ_BeoNet>(1), reset = Uid<DVQ_BeoNet>(2), data = Uid<DVQ_BeoNet>(3),
                  ground = Uid<DVQ_BeoNet>(4);
    for (const auto& [net, name] : {std::pair{clock, "CLK"}, {reset, "RESET"}, {data, "DATA"}, {ground, "GND"}}) {
        to.OnAddObject(net);
        to.OnSetAttributeString(Code<DVQ_BeoNet>("Name"), name);
        to.OnEndObjectUpdate();
    }
    send(Uid<DVQ_BeoTrace>(1), clock, track(At(0, 0), At(20, 0)));
    send(Uid<DVQ_BeoTrace>(2), reset, track(At(0, 0.4), At(9, 0.4)));
    send(Uid<DVQ_BeoTrace>(3), data, track(At(-9, 0), At(0, -9))); // far from the clock, although their boxes meet
    send(Uid<DVQ_BeoConductiveShape>(1), ground, DVQ_Geometry().Add(DVQ_Polyline::Box(At(10, -5), At(18, 5))));

    const DVQ_UID component = Uid<DVQ_BeoComponent>(1), pin = Uid<DVQ_BeoPin>(1);
    to.OnAddObject(component);
    to.OnSetAttributeString(Code<DVQ_BeoComponent>("Name"), "U1");
    to.OnEndObjectUpdate();
    to.OnAddObject(pin);
    to.OnSetAttributeString(Code<DVQ_BeoPin>("Name"), "7");
    to.OnAddParentRelation(component);
    to.OnAddParentRelation(reset);
    to.OnEndObjectUpdate();
    send(Uid<DVQ_BeoPadInstance>(1), pin, DVQ_Geometry().Add(DVQ_Polyline::Circle(At(9, 0.4), 250'000)));
}

} // namespace

int main()
{
    DVQ_Database design(CreateDatabase().get());
    design.OnStartLoad();
    SendBoard(design);
    design.OnEndLoad();

    DVQ_BeoNet clock, ground;
    DVQ_Path track;
    DVQ_Area fill;
    if (!clock.GetByName(&design, "CLK") || !clock.GetNextPath(&track) || !ground.GetByName(&design, "GND") ||
        !ground.GetNextArea(&fill))
        return 1;

    const iGeomLayer* const top = design.GetGeomLayer(1);
    const Finder<DVQ_Path> tracks(design, top);
    const Finder<DVQ_BeoPadInstance> pads(design, top);
    std::cout << "Closer than 0.3 mm to CLK:";
    for (const SYS_String& name : FindNeighbours(track, 0.3 * millimetre, tracks, pads))
        std::cout << ' ' << name;

    Shape trackShape, fillShape;
    track.GetGeometry(trackShape.Receive());
    fill.GetGeometry(fillShape.Receive());
    const Shape rest = Subtract(*fillShape, *Widen(*trackShape, 0.3 * millimetre));
    std::cout << "\nWith that distance, the fill of GND falls into " << CountPieces({rest.get()}) << " pieces.\n";
}
