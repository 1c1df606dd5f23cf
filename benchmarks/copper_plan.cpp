/*
 * Draws the copper in plain integers and sends it. The constructor first fixes the size of the
 * square board, then makes the planes, then fills field after field with shapes and a via, all
 * from one random sequence with a fixed seed, so changing the order of the draws changes the
 * board. Send then passes on the layers, the shapes, the planes, and last the vias with their
 * antipads. The helpers above build single outlines and know nothing of nets.
 */
#include "benchmarks/copper_plan.h"

#include "benchmarks/board_stream.h"

#include <algorithm>
#include <cmath>
#include <random>
#include <utility>

namespace {

// The board is a grid of fields, each with a via and with the shapes of a net on both outer layers.
constexpr std::int32_t fieldSize = 4'000'000;
// A square number, so at the scale 1 the grid of 100 by 100 fields is full.
constexpr int fieldsAtScaleOne = 10'000;

DVQ_Geometry Filled(int layer, DVQ_Polyline outline)
{
    return DVQ_Geometry().SetLayer(layer).SetFilled().Add(std::move(outline));
}

// Half is half the side, so a square and a circle of one radius have the same width.
DVQ_Polyline Square(DVQ_Point centre, std::int32_t half)
{
    return DVQ_Polyline::Box({centre.x - half, centre.y - half}, {centre.x + half, centre.y + half});
}

// A piece of a track, with round ends.
DVQ_Polyline Oblong(DVQ_Point from, DVQ_Point to, std::int32_t radius)
{
    // The two ends must differ, or this divides by zero.
    const double scale = radius / std::hypot(to.x - from.x, to.y - from.y);
    // The track's direction turned by a right angle and cut to the radius. From (0, 0) to
    // (700,000, 0) with the radius 75,000 it is (0, -75,000), the right-hand side when y points
    // up.
    const DVQ_Point right(std::int32_t((to.y - from.y) * scale), std::int32_t((from.x - to.x) * scale));
    const auto beside = [right](DVQ_Point end, int side) {
        return DVQ_Point(end.x + side * right.x, end.y + side * right.y);
    };
    // Runs along the right side, round the far end, back along the left side, and round the near
    // end to where it began.
    return DVQ_Polyline::Polygon({beside(from, 1), beside(to, 1)})
        .ArcTo(beside(to, -1), to, radius)
        .LineTo(beside(from, -1))
        .ArcTo(beside(from, 1), from, radius);
}

// Ten shapes in two pieces: five round or square lands with tracks between them, and a land by itself.
std::vector<DVQ_Polyline> ShapesOfANet(DVQ_Point corner, std::mt19937& random)
{
    const std::int32_t step = 700'000;
    // The single land. It reaches up to 550,000 from the corner, while the chain of the others
    // stays above 1,070,000, so the two pieces never touch.
    std::vector<DVQ_Polyline> shapes = {Square({corner.x + 400'000, corner.y + 400'000}, 150'000)};
    DVQ_Point land(corner.x + 500'000, corner.y + fieldSize / 2);
    // The lands stand at x = 500,000 to 3,300,000 in the field. With the highest row and the
    // largest radius they end below 3,630,000, so nets of neighbouring fields stay apart.
    for (int row = 0, lands = 1;; ++lands) {
        const std::int32_t radius = 150'000 + std::int32_t(random() % 80'000);
        shapes.push_back(random() % 2 ? DVQ_Polyline::Circle(land, radius) : Square(land, radius));
        // Leaves after the fifth land and before a fifth track: one single land, five lands and
        // four tracks make the ten shapes.
        if (lands == 5)
            return shapes;
        // Moves down, stays, or moves up by one row. The clamp keeps the chain in its field.
        row = std::clamp(row + int(random() % 3) - 1, -1, 2);
        const DVQ_Point next(land.x + step, corner.y + fieldSize / 2 + row * step);
        shapes.push_back(Oblong(land, next, 75'000));
        land = next;
    }
}

// Where the corner of a field has the first plane's clearance, beside all antipads.
constexpr std::int32_t clearancePlace = 300'000;

// A cut leads up each column of clearances and back.
DVQ_Polyline PlaneWithCuts(std::int32_t size)
{
    constexpr std::int32_t radius = CopperPlan::clearanceRadius;
    DVQ_Polyline plane = DVQ_Polyline::Polygon({{0, size}, {0, 0}});
    // Takes every second column of fields, and along it a clearance in each field.
    for (std::int32_t x = clearancePlace; x < size; x += 2 * fieldSize) {
        plane.LineTo({x, 0});
        // On the way up the outline takes one half of each circle, and on the way back the other
        // half, so that both together enclose the hole.
        for (std::int32_t y = clearancePlace; y < size; y += fieldSize)
            plane.LineTo({x, y - radius}).ArcTo({x, y + radius}, {x, y}, -radius);
        // Starts at the topmost clearance of the way up, which is right only while the size is a
        // multiple of the field size. With 8,000,000 both ways meet 300,000 and 4,300,000.
        for (std::int32_t y = size - fieldSize + clearancePlace; y > 0; y -= fieldSize)
            plane.LineTo({x, y + radius}).ArcTo({x, y - radius}, {x, y}, -radius);
        plane.LineTo({x, 0});
    }
    return plane.LineTo({size, 0}).LineTo({size, size});
}

} // namespace

CopperPlan::CopperPlan(const BoardPlan& board, double scale)
{
    // At least one field, however small the scale.
    const int fields = std::max(1, int(std::lround(fieldsAtScaleOne * scale)));
    // The smallest square grid that holds all fields. Its last rows may stay partly empty, but the
    // planes and clearances cover the whole square. Coordinates of 32 bits leave room for 536
    // columns, a scale of about 28.
    const int columns = int(std::ceil(std::sqrt(fields)));
    size = columns * fieldSize;

    std::mt19937 random(3);
    std::size_t nets = 0;
    // Hands out the nets in turn and begins again after the last. The first 20 go to the planes,
    // then two to each field.
    const auto nextNet = [&] { return board.nets[nets++ % board.nets.size()].uid; };
    planes.push_back({nextNet(), Filled(2, PlaneWithCuts(size))});
    for (int layer = 3; layer < layers; ++layer)
        planes.push_back({nextNet(), Filled(layer, DVQ_Polyline::Box({0, 0}, {size, size}))});
    // Must visit the same centres as PlaneWithCuts, since other code cuts these circles out of a
    // plain square instead.
    for (std::int32_t x = clearancePlace; x < size; x += 2 * fieldSize)
        for (std::int32_t y = clearancePlace; y < size; y += fieldSize)
            clearances.push_back({x, y});

    for (int field = 0; field < fields; ++field) {
        const DVQ_Point corner(field % columns * fieldSize, field / columns * fieldSize);
        for (const int layer : {1, layers}) {
            const std::int64_t net = nextNet();
            for (DVQ_Polyline& outline : ShapesOfANet(corner, random))
                shapes.push_back({net, Filled(layer, std::move(outline))});
        }

        // Every tenth via makes a pair with the one before it, and their antipads overlap.
        const auto within = [&](std::int32_t from) { return from + 1'000'000 + std::int32_t(random() % 1'500'000); };
        // The via lies 1,000,000 to 2,499,999 from the corner. Even its largest antipad of 400,000
        // stays beyond 550,000, where the clearance of the first plane ends.
        DVQ_Point position = {within(corner.x), within(corner.y)};
        // The centres are 500,000 apart and the radii at least 300,000 each, so the circles
        // overlap. A tenth field always has a via before it.
        if (field % 10 == 9)
            position = {vias.back().position.x + 500'000, vias.back().position.y};
        // The via joins the net that its field has on the last layer. The radius is 300,000,
        // 350,000 or 400,000.
        vias.push_back({shapes.back().net, position, 300'000 + std::int32_t(random() % 3) * 50'000});
    }
}

void Send(const CopperPlan& plan, DVQ_InputInterface& to)
{
    constexpr std::int32_t conductor = 0, positive = 0, noPlane = 2;
    for (int layer = 1; layer <= CopperPlan::layers; ++layer) {
        to.OnAddObject({layer, code::Layer});
        to.OnSetAttributeString(code::Name, qor_ns::FormattedString("L%d", layer).c_str());
        to.OnSetAttributeLong(code::LayerNumber, layer);
        to.OnSetAttributeLong(code::LayerElectrical, layer);
        to.OnSetAttributeLong(code::LayerType, conductor);
        to.OnSetAttributeLong(code::PlaneType, layer == 1 || layer == CopperPlan::layers ? noPlane : positive);
        to.OnEndObjectUpdate();
    }

    // Counts on through shapes, planes, vias and antipads. A via takes 21 numbers: its own and one
    // for each of the 20 planes.
    std::int64_t uid = CopperPlan::firstUID;
    for (const auto& [shapes, type] : {std::pair{&plan.shapes, code::ConductiveShape}, {&plan.planes, code::PlaneData}})
        for (CopperPlan::Shape shape : *shapes) { // the receiver may take the geometry
            to.OnAddObject({uid++, type});
            to.OnAddParentRelation({shape.net, code::Net});
            to.OnAddParentRelation({shape.geometry.GetLayer(), code::Layer});
            to.OnAddGeometry(&shape.geometry);
            to.OnEndObjectUpdate();
        }

    for (const CopperPlan::Via& via : plan.vias) {
        // Kept because the antipads name their via as parent after it has been closed.
        const DVQ_UID owner = {uid++, code::Via};
        to.OnAddObject(owner);
        to.OnSetAttributePoint(code::Position, via.position);
        to.OnAddParentRelation({via.net, code::Net});
        to.OnEndObjectUpdate();

        DVQ_Geometry antipad = Filled(0, DVQ_Polyline::Circle(via.position, via.clearance));
        for (const CopperPlan::Shape& plane : plan.planes) {
            to.OnAddObject({uid++, code::PadInstance});
            to.OnSetAttributeBool(code::Negative, true);
            to.OnAddParentRelation(owner);
            // One circle serves all planes. Just its layer changes from call to call.
            to.OnAddGeometry(&antipad.SetLayer(plane.geometry.GetLayer()));
            to.OnEndObjectUpdate();
        }
    }
}
