// Makes a small board and prints it as a tree of objects and of what is set on them.

#include "core/exchange_database.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoLayer.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoPin.h"

#include <iostream>

using namespace qor_ns;

namespace {

constexpr struct {
    const char* component;
    const char* pin;
    const char* net;
    EPinType type;
} connections[] = {
    {"U1", "1", "VCC", EPinType::PowerSupply}, {"U1", "2", "RESET", EPinType::Receiver},
    {"U1", "3", "GND", EPinType::PowerSupply}, {"R1", "1", "VCC", EPinType::Series},
    {"R1", "2", "RESET", EPinType::Series},
};

template <class Object> Object FindOrCreate(const DVQ_Database& design, const char* name)
{
    Object object;
    if (!object.GetByName(&design, name)) {
        object.Create(&design);
        object.SetName(name);
    }
    return object;
}

void MakeBoard(const DVQ_Database& design)
{
    for (const char* name : {"Top", "Bottom"}) {
        auto layer = FindOrCreate<DVQ_BeoLayer>(design, name);
        layer.SetLayerNumber(layer.GetCount(&design));
        layer.SetPlaneType(EBeePlaneType::PlaneTypeNegative);
    }
    for (const auto& [componentName, pinName, netName, type] : connections) {
        DVQ_BeoPin pin;
        pin.Create(&design);
        FindOrCreate<DVQ_BeoComponent>(design, componentName).IncludeBeoPin(pin);
        FindOrCreate<DVQ_BeoNet>(design, netName).IncludeBeoPin(pin);
        pin.SetName(pinName);
        pin.SetPinType(type);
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
    const DVQ_Database design(SDBAIF::CreateDatabase().get());
    MakeBoard(design);

    for (DVQ_BeoLayer layer; layer.GetNext(&design);)
        Print(layer);
    for (DVQ_BeoNet net; net.GetNext(&design);) {
        Print(net);
        for (DVQ_BeoPin pin; net.GetNextBeoPin(&pin);)
            Print(pin, "  ");
    }
}
