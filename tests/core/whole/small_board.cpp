#include "tests/core/whole/small_board.h"

#include "schema/verification/GoHazardRule.h"
#include "tests/schema/verification/findings.h"

using namespace findings;

namespace {

enum Type : std::int16_t {
    Attribute = 22,
    BoardOutline = 2000,
    Cell = 2003,
    CellOutline = 2007,
    Component = 2013,
    ConductiveShape = 2014,
    Contour = 2015,
    FromTo = 2024,
    Hole = 2025,
    Layer = 2029,
    MountingHole = 2031,
    Net = 2032,
    Pad = 2036,
    PadStack = 2037,
    Part = 2038,
    Pin = 2039,
    PlacementOutline = 2040,
    Plane = 2041,
    TieLeg = 2054,
    Trace = 2056,
    Via = 2058,
    ConstraintPair = 3008,
    ConstraintElecNet = 3009,
    ConstraintNet = 3029
};
enum LayerNumber { Top = 1, Core, Bottom, Mask, Silk, Bodies };

const DVQ_UID soic(1, Cell), connector(2, Cell), driver(1, Part), m3(1, PadStack);
const DVQ_UID u1(1, Component), j1(2, Component), r1(3, Component), r2(4, Component), logo(5, Component);
const DVQ_UID plus(1, Net), minus(2, Net), gnd(3, Net), via(1, Via);

// From millimetres.
DVQ_Point At(double x, double y)
{
    return {std::int32_t(x * 1e6), std::int32_t(y * 1e6)};
}
Call Position(DVQ_Point point, std::int16_t code = 67)
{
    return Calling(&DVQ_InputInterface::OnSetAttributePoint, code, point);
}
Call Yes(std::int16_t code, bool value = true)
{
    return Calling(&DVQ_InputInterface::OnSetAttributeBool, code, value);
}
Call Box(int layer, DVQ_Point from, DVQ_Point to, bool filled = true)
{
    return Shape(DVQ_Geometry().SetLayer(layer).SetFilled(filled).Add(DVQ_Polyline::Box(from, to)));
}
Call Track(DVQ_Polyline line)
{
    return Shape(DVQ_Geometry().SetLayer(Top).SetWidth(200'000).Add(std::move(line)));
}

using Updates = std::vector<Update>;

Updates Layers()
{
    const auto layer = [](int number, const char* name, int type, std::vector<Call> more = {}) {
        more.insert(more.end(), {Name(name), Long(45, number), Long(2038, type)});
        return Update{{number, Layer}, more};
    };
    return {layer(Top, "Top", 0, {Long(2092, 1)}),
            layer(Core, "Core", 2),
            layer(Bottom, "Bottom", 0, {Long(2092, 2), Long(2099, 0)}),
            layer(Mask, "Mask", 17),
            layer(Silk, "Silk", 19),
            layer(Bodies, "Bodies", 37)};
}

Updates Components()
{
    const Call value = Calling(&DVQ_InputInterface::OnSetAttributeString, std::int16_t(92), "4k7");
    return {
        {soic, {Name("SO4"), Long(2007, 3), Long(2054, 9)}},
        {connector, {Name("HDR2"), Long(2007, 3), Long(2054, 10)}},
        {driver, {Name("DRV100")}},
        // The outline comes before the place and the cell of its component.
        {{1, PlacementOutline}, {Box(Bodies, At(9, 8), At(11, 12)), Parent(u1)}},
        {u1,
         {Name("U1"), Long(2077, 1), Position(At(10, 10)),
          Calling(&DVQ_InputInterface::OnSetAttributeAngle, std::int16_t(55), DVQ_Angle(900'000)), Parent(soic),
          Parent(driver)}},
        {{1, CellOutline}, {Box(Bodies, At(-2, -1), At(3, 1)), Parent(soic)}},
        {j1, {Name("J1"), Long(2077, 3), Position(At(30, 10)), Parent(connector)}},
        {r1, {Name("R1"), Long(2077, 1)}},
        {r2, {Name("R2"), Yes(66, false)}},
        {logo, {Name("Logo")}},
        {{1, Attribute}, {Name("Value"), value, Parent(r1)}},
        {{2, Attribute}, {Name("Value"), value, Parent(r2)}},
    };
}

Updates PinsAndHoles()
{
    Updates updates;
    std::int64_t pads = 0;
    const auto pad = [&](DVQ_UID owner, int layer, double x, double y, double half, bool clearance = false) {
        updates.push_back(
            {{++pads, Pad},
             {Yes(2049, clearance), Box(layer, At(x - half, y - half), At(x + half, y + half)), Parent(owner)}});
    };
    const struct {
        DVQ_UID component;
        const char* name;
        DVQ_UID net;
        double x, y;
    } pins[] = {{u1, "1", plus, 10, 11}, {u1, "2", minus, 10, 9}, {u1, "3", gnd, 10, 8}, {u1, "4", {}, 10, 12},
                {j1, "1", plus, 30, 12}, {j1, "2", minus, 30, 9}, {r1, "1", gnd, 6, 4},  {r2, "1", plus, 20, 16}};
    for (std::int64_t id = 0; const auto& [component, name, net, x, y] : pins) {
        const DVQ_UID pin(++id, Pin);
        updates.push_back({pin, {Name(name), Position(At(x, y)), Parent(component), Parent(net)}});
        for (const int layer : {Top, Mask, Silk})
            pad(pin, layer, x, y, 0.25);
        if (component == j1 || component == r2) {
            pad(pin, Bottom, x, y, 0.25);
            pad(pin, Bottom, x, y, 1, true);
        }
    }

    updates.push_back({via, {Name("V1"), Position(At(14, 4)), Parent(gnd)}});
    pad(via, Top, 14, 4, 0.25);
    pad(via, Bottom, 14, 4, 0.25);
    updates.push_back({m3, {Name("MH3")}});
    updates.push_back({{1, Hole}, {Name("Slot"), Box(Top, At(0, 0), At(3, 4)), Parent(m3)}});
    updates.push_back({{1, MountingHole}, {Position(At(3, 16)), Parent(m3), Parent(gnd)}});
    return updates;
}

Updates Copper()
{
    return {
        {plus, {Name("D+")}},
        {minus, {Name("D-")}},
        {gnd, {Name("GND")}},
        {{1, Trace},
         {Parent(plus), Track(DVQ_Polyline::Line({At(10, 11), At(20, 11)}).ArcTo(At(21, 12), At(20, 12), 1'000'000))}},
        {{2, Trace}, {Track(DVQ_Polyline::Line({At(10, 9), At(30, 9)})), Parent(minus)}},
        {{1, TieLeg}, {Track(DVQ_Polyline::Line({At(14, 4), At(15, 4)})), Parent(gnd)}},
        {{1, FromTo}, {Position(At(21, 12), 2032), Position(At(30, 12), 2082), Child({1, Pin}), Child({5, Pin})}},
        {{2, FromTo}, {Child({5, Pin}), Child({8, Pin})}},
        {{1, Plane}, {Box(Bottom, At(1, 1), At(39, 19)), Parent(gnd)}},
        {{1, ConductiveShape}, {Box(Bottom, At(38, 9), At(42, 11)), Parent(gnd)}},
        {{2, ConductiveShape}, {Box(Top, At(13, 3), At(15, 5)), Parent(gnd)}},
        {{3, ConductiveShape}, {Box(Top, At(23, 3), At(24, 4)), Parent(gnd)}},
        {{4, ConductiveShape}, {Box(Top, At(30, 2), At(33, 3))}},
    };
}

Updates Outline()
{
    return {{{1, BoardOutline}, {Box(Top, At(0, 0), At(40, 20), false)}},
            {{1, Contour}, {Box(Top, At(38, 8), At(44, 12), false)}},
            {{2, Contour}, {Box(Top, At(2, 2), At(3, 3), false)}}};
}

Updates Constraints()
{
    return {{{1, ConstraintNet}, {Name("D+")}},
            {{2, ConstraintNet}, {Name("D-")}},
            {{1, ConstraintElecNet}, {Name("USB_P"), Child({1, ConstraintNet})}},
            {{2, ConstraintElecNet}, {Name("USB_N"), Child({2, ConstraintNet})}},
            {{1, ConstraintPair}, {Name("USB"), Child({1, ConstraintElecNet}), Child({2, ConstraintElecNet})}}};
}

} // namespace

std::vector<Update> SmallBoard()
{
    Updates all;
    for (const Updates& some : {Layers(), Components(), PinsAndHoles(), Copper(), Outline(), Constraints()})
        all.insert(all.end(), some.begin(), some.end());
    return all;
}

std::vector<Update> SmallFindings()
{
    const DVQ_UID rule = Uid<DVQ_GoHazardRule>(1), category = Uid<DVQ_GoHazardType>(1);
    Updates updates = {
        {rule, {Name("Clearance")}},
        {category,
         {Name("Too close"), Parent(rule),
          Items(Violations::DefinitionsCode, "<Net value='5'/><Pin value='7'/><Layer value='9'/>")}},
    };
    for (int id = 0; const std::string net : {"D+", "D-"})
        updates.push_back({Uid<DVQ_GoHazardData>(++id),
                           {Text(53, "Gap at " + net), Parent(category),
                            Items(Violations::TextCode, "<RuleName value='Clearance'/><Net value='" + net +
                                                            "'/><Pin value='J1.1'/><Layer value='Top'/>")}});
    return updates;
}
