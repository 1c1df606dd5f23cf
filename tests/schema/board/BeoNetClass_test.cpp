/*
 * Checks how a net gets the name of its class: it is copied at the moment a plain relation
 * arrives, and later changes of the class don't reach it.
 */
#include "schema/board/BeoNet.h"
#include "schema/board/BeoNetClass.h"
#include "tests/schema/client.h"

using namespace client;

static constexpr auto Class = Uid<DVQ_BeoNetClass>;
static constexpr auto Net = Uid<DVQ_BeoNet>;

TEST(BeoNetClass, GivesItsPresentNameInAPlainRelation)
{
    for (const Way way : AllWays) {
        SCOPED_TRACE(way);
        const bool isPlain = way == AsChild || way == AsParent;
        Design design;
        design.Receive({Class(1), {Name("Power")}});
        design.Receive(Relation(Class(1), Net(1), way));
        auto net = design.Get<DVQ_BeoNet>(1);
        EXPECT_EQ(isPlain ? "Power" : "", net.GetNetClassName());

        // Class 2 has no name yet when the relation arrives. A plain relation therefore overwrites
        // "before" with an empty name, while the other ways leave it; the relation itself is
        // stored in each case.
        net.SetNetClassName("before");
        design.Receive(Relation(Class(2), Net(1), way));
        design.Receive({Class(2), {Name("too late")}});
        EXPECT_EQ(isPlain ? "" : "before", net.GetNetClassName());
        EXPECT_TRUE(design.Get<DVQ_BeoNetClass>(2).IsBeoNetIncluded(net));
    }
}

TEST(BeoNetClass, GivesNothingWhileNoneIsCurrent)
{
    Design design;
    design.Receive({Net(1)});
    design.Receive({Class(1), {Name("Power"), Child(Net(1))}});
    // The class's update has ended, so the relation is refused with 2 and the name stays.
    EXPECT_EQ(2, Child(Net(1))(design));
    EXPECT_EQ("Power", design.Get<DVQ_BeoNet>(1).GetNetClassName());
}
