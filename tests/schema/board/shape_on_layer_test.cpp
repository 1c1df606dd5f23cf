/*
 * Sends boxes on numbered exchange layers to an object and checks where it ends up: on which
 * geometry layer its shape lies and under which BeoLayer the object hangs. The same tests run for
 * conductive shapes, plane data and teardrops. Most updates go through Design.Receive, which opens
 * the object, makes the calls and ends the update. Whether the layers come before or after the
 * shape is part of what is tested.
 */
#include "schema/board/BeoConductiveShape.h"
#include "schema/board/BeoPlaneData.h"
#include "schema/board/BeoTeardrop.h"
#include "tests/schema/board/routing.h"

using namespace client;
using namespace routing;

namespace {

Call On(int layer)
{
    return Shape(DVQ_Geometry().SetLayer(layer).Add(DVQ_Polyline::Box({0, 0}, {100, 100})));
}

Call In(int layer)
{
    return Parent(Uid<DVQ_BeoLayer>(layer));
}

template <class T> class ShapeOnLayer : public testing::Test {
};
using Types = testing::Types<DVQ_BeoConductiveShape, DVQ_BeoPlaneData, DVQ_BeoTeardrop>;
// The empty last argument fills the macro's variadic part, which pedantic builds warn about when
// it is left out.
TYPED_TEST_SUITE(ShapeOnLayer, Types, );

} // namespace

TYPED_TEST(ShapeOnLayer, TakesItsObjectAlong)
{
    // A teardrop doesn't follow a shape off the copper: sent to Silk after Top, it stays on
    // geometry layer 1 under Top, while the other two types go to geometry layer 0 and to no
    // BeoLayer.
    constexpr bool needsElectricalLayer = std::is_same_v<TypeParam, DVQ_BeoTeardrop>;
    const Call empty = Shape(DVQ_Geometry().SetLayer(Top));
    const Call null = [](DVQ_InputInterface& to) { return to.OnAddGeometry(nullptr); };
    const struct {
        const char* story;
        std::vector<Call> updates;
        int geomLayer, layer;
    } cases[] = {
        {"first", {On(Bottom)}, 2, Bottom},
        {"first, without a BeoLayer", {On(Deleted)}, 3, None},
        {"first, not electrical", {On(Silk)}, needsElectricalLayer ? None : 0, None},
        {"first, dropped", {On(Beyond), On(-1)}, None, None},
        {"moved", {On(Top), On(Bottom)}, 2, Bottom},
        {"moved to no BeoLayer", {On(Top), On(Deleted)}, 3, None},
        {"moved off the copper", {On(Top), On(Silk)}, needsElectricalLayer ? 1 : 0, needsElectricalLayer ? Top : None},
        {"dropped", {On(Top), On(Beyond), On(-1), null}, 1, Top},
        {"emptied", {On(Top), empty}, None, None},
        {"emptied and moved", {On(Top), empty, On(Bottom)}, 2, Bottom},
        {"first, under a parent", {In(Silk), On(Deleted)}, 3, Silk},
        {"first, under another parent", {In(Top), On(Bottom)}, 2, Top},
        {"given a parent", {On(Bottom), In(Top)}, 2, Top},
        {"off the copper with its parent", {On(Top), In(Silk), On(Silk)}, needsElectricalLayer ? 1 : 0, Silk},
        {"moved from under a parent", {In(Silk), On(Top), On(Bottom)}, 2, Bottom},
    };
    for (const auto& [story, updates, geomLayer, layer] : cases) {
        Design design;
        ReceiveLayers(design);
        // The second round starts from what the first left behind and must end the same. UID 1
        // stays one object, as Receive makes it only if it is missing.
        for (const char* time : {"sent", "sent again"}) {
            for (const Call& call : updates)
                design.Receive({Uid<TypeParam>(1), {call}});
            const auto object = design.Get<TypeParam>(1);
            EXPECT_EQ(std::pair(geomLayer, layer), std::pair(GeomLayerOf(object), LayerOf(object)))
                << story << ", " << time;
        }
    }
}

TYPED_TEST(ShapeOnLayer, JoinsALayerThatCameBeforeIt)
{
    Design design;
    design.Receive({Uid<TypeParam>(1), {On(Bottom)}});
    ReceiveLayers(design);
    const auto object = design.Get<TypeParam>(1);
    EXPECT_EQ(std::pair(int(Bottom), None), std::pair(GeomLayerOf(object), LayerOf(object)));
    design.Receive({Uid<TypeParam>(1), {On(Bottom)}});

    // The next load adds the layer again, which makes a second one.
    design.OnStartLoad();
    design.OnAddObject(Uid<DVQ_BeoLayer>(Bottom));
    ReceiveLayers(design);
    design.Receive({Uid<TypeParam>(1), {On(Bottom)}});
    DVQ_BeoLayer layer;
    ASSERT_TRUE(object.GetBeoLayer(&layer));
    // Both layers have the same UID, so the handles have to tell them apart.
    EXPECT_EQ(design.Get<DVQ_BeoLayer>(Bottom).GetHandle(), layer.GetHandle());
}

TYPED_TEST(ShapeOnLayer, LiesUnderTheLayerThatHasItsNumberNow)
{
    Design design;
    ReceiveLayers(design);
    design.Receive({Uid<TypeParam>(1), {On(Bottom)}});
    design.OnStartLoad();
    // The two layers trade numbers: UID Top gets number Bottom, and UID Bottom gets number Top.
    // The box sent for number Bottom therefore belongs under UID Top.
    for (const auto& [layer, number, electrical] : {std::tuple{Top, Bottom, 2}, {Bottom, Top, 1}})
        design.Receive({Uid<DVQ_BeoLayer>(layer), {Long(45, number), Long(2092, electrical)}});
    design.Receive({Uid<TypeParam>(1), {On(Bottom)}});
    EXPECT_EQ(Top, LayerOf(design.Get<TypeParam>(1)));
}

TYPED_TEST(ShapeOnLayer, ComesInSilenceAndOnlyForACurrentObject)
{
    constexpr int answer = std::is_same_v<TypeParam, DVQ_BeoConductiveShape> ? 2 : 0;
    Design design;
    ReceiveLayers(design);
    design.OnAddObject(Uid<TypeParam>(1));
    EXPECT_EQ("DVQ Loader: End object update\n", LogOf([&] { On(Top)(design), design.OnEndObjectUpdate(); }));
    // The update is over, so this box has no object to go to. Geometry layer 1 below shows that
    // the shape stayed on Top.
    EXPECT_EQ(answer, On(Bottom)(design));
    design.OnEndObjectUpdate();
    EXPECT_EQ(1, GeomLayerOf(design.Get<TypeParam>(1)));
}
