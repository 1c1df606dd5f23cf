/*
 * Sends a board with its copper into an object database and shows how time and memory grow when
 * the number of pins doubles. Receive runs the stages in a fixed order, since the later shapes
 * name pins, components and nets from the first stage as their parents. The `run` it is given
 * decides whether a stage is simply executed or also measured. The receiving happens in child
 * processes, so the designs that are never deleted vanish with them.
 */
#include "benchmarks/whole_board.h"

#include "benchmarks/board_stream.h"
#include "benchmarks/copper_plan.h"
#include "benchmarks/measure.h"
#include "core/exchange_database.h"

#include <cmath>
#include <iostream>
#include <stdexcept>

namespace {

constexpr std::size_t pinsPerSegment = 2;
constexpr std::size_t segmentsPerTrace = 10; // one of them is an arc

class WholeBoard {
public:
    // The copper is scaled by the number of pins: 800,000 give 1 and 400,000 give 0.5.
    explicit WholeBoard(const BoardPlan& plan) : m_plan(plan), m_copper(plan, double(plan.pins.size()) / 800'000) {}

    // Each stage is handed to `run` with its name. The design is kept for the rest of the process.
    template <class Run> void Receive(Run run) const
    {
        DVQ_Database& design = *new DVQ_Database(qor_ns::SDBAIF::CreateDatabase().get());
        design.OnStartLoad();
        run("components, nets and pins", [&] { Send(m_plan, design); });
        run("shapes, planes and antipads", [&] { Send(m_copper, design); });
        run("pads", [&] { SendPads(design); });
        run("placement outlines", [&] { SendOutlines(design); });
        run("traces", [&] { SendTraces(design); });
        run("end of the load", [&] { design.OnEndLoad(); });

        const auto count = [&](const qor_ns::SDBAIF::DBUID& type) { return std::size_t(design.GetCount(&type)); };
        // Each segment of a trace must have become a path of its own, and there must be one pad
        // for each pin and one for each via on each plane.
        if (count(SchemaIds::DBUID_OriginalPath) != Traces() * segmentsPerTrace || !count(SchemaIds::DBUID_Area) ||
            count(SchemaIds::DBUID_CompPlacementOutline) != m_plan.components.size() ||
            count(SchemaIds::DBUID_BeoPadInstance) !=
                m_plan.pins.size() + m_copper.vias.size() * m_copper.planes.size())
            throw std::runtime_error("the whole board is incomplete");
    }

private:
    // 800,000 pins make 400,000 segments and 40,000 traces. Both divisions round down, so fewer
    // than 20 pins make no trace.
    std::size_t Traces() const { return m_plan.pins.size() / pinsPerSegment / segmentsPerTrace; }

    // One of so many places that are spread over the board.
    DVQ_Point Place(std::size_t number, std::size_t count) const
    {
        // Fills a square grid row by row. For 10 places there are 4 columns, and number 6 lands in
        // column 2 of row 1, both counted from 0. The count must not be 0, or the pitch would
        // divide by it.
        const auto columns = std::size_t(std::ceil(std::sqrt(count)));
        const std::size_t pitch = std::size_t(m_copper.size) / columns;
        return {std::int32_t(number % columns * pitch), std::int32_t(number / columns * pitch)};
    }

    static void SendShape(DVQ_InputInterface& to, DVQ_UID object, DVQ_UID parent, DVQ_Geometry geometry)
    {
        to.OnAddObject(object);
        to.OnAddParentRelation(parent);
        to.OnAddGeometry(&geometry);
        to.OnEndObjectUpdate();
    }

    void SendPads(DVQ_InputInterface& to) const
    {
        for (std::size_t i = 0; i < m_plan.pins.size(); ++i) {
            const DVQ_Point at = Place(i, m_plan.pins.size());
            const std::int64_t uid = m_plan.pins[i].uid;
            // The pad shares the UID of its pin, and the type beside it tells the two apart.
            SendShape(to, {uid, code::PadInstance}, {uid, code::Pin},
                      DVQ_Geometry().SetLayer(1).SetFilled().Add(
                          i % 2 ? DVQ_Polyline::Circle(at, 125'000)
                                : DVQ_Polyline::Box(at, {at.x + 200'000, at.y + 300'000})));
        }
    }

    void SendOutlines(DVQ_InputInterface& to) const
    {
        for (std::size_t i = 0; i < m_plan.components.size(); ++i) {
            const DVQ_Point at = Place(i, m_plan.components.size());
            const std::int64_t uid = m_plan.components[i].uid;
            SendShape(to, {uid, code::PlacementOutline}, {uid, code::Component},
                      DVQ_Geometry().SetLayer(1).Add(DVQ_Polyline::Box(at, {at.x + 1'200'000, at.y + 900'000})));
        }
    }

    // A zigzag that ends in a quarter turn of 0.5 mm radius.
    void SendTraces(DVQ_InputInterface& to) const
    {
        constexpr std::int32_t step = 200'000, radius = 500'000;
        for (std::size_t i = 0; i < Traces(); ++i) {
            DVQ_Point at = Place(i, Traces());
            DVQ_Polyline line = DVQ_Polyline::Line({at});
            // Nine straight segments, the arc being the tenth. Odd ones go right, even ones right
            // and up: (0, 0), (200,000, 0), (400,000, 200,000).
            for (std::size_t segment = 1; segment < segmentsPerTrace; ++segment)
                line.LineTo(at = {at.x + step, segment % 2 ? at.y : at.y + step});
            // The centre lies straight above the last corner. From (0, 0) the arc turns around (0,
            // 500,000) and ends at (500,000, 500,000).
            line.ArcTo({at.x + radius, at.y + radius}, {at.x, at.y + radius}, radius);
            const std::int64_t net = m_plan.nets[m_plan.pinNets[i]].uid;
            SendShape(to, {std::int64_t(i), code::Trace}, {net, code::Net},
                      DVQ_Geometry().SetLayer(i % 2 ? 1 : CopperPlan::layers).SetWidth(100'000).Add(std::move(line)));
        }
    }

    // Just a reference, so the plan must outlive the board.
    const BoardPlan& m_plan;
    const CopperPlan m_copper;
};

} // namespace

void CompareWholeBoards(const BoardPlan& plan)
{
    const BoardPlan planTwice(2 * plan.pins.size());
    const WholeBoard board(plan), boardTwice(planTwice);
    const auto plainly = [](const char*, auto stage) { stage(); };
    Costs once, twice;
    for (int round = 0; round < 5; ++round) {
        once.Add(MeasureApart([&] { board.Receive(plainly); }));
        twice.Add(MeasureApart([&] { boardTwice.Receive(plainly); }));
    }
    // A ratio of 2 means that the time grows in step with the board, and a higher one that it
    // grows faster.
    Print("board.growth", "s", twice.time, once.time);
    std::cout << "board.memory: " << std::lround(Median(twice.memory)) << " MB against "
              << std::lround(Median(once.memory)) << " MB" << std::endl;

    // One more run lists the stages one by one. The std::endl after each is needed, because the
    // child ends through _exit, which would drop buffered output.
    MeasureApart([&] {
        board.Receive([](const char* name, auto stage) {
            const Cost cost = Measure(stage);
            std::cout << "  " << name << ": " << cost.seconds << " s, " << std::lround(cost.megabytes) << " MB"
                      << std::endl;
        });
    });
}
