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
#include <tuple>
#include <vector>

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace {

using Shape = SCL::cSharedPtr<iGeomIter>;
using Layer = SCL::cSharedPtr<iGeomLayer>;

// The database counts tens of nanometres, so 0.3 mm is 30,000 here, while the numbers sent to the
// exchange below are nanometres, ten times as many.
constexpr double millimetre = 100'000;

// The shape with so much more on every side.
Shape Widen(iGeomIter& shape, double distance)
{
    Shape wider;
    // The width counts both sides together, hence the doubling: a distance of 30,000 asks for a
    // width of 60,000.
    GetGeomEngine()->CreateWidthIterator(wider.Receive(), &shape, 2 * distance);
    return wider;
}

Shape Subtract(iGeomIter& shape, iGeomIter& other)
{
    SCL::cSharedPtr<iGeomConvertor> cutter;
    GetGeomEngine()->CreateConvertor(cutter.Receive());
    // What the convertor has collected is cut out of the first argument, so the order of the two
    // shapes matters.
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

// The objects of a type on a layer, by the corners of their shapes. The key is that of the shapes.
template <class Object> class Finder {
public:
    // Files the objects once, so those added to the design later are not found. The layer and the
    // key are not copied, and must outlive the finder.
    Finder(const SDB_Database& design, iGeomLayer& layer, const DBUID* key) : m_layer(layer), m_key(key)
    {
        Shape shape;
        Layer place;
        for (Object object; object.GetNext(&design);)
            if (object.GetGeometry(shape.Receive(), place.Receive()) && place == &layer)
                m_objects[Corners(*shape)].push_back(object);
    }

    // The objects whose extents meet that of the shape.
    std::vector<Object> FindNear(iGeomIter& shape) const
    {
        std::vector<Object> objects;
        double left, bottom, right, top;
        Shape found, one;
        if (!GetGeomEngine()->GetExtents(&shape, left, bottom, right, top) ||
            !m_layer.GetObjects(left, bottom, right, top, m_key, 0, found.Receive()))
            return objects;
        // The layer answers with shapes, and the corners lead from each back to its objects. Two
        // objects with equal corners share an entry, so if both shapes come, each brings both
        // objects, and the result has four.
        for (bool more = found->GetFirstGeom(); more; more = found->GetNextGeom())
            if (found->GetGeomIter(one.Receive()))
                if (const auto same = m_objects.find(Corners(*one)); same != m_objects.end())
                    objects.insert(objects.end(), same->second.begin(), same->second.end());
        return objects;
    }

private:
    static std::vector<double> Corners(iGeomIter& shape)
    {
        double x, y;
        std::vector<double> corners;
        // Takes the vertices of the first geometry. The map compares the numbers exactly, so the
        // layer has to give back the same vertices in the same order for an object to be found.
        for (bool more = shape.GetFirstGeom() && shape.GetFirstVertex(x, y); more; more = shape.GetNextVertex(x, y))
            corners.insert(corners.end(), {x, y});
        return corners;
    }

    iGeomLayer& m_layer;
    const DBUID* const m_key;
    std::map<std::vector<double>, std::vector<Object>> m_objects;
};

// United with the shape, an object that meets it leaves one piece, and one that lies apart leaves
// two. This presumes that each is a single piece by itself.
template <class Object> bool Touches(iGeomIter& shape, const Object& object)
{
    Shape other;
    return object.GetGeometry(other.Receive()) && CountPieces({&shape, other.get()}) == 1;
}

// The other nets and their pins whose copper comes closer to a track than the distance.
std::set<SYS_String> FindNeighbours(const DVQ_Path& track, double distance, const Finder<DVQ_Path>& tracks,
                                    const Finder<DVQ_BeoPadInstance>& pads)
{
    Shape shape;
    std::set<SYS_String> names;
    if (!track.GetGeometry(shape.Receive()))
        return names;
    // Widening the track by the distance turns the question of a gap into one of overlap.
    const Shape room = Widen(*shape, distance);

    DVQ_BeoNet own, net;
    DVQ_BeoPin pin;
    track.GetBeoNet(&own);
    // FindNear compares extents and may give too much, so Touches decides on the shapes
    // themselves. The set keeps a name once, however often its object or net turns up.
    for (const DVQ_Path& other : tracks.FindNear(*room))
        if (other.GetBeoNet(&net) && net != own && Touches(*room, other))
            names.insert(net.GetName());
    // The way from a pad to its net goes over the parent pin, whose name is the one reported.
    for (const DVQ_BeoPadInstance& pad : pads.FindNear(*room))
        if (pad.GetParent(&pin) && pin.GetBeoNet(&net) && net != own && Touches(*room, pad))
            names.insert(pin.GetName());
    return names;
}

// The numbers by which the exchange knows types and attributes stand in the tables of the types.
template <class Object> DVQ_UID Uid(std::int64_t id)
{
    return {id, Object::Facts.code};
}

DVQ_Point At(double x, double y)
{
    // The conversion cuts off fractions of a nanometre, and 32 bits end at about 2,147 mm on
    // either side of the origin.
    return {std::int32_t(x * 1'000'000), std::int32_t(y * 1'000'000)};
}

void SendBoard(DVQ_InputInterface& to)
{
    to.OnAddObject(Uid<DVQ_BeoLayer>(1));
    to.OnSetAttributeLong(DVQ_BeoLayer::Facts.CodeOf("LayerNumber"), 1);
    to.OnSetAttributeLong(DVQ_BeoLayer::Facts.CodeOf("LayerElectrical"), 1);
    to.OnEndObjectUpdate();

    // The geometry is taken by value, so setting the layer on it leaves the caller's value alone.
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
        to.OnSetAttributeString(DVQ_BeoNet::Facts.CodeOf("Name"), name);
        to.OnEndObjectUpdate();
    }
    send(Uid<DVQ_BeoTrace>(1), clock, track(At(0, 0), At(20, 0)));
    // The centre lines lie 0.4 mm apart and both tracks are 0.2 mm wide, which leaves a gap of 0.2
    // mm, less than the 0.3 mm that main asks for.
    send(Uid<DVQ_BeoTrace>(2), reset, track(At(0, 0.4), At(9, 0.4)));
    send(Uid<DVQ_BeoTrace>(3), data, track(At(-9, 0), At(0, -9))); // far from the clock, although their boxes meet
    send(Uid<DVQ_BeoConductiveShape>(1), ground, DVQ_Geometry().Add(DVQ_Polyline::Box(At(10, -5), At(18, 5))));

    const DVQ_UID component = Uid<DVQ_BeoComponent>(1);
    to.OnAddObject(component);
    to.OnSetAttributeString(DVQ_BeoComponent::Facts.CodeOf("Name"), "U1");
    to.OnEndObjectUpdate();
    const std::tuple<DVQ_UID, const char*, DVQ_Point> pins[] = {{clock, "6", At(0, 0)}, {reset, "7", At(9, 0.4)}};
    for (std::int64_t id = 0; const auto& [net, name, place] : pins) {
        const DVQ_UID pin = Uid<DVQ_BeoPin>(++id);
        to.OnAddObject(pin);
        to.OnSetAttributeString(DVQ_BeoPin::Facts.CodeOf("Name"), name);
        to.OnAddParentRelation(component);
        to.OnAddParentRelation(net);
        to.OnEndObjectUpdate();
        send(Uid<DVQ_BeoPadInstance>(id), pin, DVQ_Geometry().Add(DVQ_Polyline::Circle(place, 250'000)));
    }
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

    iGeomLayer& top = *design.GetGeomLayer(1);
    const Finder<DVQ_Path> tracks(design, top, nullptr);
    // The search in the layer takes the key of the pins, although the objects filed are pad
    // instances.
    const Finder<DVQ_BeoPadInstance> pads(design, top, &SchemaIds::DBUID_BeoPin);
    std::cout << "Closer than 0.3 mm to CLK:";
    for (const SYS_String& name : FindNeighbours(track, 0.3 * millimetre, tracks, pads))
        std::cout << ' ' << name;

    Shape trackShape, fillShape;
    track.GetGeometry(trackShape.Receive());
    fill.GetGeometry(fillShape.Receive());
    // The widened track reaches 0.1 + 0.3 = 0.4 mm to both sides of its centre line and crosses
    // the whole fill from x = 10 to 18. One part remains above 0.4 mm and one below -0.4 mm, so
    // two pieces.
    const Shape rest = Subtract(*fillShape, *Widen(*trackShape, 0.3 * millimetre));
    std::cout << "\nWith that distance, the fill of GND falls into " << CountPieces({rest.get()}) << " pieces.\n";
}
