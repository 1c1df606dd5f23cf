/*
 * Checks that a tie leg keeps its copper on a trace of its own, apart from traces that are sent
 * with a UID and related to it. Adding the leg or sending its geometry makes that trace, and
 * relations carry its paths into the net. Counts of traces and paths show whether anything was
 * lost, doubled or left behind, whatever order the updates come in.
 */
#include "tests/schema/board/routing.h"

using namespace client;
using namespace routing;

namespace {

constexpr auto Leg = Uid<DVQ_BeoTieleg>;
constexpr auto Trace = Uid<DVQ_BeoTrace>;
constexpr auto Net = Uid<DVQ_BeoNet>;

int TieLegPathsIn(const DVQ_BeoNet& net)
{
    int count = 0;
    // A fresh path starts the walk, and each call moves the same handle on to the next one.
    for (DVQ_Path path; net.GetNextPath(&path);)
        count += path.IsTieLeg();
    return count;
}

} // namespace

TEST(BeoTieleg, GetsOneTraceWhenItIsAdded)
{
    Design design;
    EXPECT_EQ(0, design.OnAddObject(Leg(1)));
    EXPECT_EQ(2, design.OnAddObject(Leg(1)));
    EXPECT_EQ(1, SDB_BeoTrace::GetCount(&design));

    DVQ_BeoTrace own;
    std::int64_t uid;
    ASSERT_TRUE(design.Get<DVQ_BeoTieleg>(1).GetBeoTrace(&own));
    EXPECT_EQ(1, own.IsTieLeg());
    // The own trace has no UID, so the exchange can't address it. It is reached through its leg.
    EXPECT_FALSE(own.GetUID(uid));

    design.Receive({Leg(2)});
    EXPECT_EQ(2, SDB_BeoTrace::GetCount(&design));
    design.Receive({Net(1), {Child(Leg(3))}});
    // The relation has already made the leg, so the add answers 2, as it does for a repeated add,
    // and makes no trace.
    EXPECT_EQ(2, design.OnAddObject(Leg(3)));
    EXPECT_EQ(0, design.OnAddGeometry(nullptr));
    EXPECT_EQ(2, SDB_BeoTrace::GetCount(&design)) << "one that a relation has made waits for its geometry";
}

TEST(BeoTieleg, KeepsItsCopperOnItsOwnTraceAndInItsNet)
{
    for (const Way way : {AsChild, AsParent}) {
        const std::vector<Update> updates = {{Leg(1), {Track(2)}},
                                             Relation(Net(1), Leg(1), way),
                                             {Trace(1), {Track(3), Parent(Net(1))}},
                                             Relation(Leg(1), Trace(1), AsParent)};
        const auto check = [](const Design& design) {
            const auto net = design.Get<DVQ_BeoNet>(1);
            EXPECT_EQ(3, design.Get<DVQ_BeoTrace>(1).GetOriginalPathCount());
            EXPECT_EQ(2, SDB_BeoTrace::GetCount(&design));
            EXPECT_EQ(2, net.GetBeoTraceCount());
            // Two steps from the leg's own trace and three from Trace(1) make five. Just the two
            // count as tie leg paths below.
            EXPECT_EQ(Counts(5, 5), PathsIn(design));
            EXPECT_EQ(Counts(5, 5), PathsIn(net));
            EXPECT_EQ(2, TieLegPathsIn(net));
            EXPECT_FALSE(ExtentsOf(design.Get<DVQ_BeoTieleg>(1)).IsValid());
        };
        InEveryOrder(
            updates,
            [&](Design& design) {
                check(design);
                // Sending everything once more must not add a second own trace or double the
                // paths.
                for (const Update& again : updates)
                    design.Receive(again);
                check(design);

                design.OnDeleteObject(Leg(1));
                EXPECT_EQ(1, SDB_BeoTrace::GetCount(&design));
                EXPECT_EQ(Counts(3, 3), PathsIn(design)) << "the trace that was sent for itself stays whole";
            },
            ReceiveLayers);
    }
}

TEST(BeoTieleg, BringsItsFirstAndItsOwnTraceIntoANetThatIsNotStrong)
{
    for (const Way way : AllWays) {
        Design design;
        ReceiveLayers(design);
        design.Receive({Trace(1), {Track(1), Parent(Leg(1))}});
        design.Receive({Trace(2), {Track(2), Parent(Leg(1))}});
        design.Receive({Leg(1), {Track(4)}});
        design.Receive(Relation(Net(1), Leg(1), way));

        const auto net = design.Get<DVQ_BeoNet>(1);
        // A plain relation brings in two of the leg's three traces: Trace(1) with one step and the
        // own trace with four, which makes five. Trace(2) with its two steps stays out. A strong
        // relation brings in the leg but none of its traces.
        const bool isPlain = way == AsChild || way == AsParent;
        EXPECT_EQ(1, net.GetBeoTielegCount()) << way;
        EXPECT_EQ(isPlain ? 2 : 0, net.GetBeoTraceCount()) << way;
        EXPECT_EQ(isPlain ? Counts(5, 5) : Counts(0, 0), PathsIn(net)) << way;
    }
}

TEST(BeoTieleg, TakesAGeometryInSilenceAndOnlyWhileItIsCurrent)
{
    Design design;
    ReceiveLayers(design);
    design.OnAddObject(Leg(1));
    EXPECT_EQ("", LogOf([&] { Track(2)(design); }));
    design.OnEndObjectUpdate();
    EXPECT_EQ(2, Track(3)(design));
    EXPECT_EQ(Counts(2, 2), PathsIn(design));
}
