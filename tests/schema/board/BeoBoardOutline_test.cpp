/*
 * Sends a board outline on several layers in turn and checks where the design then finds it.
 */
#include "schema/board/BeoBoardOutline.h"
#include "tests/schema/board/outlines.h"

using namespace client;
using namespace outlines;

TEST(BeoBoardOutline, LiesUnderTheKeyOfItsType)
{
    Design design;
    design.ReceiveLayer(5, 2);
    design.OnAddObject(Uid<DVQ_BeoBoardOutline>(1));
    const auto outline = design.Get<DVQ_BeoBoardOutline>(1);
    const auto liesOn = [&](int layer, const sdb::DBUID* key) {
        qor_ns::SCL::cSharedPtr<sdb::iGeomIter> shapes;
        return design.GetGeomLayer(layer)->GetObjects(0, 0, 9, 9, key, 0, shapes.Receive());
    };
    // Only the number 5 was received, with the ID 2. The lower number 4 leads to layer 0, the
    // higher 6 to no layer.
    for (const auto& [sentOn, shape] : {std::pair{4, "0: 0,0 9,9"}, {6, "nowhere: 0,0 9,9"}, {5, "2: 0,0 9,9"}}) {
        const Call send = LineOn(sentOn, {0, 0}, {9, 9});
        EXPECT_EQ("", LogOf([&] { EXPECT_EQ(0, send(design)); }));
        EXPECT_EQ(shape, ShapeOf(outline));
    }
    EXPECT_EQ(0, design.OnAddGeometry(nullptr));
    design.OnEndObjectUpdate();
    EXPECT_EQ(2, LineOn(4, {0, 0}, {1, 1})(design));

    EXPECT_TRUE(liesOn(2, &SchemaIds::DBUID_BeoBoardOutline));
    EXPECT_FALSE(liesOn(2, nullptr));
    // The line sent on 4 lay here until the later ones replaced it, so an outline has one shape at
    // a time.
    EXPECT_FALSE(liesOn(0, &SchemaIds::DBUID_BeoBoardOutline));
}
