/*
 * Builds components, nets and pins out of a stream of callbacks. OnAddObject picks the current
 * object, the calls after it act on that object, and OnEndObjectUpdate lets go of it. Changes to a
 * pin's full name go through UpdateName, and changes to its type or net are framed by two calls of
 * Count.
 */
#include "benchmarks/plain_receiver.h"

#include "benchmarks/board_stream.h"
#include "core/exchange/units.h"

static void Count(const PlainReceiver::Pin& pin, int change)
{
    if (pin.net)
        (pin.isDriver ? pin.net->drivers : pin.net->others) += change;
}

void PlainReceiver::UpdateName(Pin& pin)
{
    if (!pin.component)
        return;
    if (!pin.name.empty())
        m_pinsByName.erase(pin.name);
    const std::string sent = pin.shortName;
    // A name that is taken gets a number: if U1 has a pin 1, the next one becomes U1.1_(1) and a
    // third U1.1_(2). The short name changes along with it.
    for (int number = 1;; ++number) {
        pin.name = pin.component->name + '.' + pin.shortName;
        if (m_pinsByName.try_emplace(pin.name, &pin).second)
            return;
        pin.shortName = sent + "_(" + std::to_string(number) + ")";
    }
}

int PlainReceiver::OnAddObject(DVQ_UID uid)
{
    // A relation may have created the object already, and operator[] then finds that one. Other
    // types leave all three pointers null, so their attributes and relations are ignored.
    m_component = uid.type == code::Component ? &m_components[uid.id] : nullptr;
    m_net = uid.type == code::Net ? &m_nets[uid.id] : nullptr;
    m_pin = uid.type == code::Pin ? &m_pins[uid.id] : nullptr;
    return 0;
}

int PlainReceiver::OnSetAttributeString(std::int16_t attribute, const char* value)
{
    if (attribute != code::Name)
        return 0;
    if (m_pin) {
        m_pin->shortName = value;
        UpdateName(*m_pin);
    } else if (m_component) {
        m_component->name = value;
        for (Pin* pin : m_component->pins)
            UpdateName(*pin);
    } else if (m_net) {
        m_net->name = value;
    }
    return 0;
}

int PlainReceiver::OnSetAttributePoint(std::int16_t attribute, DVQ_Point value)
{
    if (m_pin && attribute == code::Position)
        m_pin->position = {FromExchangeUnits(value.x), FromExchangeUnits(value.y)};
    return 0;
}

int PlainReceiver::OnSetAttributeLong(std::int16_t attribute, std::int32_t value)
{
    if (m_pin && attribute == code::PinChainedType) {
        // The pin leaves the counter of its old type before isDriver changes, or the wrong counter
        // would go down.
        Count(*m_pin, -1);
        m_pin->chainedType = value;
        m_pin->isDriver = value == 0;
        Count(*m_pin, +1);
    }
    return 0;
}

int PlainReceiver::OnAddParentRelation(DVQ_UID parent)
{
    const auto move = [this](auto*& from, auto& to) {
        // Leaving the old list first keeps the pin from standing twice in one list when the same
        // parent is sent again.
        if (from)
            std::erase(from->pins, m_pin);
        from = &to;
        to.pins.push_back(m_pin);
    };
    if (m_pin && parent.type == code::Component) {
        move(m_pin->component, m_components[parent.id]);
        UpdateName(*m_pin);
    } else if (m_pin && parent.type == code::Net) {
        Count(*m_pin, -1);
        move(m_pin->net, m_nets[parent.id]);
        Count(*m_pin, +1);
    }
    return 0;
}

int PlainReceiver::OnEndObjectUpdate()
{
    m_component = nullptr;
    m_net = nullptr;
    m_pin = nullptr;
    return 0;
}
