/*
 * Builds the plain structs from a plan and sums over them. Components and nets come before the
 * pins, which find them by their index in the plan. The raw pointers stay good while the tables
 * grow, because each object has its own allocation.
 */
#include "benchmarks/plain_board.h"

PlainBoard::PlainBoard(const BoardPlan& plan)
{
    for (const auto& component : plan.components)
        components.Add(component);
    for (const auto& net : plan.nets)
        nets.Add(net);
    for (std::size_t i = 0; i < plan.pins.size(); ++i) {
        Pin* const pin = pins.Add(plan.pins[i]);
        pin->component = components.objects[plan.ComponentOf(i)].get();
        pin->component->pins.push_back(pin);
        pin->net = nets.objects[plan.pinNets[i]].get();
        pin->net->pins.push_back(pin);
    }
}

std::int64_t PlainBoard::Walk() const
{
    std::int64_t sum = 0;
    for (const auto& net : nets.objects)
        for (const Pin* pin : net->pins)
            sum += pin->component->uid;
    return sum;
}

std::int64_t PlainBoard::Find(const std::vector<qor_ns::SYS_String>& componentNames) const
{
    std::int64_t sum = 0;
    // A name that no component has makes at() throw.
    for (const auto& name : componentNames)
        sum += components.byName.at(name)->uid;
    return sum;
}
