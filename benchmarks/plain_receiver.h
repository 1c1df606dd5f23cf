/*
 * Receives a board into three tables by UID and a fourth by full pin name. Pins, components and
 * nets point to each other inside these tables, which works because std::unordered_map leaves its
 * elements in place while it grows. The callbacks with a body of their own work on the object
 * being received, and the others accept the call and drop it.
 */
#pragma once

#include "platform/exchange/input.h"

#include <string>
#include <unordered_map>
#include <vector>

// The board as an ordinary program would receive it. It knows only what the benchmark sends, finds its objects by UID,
// keeps the full names of the pins unique, and counts the pins of each net by type.
class PlainReceiver : public DVQ_InputInterface {
public:
    struct Pin;

    struct Component {
        std::string name;
        // The reverse of Pin::component. OnAddParentRelation changes both together.
        std::vector<Pin*> pins;
    };

    struct Net {
        std::string name;
        std::vector<Pin*> pins;
        // Between callbacks, drivers and others add up to the number of pins in the list.
        int drivers = 0;
        int others = 0;
    };

    struct Pin {
        // As sent, or with the number that UpdateName has added.
        std::string shortName;
        // Component name, dot and short name. It stays empty until the pin has a component.
        std::string name;
        DVQ_Point position;
        int chainedType = 0;
        // Set when a type arrives. Until then the pin counts among the others, although
        // chainedType is 0 from the start.
        bool isDriver = false;
        Component* component = nullptr;
        Net* net = nullptr;
    };

    // Throws std::out_of_range for a UID that no pin has.
    const Pin& PinOf(std::int64_t uid) const { return m_pins.at(uid); }

    int OnAddObject(DVQ_UID uid) override;
    int OnSetAttributeString(std::int16_t code, const char* value) override;
    int OnSetAttributePoint(std::int16_t code, DVQ_Point value) override;
    int OnSetAttributeLong(std::int16_t code, std::int32_t value) override;
    int OnAddParentRelation(DVQ_UID parent) override;
    int OnEndObjectUpdate() override;

    int OnStartTransaction(std::uint16_t) override { return 0; }
    int OnEndTransaction(std::uint16_t) override { return 0; }
    int OnStartCommand(std::int16_t, std::uint16_t) override { return 0; }
    int OnEndCommand() override { return 0; }
    int OnDeleteObject(DVQ_UID) override { return 0; }
    int OnModifyObject(DVQ_UID) override { return 0; }
    int OnSetAttributeChar(std::int16_t, char) override { return 0; }
    int OnSetAttributeShort(std::int16_t, std::int16_t) override { return 0; }
    int OnSetAttributeDouble(std::int16_t, double) override { return 0; }
    int OnSetAttributeDateTime(std::int16_t, const char*) override { return 0; }
    int OnSetAttributeBool(std::int16_t, bool) override { return 0; }
    int OnSetAttributeMeasure(std::int16_t, DVQ_Measure) override { return 0; }
    int OnSetAttributeDMeasure(std::int16_t, DVQ_DMeasure) override { return 0; }
    int OnSetAttributeAngle(std::int16_t, DVQ_Angle) override { return 0; }
    int OnSetAttributeUID(std::int16_t, DVQ_UID) override { return 0; }
    int OnDeleteAttribute(std::int16_t) override { return 0; }
    int OnAddChildRelation(DVQ_UID) override { return 0; }
    int OnAddStrongChildRelation(DVQ_UID) override { return 0; }
    int OnAddStrongParentRelation(DVQ_UID) override { return 0; }
    int OnDeleteRelation(DVQ_UID) override { return 0; }
    int OnAddGeometry(DVQ_Geometry*) override { return 0; }
    int OnDeleteGeometry() override { return 0; }

private:
    // To be called when the short name, the component or the component's name has changed. Without
    // a component it does nothing.
    void UpdateName(Pin& pin);

    std::unordered_map<std::int64_t, Component> m_components;
    std::unordered_map<std::int64_t, Net> m_nets;
    std::unordered_map<std::int64_t, Pin> m_pins;
    // Each key is the current name of its pin, so a pin must be erased under the old name before
    // it takes a new one.
    std::unordered_map<std::string, Pin*> m_pinsByName;

    // The object that is being received is one of these.
    Component* m_component = nullptr;
    // At most one of the three is set, and none between two objects.
    Net* m_net = nullptr;
    Pin* m_pin = nullptr;
};
