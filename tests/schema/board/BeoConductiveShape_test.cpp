/*
 * Checks when a conductive shape counts as a filled area, which its width doesn't enlarge, and
 * when it is merely the stroke of a pen. Sizes arrive ten times as large as they are kept.
 */
#include "schema/board/BeoConductiveShape.h"
#include "tests/schema/client.h"

using namespace client;
using namespace qor_ns;

TEST(BeoConductiveShape, IsFilledAndNoLargerForAWidth)
{
    Design design;
    for (const int width : {0, 200}) {
        design.Receive({Uid<DVQ_BeoConductiveShape>(1),
                        {Shape(DVQ_Geometry().SetWidth(width).Add(DVQ_Polyline::Box({0, 0}, {900, 500})))}});
        const auto object = design.Get<DVQ_BeoConductiveShape>(1);
        SCL::cSharedPtr<sdb::iGeomIter> shape;
        SYS_Box extents;
        ASSERT_TRUE(object.GetGeometry(shape.Receive()) && shape->GetFirstGeom() && object.GetExtents(&extents));
        EXPECT_TRUE(shape->IsFilled());
        // A filled shape has its width negated: 200 gives -20, and the extents stay at 90 by 50.
        EXPECT_EQ(-width / 10, shape->GetWidth());
        EXPECT_EQ((SYS_Box{0, 0, 90, 50}), extents);
    }
}

TEST(BeoConductiveShape, IsWhatItsPenDrawsWhereItEnclosesNothing)
{
    using P = DVQ_Polyline;
    // The width 200 becomes 20, so a stroke reaches 10 beyond its points and `left` is -10, while
    // an area begins at 0. Two points enclose nothing even when filled or sent as a polygon, and
    // neither does a line that goes back the way it came. An open corner encloses an area only if
    // it is filled.
    const struct {
        P outline;
        bool isFilled;
        int left;
    } cases[] = {
        {P::Line({{0, 0}, {900, 0}}), false, -10},
        {P::Line({{0, 0}, {900, 0}}), true, -10},
        {P::Polygon({{0, 0}, {900, 0}}), false, -10},
        {P::Line({{0, 0}, {900, 0}, {900, 500}}), false, -10},
        {P::Line({{0, 0}, {900, 0}, {900, 500}}), true, 0},
        {P::Line({{0, 0}, {900, 0}, {900, 500}, {900, 0}, {0, 0}}), false, -10},
        {P::Line({{0, 0}, {900, 0}, {900, 500}, {0, 0}}), false, 0},
        {P::Circle({450, 0}, 450), false, 0},
        {P::Line({{0, 0}}).ArcTo({900, 0}, {450, 0}, 450), false, -10},
    };
    for (const auto& [outline, isFilled, left] : cases) {
        Design design;
        design.Receive(
            {Uid<DVQ_BeoConductiveShape>(1), {Shape(DVQ_Geometry().SetWidth(200).SetFilled(isFilled).Add(outline))}});
        SYS_Box extents;
        ASSERT_TRUE(design.Get<DVQ_BeoConductiveShape>(1).GetExtents(&extents));
        EXPECT_EQ(left, extents.left) << &outline - &cases[0].outline;
    }
}
