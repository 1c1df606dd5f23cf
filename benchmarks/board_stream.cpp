/*
 * Replays a plan into a receiver as a stream of calls: an object is opened, given its attributes
 * and parents, and closed before the next one begins. Components and nets go first, because the
 * pins name them as parents by UID.
 */
#include "benchmarks/board_stream.h"

void Send(const BoardPlan& plan, DVQ_InputInterface& to)
{
    for (const auto& [objects, type] : {std::pair{&plan.components, code::Component}, {&plan.nets, code::Net}})
        for (const BoardPlan::Object& object : *objects) {
            to.OnAddObject({object.uid, type});
            to.OnSetAttributeString(code::Name, object.name.c_str());
            to.OnEndObjectUpdate();
        }

    // Two pins of each component come with one name, as the power pins of real ones do.
    constexpr const char* names[BoardPlan::pinsPerComponent] = {"1", "2", "3", "GND", "5", "6", "7", "GND"};
    constexpr std::int32_t source = 0, load = 1;
    // Holds because the plan numbers its nets without gaps. The plan needs at least one net, and
    // so at least one pin.
    const std::int64_t firstNet = plan.nets.front().uid; // looking each one up would measure the sender
    for (std::size_t i = 0; i < plan.pins.size(); ++i) {
        const std::size_t place = i % BoardPlan::pinsPerComponent;
        to.OnAddObject({plan.pins[i].uid, code::Pin});
        to.OnSetAttributeString(code::Name, names[place]);
        // Rows of 1,000 pins, 12,700 apart: pin 2,345 lies at x = 345 * 12,700 and y = 2 * 12,700.
        to.OnSetAttributePoint(code::Position, {std::int32_t(i % 1000) * 12700, std::int32_t(i / 1000) * 12700});
        to.OnSetAttributeLong(code::PinChainedType, place < 2 ? source : load);
        to.OnAddParentRelation({plan.components[plan.ComponentOf(i)].uid, code::Component});
        to.OnAddParentRelation({firstNet + std::int64_t(plan.pinNets[i]), code::Net});
        to.OnEndObjectUpdate();
    }
}
