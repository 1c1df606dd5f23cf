// Receives a small board through the exchange callbacks and prints it as a tree of objects and of what is set on them.

#include "core/exchange_database.h"
#include "schema/board/BeoLayer.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoPin.h"

#include <iostream>

using namespace qor_ns;

namespace {

// The exchange knows types and attributes by these numbers.
enum Type : std::int16_t { Component = 2013, Layer = 2029, Net = 2032, Pin = 2039 };
enum Attribute : std::int16_t {
    LayerNumber = 45,
    Name = 53,
    PinChainedType = 2061,
    Side = 2077,
    LayerElectrical = 2092
};

// Plays the client application. A relation may name an object that comes later.
void SendBoard(DVQ_InputInterface& to)
{
    const auto begin = [&](DVQ_UID uid, const char* name) {
        to.OnAddObject(uid);
        to.OnSetAttributeString(Name, name);
    };

    for (const auto& [number, name] : {std::pair{1, "Top"}, {2, "Bottom"}}) {
        begin({number, Layer}, name);
        to.OnSetAttributeLong(LayerNumber, number);
        to.OnSetAttributeLong(LayerElectrical, number);
        to.OnEndObjectUpdate();
    }

    const DVQ_UID u1(1, Component), j1(2, Component), vcc(1, Net), reset(2, Net), gnd(3, Net);
    using enum EBeePinChainedType;
    const struct {
        DVQ_UID component;
        const char* name;
        DVQ_UID net;
        EBeePinChainedType type;
    } pins[] = {
        {u1, "VCC", vcc, PinChainedTypeLoad},    {u1, "RST", reset, PinChainedTypeSource},
        {u1, "GND", gnd, PinChainedTypeLoad},    {u1, "GND", gnd, PinChainedTypeLoad},
        {j1, "1", vcc, PinChainedTypeConnector}, {j1, "2", reset, PinChainedTypeConnector},
    };
    for (std::int64_t id = 0; const auto& pin : pins) {
        begin({++id, Pin}, pin.name);
        to.OnSetAttributeLong(PinChainedType, int(pin.type));
        to.OnAddParentRelation(pin.component);
        to.OnAddParentRelation(pin.net);
        to.OnEndObjectUpdate();
    }

    for (const auto& [uid, name] : {std::pair{u1, "U1"}, {j1, "J1"}}) {
        begin(uid, name);
        to.OnSetAttributeLong(Side, int(EBeeSide::SideTop));
        to.OnEndObjectUpdate();
    }
    for (const auto& [uid, name] : {std::pair{vcc, "VCC"}, {reset, "RESET"}, {gnd, "GND"}}) {
        begin(uid, name);
        to.OnEndObjectUpdate();
    }
}

// An enumeration is shown by the names of its values, which take the number from a property of its own.
SCC_SharedPointer<SCC_StdProperty> Shown(SCC_PropNode& node)
{
    const SCC_SharedPointer<SCC_StdProperty> property(node.GetProperty(0));
    if (SCC_StdProperty* number = node.GetProperty(4))
        property->SetDataSource(number);
    return property;
}

template <class Object> void Print(const Object& object, const std::string& indent = "")
{
    std::cout << indent << object.GetTypeTitle() << ' ' << object.GetName() << '\n';
    for (SCC_PropNode* node : Object::GetPropList()->GetChildren()) {
        const auto property = Shown(*node);
        SCC_Variant value;
        property->GetValue(object.GetHandle(), value);
        if (node->GetName() != "Type" && SYS_String(value) != "0" && !property->HasDefaultValue(object.GetHandle()))
            std::cout << indent << "  " << node->GetName() << ": " << SYS_String(value) << '\n';
    }
}

} // namespace

int main()
{
    DVQ_Database design(SDBAIF::CreateDatabase().get());
    design.OnStartLoad();
    SendBoard(design);
    design.OnEndLoad();

    for (DVQ_BeoLayer layer; layer.GetNext(&design);)
        Print(layer);
    for (DVQ_BeoNet net; net.GetNext(&design);) {
        Print(net);
        for (DVQ_BeoPin pin; net.GetNextBeoPin(&pin);)
            Print(pin, "  ");
    }
}
