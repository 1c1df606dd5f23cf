/*
 * Checks what a component derives from the data it receives: its reported type, layer and
 * orientation, and the geometry that is built for it. Outlines of its cell become groups, one for
 * each layer name, which are mirrored, turned and moved with the component. The placement outline
 * sent for the component becomes a second, built outline in the component's layer. The fixture
 * sends a small board, and its tests change, resend, save or delete parts of it and compare the
 * groups, the built outline and their counts. The last tests let a listener step in while the
 * geometry is being updated.
 */
#include "platform/core/event_source.h"
#include "platform/core/storage_tree.h"
#include "platform/database/author.h"
#include "schema/board/BeoCell.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoLayer.h"
#include "schema/board/BeoPin.h"
#include "schema/board/BeoPlacementOutline.h"
#include "tests/folder.h"
#include "tests/schema/board/outlines.h"

using namespace client;
using namespace outlines;
using namespace qor_ns;

namespace {

constexpr DVQ_UID component(1, 2013);
constexpr std::int16_t LayerNumber = 45, ComponentType = 2010, Side = 2077;

Call BoxOn(int layer)
{
    return Shape(DVQ_Geometry().SetLayer(layer).Add(DVQ_Polyline::Box({0, 0}, {100, 100})));
}

// A cell with one outline, and a component of it with a placement outline.
class ComponentGeometry : public testing::Test, public SCL::tListener<SCL::iListener> {
protected:
    static constexpr DVQ_UID cell{1, 2003}, outline{1, 2040};
    // These are layer numbers, while the expected shapes begin with layer IDs: Top has the ID 1,
    // Bottom the ID 4 and the named ones 0. Unknown is one past the highest number received, so no
    // layer is found for it.
    enum Layer { Top = 1, Bottom, NamedB, NamedA, AlsoNamedA, NamedLowerA, Unknown };

    ComponentGeometry() { ReceiveBoard(design); }

    // Static, so that a test can send the same board to a second design, or once more to the same
    // one.
    static void ReceiveBoard(Design& to)
    {
        to.ReceiveLayer(Top, 1);
        to.ReceiveLayer(Bottom, 4);
        for (const auto& [number, name] :
             {std::pair{NamedB, "B"}, {NamedA, "A"}, {AlsoNamedA, "A"}, {NamedLowerA, "a"}}) {
            // All of these have the ID 0, so their names alone tell them apart.
            to.ReceiveLayer(number, 0);
            auto layer = to.Get<DVQ_BeoLayer>(number);
            layer.SetNameDirect(name);
            to.OnAddLayer(layer);
        }
        // This line on the layer named B gives the group "'B' 1: 10,0 20,5": the name comes from
        // the layer of the cell's outline, the 1 from the layer of the component.
        to.Receive({{1, 2007}, {Parent(cell), LineOn(NamedB, {10, 0}, {20, 5})}});
        to.Receive({component, {Name("U1"), Long(LayerNumber, Top), Parent(cell)}});
        // Sent on a layer with the ID 0, yet the outline built from it lies on layer 1, because it
        // follows the component's layer number.
        to.Receive({outline, {Parent(component), LineOn(NamedA, {0, 0}, {7, 7})}});
    }

    // Gives a fresh handle each time; what is set through it lands in the design and is there for
    // the next call.
    DVQ_BeoComponent Component() const { return design.Get<DVQ_BeoComponent>(1); }
    // The numbers of outlines and groups in the design.
    static std::pair<int, int> Counts(const Design& of)
    {
        // Counts in the whole design, so geometry that no component refers to any more shows up
        // too.
        return {DVQ_CompPlacementOutline::GetCount(&of), DVQ_CompGeometryGroup::GetCount(&of)};
    }

    void OnEvent(int, void*, void*) override
    {
        // The action is taken out before it runs. Events that it raises itself then find the empty
        // one, and it can't call itself again.
        std::exchange(onNextEvent, [] {})();
    }

    Design design;
    std::function<void()> onNextEvent = [] {};
};

} // namespace

TEST(BeoComponent, ReportsItsTypeByWhatHasComeUntilItsEnd)
{
    using enum EComponentType;
    const Call drawing = Parent(Uid<DVQ_BeoCell>(1)), mechanical = Parent(Uid<DVQ_BeoCell>(2)),
               package = Parent(Uid<DVQ_BeoCell>(3));
    const Call virtualPin = Child(Uid<DVQ_BeoPin>(5)), otherPin = Child(Uid<DVQ_BeoPin>(0));
    // The rules have an order: the component type 0 gives Jumper despite the drawing cell, and a
    // drawing cell outweighs a virtual pin. VirtualPin needs all pins to be virtual, so a single
    // other one leaves the preset IC.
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
    // The same component is received each time, so the 0 in the middle shows that the state is
    // also taken back.
    for (const auto& [passiveType, isEmbedded] : {std::pair{2, 1}, {0, 0}, {1, 1}}) {
        design.Receive({component, {Long(2027, passiveType)}});
        EXPECT_EQ(isEmbedded, design.Get<DVQ_BeoComponent>(1).IsEmbedded()) << passiveType;
    }
}

TEST(BeoComponent, FindsItsLayer)
{
    // Can't be mistaken for the ID 0, which a layer that is found may have.
    constexpr int none = -2;
    // Layer numbers 5, 7 and 9 have the IDs 1, 2 and 3 here. A related layer outweighs the side
    // and the number, and side 1 or 3 outweighs a number: with side 1 and number 7 the answer is
    // still number 5. A shape on a layer with an electrical ID outweighs the side, whereas those
    // on 6 (ID 0) and 10 (no layer) change nothing.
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
        {"by relation", {Long(Side, 3), Long(LayerNumber, 7), Parent(Uid<DVQ_BeoLayer>(5))}, 1, 5},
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
    // A full turn is 3,600,000, so one degree is 10,000. It is subtracted once at most: 7,200,000
    // becomes 3,600,000 and not 0. Negative angles stay as they are, and the log shows the angle
    // as it was sent.
    for (const auto& angles : {std::pair{4'500'000, 900'000},
                               {3'600'000, 0},
                               {7'200'000, 3'600'000},
                               {3'599'999, 3'599'999},
                               {-900'000, -900'000}}) {
        EXPECT_EQ(FormattedString("  Orientation -> %d\n", angles.first),
                  LogOf([&] { design.OnSetAttributeAngle(55, angles.first); }));
        // An angle under another code must leave the orientation alone.
        design.OnSetAttributeAngle(56, 3'600'001);
        EXPECT_EQ(angles.second, design.Get<DVQ_BeoComponent>(1).GetOrientation());
    }
}

TEST_F(ComponentGeometry, IsMirroredThenTurnedThenMoved)
{
    // The order shows in the fifth case: 10,0 is mirrored to -10,0, turned by 90 degrees to 0,-10
    // and moved to 1000,1990. Turning before mirroring would give 1000,2010. Only side 3 mirrors.
    // The last angle, 390 degrees, acts like 30: 10,0 goes to 8.66025,5.
    const struct {
        int side, orientation;
        DVQ_Point position;
        const char* group;
    } cases[] = {
        {0, 0, {0, 0}, "'B' 1: 10,0 20,5"},
        {1, 900'000, {1000, 2000}, "'B' 1: 1000,2010 995,2020"},
        {2, -900'000, {0, -7}, "'B' 1: 0,-17 5,-27"},
        {3, 0, {0, 0}, "'B' 1: -10,0 -20,5"},
        {3, 900'000, {1000, 2000}, "'B' 1: 1000,1990 995,1980"},
        {1, 3'900'000, {0, 0}, "'B' 1: 8.66025,5 14.8205,14.3301"},
    };
    for (const auto& [side, orientation, position, group] : cases) {
        DVQ_BeoComponent placed = Component();
        placed.SetSide(EBeeSide(side));
        placed.SetOrientation(orientation);
        placed.SetPosition(position);
        placed.UpdateGeometry(&design);
        EXPECT_EQ(Groups{group}, GroupsOf(placed));
        EXPECT_EQ("1: 0,0 7,7", OutlineOf(placed)) << "is on the board already";
    }
}

TEST_F(ComponentGeometry, HasAGroupForEachNameOfALayer)
{
    // The IDs run from 2 to 5 and serve as x coordinates, so the expected text tells which outline
    // went where: 3 and 5 share the group A, and 4, whose layer is unknown, gets the group without
    // a name.
    for (int id = 1; const Layer layer : {NamedLowerA, AlsoNamedA, Unknown, NamedA}) {
        ++id;
        design.Receive({{id, 2007}, {Parent(cell), LineOn(layer, {id, 0}, {id, 1})}});
    }
    design.Receive({cell, {Child({9, 2007})}}); // without a shape
    Component().UpdateGeometry(&design);
    EXPECT_EQ((Groups{"'' 1: 4,0 4,1", "'A' 1: 3,0 3,1; 5,0 5,1", "'B' 1: 10,0 20,5", "'a' 1: 2,0 2,1"}),
              GroupsOf(Component()));
    EXPECT_EQ(std::pair(1, 4), Counts(design));
}

TEST_F(ComponentGeometry, KeepsTheGroupOfALayer)
{
    design.Receive({{2, 2007}, {Parent(cell), LineOn(NamedA, {2, 0}, {2, 1})}});
    Component().UpdateGeometry(&design);
    DVQ_CompGeometryGroup ofA, ofB;
    ASSERT_TRUE(ofA.GetByName(&design, "A") && ofB.GetByName(&design, "B"));

    // Only A loses its last outline. The handle to B must stay valid, which shows that its group
    // is filled again and not replaced.
    design.OnDeleteObject({2, 2007});
    Component().SetPosition({0, 100});
    Component().UpdateGeometry(&design);
    EXPECT_FALSE(ofA.IsValid());
    EXPECT_TRUE(ofB.IsValid());
    EXPECT_EQ(Groups{"'B' 1: 10,100 20,105"}, GroupsOf(Component()));
}

TEST_F(ComponentGeometry, StaysWhereThereIsNothingToBuildItFrom)
{
    design.Receive({component, {Long(LayerNumber, Bottom)}});
    design.Receive({outline, {Shape(DVQ_Geometry())}});
    EXPECT_EQ("1: 0,0 7,7", OutlineOf(Component()));

    // Without a cell there is nothing to compare with, so the group keeps its shape and only lies
    // on the new layer 4.
    design.OnDeleteObject(cell);
    Component().UpdateGeometry(&design);
    EXPECT_EQ(Groups{"'B' 4: 10,0 20,5"}, GroupsOf(Component()));

    design.Receive({component, {Parent(cell), Child(outline)}}); // a new one, without outlines
    design.Receive({{2, 2013}, {Child({2, 2040})}});
    // Neither an empty handle nor a null design may do anything. The one outline that is counted
    // belongs to component 1, as the outline of component 2 has no shape.
    DVQ_BeoComponent().UpdateGeometry(&design);
    Component().UpdateGeometry(nullptr);
    EXPECT_EQ(std::pair(1, 0), Counts(design));
}

TEST_F(ComponentGeometry, FollowsTheLayerNumberAndTakesTheComponentAlong)
{
    // The built outline goes wherever the number leads, but the component follows only to a layer
    // with an electrical ID. It therefore stays on 4, where Bottom has put it, until Top takes it
    // to 1.
    const std::tuple<Layer, const char*, int> cases[] = {
        {Bottom, "4: 0,0 7,7", 4}, {NamedA, "0: 0,0 7,7", 4}, {Unknown, "nowhere: 0,0 7,7", 4}, {Top, "1: 0,0 7,7", 1}};
    for (const auto& [number, shape, electrical] : cases) {
        design.Receive({component, {Long(LayerNumber, number), Child(outline)}});
        EXPECT_EQ(shape, OutlineOf(Component()));
        EXPECT_EQ(electrical, LayerOf(Component())) << shape;
    }
}

TEST_F(ComponentGeometry, GoesAlongIntoTheLayerThatIsNamed)
{
    design.Receive({component, {Child(Uid<DVQ_BeoPin>(1))}});
    // Bottom and Top alternate, so each relation has to move the component and can't pass on the
    // result of the one before.
    for (const Way way : AllWays)
        for (const auto& [number, shape, electrical] : {std::tuple{Bottom, "4: 0,0 7,7", 4}, {Top, "1: 0,0 7,7", 1}}) {
            design.Receive(Relation(Uid<DVQ_BeoLayer>(number), component, way));
            design.OnEndLoad();
            EXPECT_EQ(number, Component().GetLayerNumber()) << way;
            EXPECT_EQ(shape, OutlineOf(Component())) << way;
            EXPECT_EQ(electrical, LayerOf(Component())) << way;
        }
}

TEST_F(ComponentGeometry, IsRebuiltInItsLayerWhileThereIsAPlacementOutline)
{
    Component().SetLayerNumber(Bottom);
    Component().SetPosition({0, 100});
    Component().RebuildOutline(&design);
    EXPECT_EQ("4: 0,0 7,7", OutlineOf(Component()));
    EXPECT_EQ(Groups{"'B' 4: 10,100 20,105"}, GroupsOf(Component()));
    // The number was set directly and not received, so the rebuild moves the geometry but leaves
    // the component in its layer.
    EXPECT_EQ(1, LayerOf(Component()));

    // Without the outline that was sent, a rebuild does nothing: the group keeps the old position
    // 0,100.
    design.OnDeleteObject(outline);
    Component().SetPosition({0, 0});
    Component().RebuildOutline(&design);
    EXPECT_EQ(Groups{"'B' 4: 10,100 20,105"}, GroupsOf(Component()));
}

TEST_F(ComponentGeometry, IsNotDoubledBySendingAgainOrAfterALoad)
{
    DVQ_CompPlacementOutline first;
    Component().GetCompPlacementOutline(&first);
    SCL::cStorageTree tree;
    design.Save(tree.GetRoot(), false);
    Design loaded;
    loaded.Load(tree.GetRoot());
    EXPECT_EQ(GroupsOf(Component()), GroupsOf(loaded.Get<DVQ_BeoComponent>(1)));

    for (Design* again : {&design, &loaded}) {
        ReceiveBoard(*again);
        EXPECT_EQ(Groups{"'B' 1: 10,0 20,5"}, GroupsOf(again->Get<DVQ_BeoComponent>(1)));
        EXPECT_EQ(std::pair(1, 1), Counts(*again));
    }
    // The handle taken at the start still works, so the built outline was reused when the board
    // was sent again.
    EXPECT_EQ("1: 0,0 7,7", ShapeOf(first));
}

TEST_F(ComponentGeometry, KeepsTheGroupsOfAFileUntilTheOutlinesOfTheCellAreSent)
{
    const Folder folder;
    SCL::cStorageTree tree;
    design.Receive({cell, {Name("Cell")}});
    design.Save(tree.GetRoot(), false);
    ASSERT_TRUE(tree.Save(folder / "board.xml") && tree.Inherit(folder / "board.xml"));
    Design loaded;
    loaded.Load(tree.GetRoot());
    // This has the component's geometry built although no outline of the cell has been sent since
    // the load. The group of the file must survive that.
    loaded.Receive({outline, {Parent(component), LineOn(Top, {0, 0}, {9, 9})}});
    EXPECT_EQ(Groups{"'B' 1: 10,0 20,5"}, GroupsOf(loaded.Get<DVQ_BeoComponent>(1)));
    ReceiveBoard(loaded);
    loaded.Receive({{1, 2007}, {LineOn(NamedB, {10, 0}, {30, 5})}});
    loaded.Get<DVQ_BeoComponent>(1).UpdateGeometry(&loaded);
    EXPECT_EQ(Groups{"'B' 1: 10,0 30,5"}, GroupsOf(loaded.Get<DVQ_BeoComponent>(1)));
    // By now the cell's outlines have been sent, so having none left means that the group goes,
    // unlike right after the load.
    loaded.OnDeleteObject({1, 2007});
    loaded.Get<DVQ_BeoComponent>(1).UpdateGeometry(&loaded);
    EXPECT_EQ(Groups{}, GroupsOf(loaded.Get<DVQ_BeoComponent>(1)));
}

TEST_F(ComponentGeometry, IsNotDoubledByLoadingWhatWasSavedBeforeARebuild)
{
    design.Receive({{2, 2013}, {Name("U2"), Long(LayerNumber, Bottom), Parent(cell), Child({2, 2040})}});
    SCL::cStorageTree tree;
    design.Save(tree.GetRoot(), false);
    // Rebuilds in the opposite order of creation, so that a load which matched the geometry by its
    // order alone would mix up the two components.
    for (const int id : {2, 1})
        design.Get<DVQ_BeoComponent>(id).RebuildOutline(&design);
    design.Load(tree.GetRoot());
    EXPECT_EQ(Groups{"'B' 1: 10,0 20,5"}, GroupsOf(Component()));
    EXPECT_EQ(Groups{"'B' 4: 10,0 20,5"}, GroupsOf(design.Get<DVQ_BeoComponent>(2)));
    EXPECT_EQ(std::pair(1, 2), Counts(design));
}

TEST_F(ComponentGeometry, GoesWithTheComponentButWhatWasSentStays)
{
    design.OnDeleteObject(component);
    EXPECT_EQ(std::pair(0, 0), Counts(design));
    // The outline that was sent remains, on its own layer 0 and not on the component's layer 1.
    EXPECT_EQ("0: 0,0 7,7", ShapeOf(design.Get<DVQ_BeoPlacementOutline>(1)));
}

TEST_F(ComponentGeometry, AddsNothingToTheExtents)
{
    SYS_Box box;
    // The group and the built outline exist already, but only a shape sent for the component
    // itself counts.
    EXPECT_FALSE(Component().GetExtents(&box));
    design.Receive({component, {LineOn(Top, {1, 1}, {2, 3})}});
    EXPECT_TRUE(Component().GetExtents(&box));
    EXPECT_EQ((SYS_Box{1, 1, 2, 3}), box);
}

TEST_F(ComponentGeometry, LeavesNoOrphanWhenAListenerDeletesTheComponent)
{
    for (const SDBAIF::DBUID* type : {&SchemaIds::DBUID_CompPlacementOutline, &SchemaIds::DBUID_CompGeometryGroup}) {
        // Needed in each round, because the one before ends with the component deleted.
        ReceiveBoard(design);
        DVQ_CompPlacementOutline old;
        Component().GetCompPlacementOutline(&old);
        // With the built outline and the group gone, the update has to make them anew, and that
        // raises the events listened for.
        old.Delete();
        DVQ_CompGeometryGroup group;
        Component().GetNextCompGeometryGroup(&group);
        {
            const SDBAIF::Authorship library(SDBAIF::Author::Library); // what a host deletes isn't made again
            group.Delete();
        }

        SCL::iEvent* const changes = design.GetObject()->ChangesOf(type);
        changes->AddListener(this);
        // Deletes the component in the middle of its own update; whatever the update makes around
        // that moment must not be left behind.
        onNextEvent = [&] { Component().Delete(); };
        Component().UpdateGeometry(&design);
        changes->RemoveListener(this);
        EXPECT_EQ(std::pair(0, 0), Counts(design)) << type->key;
    }
}

TEST_F(ComponentGeometry, MayBeUpdatedByWhoeverHearsThatAGroupGoes)
{
    DVQ_CompGeometryGroup old;
    {
        const SDBAIF::Authorship library(SDBAIF::Author::Library); // a host's own group stays
        old.Create(&design);
        Component().IncludeCompGeometryGroup(old);
    }
    design.AddListener(this, &SchemaIds::DBUID_CompGeometryGroup);
    onNextEvent = [&] { Component().UpdateGeometry(&design); };
    // The cell has no outline for the extra group, so the update removes it. The listener then
    // starts a second update inside the first, and still there must be one group B.
    Component().UpdateGeometry(&design);
    EXPECT_EQ(Groups{"'B' 1: 10,0 20,5"}, GroupsOf(Component()));
}
