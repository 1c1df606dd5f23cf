// What users have decided on rules and findings, from one run of a verification to the next.

#include "schema/general/GoAttribute.h"
#include "schema/verification/GoHazardData.h"
#include "schema/verification/ViolationID.h"
#include "tests/core/sessions.h"
#include "tests/processor_time.h"
#include "tests/schema/verification/rules.h"

using namespace client;

namespace {

// Two findings of one name.
void Verify(Design& design, int firstUid)
{
    // With 100 as the first UID, these are 100 and 101. As they share their name, it can't tell
    // them apart.
    for (const int uid : {firstUid, firstUid + 1})
        design.Receive({Uid<DVQ_GoHazardData>(uid), {Name("Too close")}});
    design.OnEndLoad();
}

// Puts the finding under the identity of that name, which is made on first use. The search stops
// either at a match or at the end, where the handle is no longer valid; that is how the need for a
// new one is recognized. A second call with the same name therefore adds to the same identity.
void PutUnder(const char* identity, DVQ_GoHazardData finding, const Design& design)
{
    DVQ_ViolationID known;
    while (known.GetNext(&design) && known.GetName() != identity) {
    }
    if (!known.IsValid()) {
        known.Create(&design);
        known.SetName(identity);
    }
    known.IncludeGoHazardData(finding);
}

} // namespace

// The same two findings come each night with other UIDs, and only their identities connect them
// with those of the night before. The notes of the first night have to reach each later one, while
// the saved decisions must not grow from night to night.
TEST(Findings, ThatAreNumberedAnewEachNightLeaveNothingBehind)
{
    Sessions sessions;
    std::string first;
    for (int night = 0; night < 4; ++night) {
        SCOPED_TRACE(night);
        Design& design = sessions.Begin();
        // Gives 100, 110, 120 and 130, so the pairs of different nights have no UID in common.
        const int uid = 100 + 10 * night;
        Verify(design, uid);
        sessions.Save(); // before anyone has looked at them
        PutUnder("A", design.Get<DVQ_GoHazardData>(uid), design);
        PutUnder("B", design.Get<DVQ_GoHazardData>(uid + 1), design);
        DVQ_GoAttribute ticket;
        ticket.Create(&design);
        ticket.SetName("Ticket");
        design.Get<DVQ_GoHazardData>(uid).IncludeGoAttribute(ticket);
        // Written on the first night only. On the later ones, the text can come only from the
        // saved decisions, by way of identity "A".
        if (night == 0)
            design.Get<DVQ_GoHazardData>(uid).SetNotes("fine");
        EXPECT_EQ("fine", design.Get<DVQ_GoHazardData>(uid).GetNotes());
        const std::string decisions = sessions.Save();
        // The first night sets the measure, and each later size is compared with it rather than
        // with the night before, so slow growth would show as well.
        if (night == 0)
            first = decisions;
        EXPECT_NEAR(first.size(), decisions.size(), 10) << decisions; // the key of a ticket may have a number
    }
}

// Here the runs follow each other within one session. Run 2 takes away 101, sends 102 under the
// same identity, describes it and then takes away 2, one of the four that were described at the
// beginning. The review must move on to the new finding instead of being saved once for each run.
TEST(Findings, ThatAreNumberedAnewEachRunLeaveNothingBehind)
{
    Sessions sessions;
    Design& design = sessions.Begin();
    for (const int uid : {1, 2, 3, 4}) {
        design.Receive({Uid<DVQ_GoHazardData>(uid), {Name("Too wide")}});
        design.Get<DVQ_GoHazardData>(uid).SetDescription("fixed next");
    }
    for (int run = 1; run < 5; ++run) {
        const int uid = 100 + run;
        // In the first run this is 100, which hasn't been sent.
        design.OnDeleteObject(Uid<DVQ_GoHazardData>(uid - 1));
        design.Receive({Uid<DVQ_GoHazardData>(uid), {Name("Too close")}});
        design.OnEndLoad();
        PutUnder("A", design.Get<DVQ_GoHazardData>(uid), design);
        design.Get<DVQ_GoHazardData>(uid).SetDescription("by design");
        design.OnDeleteObject(Uid<DVQ_GoHazardData>(run));
        design.OnEndLoad();
        const std::string decisions = sessions.Save();
        // The first and the last occurrence are the same, so the text stands there no more than
        // once.
        EXPECT_EQ(decisions.find("by design"), decisions.rfind("by design")) << decisions;
    }
}

// What a user has said of an earlier finding may be waiting, too.
TEST(Findings, KeepTheirReviewsWhileOthersOfTheirIdentityAreStillThere)
{
    // Three cases: neither condition, and each of them alone.
    for (const auto& [doesAnotherWait, isLater] : {std::pair{false, false}, {true, false}, {false, true}}) {
        SCOPED_TRACE(testing::Message() << (doesAnotherWait ? "another one waits, " : "")
                                        << (isLater ? "it goes in the next session" : "it goes at once"));
        Sessions sessions;
        Verify(sessions.Begin(), 100);
        // The next session sends 200 and 201 but not 100, so this description has no finding there
        // and waits under no identity of its own.
        if (doesAnotherWait)
            sessions.design->Get<DVQ_GoHazardData>(100).SetDescription("seen");
        sessions.Save();
        // Begins a session in which both findings, 200 and 201, are under "A".
        const auto verify = [&] {
            Design& design = sessions.Begin();
            Verify(design, 200);
            for (const int uid : {200, 201})
                PutUnder("A", design.Get<DVQ_GoHazardData>(uid), design);
            design.OnEndLoad();
        };
        verify();
        sessions.design->Get<DVQ_GoHazardData>(200).SetDescription("by design");
        sessions.Save();
        // Another session then lies between the description and the removal, so the review has
        // been saved and loaded before its finding goes.
        if (isLater)
            verify();
        // Only 200 goes. 201 stays under "A", and the review must not be lost to it.
        sessions.design->OnDeleteObject(Uid<DVQ_GoHazardData>(200));
        sessions.design->OnEndLoad();
        sessions.Save();
        // Verify gives no identity, so the description has to be there again before anyone calls
        // PutUnder.
        Verify(sessions.Begin(), 200);
        EXPECT_EQ("by design", sessions.design->Get<DVQ_GoHazardData>(200).GetDescription());
    }
}

// Saves the decisions of a session whose 4000 findings are new, after an earlier session with 4000
// others. The time is compared between different numbers of findings per identity, so a save that
// walks through all the findings of an identity for each one of them would be noticed.
TEST(Findings, AreSavedAsFastWhenThousandsShareAnIdentityAsWhenFewDo)
{
    constexpr int count = 4000;
    const auto timeWith = [](int findingsPerIdentity) {
        Sessions sessions;
        for (const int firstUid : {0, count}) {
            Design& design = sessions.Begin();
            for (int i = 0; i < count; ++i) {
                design.Receive({Uid<DVQ_GoHazardData>(firstUid + i), {Name("Too close")}});
                // The division forms the groups: with 40 per identity, findings 0 to 39 come under
                // "0" and 40 to 79 under "1", which makes 100 identities.
                PutUnder(std::to_string(i / findingsPerIdentity).c_str(), design.Get<DVQ_GoHazardData>(firstUid + i),
                         design);
            }
            // Only the first session is saved here. The save of the second is the one that is
            // timed, and it would have less to do if it had been done before.
            if (!firstUid)
                sessions.Save();
        }
        const qor_ns::SCL::cStorageTree decisions;
        // Only the save is timed, not the making of the findings or of the tree.
        return TimeOf([&] { sessions.design->Save(decisions.GetRoot(), true); });
    };
    EXPECT_TRUE(IsAsFast(timeWith, count, 40));
}

TEST(Findings, ComeBackWhenTheirDeletionIsTakenBack)
{
    // Cuts the name of the deleted item out of the saved XML: it searches back from the mark
    // "deleted" to the nearest item and skips the 12 characters of the searched text, up to the
    // opening quote. A line feed is written as &#10; in an attribute, so it is turned back into
    // the character that RegisterDeletion needs.
    const auto deletion = [](const std::string& decisions) {
        const std::size_t mark = decisions.find("deleted"), item = decisions.rfind("<item name=\"", mark) + 12;
        std::string name = decisions.substr(item, decisions.find('"', item) - item);
        if (const std::size_t feed = name.find("&#10;"); feed != name.npos)
            name.replace(feed, 5, "\n");
        return name;
    };
    for (const bool isLater : {false, true}) {
        SCOPED_TRACE(isLater);
        Sessions sessions;
        Verify(sessions.Begin(), 100);
        sessions.Save();
        sessions.design->Get<DVQ_GoHazardData>(100).Delete();
        const std::string item = deletion(sessions.Save());
        if (isLater) {
            Verify(sessions.Begin(), 100);
            // The deletion has to hold in the next session first: of the two findings sent, one is
            // left.
            EXPECT_EQ(1, sessions.design->GetCount(&Design::DBUID_GoHazardData));
        }
        // The false takes the deletion back. The finding isn't expected at once, but when the next
        // session sends both again.
        sessions.design->RegisterDeletion("Violation", item.c_str(), false);
        sessions.Save();

        Verify(sessions.Begin(), 100);
        EXPECT_EQ(2, sessions.design->GetCount(&Design::DBUID_GoHazardData)) << item;
    }
}

// A run that doesn't find them takes them away or never makes them.
TEST(Findings, HaveTheirReviewsAgainWhenTheyAreFoundAgain)
{
    // Each bit of the number is one condition, which gives all 16 combinations. For example, 5 is
    // 1 + 4: the run comes after the load and the finding is taken away, but it is sent and has no
    // identity.
    for (int way = 0; way < 16; ++way) {
        const bool isLate = way & 1, isMade = way & 2, isTakenAway = way & 4, hasIdentity = way & 8;
        SCOPED_TRACE(testing::Message() << (isLate ? "run after the load" : "run before the load")
                                        << (isMade ? ", made with handles" : ", sent")
                                        << (isTakenAway ? ", taken away" : ", absent")
                                        << (hasIdentity ? ", with an identity" : ""));
        Sessions sessions;
        const auto find = [&](Design& design) {
            if (isMade) {
                auto finding = design.Get<DVQ_GoHazardData>(100);
                // The design may have the finding already; a second one of the same UID must not
                // be made.
                if (finding.IsValid())
                    return;
                finding.Create(&design);
                finding.SetName("Too close");
                finding.SetUID(100);
            } else
                design.Receive({Uid<DVQ_GoHazardData>(100), {Name("Too close")}});
            design.OnEndLoad();
        };
        // Opens a session and plays one run in it, with the decisions loaded before or after. A
        // finding that is to be taken away has to be made first, even in a run that doesn't find
        // it; otherwise the run just leaves it out.
        const auto open = [&](bool finds) -> Design& {
            Design& design = sessions.Open();
            if (isLate)
                sessions.LoadDecisions();
            if (finds || isTakenAway)
                find(design);
            if (!isLate)
                sessions.LoadDecisions();
            if (!finds && isTakenAway) {
                // Comes after the decisions are loaded in either order, so the review has already
                // met its finding when that goes. The 0 tells that the deletion has succeeded.
                EXPECT_EQ(0, design.OnDeleteObject(Uid<DVQ_GoHazardData>(100)));
                design.OnEndLoad();
            }
            return design;
        };

        Design& design = open(true);
        if (hasIdentity)
            PutUnder("identity", design.Get<DVQ_GoHazardData>(100), design);
        design.Get<DVQ_GoHazardData>(100).SetNotes("fine");
        design.Get<DVQ_GoHazardData>(100).SetStatus(EErrorStatus::Approved);
        // Two sessions without the finding show that its review outlasts more than one save while
        // it waits. Two with it show that it is also saved again after its return. The identity
        // was given only once, before these sessions, so it has to come back with the review.
        for (const bool finds : {false, false, true, true}) {
            sessions.Save();
            const auto finding = open(finds).Get<DVQ_GoHazardData>(100);
            EXPECT_EQ(finds, finding.IsValid());
            if (finds) {
                EXPECT_EQ("fine", finding.GetNotes());
                EXPECT_EQ(EErrorStatus::Approved, finding.GetStatus());
                DVQ_ViolationID identity;
                EXPECT_EQ(hasIdentity, finding.GetViolationID(&identity));
            }
        }
    }
}

// Rules are sent under changing UIDs, before or after the decisions, and sometimes not at all. A
// changed parameter and a disabled rule have to be found again each time at the rule of the same
// name.
TEST(Rules, KeepTheParametersThatUsersHaveSet)
{
    const auto send = [](int firstUid) {
        const Call parameters = Calling(&DVQ_InputInterface::OnSetAttributeString, std::int16_t(136),
                                        "<Rule><Any><Parameters><Gap><Value value='0.15'/></Gap>"
                                        "<Length><Value value='5'/></Length></Parameters></Any></Rule>");
        Sessions::Board board = {{Uid<DVQ_GoHazardRule>(firstUid), {Name("All"), Long(29, 1)}}};
        // The group takes the first UID and its rules the three after it, so from 1 on, "Rule 2"
        // has UID 3.
        for (const int i : {1, 2, 3})
            board.push_back({Uid<DVQ_GoHazardRule>(firstUid + i),
                             {Name("Rule " + std::to_string(i)), Parent(board[0].object), parameters, Long(29, 1)}});
        return board;
    };
    const auto described = [](const Design& design) {
        std::string text;
        for (DVQ_GoHazardRule rule; rule.GetNext(&design);)
            text += rule.GetName() + (rule.GetEnabled() == EGeEnabled::EnabledOff ? " off" : "") + ": " +
                    rules::ParametersOf(rule) + "\n";
        return text;
    };
    Sessions sessions;
    const Design& design = sessions.Begin(send(1));
    DVQ_RuleParam gap;
    // The first parameter of "Rule 2", which is the gap; its length stays as sent.
    design.Get<DVQ_GoHazardRule>(3).GetNextRuleParam(&gap);
    gap.SetValue("0.2");
    design.Get<DVQ_GoHazardRule>(4).SetEnabled(EGeEnabled::EnabledOff);
    const std::string decided = described(design);
    EXPECT_EQ("All: \nRule 1: Gap=0.15 Length=5\nRule 2: Gap=0.2 Length=5\nRule 3 off: Gap=0.15 Length=5\n", decided);

    // From 2 on, UID 3 belongs to "Rule 1", so a decision that went by the UID alone would land on
    // the wrong rule. From 11 on, no UID is the same as before.
    for (const int firstUid : {1, 0, 2, 0, 11}) // or not at all
        for (const bool isLate : {true, false}) {
            // Saves what the previous pass has left, so the decisions must also survive the passes
            // without rules, in which they have nothing to apply to.
            sessions.Save();
            const Sessions::Board rules = firstUid ? send(firstUid) : Sessions::Board();
            sessions.Begin(isLate ? Sessions::Board() : rules);
            if (isLate)
                sessions.Receive(rules);
            EXPECT_EQ(firstUid ? decided : "", described(*sessions.design)) << firstUid << isLate;
        }
}
