/*
 * Checks when a plane stores the geometry it is sent and whether the stored shape is filled. A
 * geometry is only held while the update runs, and OnEndObjectUpdate stores it, using the plane
 * type that is known by then. The cases therefore vary the order of calls within an update and
 * leave updates open before the plane's own begins.
 */
#include "schema/board/BeoPlaneData.h"
#include "tests/schema/board/routing.h"

using namespace client;
using namespace routing;
using namespace qor_ns;

namespace {

constexpr auto Plane = Uid<DVQ_BeoPlaneData>;
constexpr std::int16_t PlaneType = 2099;

DVQ_Geometry Border(int layer, int width = 0)
{
    return DVQ_Geometry().SetLayer(layer).SetWidth(width).Add(DVQ_Polyline::Box({0, 0}, {900, 500}));
}

} // namespace

TEST(BeoPlaneData, IsFilledWhenItIsNegativeAtTheEndOfTheUpdate)
{
    // The last plane type before the end counts: 1 fills the border in either order, and a 2 after
    // it undoes that. With type 1 the pen adds nothing, so the left edge stays at 0. With type 0 a
    // pen of 200 is 20 database units wide and reaches 10 beyond the border, to -10.
    const struct {
        std::vector<Call> calls;
        bool isFilled;
        int left;
    } cases[] = {
        {{Shape(Border(1))}, false, 0},
        {{Long(PlaneType, 1), Shape(Border(1))}, true, 0},
        {{Shape(Border(1)), Long(PlaneType, 1)}, true, 0},
        {{Long(PlaneType, 1), Shape(Border(1)), Long(PlaneType, 2)}, false, 0},
        {{Shape(Border(1, 200)), Long(PlaneType, 1)}, true, 0},
        {{Shape(Border(1, 200)), Long(PlaneType, 0)}, true, -10}, // the outline of the pen
    };
    for (const auto& [calls, isFilled, left] : cases) {
        Design design;
        design.Receive({Plane(1), calls});
        const auto plane = design.Get<DVQ_BeoPlaneData>(1);
        SCL::cSharedPtr<sdb::iGeomIter> shape;
        ASSERT_TRUE(plane.GetGeometry(shape.Receive()) && shape->GetFirstGeom());
        EXPECT_EQ(isFilled, shape->IsFilled());
        EXPECT_NEAR(left, ExtentsOf(plane).left, 1);
    }
}

TEST(BeoPlaneData, TradesAGeometryForTheOneBefore)
{
    Design design;
    design.OnAddObject(Plane(1));
    DVQ_Geometry first = Border(1), second = Border(2);
    design.OnAddGeometry(&first);
    design.OnAddGeometry(&second);
    // The call swaps the caller's geometry for the one held so far. The first call hands back an
    // empty one, the second hands back layer 1, so a caller can't send the same object twice.
    EXPECT_EQ(nullptr, first.GetOutline());
    EXPECT_EQ(1, second.GetLayer());

    const auto plane = design.Get<DVQ_BeoPlaneData>(1);
    EXPECT_EQ(None, GeomLayerOf(plane));
    EXPECT_EQ(0, design.OnEndObjectUpdate());
    EXPECT_EQ(2, GeomLayerOf(plane));
    EXPECT_EQ("", LogOf([&] { EXPECT_EQ(2, design.OnEndObjectUpdate()); }));
}

TEST(BeoPlaneData, StoresNoGeometryOfAnotherUpdate)
{
    using D = Design&;
    const Call stray = Shape(Border(Bottom));
    const std::pair<const char*, std::function<void(Design&)>> cases[] = {
        {"of another object",
         [&](D design) {
             design.Receive({Plane(2), {stray}});
         }},
        {"of another object that didn't end", [&](D design) { design.OnAddObject(Plane(2)), stray(design); }},
        {"of its own that didn't end", [&](D design) { design.OnModifyObject(Plane(1)), stray(design); }},
        {"of no object", stray},
    };
    for (const auto& [whose, send] : cases)
        for (const auto begin : {&DVQ_InputInterface::OnModifyObject, &DVQ_InputInterface::OnAddObject}) {
            // The plane already has a shape on Top. If the stray one on Bottom survived until this
            // update's end, it would replace that shape.
            Design design;
            ReceiveLayers(design);
            design.Receive({Plane(1), {Shape(Border(Top))}});
            send(design);
            (design.*begin)(Plane(1));
            EXPECT_EQ(0, design.OnEndObjectUpdate());
            const auto plane = design.Get<DVQ_BeoPlaneData>(1);
            EXPECT_EQ(std::pair(1, int(Top)), std::pair(GeomLayerOf(plane), LayerOf(plane))) << whose;
        }
}
