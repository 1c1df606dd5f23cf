#include "schema/board/BeoCell.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoLayer.h"
#include "schema/board/BeoPin.h"
#include "tests/schema/client.h"

using namespace client;

namespace {

constexpr DVQ_UID component(1, 2013);
constexpr std::int16_t LayerNumber = 45, ComponentType = 2010, Side = 2077;

Call BoxOn(int layer)
{
    return Shape(DVQ_Geometry().SetLayer(layer).Add(DVQ_Polyline::Box({0, 0}, {100, 100})));
}

} // namespace

TEST(BeoComponent, ReportsItsTypeByWhatHasComeUntilItsEnd)
{
    using enum EComponentType;
    const Call drawing = Parent(Uid<DVQ_BeoCell>(1)), mechanical = Parent(Uid<DVQ_BeoCell>(2)),
               package = Parent(Uid<DVQ_BeoCell>(3));
    const Call virtualPin = Child(Uid<DVQ_BeoPin>(5)), otherPin = Child(Uid<DVQ_BeoPin>(0));
    const std::pair<std::vector<Call>, EComponentType> cases[] = {
        {{drawing, Long(ComponentType, 0)}, Jumper},
        {{Long(ComponentType, 1), virtualPin}, TestPoint},
        {{drawing, virtualPin}, Drawing},
        {{mechanical}, Mechanical},
        {{package, virtualPin}, VirtualPin},
        {{virtualPin, otherPin}, IC},
        {{otherPin}, IC},
        {{}, IC},
    };
    for (const auto& [calls, reported] : cases) {
        Design design;
        for (const int type : {1, 2, 3}) {
            design.Receive({Uid<DVQ_BeoCell>(type)});
            design.Get<DVQ_BeoCell>(type).SetCellType(EBeeCellType(type));
        }
        for (const int type : {0, 5})
            design.Receive({Uid<DVQ_BeoPin>(type), {Long(2061, type)}});
        design.Receive({component});
        design.Get<DVQ_BeoComponent>(1).SetReportedType(IC); // stays where no rule applies
        design.Receive({component, calls});
        EXPECT_EQ(reported, design.Get<DVQ_BeoComponent>(1).GetReportedType());
    }
}

TEST(BeoComponent, IsEmbeddedWhileItIsAPassiveOne)
{
    Design design;
    for (const auto& [passiveType, isEmbedded] : {std::pair{2, 1}, {0, 0}, {1, 1}}) {
        design.Receive({component, {Long(2027, passiveType)}});
        EXPECT_EQ(isEmbedded, design.Get<DVQ_BeoComponent>(1).IsEmbedded()) << passiveType;
    }
}

TEST(BeoComponent, FindsItsLayer)
{
    constexpr int none = -2;
    const struct {
        const char* what;
        std::vector<Call> calls;
        int electrical, layerNumber;
    } cases[] = {
        {"top", {Long(Side, 1), Long(LayerNumber, 7)}, 1, 5},
        {"bottom", {Long(Side, 3)}, 3, 9},
        {"either side", {Long(Side, 2), Long(LayerNumber, 7)}, 2, 7},
        {"no electrical layer", {Long(LayerNumber, 6)}, 0, 6},
        {"beyond the layers", {Long(LayerNumber, 10)}, none, 10},
        {"by relation", {Long(Side, 3), Parent(Uid<DVQ_BeoLayer>(5))}, 1, 0},
        {"by the last shape", {Long(Side, 3), BoxOn(5), BoxOn(7)}, 2, 0},
        {"not by a shape off the copper", {Long(Side, 3), BoxOn(6), BoxOn(10)}, 3, 9},
    };
    for (const auto& [what, calls, electrical, layerNumber] : cases) {
        Design design;
        for (const auto& [number, id] : {std::pair{5, 1}, {9, 3}, {7, 2}})
            design.ReceiveLayer(number, id);
        design.Receive({component, calls});
        const auto received = design.Get<DVQ_BeoComponent>(1);
        DVQ_BeoLayer layer;
        EXPECT_EQ(electrical, received.GetBeoLayer(&layer) ? layer.GetID() : none) << what;
        EXPECT_EQ(layerNumber, received.GetLayerNumber()) << what;
    }
}

TEST(BeoComponent, LosesOneFullTurn)
{
    Design design;
    design.OnAddObject(component);
    for (const auto& angles : {std::pair{4'500'000, 900'000},
                               {3'600'000, 0},
                               {7'200'000, 3'600'000},
                               {3'599'999, 3'599'999},
                               {-900'000, -900'000}}) {
        EXPECT_EQ(qor_ns::FormattedString("  Orientation -> %d\n", angles.first),
                  LogOf([&] { design.OnSetAttributeAngle(55, angles.first); }));
        design.OnSetAttributeAngle(56, 3'600'001);
        EXPECT_EQ(angles.second, design.Get<DVQ_BeoComponent>(1).GetOrientation());
    }
}
