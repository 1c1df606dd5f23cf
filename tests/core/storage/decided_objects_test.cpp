// Which objects of the next board the decisions of users are about, as different clients number them.

#include "schema/board/BeoBondPin.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoLayer.h"
#include "schema/board/BeoPin.h"
#include "schema/board/BeoTestPoint.h"
#include "schema/constraints/CsoConstraint.h"
#include "schema/constraints/CsoLayerRule.h"
#include "schema/general/GoAttribute.h"
#include "schema/verification/GoHazardRule.h"
#include "tests/core/sessions.h"
#include "tests/core/whole/snapshot.h"

using namespace client;

namespace {

struct Part {
    int uid;
    const char* name;
};
using Parts = std::vector<Part>;

// Each has a pin and an attribute of its own number.
Sessions::Board BoardOf(const Parts& parts)
{
    Sessions::Board board;
    // The component goes first, as the pin and the attribute name it as their parent. With one
    // number for all three, a single UID tells where the decisions on a part have gone.
    for (const auto& [uid, name] : parts) {
        const DVQ_UID component = Uid<DVQ_BeoComponent>(uid);
        board.push_back({component, {Name(name)}});
        board.push_back({Uid<DVQ_BeoPin>(uid), {Name("1"), Parent(component)}});
        board.push_back({Uid<DVQ_GoAttribute>(uid), {Name("Value"), Parent(component)}});
    }
    return board;
}

// For "a part in front", the user decides on 2, which is R2. If UIDs last, the decision stays with
// 2, although that is called R1 now; otherwise it follows the name to 3. Lasting UIDs don't rule
// out names: in "drawn again" R2 comes back as 3, which no part had before, and gets the decision.
// In "a part less" R3 is now 2, which was another part, so the decision waits.
const struct {
    const char* what;
    Parts before;
    int decided; // its UID
    Parts after;
    // Without lasting UIDs, namesakes are told apart only while the same UIDs bear the name. 1 and
    // 2 called F are found again in another order, but not once the name belongs to 2 and 3 or to
    // 1 alone.
    int ifLasting, otherwise; // the UID of the part that it is about now, or 0 while it waits
} Boards[] = {
    {"the same board", {{1, "R1"}, {2, "R2"}}, 2, {{2, "R2"}, {1, "R1"}}, 2, 2},
    {"a part in front", {{1, "R1"}, {2, "R2"}}, 2, {{1, "R0"}, {2, "R1"}, {3, "R2"}}, 2, 3},
    {"a part less", {{1, "R1"}, {2, "R2"}, {3, "R3"}}, 3, {{1, "R2"}, {2, "R3"}}, 0, 2},
    {"annotated anew", {{1, "R1"}, {2, "R2"}, {3, "R3"}}, 3, {{1, "R3"}, {2, "R1"}, {3, "R2"}}, 3, 1},
    {"new UIDs", {{1, "R1"}, {2, "R2"}}, 2, {{12, "R1"}, {11, "R2"}}, 11, 11},
    {"drawn again", {{1, "R1"}, {2, "R2"}}, 2, {{1, "R1"}, {3, "R2"}}, 3, 3},
    {"gone, and another one has its name", {{1, "R1"}, {2, "R2"}}, 2, {{1, "R2"}}, 0, 1},
    {"gone, and another one has its UID", {{1, "R1"}, {2, "R2"}}, 2, {{1, "R1"}, {2, "R3"}}, 2, 0},
    {"the same namesakes", {{1, "F"}, {2, "F"}, {3, "R1"}}, 2, {{3, "R1"}, {1, "F"}, {2, "F"}}, 2, 2},
    {"namesakes behind a new part", {{1, "F"}, {2, "F"}}, 2, {{1, "A"}, {2, "F"}, {3, "F"}}, 2, 0},
    {"a namesake less", {{1, "F"}, {2, "F"}}, 2, {{1, "F"}}, 0, 0},
    {"the same parts without a name", {{1, ""}, {2, ""}}, 2, {{1, ""}, {2, ""}}, 2, 2},
    {"one more without a name", {{1, ""}, {2, ""}}, 2, {{1, ""}, {2, ""}, {3, ""}}, 2, 0},
};

// Decided() looks for exactly these values, so both have to change together.
void Decide(Design& design, int uid)
{
    design.Get<DVQ_BeoComponent>(uid).SetModelID("decided");
    design.Get<DVQ_BeoPin>(uid).SetPackageDelay(5);
    design.Get<DVQ_GoAttribute>(uid).SetValue("decided");
}

// The UIDs of the component, the pin and the attribute on which something is decided.
std::string Decided(const Design& design)
{
    std::string uids;
    const auto add = [&]<class T>(T object, auto isDecided) {
        uids += std::string(T::Facts.name) + ':';
        std::int64_t uid;
        // A fresh handle stands before the first object, and GetNext moves it on until there is
        // none left.
        while (object.GetNext(&design))
            if (isDecided(object) && object.GetUID(uid))
                uids += ' ' + std::to_string(uid);
        uids += "; ";
    };
    add(DVQ_BeoComponent(), [](auto& component) { return component.GetModelID() == "decided"; });
    add(DVQ_BeoPin(), [](auto& pin) { return pin.GetPackageDelay() == 5; });
    add(DVQ_GoAttribute(), [](auto& attribute) { return attribute.GetValue() == "decided"; });
    return uids;
}

Sessions::Board LayerRules(const std::vector<int>& uids)
{
    Sessions::Board board;
    // The rule is sent without any property, so it has nothing but its UID. The constraint has a
    // name, but its path begins at the nameless rule.
    for (const int uid : uids) {
        board.push_back({Uid<DVQ_CsoLayerRule>(uid)});
        board.push_back({Uid<DVQ_CsoConstraint>(uid), {Name("Width"), Parent(Uid<DVQ_CsoLayerRule>(uid))}});
    }
    return board;
}

// The UID of the one that has the user's value, or 0.
int DecidedWidth(const Design& design)
{
    std::int64_t uid = 0;
    for (DVQ_CsoConstraint width; width.GetNext(&design);)
        if (width.GetValue() == "decided")
            width.GetUID(uid);
    return int(uid);
}

// Has to match the layout of Decided() to the last space: 2 gives "BeoComponent: 2; BeoPin: 2;
// GoAttribute: 2; ", and 0 leaves out the numbers.
std::string AllOf(int uid)
{
    const std::string number = uid ? " " + std::to_string(uid) : "";
    return "BeoComponent:" + number + "; BeoPin:" + number + "; GoAttribute:" + number + "; ";
}

} // namespace

TEST(Decisions, FollowTheirObjectsAsClientsNumberThem)
{
    for (const auto& [what, before, decided, after, ifLasting, otherwise] : Boards)
        for (const bool areLasting : {true, false}) {
            SCOPED_TRACE(std::string(what) + (areLasting ? ", lasting UIDs" : ""));
            Sessions sessions(areLasting);
            Decide(sessions.Begin(BoardOf(before)), decided);
            sessions.Save();
            EXPECT_EQ(AllOf(areLasting ? ifLasting : otherwise), Decided(sessions.Begin(BoardOf(after))));
            // This writes the decisions anew, including those that wait for their part. If waiting
            // ones were left out, the first board would come back without them.
            sessions.Save();
            EXPECT_EQ(AllOf(decided), Decided(sessions.Begin(BoardOf(before)))) << "when the first board is back";
        }
}

// Whoever draws a part again wants to see it.
TEST(Decisions, DeletePartsAsClientsNumberThem)
{
    for (const auto& [what, before, decided, after, ifLasting, otherwise] : Boards)
        for (const bool areLasting : {true, false}) {
            SCOPED_TRACE(std::string(what) + (areLasting ? ", lasting UIDs" : ""));
            Sessions sessions(areLasting);
            // A gone of 0 fits no part, so then all that were sent have to be there.
            const auto expectGone = [&](const Parts& sent, int gone) {
                const Design& design = sessions.Begin(BoardOf(sent));
                for (const auto& [uid, name] : sent)
                    EXPECT_EQ(uid != gone, design.Get<DVQ_BeoComponent>(uid).IsValid()) << uid;
            };
            sessions.Begin(BoardOf(before)).Get<DVQ_BeoComponent>(decided).Delete();
            sessions.Save();
            // With lasting UIDs a deletion stays with its UID and doesn't follow the name to a new
            // one. In "drawn again" a changed value goes from 2 to 3, but the deletion hits
            // nothing, so the new R2 is visible. Without them it goes by the name like any other
            // decision.
            expectGone(after, !areLasting ? otherwise : ifLasting == decided ? decided : 0);
            sessions.Save();
            // The deletion has outlasted a session in which it may have hit nothing.
            expectGone(before, decided);
        }
}

TEST(Decisions, GoByUIDsOnlyWhereTheseLastForTheOwnerAndLastedThen)
{
    using Types = std::vector<const qor_ns::SDBAIF::DBUID*>;
    const Types all = {nullptr}, none = {}, owners = {&Design::DBUID_BeoComponent},
                owned = {&Design::DBUID_BeoPin, &Design::DBUID_GoAttribute};
    // The decision is on 3, called R3, and on the next board 3 is called R2 while R3 is 1. So a
    // result of 3 means that the UID was followed, and 1 that the name was. Pins and attributes go
    // with their component: its UIDs alone suffice for all three, whereas their own change
    // nothing.
    const struct {
        const char* what;
        Types lasted, last;
        int found;
    } cases[] = {{"only then", all, none, 1},
                 {"only now", none, all, 1},
                 {"those of components", owners, owners, 3},
                 {"those of their parts", owned, owned, 1}};
    for (const auto& [what, lasted, last, found] : cases) {
        SCOPED_TRACE(what);
        Sessions sessions;
        sessions.withLastingUIDs = lasted;
        Decide(sessions.Begin(BoardOf({{1, "R1"}, {2, "R2"}, {3, "R3"}})), 3);
        sessions.Save();
        // Sessions passes this on when the next session opens, so it has to be set before Begin.
        sessions.withLastingUIDs = last;
        EXPECT_EQ(AllOf(found), Decided(sessions.Begin(BoardOf({{1, "R3"}, {2, "R1"}, {3, "R2"}}))));
    }
}

// No client has sent the stackup.
TEST(Decisions, GoByTheUIDsOfLayersWhateverHoldsForTheirStackup)
{
    Sessions sessions;
    // The layers swap their names but keep their UIDs. By name the description would land on layer
    // 2.
    sessions.withLastingUIDs = {&Design::DBUID_BeoLayer};
    const auto layers = [](const char* first, const char* second) {
        return Sessions::Board{{Uid<DVQ_BeoLayer>(1), {Name(first), Long(45, 1), Long(2092, 1)}},
                               {Uid<DVQ_BeoLayer>(2), {Name(second), Long(45, 2), Long(2092, 2)}}};
    };
    sessions.Begin(layers("Top", "Bottom")).Get<DVQ_BeoLayer>(1).SetDescription("decided");
    sessions.Save();
    EXPECT_EQ("decided", sessions.Begin(layers("Bottom", "Top")).Get<DVQ_BeoLayer>(1).GetDescription());
}

TEST(Decisions, FindTheirObjectsAgainAfterTheHostHasForgottenThatUIDsLast)
{
    const struct {
        const char* what;
        Parts before, after;
        int found;
    } cases[] = {{"another part has the name", {{1, "R1"}, {2, "R2"}}, {{1, "R2"}}, 0},
                 {"the same namesakes", {{1, "F"}, {2, "F"}}, {{1, "F"}, {2, "F"}}, 2}};
    for (const auto& [what, before, after, found] : cases)
        for (const bool isForgottenNow : {true, false}) {
            SCOPED_TRACE(std::string(what) + (isForgottenNow ? ", forgotten now" : ", forgotten for a session"));
            Sessions sessions(true);
            Decide(sessions.Begin(BoardOf(before)), 2);
            sessions.Save();
            sessions.withLastingUIDs = {};
            // A session with an empty board and without lasting UIDs comes between. The decisions
            // wait in it and are saved again, and must still know afterwards that UIDs lasted when
            // they were made.
            if (!isForgottenNow) {
                sessions.Begin();
                sessions.Save();
                sessions.withLastingUIDs = {nullptr};
            }
            // While UIDs don't last, R2 is found by its name and the decision goes to 1. Once they
            // last again, 1 is known as another part and the decision waits. The namesakes kept
            // their UIDs, so they are found either way.
            EXPECT_EQ(AllOf(isForgottenNow && !found ? 1 : found), Decided(sessions.Begin(BoardOf(after))));
        }
}

// Only within a session, in which the client takes the part away.
TEST(Decisions, FollowNoUIDOfAFormerSessionWhenABoardIsSentAgain)
{
    for (const bool isDeleted : {false, true}) {
        SCOPED_TRACE(isDeleted);
        Sessions sessions;
        auto part = sessions.Begin(BoardOf({{1, "R1"}, {2, "R2"}})).Get<DVQ_BeoComponent>(1);
        isDeleted ? part.Delete() : Decide(*sessions.design, 1);
        // The update is addressed to component 2, but what it does is to delete component 1, as a
        // client would within the session.
        const auto takeAway = [](DVQ_InputInterface& to) { return to.OnDeleteObject(Uid<DVQ_BeoComponent>(1)), 0; };
        sessions.ReceiveAgain({{Uid<DVQ_BeoComponent>(2), {takeAway}}});
        sessions.Save();
        sessions.Begin(BoardOf({{1, "R2"}, {2, "R3"}}));
        // ReceiveAgain lets UIDs count as lasting while it saves and loads. The decision on the
        // former 1, which was R1, must not slip onto the present 1, which is R2.
        sessions.ReceiveAgain(BoardOf({{1, "R2"}, {2, "R3"}}));
        EXPECT_EQ(AllOf(0), Decided(*sessions.design));
        // In the round with the deletion this shows that neither of the new parts was taken for
        // the deleted one.
        EXPECT_EQ(2, DVQ_BeoComponent::GetCount(sessions.design.get()));
    }
}

TEST(Decisions, LeaveTheUIDsOfTheirObjectsAsTheyAre)
{
    // The part that is now called R1 has the UID 2, which was R2 before, so the decision on 1
    // waits. Without lasting UIDs it then goes by the name and finds that part, which has to keep
    // its 2 and not take over the 1 of the decision.
    Sessions sessions(true);
    Decide(sessions.Begin(BoardOf({{1, "R1"}, {2, "R2"}})), 1);
    sessions.Save();
    sessions.Begin(BoardOf({{2, "R1"}})); // another part
    sessions.Save();
    sessions.withLastingUIDs = {};
    EXPECT_EQ(AllOf(2), Decided(sessions.BeginFromFiles()));
}

TEST(Decisions, StayWithPinsThatUsersHaveMoved)
{
    const Sessions::Board board = BoardOf({{1, "R1"}, {2, "R2"}});
    for (const bool isFromFiles : {true, false}) {
        SCOPED_TRACE(isFromFiles);
        Sessions sessions;
        auto pin = sessions.Begin(board).Get<DVQ_BeoPin>(1);
        pin.SetName("A");
        // Including a pin takes it away from its former component, so this one then has two. The
        // client knows nothing of that and goes on sending pin 1 under component 1.
        sessions.design->Get<DVQ_BeoComponent>(2).IncludeBeoPin(pin);
        const auto name = pin.GetName();
        sessions.Save();
        Design& design = isFromFiles ? sessions.BeginFromFiles() : sessions.Begin(board);
        // This decision is made when the pin already has another name and owner than its client
        // gives it. It still has to be saved so that the client's board finds it.
        design.Get<DVQ_BeoPin>(1).SetPackageDelay(5);
        sessions.Save();
        pin = sessions.Begin(board).Get<DVQ_BeoPin>(1);
        EXPECT_EQ(name, pin.GetName());
        EXPECT_EQ(5, pin.GetPackageDelay());
        EXPECT_EQ(2, sessions.design->Get<DVQ_BeoComponent>(2).GetBeoPinCount());
    }
}

// Then the path that clients know begins there.
TEST(Decisions, StayWithPartsThatTheirClientPutsWhereUsersHaveMovedThem)
{
    // Adds to both parts an attribute that only one of them has. Its name differs from the "Value"
    // that BoardOf gives, so its path is unique.
    const auto boardWith = [](int uid, int owner) {
        Sessions::Board board = BoardOf({{1, "R1"}, {2, "R2"}});
        board.push_back({Uid<DVQ_GoAttribute>(uid), {Name("Width"), Parent(Uid<DVQ_BeoComponent>(owner))}});
        return board;
    };
    Sessions sessions;
    auto moved = sessions.Begin(boardWith(5, 1)).Get<DVQ_GoAttribute>(5);
    sessions.design->Get<DVQ_BeoComponent>(2).IncludeGoAttribute(moved);
    sessions.Receive(boardWith(5, 2));
    moved.SetValue("decided");
    sessions.Save();
    // The UID is a new one and UIDs don't last here, so the attribute can only be found as the
    // Width of R2. A path that still began at R1 would find nothing.
    EXPECT_EQ("decided", sessions.Begin(boardWith(6, 2)).Get<DVQ_GoAttribute>(6).GetValue());
}

TEST(Decisions, StayWithMovedPinsWhenTheirClientSendsAComponentAgain)
{
    const struct {
        int uid;
        const char* name;
    } cases[] = {{2, "R2"}, {2, "R9"}, {1, "R9"}};
    for (const auto& [uid, name] : cases) {
        SCOPED_TRACE(testing::Message() << uid << " as " << name);
        Sessions sessions;
        auto pin = sessions.Begin(BoardOf({{1, "R1"}, {2, "R2"}})).Get<DVQ_BeoPin>(1);
        sessions.design->Get<DVQ_BeoComponent>(2).IncludeBeoPin(pin);
        // Only the component is sent, without its pins. It is the new owner of the moved pin or,
        // in the last case, the one under which the client sends that pin.
        sessions.Receive({{Uid<DVQ_BeoComponent>(uid), {Name(name)}}});
        sessions.Save();
        // The next board has the names as the client sent them last. With 1 as R9, the pin is
        // found only if its saved path now begins with R9 and no longer with R1.
        sessions.Begin(BoardOf({{1, uid == 1 ? name : "R1"}, {2, uid == 2 ? name : "R2"}}));
        EXPECT_EQ(2, sessions.design->Get<DVQ_BeoComponent>(2).GetBeoPinCount());
    }
}

TEST(Decisions, StayWithRenamedPinsWhenTheirClientRenamesTheComponent)
{
    const DVQ_UID component = Uid<DVQ_BeoComponent>(1);
    const auto board = [&](const char* name) -> Sessions::Board {
        return {{component, {Name(name)}}, {Uid<DVQ_BeoPin>(1), {Name("A.1"), Parent(component)}}};
    };
    for (const bool isFromFiles : {true, false}) { // or the user has renamed the component, too
        SCOPED_TRACE(isFromFiles);
        Sessions sessions;
        sessions.Begin(board("R1")).Get<DVQ_BeoPin>(1).SetName("mine");
        if (isFromFiles) {
            sessions.Save();
            sessions.BeginFromFiles();
        } else {
            sessions.design->Get<DVQ_BeoComponent>(1).SetName("CPU");
        }
        // The client's new name comes after the user's decisions, and the pin's full name has to
        // begin with it in both rounds. What the user called the pin stays behind it.
        sessions.Receive({{component, {Name("R9")}}});
        sessions.Save();
        EXPECT_EQ("R9.mine", sessions.Begin(board("R9")).Get<DVQ_BeoPin>(1).GetName());
    }
}

TEST(Decisions, StayWithPinsWhoseComponentsHaveSwappedTheirNames)
{
    const Sessions::Board board = BoardOf({{1, "R10"}, {2, "R20"}});
    Sessions sessions;
    const Design& design = sessions.Begin(board);
    // The name R is a step in between, so that the two components never bear the same name at
    // once.
    for (const auto& [uid, name] : {std::pair{1, "R"}, {2, "R10"}, {1, "R20"}})
        design.Get<DVQ_BeoComponent>(uid).SetName(name);
    for (const int uid : {1, 2}) {
        // Renaming a component leaves the names of its pins, so they are renewed here one by one.
        // Pin 1 wants R20.1 while pin 2 still has it, and becomes R20.1_(1). By then R10.1 is free
        // for pin 2.
        design.Get<DVQ_BeoPin>(uid).UpdatePinName();
        // The delay tells which pin it was, as the names now hint at the other one.
        design.Get<DVQ_BeoPin>(uid).SetPackageDelay(uid);
    }
    sessions.Save();
    sessions.Begin(board);
    for (const auto& [uid, name] : {std::pair{1, "R20.1_(1)"}, {2, "R10.1"}}) {
        EXPECT_EQ(name, sessions.design->Get<DVQ_BeoPin>(uid).GetName());
        EXPECT_EQ(uid, sessions.design->Get<DVQ_BeoPin>(uid).GetPackageDelay());
    }
}

TEST(Decisions, StayWithPinsThatHaveSwappedTheirNamesAlsoWhenOneComesLater)
{
    const DVQ_UID component = Uid<DVQ_BeoComponent>(1);
    const Sessions::Board first = {{component, {Name("R1")}}, {Uid<DVQ_BeoPin>(1), {Name("A"), Parent(component)}}},
                          later = {{Uid<DVQ_BeoPin>(2), {Name("B"), Parent(component)}}};
    Sessions sessions;
    // Only the first round swaps the names. The others repeat loading and saving, so that a result
    // which changes from one session to the next shows up.
    for (const bool isSwapped : {false, true, true, true}) {
        sessions.Begin(first);
        // The decisions are loaded before pin 2 is there, and pin 1 already takes the name B. Then
        // the client sends pin 2 as B, and the decision that waited for it has to make it A.
        sessions.Receive(later);
        auto pin = sessions.design->Get<DVQ_BeoPin>(1), other = sessions.design->Get<DVQ_BeoPin>(2);
        if (!isSwapped) {
            // A name in between is needed, as both pins lie in one component and A is still taken.
            pin.SetName("free");
            other.SetName("A");
            pin.SetName("B");
        }
        EXPECT_EQ("R1.B", pin.GetName());
        EXPECT_EQ("R1.A", other.GetName());
        sessions.Save();
    }
}

TEST(Decisions, OnTheNameOfAComponentLeaveThoseOfItsPinsAlsoAfterAFile)
{
    const DVQ_UID component = Uid<DVQ_BeoComponent>(1);
    for (const char* name : {"U1", "U5"}) {
        Sessions sessions;
        sessions.Begin({{component, {Name("U1")}}, {Uid<DVQ_BeoPin>(1), {Name("A.5"), Parent(component)}}});
        sessions.design->Get<DVQ_BeoComponent>(1).SetName("CPU");
        sessions.Save();
        sessions.BeginFromFiles();
        // The client sends the component without its pin, once under the old name and once under a
        // new one. The pin's name begins with what the client says, not with the user's CPU.
        sessions.Receive({{component, {Name(name)}}});
        EXPECT_EQ(name + std::string(".A.5"), sessions.design->Get<DVQ_BeoPin>(1).GetName());
    }
}

TEST(Decisions, StayWithRenamedPinsOfRenamedComponentsThatAreDrawnAgain)
{
    Sessions sessions;
    sessions.Begin(BoardOf({{1, "R1"}})).Get<DVQ_BeoPin>(1).SetName("A");
    sessions.design->Get<DVQ_BeoComponent>(1).SetName("mine");
    const auto name = sessions.design->Get<DVQ_BeoPin>(1).GetName();
    // Nothing has been saved yet, so the decisions on the deleted objects have to be kept within
    // the session until R1 comes back with the UID 2.
    sessions.design->OnDeleteObject(Uid<DVQ_BeoComponent>(1));
    sessions.design->OnDeleteObject(Uid<DVQ_BeoPin>(1));
    sessions.Receive(BoardOf({{2, "R1"}}));
    EXPECT_EQ(name, sessions.design->Get<DVQ_BeoPin>(2).GetName());
    sessions.Save();
    EXPECT_EQ(name, sessions.Begin(BoardOf({{2, "R1"}})).Get<DVQ_BeoPin>(2).GetName());
}

// It begins with what the component was called when the user gave it.
TEST(Decisions, LeaveAPinItsNameAlsoAfterASessionWithoutIt)
{
    const Sessions::Board board = BoardOf({{1, "R1"}});
    for (const auto& [isPinFirst, name] : {std::pair{true, "R1.A"}, {false, "mine.A"}})
        for (const bool areLasting : {true, false}) {
            Sessions sessions(areLasting);
            auto component = sessions.Begin(board).Get<DVQ_BeoComponent>(1);
            auto pin = sessions.design->Get<DVQ_BeoPin>(1);
            if (isPinFirst)
                pin.SetName("A");
            component.SetName("mine");
            if (!isPinFirst)
                pin.SetName("A");
            sessions.Save();
            // The pin is missing here, so its name goes through this save as a waiting decision.
            // Its front part has to be kept as it was: R1 if the pin was named before the
            // component, otherwise mine.
            sessions.Begin();
            sessions.Save();
            EXPECT_EQ(name, sessions.Begin(board).Get<DVQ_BeoPin>(1).GetName());
        }
}

// A group can't lie in its own member.
TEST(Decisions, OnGroupsGiveWayToAClientThatTurnsThemRound)
{
    const DVQ_UID one = Uid<DVQ_GoHazardRule>(1), other = Uid<DVQ_GoHazardRule>(2), top = Uid<DVQ_GoHazardRule>(3);
    const Sessions::Board apart = {{one, {Name("One")}}, {other, {Name("Other")}}},
                          turned = {{one, {Name("One")}}, {other, {Name("Other"), Parent(one)}}},
                          below = {{top, {Name("Top")}}, {one, {Name("One"), Parent(top)}}, {other, {Name("Other")}}};
    Sessions sessions;
    auto moved = sessions.Begin(apart).Get<DVQ_GoHazardRule>(1);
    // The user puts One into Other. In the first board below the client puts Other into One, and
    // both together would be a circle.
    sessions.design->Get<DVQ_GoHazardRule>(2).IncludeChildRule(moved);
    for (const Sessions::Board& board : {turned, below}) {
        sessions.Save();
        // A second host without any decisions shows what the client's board alone gives. The
        // second board would leave room for the user's move again, but once this has given way it
        // must not come back.
        Sessions undecided;
        EXPECT_EQ("", Differences(SnapshotOf(undecided.Begin(board)), SnapshotOf(sessions.Begin(board))));
    }
}

// Nothing of a layer rule is saved, and nothing but its UID tells which one it is.
TEST(Decisions, StayWithThePartsOfWhatNeverHasAName)
{
    // Rule 2 is found in {2, 1}, as the same UIDs are there. In {3, 1, 2} a rule has been added,
    // so 2 counts only if UIDs last.
    const struct {
        std::vector<int> after;
        int ifLasting, otherwise; // the UID of the rule whose width is the user's, or 0 while that waits
    } cases[] = {{{2, 1}, 2, 2}, {{1}, 0, 0}, {{3, 1, 2}, 2, 0}, {{3, 1}, 0, 0}};
    for (const auto& [after, ifLasting, otherwise] : cases)
        for (const bool areLasting : {true, false}) {
            SCOPED_TRACE(testing::PrintToString(after) + (areLasting ? ", lasting UIDs" : ""));
            Sessions sessions(areLasting);
            sessions.Begin(LayerRules({1, 2})).Get<DVQ_CsoConstraint>(2).SetValue("decided");
            sessions.Save();
            EXPECT_EQ(areLasting ? ifLasting : otherwise, DecidedWidth(sessions.Begin(LayerRules(after))));
            sessions.Save();
            EXPECT_EQ(2, DecidedWidth(sessions.Begin(LayerRules({1, 2})))) << "when the first rules are back";
        }
}

// Their sections tell nothing of how clients number: see stored/README.md.
TEST(Decisions, OfFormerVersionsGoByUIDsOnceTheHostSaysThatTheseLast)
{
    const Parts parts = {{1, "R1"}, {2, "R2"}, {3, "F"}, {4, "F"}, {5, ""}, {6, ""}};
    Parts renamed = parts;
    // This is the part with the UID 2, so its decision finds it only by the UID while it is called
    // R3.
    renamed[1].name = "R3";
    const auto load = [&](Sessions& sessions, const Parts& sent) -> Design& {
        Sessions::Board board = BoardOf(sent);
        std::ranges::copy(LayerRules({1, 2}), std::back_inserter(board));
        Design& design = sessions.Begin(board);
        qor_ns::SCL::cStorageTree former;
        EXPECT_TRUE(former.Load(STORED_DESIGN "/former_decisions.xml"));
        // The former decisions come on top of a session whose folder has none yet. They delete
        // part 1, which keeps both its UID and its name here and is therefore found either way.
        design.Load(former.GetRoot());
        design.OnEndLoad();
        EXPECT_FALSE(design.Get<DVQ_BeoComponent>(1).IsValid());
        return design;
    };
    const std::string all = "BeoComponent: 2 4 6; BeoPin: 2 4 6; GoAttribute: 2 4 6; ";
    Sessions lasting(true), other;
    EXPECT_EQ(all, Decided(load(lasting, renamed)));
    EXPECT_EQ(2, DecidedWidth(*lasting.design));
    // R2 is not there, and the namesakes and the nameless parts can't be told apart, so everything
    // waits.
    EXPECT_EQ(AllOf(0), Decided(load(other, renamed)));
    EXPECT_EQ(0, DecidedWidth(*other.design));
    other.Save();
    // R2 is back and found by its name, while the decisions on 4 and 6 go on waiting. They have to
    // keep their UIDs through both saves, since the next session finds them by these.
    EXPECT_EQ(AllOf(2), Decided(other.Begin(BoardOf(parts))));
    other.Save();
    other.withLastingUIDs = {nullptr};
    EXPECT_EQ(all, Decided(other.Begin(BoardOf(parts))));
}
