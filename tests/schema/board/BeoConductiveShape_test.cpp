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
        EXPECT_EQ(-width / 10, shape->GetWidth());
        EXPECT_EQ((SYS_Box{0, 0, 90, 50}), extents);
    }
}
