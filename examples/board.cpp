// Receives a small board through the exchange callbacks and prints it as a tree of objects and of what is set on them.
// Then saves it to a file, loads it back, and compares the two.

#include "core/exchange_database.h"
#include "platform/core/storage_tree.h"
#include "schema/board/BeoLayer.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoPin.h"

#include <iostream>
#include <sstream>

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

template <class Object> void Print(std::ostream& out, const Object& object, const std::string& indent = "")
{
    out << indent << object.GetTypeTitle() << ' ' << object.GetName() << '\n';
    for (SCC_PropNode* node : Object::GetPropList()->GetChildren()) {
        const auto property = Shown(*node);
        SCC_Variant value;
        property->GetValue(object.GetHandle(), value);
        if (node->GetName() != "Type" && SYS_String(value) != "0" && !property->HasDefaultValue(object.GetHandle()))
            out << indent << "  " << node->GetName() << ": " << SYS_String(value) << '\n';
    }
}

std::string Describe(const DVQ_Database& design)
{
    std::ostringstream out;
    for (DVQ_BeoLayer layer; layer.GetNext(&design);)
        Print(out, layer);
    for (DVQ_BeoNet net; net.GetNext(&design);) {
        Print(out, net);
        for (DVQ_BeoPin pin; net.GetNextBeoPin(&pin);)
            Print(out, pin, "  ");
    }
    return out.str();
}

void Save(DVQ_Database& design, const char* path)
{
    SCL::cStorageTree tree;
    design.Save(tree.GetRoot(), false);
    if (!tree.Save(path))
        throw std::runtime_error(tree.GetError());
}

void Load(DVQ_Database& design, const char* path)
{
    SCL::cStorageTree tree;
    if (!tree.Load(path))
        throw std::runtime_error(tree.GetError());
    design.OnStartLoad(); // makes the layers that shapes lie on
    design.Load(tree.GetRoot());
}

} // namespace

int main(int argc, char** argv)
try {
    const char* const path = argc > 1 ? argv[1] : "board.xml";

    DVQ_Database received(SDBAIF::CreateDatabase().get());
    received.OnStartLoad();
    SendBoard(received);
    received.OnEndLoad();
    std::cout << Describe(received);

    Save(received, path);
    DVQ_Database loaded(SDBAIF::CreateDatabase().get());
    Load(loaded, path);
    if (Describe(loaded) != Describe(received))
        throw std::runtime_error("The board that was loaded differs:\n" + Describe(loaded));
    std::cout << "\nSaved to " << path << " and loaded back: the two boards are equal.\n";
} catch (const std::exception& error) {
    std::cerr << error.what() << '\n';
    return 1;
}
