/*
 * Feeds a cell's placement outline through its own loader and checks that the object keeps the
 * number as sent, while the shape goes to the layer found for it.
 */
#include "schema/board/BeoCellPlacementOutline.h"
#include "tests/schema/board/outlines.h"

using namespace client;
using namespace outlines;

TEST(BeoCellPlacementOutline, KeepsTheLayerAsItWasSent)
{
    Design design;
    design.ReceiveLayer(5, 2);
    DVQ_BeoCellPlacementOutline::cDVQLoader loader(&design);
    loader.OnAddObject(Uid<DVQ_BeoCellPlacementOutline>(1));
    const auto outline = design.Get<DVQ_BeoCellPlacementOutline>(1);
    for (const auto& [sentOn, shape] : {std::pair{5, "2: 0,0 9,9"}, {-3, "nowhere: 0,0 9,9"}, {4, "0: 0,0 9,9"}}) {
        const Call send = LineOn(sentOn, {0, 0}, {9, 9});
        EXPECT_EQ("  OnAddGeometry...\n", LogOf([&] { EXPECT_EQ(0, send(loader)); }));
        EXPECT_EQ(sentOn, outline.GetLayer());
        EXPECT_EQ(shape, ShapeOf(outline));
    }
    EXPECT_EQ(0, loader.OnAddGeometry(nullptr));
    loader.OnEndObjectUpdate();
    // After the end of the update the loader still answers 0 but drops the shape, so the layer
    // stays 4.
    EXPECT_EQ(0, LineOn(5, {0, 0}, {1, 1})(loader));
    EXPECT_EQ(4, outline.GetLayer());
}
