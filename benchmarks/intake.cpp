/*
 * Compares receiving a board in the library with a plain receiver that gets the same calls. Each
 * round measures the plain receiver, the library, and the library with twice the pins. Before the
 * numbers are printed, both receive the board once more and are compared pin by pin, so results
 * that differ are never reported.
 */
#include "benchmarks/intake.h"

#include "benchmarks/board_stream.h"
#include "benchmarks/measure.h"
#include "benchmarks/plain_receiver.h"
#include "core/exchange_database.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoPin.h"

#include <stdexcept>

namespace {

// The load is started but not ended, so what is measured is the intake alone.
std::unique_ptr<DVQ_Database> Receive(const BoardPlan& plan)
{
    auto design = std::make_unique<DVQ_Database>(qor_ns::SDBAIF::CreateDatabase().get());
    design->OnStartLoad();
    Send(plan, *design);
    return design;
}

std::unique_ptr<PlainReceiver> ReceivePlain(const BoardPlan& plan)
{
    auto plain = std::make_unique<PlainReceiver>();
    Send(plan, *plain);
    return plain;
}

void CheckThatBothDoTheSame(const BoardPlan& plan)
{
    const auto design = Receive(plan);
    const auto plain = ReceivePlain(plan);
    // Pins are found by UID, since their short names repeat. Going through the pins also checks
    // every net, as each has at least one.
    for (const BoardPlan::Object& planned : plan.pins) {
        const PlainReceiver::Pin& expected = plain->PinOf(planned.uid);
        DVQ_BeoPin pin;
        DVQ_BeoNet net;
        pin.GetByUID(planned.uid, design.get());
        pin.GetBeoNet(&net);
        if (pin.GetName() != expected.name || pin.GetPosition() != expected.position ||
            net.GetName() != expected.net->name || net.GetDriverPinsCount() != expected.net->drivers ||
            net.GetUnknownPinsCount() != expected.net->others)
            throw std::runtime_error("the received boards differ");
    }
}

} // namespace

void CompareIntake(const BoardPlan& plan)
{
    // Made before the measuring starts, with twice the components and nets as well.
    const BoardPlan twice(2 * plan.pins.size());
    Costs plain, library, libraryTwice;
    for (int round = 0; round < 7; ++round) {
        // Released and not destroyed, so that freeing the objects does not count.
        plain.Add(MeasureApart([&] { ReceivePlain(plan).release(); }));
        library.Add(MeasureApart([&] { Receive(plan).release(); }));
        libraryTwice.Add(MeasureApart([&] { Receive(twice).release(); }));
    }
    CheckThatBothDoTheSame(plan);
    Print("intake.time", "s", library.time, plain.time);
    Print("intake.memory", "MB", library.memory, plain.memory);
    // A ratio near two means that the time grows in step with the board.
    Print("intake.growth", "s", libraryTwice.time, library.time); // with twice the pins
}
