#include "benchmarks/plain_board.h"

template <class T> T* PlainBoard::Table<T>::Add(const BoardPlan::Object& planned)
{
    T* const object = objects.emplace_back(std::make_unique<T>()).get();
    object->uid = planned.uid;
    object->name = planned.name;
    byUid[object->uid] = object;
    byName[object->name] = object;
    return object;
}

PlainBoard::PlainBoard(const BoardPlan& plan)
{
    for (const auto& component : plan.components)
        m_components.Add(component);
    for (const auto& net : plan.nets)
        m_nets.Add(net);
    for (std::size_t i = 0; i < plan.pins.size(); ++i) {
        Pin* const pin = m_pins.Add(plan.pins[i]);
        pin->component = m_components.objects[plan.ComponentOf(i)].get();
        pin->component->pins.push_back(pin);
        pin->net = m_nets.objects[plan.pinNets[i]].get();
        pin->net->pins.push_back(pin);
    }
}

std::int64_t PlainBoard::Walk() const
{
    std::int64_t sum = 0;
    for (const auto& net : m_nets.objects)
        for (const Pin* pin : net->pins)
            sum += pin->component->uid;
    return sum;
}

std::int64_t PlainBoard::Find(const std::vector<qor_ns::SYS_String>& componentNames) const
{
    std::int64_t sum = 0;
    for (const auto& name : componentNames)
        sum += m_components.byName.at(name)->uid;
    return sum;
}
