/*
 * Builds the board in an object database through typed handles. The handles of components and nets
 * are kept in the order of the plan, so that each pin can be included in both by index. They go
 * when the constructor ends, while the database stays in m_design.
 */
#include "benchmarks/typed_board.h"

#include "schema/board/BeoComponent.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoPin.h"

namespace {

template <class Object> Object Add(const DVQ_Database& design, const BoardPlan::Object& planned)
{
    Object object;
    object.Create(&design);
    object.SetUID(planned.uid);
    // The qualified call goes straight to the SetName of Generated, past one that Object itself
    // may declare.
    object.Object::Generated::SetName(planned.name);
    return object;
}

} // namespace

TypedBoard::TypedBoard(const BoardPlan& plan) : m_design(qor_ns::SDBAIF::CreateDatabase().get())
{
    std::vector<DVQ_BeoComponent> components;
    for (const auto& planned : plan.components)
        components.push_back(Add<DVQ_BeoComponent>(m_design, planned));
    std::vector<DVQ_BeoNet> nets;
    for (const auto& planned : plan.nets)
        nets.push_back(Add<DVQ_BeoNet>(m_design, planned));
    for (std::size_t i = 0; i < plan.pins.size(); ++i) {
        auto pin = Add<DVQ_BeoPin>(m_design, plan.pins[i]);
        components[plan.ComponentOf(i)].IncludeBeoPin(pin);
        nets[plan.pinNets[i]].IncludeBeoPin(pin);
    }

    // The indexes, as in the bare database.
    DVQ_BeoComponent().GetByName(&m_design, plan.components[0].name.c_str());
}
