/*
 * Checks that the placement outlines sent for a component are gathered into one outline of that
 * component. Updates go into a Design as client calls, and OutlineOf reads the stored lines back
 * as text with the geometry layer in front. The cases vary the order of the updates, the source,
 * the layer of a line and whether a load is running. LineOn multiplies by ten, so a point 1,1 is
 * sent as 10,10 and reads back as 1,1.
 */
#include "schema/board/BeoPin.h"
#include "schema/board/BeoPlacementOutline.h"
#include "tests/schema/board/outlines.h"

using namespace client;
using namespace outlines;

namespace {

constexpr auto Outline = Uid<DVQ_BeoPlacementOutline>;
constexpr DVQ_UID component(1, 2013), floorplan(1, 1002);
enum LayerNumber { Copper = 1, OutlineTop, Gap, OutlineBottom, Silk };

// Gap is not sent, so a line on it names a layer that the design doesn't have.
void ReceiveLayers(Design& design)
{
    design.ReceiveLayer(Copper, 2);
    for (const auto& [number, type] : {std::pair{OutlineTop, 37}, {OutlineBottom, 61}, {Silk, 19}})
        design.ReceiveLayer(number, 0, type);
}

} // namespace

TEST(BeoPlacementOutline, ReachesItsComponentInEveryOrder)
{
    // Outline 1 is related to the component beforehand, so its line comes first in the text in
    // every order. The 45 names Copper, whose electrical number is 2, and the result lies there
    // although the lines come on Silk and OutlineTop.
    const auto prepare = [](Design& design) {
        ReceiveLayers(design);
        design.Receive({component, {Long(45, Copper)}});
        design.Receive({Outline(1), {Parent(component)}});
    };
    for (const Way way : AllWays) {
        SCOPED_TRACE(way);
        const auto check = [](Design& design) {
            EXPECT_EQ("2: 0,0 1,1; 5,5 6,6", OutlineOf(design.Get<DVQ_BeoComponent>(1)));
            EXPECT_EQ(1, DVQ_CompPlacementOutline::GetCount(&design));
        };
        InEveryOrder({{Outline(1), {LineOn(Silk, {0, 0}, {1, 1})}},
                      {Outline(2), {LineOn(OutlineTop, {5, 5}, {6, 6})}},
                      Relation(component, Outline(2), way)},
                     check, prepare);
    }
}

TEST(BeoPlacementOutline, IsTakenFromTheSource1OnlyOnLayersForOutlines)
{
    const struct {
        DVQ_Database::SourceType source;
        LayerNumber layer;
        bool isTaken;
    } cases[] = {{1, OutlineTop, true}, {1, OutlineBottom, true}, {1, Copper, false}, {1, Gap, false},
                 {1, Silk, false},      {0, Silk, true},          {2, Gap, true}};
    for (const auto& [source, layer, isTaken] : cases) {
        SCOPED_TRACE(testing::Message() << source << " " << layer);
        Design design;
        ReceiveLayers(design);
        design.Receive({Outline(1), {Parent(component), LineOn(Silk, {0, 0}, {1, 1})}});
        design.SetSource(source);
        design.OnModifyObject(Outline(1));
        const Call send = LineOn(layer, {5, 5}, {6, 6});
        // A refused geometry also answers 0, so the log and the shape have to tell it from one
        // that is taken.
        EXPECT_EQ(isTaken ? "  OnAddGeometry...\n" : "", LogOf([&] { EXPECT_EQ(0, send(design)); }));
        EXPECT_EQ(0, design.OnAddGeometry(nullptr));

        const char* const shape = isTaken ? "0: 5,5 6,6" : "0: 0,0 1,1";
        EXPECT_EQ(shape, ShapeOf(design.Get<DVQ_BeoPlacementOutline>(1)));
        EXPECT_EQ(shape, OutlineOf(design.Get<DVQ_BeoComponent>(1)));
    }
}

TEST(BeoPlacementOutline, IsTheOnlyThingThatRebuildsAComponent)
{
    Design design;
    design.Receive({Outline(1), {Parent(component), LineOn(1, {0, 0}, {1, 1})}});
    design.Receive({component, {Long(45, 2), Child({1, 2027})}}); // an insertion outline
    design.Receive({Outline(1), {Parent(floorplan), Parent({1, 2034})}});
    EXPECT_EQ(2, design.OnAddParentRelation(component)); // without a current object
    EXPECT_EQ(2, design.OnAddStrongParentRelation(component));
    EXPECT_EQ(0, LineOn(1, {5, 5}, {6, 6})(design));
    // The 2 sent as 45 doesn't move the outline yet. It shows up below, when a relation between
    // the component and its outline causes the rebuild.
    EXPECT_EQ("0: 0,0 1,1", OutlineOf(design.Get<DVQ_BeoComponent>(1)));

    design.Receive({component, {Child(Outline(1))}});
    EXPECT_EQ("2: 0,0 1,1", OutlineOf(design.Get<DVQ_BeoComponent>(1)));
}

TEST(BeoPlacementOutline, WaitsForTheEndOfALoadAndNoLonger)
{
    Design design;
    const auto outlineAfter = [&design](int id, DVQ_Point end) {
        design.Receive({Outline(id), {Parent(component), LineOn(Copper, {0, 0}, end)}});
        return OutlineOf(design.Get<DVQ_BeoComponent>(1));
    };
    design.OnStartLoad();
    ReceiveLayers(design);
    design.Receive({component, {Long(45, Copper), Child(Uid<DVQ_BeoPin>(1))}});
    EXPECT_EQ("none", outlineAfter(1, {1, 1}));
    EXPECT_EQ("none", outlineAfter(2, {2, 2}));
    design.OnEndLoad();
    EXPECT_EQ("2: 0,0 1,1; 0,0 2,2", OutlineOf(design.Get<DVQ_BeoComponent>(1)));
    EXPECT_EQ("2: 0,0 1,1; 0,0 2,2; 0,0 3,3", outlineAfter(3, {3, 3}));

    // The next load brings other layers, but not the component's.
    design.OnStartLoad();
    design.ReceiveLayer(Silk, 0, 19);
    outlineAfter(1, {4, 4});
    design.OnEndLoad();
    // Outline 1 keeps its first place when it is sent again. The layer falls from 2 to 0 because
    // Copper didn't come with this load.
    EXPECT_EQ("0: 0,0 4,4; 0,0 2,2; 0,0 3,3", OutlineOf(design.Get<DVQ_BeoComponent>(1)));
}
