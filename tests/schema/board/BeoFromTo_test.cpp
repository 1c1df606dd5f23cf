/*
 * Checks that a from-to keeps the latest value of each end and layer over several updates, and
 * that its stroke is always drawn between the current ends.
 */
#include "schema/board/BeoFromTo.h"
#include "tests/schema/board/routing.h"

using namespace client;
using namespace routing;
using namespace qor_ns;

namespace {

constexpr auto FromTo = Uid<DVQ_BeoFromTo>;
constexpr std::int16_t FromLayer = 2031, From = 2032, ToLayer = 2081, To = 2082;

// Packs the call so that it can be listed in a case and sent to the design later.
Call At(std::int16_t code, DVQ_Point point)
{
    return Calling(&DVQ_InputInterface::OnSetAttributePoint, code, point);
}

} // namespace

TEST(BeoFromTo, FollowsItsLatestEndsAndLayers)
{
    // The updates build on each other, so each row expects what earlier ones have left. Points are
    // kept at a tenth: 100,200 becomes 10,20. The stroke lies on the layer of the first end, even
    // with 3 at the other, and -1 is kept as a number but leads to no layer. A track sent as a
    // shape changes nothing.
    const struct {
        std::vector<Call> calls;
        SYS_Point from, to;
        int fromLayer, toLayer, geomLayer;
    } updates[] = {
        {{}, {0, 0}, {0, 0}, 0, 0, 0},
        {{At(From, {100, 200}), At(To, {300, 400}), Long(FromLayer, 1), Long(ToLayer, 3)}, {10, 20}, {30, 40}, 1, 3, 1},
        {{At(To, {-50, 0})}, {10, 20}, {-5, 0}, 1, 3, 1},
        {{Track(2, Bottom)}, {10, 20}, {-5, 0}, 1, 3, 1},
        {{Long(FromLayer, Bottom)}, {10, 20}, {-5, 0}, Bottom, 3, Bottom},
        {{Long(FromLayer, -1)}, {10, 20}, {-5, 0}, -1, 3, None},
    };
    Design design;
    ReceiveLayers(design);
    for (const auto& [calls, from, to, fromLayer, toLayer, geomLayer] : updates) {
        design.Receive({FromTo(1), calls});
        const auto fromTo = design.Get<DVQ_BeoFromTo>(1);
        EXPECT_EQ(std::pair(from, to), std::pair(fromTo.GetEnd(0), fromTo.GetEnd(1)));
        EXPECT_EQ(std::pair(fromLayer, toLayer), std::pair(fromTo.GetLayer(0), fromTo.GetLayer(1)));
        EXPECT_EQ(geomLayer, GeomLayerOf(fromTo));

        SCL::cSharedPtr<sdb::iGeomIter> stroke;
        SYS_DoublePoint start, end;
        // The segment can be read only after the step to the first geometry, so the order of these
        // conditions matters.
        ASSERT_TRUE(fromTo.GetGeometry(stroke.Receive()) && stroke->GetFirstGeom() &&
                    stroke->GetSegment(start.x, start.y, end.x, end.y));
        EXPECT_EQ(std::pair(from, to), std::pair(start.GetSysPoint(), end.GetSysPoint()));
        EXPECT_EQ(0, stroke->GetWidth());
    }
}

TEST(BeoFromTo, EndsInSilenceAndStaysCurrent)
{
    Design design;
    design.OnAddObject(FromTo(1));
    EXPECT_EQ("", LogOf([&] { design.OnEndObjectUpdate(); }));
    // The end of the update doesn't let go of the object: a later attribute is still accepted and
    // stored.
    EXPECT_EQ(0, Long(ToLayer, 2)(design));
    EXPECT_EQ(2, design.Get<DVQ_BeoFromTo>(1).GetToLayer());

    design.OnDeleteObject(FromTo(1));
    EXPECT_EQ(0, design.OnEndObjectUpdate());
    EXPECT_EQ(0, SDB_BeoFromTo::GetCount(&design));
}
