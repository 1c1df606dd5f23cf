// What clients say of an object that the host has deleted holds once they send that again.

#include "schema/board/BeoComponent.h"
#include "schema/board/BeoFromTo.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoPin.h"
#include "schema/board/BeoVariant.h"
#include "schema/commands/CoSelect.h"
#include "schema/general/GoAttribute.h"
#include "schema/general/GoObjectReference.h"
#include "schema/verification/GoHazardRule.h"
#include "tests/core/whole/snapshot.h"
#include "tests/schema/client.h"

using namespace client;

namespace {

// These are mere ids. Each test has a design of its own, in which the objects appear once they are
// sent or named.
const DVQ_UID pin = Uid<DVQ_BeoPin>(1), net = Uid<DVQ_BeoNet>(1), otherNet = Uid<DVQ_BeoNet>(2);

std::string NetOfPin(const Design& design)
{
    DVQ_BeoNet present;
    return design.Get<DVQ_BeoPin>(pin.id).GetBeoNet(&present) ? present.GetName() : "none";
}

} // namespace

TEST(AwaitedRelations, HoldOnceTheOtherObjectIsSentAgain)
{
    const std::pair<DVQ_UID, DVQ_UID> pairs[] = {
        {net, pin},
        {Uid<DVQ_BeoComponent>(1), pin},
        {Uid<DVQ_BeoFromTo>(1), pin},                          // shared
        {Uid<DVQ_BeoVariant>(1), Uid<DVQ_BeoComponent>(1)},    // by a link
        {Uid<DVQ_CoSelect>(1), Uid<DVQ_GoObjectReference>(1)}, // never saved
    };
    for (const auto& [parent, child] : pairs)
        for (const Way way : AllWays) {
            SCOPED_TRACE(testing::Message() << parent.type << " and " << child.type << ", way " << way);
            const Update relation = Relation(parent, child, way);
            // The update is sent for one end, and the other end is the one that gets deleted. Over
            // all ways of stating the relation, this can be the parent or the child.
            const DVQ_UID other = relation.object == parent ? child : parent;
            Design design, expected;
            // The same calls without a deletion in between show what the design must come to in
            // the end.
            expected.Receive(relation);
            expected.Receive({other});
            design.Receive(relation);
            // Deleted through its handle, as by the host. OnDeleteObject() would be a client's own
            // deletion, which ends the waiting.
            design.Find(other)->Delete();
            const Snapshot without = SnapshotOf(design);
            for (int again = 0; again < 3; ++again)
                design.Receive(relation);
            EXPECT_EQ("", Differences(without, SnapshotOf(design))) << "An object that is only named stays away";
            // An update without any calls is enough to bring the object back together with the
            // relation that waits for it.
            design.Receive({other});
            EXPECT_EQ("", Differences(SnapshotOf(expected), SnapshotOf(design)));
        }
}

TEST(AwaitedRelations, AreAsTheyWereSaidLast)
{
    const Update intoNet{pin, {Parent(net)}}, intoOther{pin, {Parent(otherNet)}}, nets{net, {Name("N")}};
    const struct {
        const char* what;
        std::function<void(Design&)> change;
        // The net that the pin is in at the very end.
        const char* net;
    } cases[] = {
        {"moved", [&](Design& design) { design.Receive(intoOther); }, "M"},
        {"moved by the other end",
         [&](Design& design) {
             design.Receive({otherNet, {Child(pin)}});
         },
         "M"},
        {"moved and back", [&](Design& design) { design.Receive(intoOther), design.Receive(intoNet); }, "N"},
        {"gathered with other unconnected pins", [&](Design& design) { design.OnEndLoad(); }, "N"},
        {"drawn again", [&](Design& design) { design.OnDeleteObject(pin), design.Receive({pin}); }, "none"},
        {"taken away, too", [&](Design& design) { design.OnDeleteObject(net); }, "none"},
    };
    for (const auto& [what, change, expected] : cases) {
        Design design;
        design.Receive({otherNet, {Name("M")}});
        design.Receive({net, {Name("N")}});
        // Without a component the pin would be deleted by the case that ends a load.
        design.Receive({Uid<DVQ_BeoComponent>(1), {Child(pin)}});
        design.Receive(intoOther);
        design.Find(net)->Delete();
        // The client moves the pin from M to a net that is away. It leaves M at once and is in no
        // net until N is back.
        design.Receive(intoNet);
        EXPECT_EQ("none", NetOfPin(design)) << what;
        // A later word from a client replaces or ends the wait, be it a move to M or the deletion
        // of the pin or the net. The end of a load is no such word: the library gathers the pin
        // with the unconnected ones, and N still gets it.
        change(design);
        design.Receive({net, {Name("N")}});
        EXPECT_EQ(expected, NetOfPin(design)) << what;
    }
}

TEST(AwaitedRelations, OfAChildThatIsAwayAreThoseOfItsLastParent)
{
    for (const bool isParentTaken : {false, true}) {
        Design design;
        design.Receive({pin});
        design.Find(pin)->Delete();
        design.Receive({net, {Name("N"), Child(pin)}});
        // Both nets claim a pin that is away, and the later claim replaces the earlier. When M is
        // then deleted, the claim of N doesn't come back, so the pin ends up in no net.
        design.Receive({otherNet, {Name("M"), Child(pin)}});
        if (isParentTaken)
            design.OnDeleteObject(otherNet);
        design.Receive({pin});
        EXPECT_EQ(isParentTaken ? "none" : "M", NetOfPin(design));
    }
}

TEST(AwaitedRelations, OfARuleToItsGroupLeaveThoseToItsMembers)
{
    const DVQ_UID rule = Uid<DVQ_GoHazardRule>(1), group = Uid<DVQ_GoHazardRule>(2), member = Uid<DVQ_GoHazardRule>(3);
    Design design;
    design.Receive({member});
    design.Find(member)->Delete();
    // Child and parent are of one type here, so the relation to the group must not take the place
    // of the one that waits for the member.
    design.Receive({rule, {Child(member), Parent(group)}});
    design.Receive({member});
    DVQ_GoHazardRule parent;
    EXPECT_TRUE(design.Get<DVQ_GoHazardRule>(member.id).GetGoHazardRule(&parent));
    // Having a parent is not enough: it must be the rule, not the group.
    EXPECT_EQ(design.Find(rule), parent.GetHandle());
}

TEST(AwaitedRelations, LeaveAPartAwayWhoseOwnerAClientTakesAway)
{
    const DVQ_UID attribute = Uid<DVQ_GoAttribute>(1);
    Design design;
    design.Receive({attribute, {Parent(net)}});
    design.Find(attribute)->Delete();
    design.OnDeleteObject(net);
    // Naming the attribute as a child is not sending it, so it stays away although its new owner
    // is there.
    design.Receive({otherNet, {Child(attribute)}});
    EXPECT_FALSE(design.Find(attribute));
}

TEST(AwaitedRelations, DontWaitForWhatHasBeenSentAgainAndIsGoneOtherwise)
{
    Design design;
    design.Receive({pin});
    design.Find(pin)->Delete();
    design.Receive({pin});
    design.OnEndLoad(); // the pin has no component
    ASSERT_FALSE(design.Find(pin));
    // The pin was sent again after the host's deletion, which settles that one. The end of the
    // load removed it for another reason, so here naming it is enough to make it anew.
    design.Receive({net, {Child(pin)}});
    EXPECT_TRUE(design.Find(pin));
}
