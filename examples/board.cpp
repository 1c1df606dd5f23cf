// Receives a small board through the exchange callbacks, completes it, and prints it as a tree of objects and of what
// is set on them, the nets with their copper. Then a user decides something, and the next session has to show the next
// revision of the board with it.

#include "core/exchange_database.h"
#include "platform/core/storage_tree.h"
#include "schema/analysis/Path.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoConductiveShape.h"
#include "schema/board/BeoLayer.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoPin.h"
#include "schema/board/BeoTrace.h"
#include "schema/general/Area.h"

#include <filesystem>
#include <iostream>
#include <string>
#include <vector>

using namespace qor_ns;

namespace {

// The exchange knows types and attributes by numbers, which stand in the tables of the types.
const std::int16_t Component = DVQ_BeoComponent::Facts.code, ConductiveShape = DVQ_BeoConductiveShape::Facts.code,
                   Layer = DVQ_BeoLayer::Facts.code, Net = DVQ_BeoNet::Facts.code, Pin = DVQ_BeoPin::Facts.code,
                   Trace = DVQ_BeoTrace::Facts.code;
const std::int16_t Name = DVQ_BeoPin::Facts.CodeOf("Name"), PinChainedType = DVQ_BeoPin::Facts.CodeOf("PinChainedType"),
                   Side = DVQ_BeoComponent::Facts.CodeOf("Side"),
                   LayerNumber = DVQ_BeoLayer::Facts.CodeOf("LayerNumber"),
                   LayerElectrical = DVQ_BeoLayer::Facts.CodeOf("LayerElectrical");

// The exchange counts nanometres, and the database tens of them.
constexpr std::int32_t sentMillimetre = 1'000'000;
constexpr double storedMillimetre = 100'000;

DVQ_Point At(int x, int y)
{
    return {x * sentMillimetre, y * sentMillimetre};
}

// Plays the client application. A relation may name an object that comes later. In its second revision the board has a
// resistor more, and its pins have other numbers.
void SendBoard(DVQ_InputInterface& to, int revision)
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

    const DVQ_UID u1(1, Component), j1(2, Component), r1(3, Component), vcc(1, Net), reset(2, Net), gnd(3, Net);
    using enum EBeePinChainedType;
    struct SentPin {
        DVQ_UID component;
        const char* name;
        DVQ_UID net;
        EBeePinChainedType type;
    };
    std::vector<SentPin> pins = {
        {u1, "VCC", vcc, PinChainedTypeLoad},    {u1, "RST", reset, PinChainedTypeSource},
        {u1, "GND", gnd, PinChainedTypeLoad},    {u1, "GND", gnd, PinChainedTypeLoad},
        {j1, "1", vcc, PinChainedTypeConnector}, {j1, "2", reset, PinChainedTypeConnector},
    };
    std::vector<std::pair<DVQ_UID, const char*>> components = {{u1, "U1"}, {j1, "J1"}};
    if (revision > 1) {
        pins.insert(pins.begin(), {{r1, "1", vcc, PinChainedTypeLoad}, {r1, "2", reset, PinChainedTypeLoad}});
        components.emplace_back(r1, "R1");
    }
    for (std::int64_t id = 0; const SentPin& pin : pins) {
        begin({++id, Pin}, pin.name);
        to.OnSetAttributeLong(PinChainedType, int(pin.type));
        to.OnAddParentRelation(pin.component);
        to.OnAddParentRelation(pin.net);
        to.OnEndObjectUpdate();
    }

    for (const auto& [uid, name] : components) {
        begin(uid, name);
        to.OnSetAttributeLong(Side, int(EBeeSide::SideTop));
        to.OnEndObjectUpdate();
    }
    for (const auto& [uid, name] : {std::pair{vcc, "VCC"}, {reset, "RESET"}, {gnd, "GND"}}) {
        begin(uid, name);
        to.OnEndObjectUpdate();
    }

    const auto copper = [&](DVQ_UID uid, DVQ_UID net, DVQ_Geometry geometry) {
        to.OnAddObject(uid);
        to.OnAddParentRelation(net);
        to.OnAddGeometry(&geometry);
        to.OnEndObjectUpdate();
    };
    const DVQ_Geometry track = DVQ_Geometry().SetLayer(1).SetWidth(sentMillimetre / 5);
    copper({1, Trace}, vcc, DVQ_Geometry(track).Add(DVQ_Polyline::Line({At(5, 8), At(25, 8)})));
    copper({2, Trace}, reset, DVQ_Geometry(track).Add(DVQ_Polyline::Line({At(5, 6), At(7, 4), At(25, 4)})));
    // They overlap, and become one area.
    copper({1, ConductiveShape}, gnd, DVQ_Geometry().SetLayer(2).Add(DVQ_Polyline::Box(At(0, 0), At(20, 12))));
    copper({2, ConductiveShape}, gnd, DVQ_Geometry().SetLayer(2).Add(DVQ_Polyline::Box(At(18, 2), At(30, 10))));
}

void Receive(DVQ_Database& design, int revision)
{
    design.OnStartLoad();
    SendBoard(design, revision);
    design.OnEndLoad();
}

template <class Object> void Print(const Object& object, const std::string& indent = "")
{
    std::cout << indent << object.GetTypeTitle() << ' ' << object.GetName() << '\n';
    for (SCC_PropNode* node : Object::GetPropList()->GetChildren()) {
        const SCC_SharedPointer<SCC_StdProperty> property(node->GetProperty(0));
        SCC_Variant value;
        property->GetValue(object.GetHandle(), value);
        if (node->GetName() != "Type" && SYS_String(value) != "0" && !property->HasDefaultValue(object.GetHandle()))
            std::cout << indent << "  " << node->GetName() << ": " << SYS_String(value) << '\n';
    }
}

template <class Copper> void PrintCopper(const Copper& copper)
{
    DVQ_BeoLayer layer;
    SYS_Box box;
    copper.GetBeoLayer(&layer);
    copper.GetExtents(&box);
    std::cout << "  " << copper.GetTypeTitle() << " on " << layer.GetShortName() << ", "
              << (box.right - box.left) / storedMillimetre << " by " << (box.top - box.bottom) / storedMillimetre
              << " mm\n";
}

void Print(const DVQ_Database& design)
{
    for (DVQ_BeoLayer layer; layer.GetNext(&design);)
        Print(layer);
    for (DVQ_BeoNet net; net.GetNext(&design);) {
        Print(net);
        for (DVQ_BeoPin pin; net.GetNextBeoPin(&pin);)
            Print(pin, "  ");
        for (DVQ_Path path; net.GetNextPath(&path);)
            PrintCopper(path);
        for (DVQ_Area area; net.GetNextArea(&area);)
            PrintCopper(area);
    }
}

void Check(bool isDone, const SCL::cStorageTree& tree)
{
    if (!isDone)
        throw std::runtime_error(tree.GetError());
}

// A host keeps two documents: the whole design in board.xml, and what its users have decided in decisions.xml.
void Save(DVQ_Database& design, const std::string& folder)
{
    SCL::cStorageTree board, decisions;
    design.Save(board.GetRoot(), false);
    Check(board.Save(folder + "/board.xml"), board);
    design.Save(decisions.GetRoot(), true);
    Check(decisions.Save(folder + "/decisions.xml"), decisions);
}

void LoadDecisions(DVQ_Database& design, const std::string& folder)
{
    const std::string path = folder + "/decisions.xml";
    if (std::filesystem::exists(path)) { // else nothing has been decided yet
        SCL::cStorageTree decisions;
        Check(decisions.Load(path), decisions);
        design.Load(decisions.GetRoot());
    }
    design.OnEndLoad(); // completes what the decisions have changed
}

} // namespace

int main(int argc, char** argv)
try {
    const std::string folder = argc > 1 ? argv[1] : ".";
    DVQ_Database board(SDBAIF::CreateDatabase().get());
    Receive(board, 1);
    Print(board);

    DVQ_BeoNet reset;
    reset.GetByName(&board, "RESET");
    reset.SetSensitive(1);
    Save(board, folder);

    // The next session shows the next revision, with what was decided on the first.
    DVQ_Database revised(SDBAIF::CreateDatabase().get());
    Receive(revised, 2);
    LoadDecisions(revised, folder);
    reset.GetByName(&revised, "RESET");
    std::cout << "\nThe next revision has a pin more on its reset net, which is still sensitive:\n";
    Print(reset);
    return reset.IsSensitive() && reset.GetBeoPinCount() == 3 ? 0 : 1;
} catch (const std::exception& error) {
    std::cerr << error.what() << '\n';
    return 1;
}
