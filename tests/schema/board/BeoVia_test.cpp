/*
 * Checks that a via answers the name of the net it belongs to and takes its extents from its
 * teardrops, not from geometry sent for itself.
 */
#include "schema/board/BeoTeardrop.h"
#include "schema/board/BeoVia.h"
#include "tests/schema/board/routing.h"

using namespace client;
using namespace routing;

static constexpr auto Via = Uid<DVQ_BeoVia>;

TEST(BeoVia, AnswersTheNameOfItsNet)
{
    Design design;
    design.Receive({Via(1), {Name("V1")}});
    EXPECT_EQ("", design.Get<DVQ_BeoVia>(1).GetNetName());
    design.Receive({Uid<DVQ_BeoNet>(1), {Name("GND"), Child(Via(1))}});
    EXPECT_EQ("GND", design.Get<DVQ_BeoVia>(1).GetNetName());
}

TEST(BeoVia, HasTheCopperOfItsTeardropsAndNoneOfItsOwn)
{
    InEveryOrder(
        {{Via(1), {Track(5), Child(Uid<DVQ_BeoTeardrop>(1))}}, {Uid<DVQ_BeoTeardrop>(1), {Track(1)}}},
        [](Design& design) {
            // The teardrop's one step reaches 100 plus half the pen. The via's own five steps
            // would reach 510.
            EXPECT_EQ((qor_ns::SYS_Box{-10, -10, 110, 10}), ExtentsOf(design.Get<DVQ_BeoVia>(1)));
        },
        ReceiveLayers);
}
