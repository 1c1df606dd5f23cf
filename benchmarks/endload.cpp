/*
 * Times the end of a load against the bare polygon work it contains. The copper plan is sent to a
 * new design, whose OnEndLoad is timed twice, while PlainCopper holds the same copper as polygons
 * and unites and cuts it with Clipper. After each round the results are compared by net and layer,
 * outside the clock, and a difference stops the benchmark with an exception.
 */
#include "benchmarks/endload.h"

#include "benchmarks/board_stream.h"
#include "benchmarks/copper_plan.h"
#include "benchmarks/measure.h"
#include "benchmarks/polygons.h"
#include "core/exchange_database.h"
#include "schema/board/BeoLayer.h"
#include "schema/board/BeoNet.h"
#include "schema/general/Area.h"

#include <algorithm>
#include <map>
#include <memory>
#include <stdexcept>
#include <utility>

namespace {

using ClipperLib::Paths;
using qor_ns::SCL::cSharedPtr;

// By the UID of a net and the number of a layer.
template <class T> using ByNetAndLayer = std::map<std::pair<std::int64_t, int>, T>;

// The copper as polygons. They are made before the clock runs. The planes are squares, from which all clearances are
// cut out: with the cuts that lead to some of them, the polygon library would take quadratic time.
class PlainCopper {
public:
    // Groups the shapes by net and layer, since only copper of one net on one layer may be united.
    // Clearances are kept by layer alone.
    explicit PlainCopper(const CopperPlan& plan)
    {
        for (const auto& [net, geometry] : plan.shapes)
            m_shapes[{net, geometry.GetLayer()}].push_back(PolygonOf(geometry));
        // Of a plane's geometry just the layer is used. Its square gets a circle for each via, as
        // Send gives each via an antipad on every plane.
        for (const auto& [net, geometry] : plan.planes) {
            const int layer = geometry.GetLayer();
            m_shapes[{net, layer}].push_back(Polygon(DVQ_Polyline::Box({0, 0}, {plan.size, plan.size})));
            for (const CopperPlan::Via& via : plan.vias)
                m_clearances[layer].push_back(Polygon(DVQ_Polyline::Circle(via.position, via.clearance)));
        }
        // The first plane is the one whose sent outline has these circles cut into it.
        for (const DVQ_Point centre : plan.clearances)
            m_clearances[plan.planes[0].geometry.GetLayer()].push_back(
                Polygon(DVQ_Polyline::Circle(centre, plan.clearanceRadius)));
    }

    // One pass of Clipper for each net and layer does both jobs: it unites the subjects and takes
    // the clearances away. Outer layers have no clearances, so there it is a mere union.
    ByNetAndLayer<Paths> UniteAndCut() const
    {
        ByNetAndLayer<Paths> copper;
        for (const auto& [place, shapes] : m_shapes) {
            ClipperLib::Clipper clipper;
            clipper.AddPaths(shapes, ClipperLib::ptSubject, true);
            clipper.AddPaths(m_clearances[place.second], ClipperLib::ptClip, true);
            // With the nonzero rule, places covered by two overlapping shapes or antipads stay
            // covered. Even-odd filling would turn them into holes.
            clipper.Execute(ClipperLib::ctDifference, copper[place], ClipperLib::pftNonZero, ClipperLib::pftNonZero);
        }
        return copper;
    }

private:
    static ClipperLib::Path Polygon(DVQ_Polyline outline) { return PolygonOf(DVQ_Geometry().Add(std::move(outline))); }

    ByNetAndLayer<Paths> m_shapes;
    // Indexed by the layer number, which starts at 1, so place 0 stays empty.
    Paths m_clearances[CopperPlan::layers + 1];
};

// Stops short of OnEndLoad, so that the caller can time that step by itself. The board goes first
// because the copper names its nets.
std::unique_ptr<DVQ_Database> Receive(const BoardPlan& board, const CopperPlan& copper)
{
    auto design = std::make_unique<DVQ_Database>(qor_ns::SDBAIF::CreateDatabase().get());
    design->OnStartLoad();
    Send(board, *design);
    Send(copper, *design);
    return design;
}

// Adds up all areas that share a net and a layer, as one net may have several separate pieces
// there. Areas without a net, layer or geometry are left out.
ByNetAndLayer<CopperSize> SizesOfAreas(const DVQ_Database& design)
{
    ByNetAndLayer<CopperSize> sizes;
    for (DVQ_Area area; area.GetNext(&design);) {
        DVQ_BeoNet net;
        DVQ_BeoLayer layer;
        std::int64_t uid;
        cSharedPtr<qor_ns::SDBAIF::iGeomIter> shape;
        if (area.GetBeoNet(&net) && net.GetUID(uid) && area.GetBeoLayer(&layer) && area.GetGeometry(shape.Receive()))
            sizes[{uid, layer.GetID()}].Add(*shape);
    }
    return sizes;
}

void CheckThatBothFindTheSame(const DVQ_Database& design, const ByNetAndLayer<Paths>& plain)
{
    // Both maps are sorted by the same key, so they can be compared in step. A net or layer that
    // one side lacks shows as a different key or length.
    const auto same = [](const auto& found, const auto& polygons) {
        CopperSize expected;
        expected.Add(polygons.second);
        return found.first == polygons.first && found.second.Matches(expected);
    };
    if (!std::ranges::equal(SizesOfAreas(design), plain, same))
        throw std::runtime_error("the copper differs");
}

} // namespace

void CompareEndOfLoad(const BoardPlan& plan)
{
    // 800,000 pins give the scale 1, and 80,000 give 0.1, which is 1,000 fields.
    const CopperPlan copper(plan, double(plan.pins.size()) / 800'000);
    const PlainCopper polygons(copper);
    Samples library, plain, again;
    for (int round = 0; round < 3; ++round) {
        // A new design for each round, because the first timing needs one whose load has not been
        // ended yet.
        const auto design = Receive(plan, copper);
        ByNetAndLayer<Paths> united;
        library.push_back(Seconds([&] { design->OnEndLoad(); }));
        // Must follow the first call on the same design, as it measures ending a load with nothing
        // new in it.
        again.push_back(Seconds([&] { design->OnEndLoad(); }));
        plain.push_back(Seconds([&] { united = polygons.UniteAndCut(); }));
        CheckThatBothFindTheSame(*design, united);
    }
    Print("endload.time", "s", library, plain);
    Print("endload.again", "s", again, library); // nothing has changed since
}
