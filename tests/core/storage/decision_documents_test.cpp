// Documents of what users have decided: loaded twice, loaded one after the other, and saved into the host's own trees.

#include "schema/board/BeoComponent.h"
#include "schema/board/BeoDiffPair.h"
#include "schema/board/BeoDiffPairLink.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoNetClass.h"
#include "schema/board/BeoPin.h"
#include "schema/board/BeoVariant.h"
#include "schema/general/GoAttribute.h"
#include "schema/verification/GoHazardData.h"
#include "schema/verification/GoHazardRule.h"
#include "tests/core/sessions.h"
#include "tests/core/whole/snapshot.h"
#include "tests/schema/documents.h"

using namespace client;
using qor_ns::SYS_String;
using qor_ns::SCL::cStorageTree;
using qor_ns::SCL::iStorageItem;

namespace {

// UIDs count per type, so net 1, component 1 and variant 1 are three different objects. R1 owns
// pin 1, which lies on GND, and the attribute Value. CLK and VCC have no pins. Decide and the
// tests below address all of these by number, so renumbering here changes what they decide on.
const Sessions::Board Layout = {
    {Uid<DVQ_BeoNet>(1), {Name("GND")}},
    {Uid<DVQ_BeoNet>(2), {Name("CLK")}},
    {Uid<DVQ_BeoNet>(3), {Name("VCC")}},
    {Uid<DVQ_BeoComponent>(1), {Name("R1")}},
    {Uid<DVQ_BeoPin>(1), {Name("1"), Parent(Uid<DVQ_BeoComponent>(1)), Parent(Uid<DVQ_BeoNet>(1))}},
    {Uid<DVQ_GoAttribute>(1), {Name("Value"), Parent(Uid<DVQ_BeoComponent>(1))}},
    {Uid<DVQ_BeoVariant>(1), {Name("Ann")}},
    {Uid<DVQ_BeoVariant>(2), {Name("Ben")}},
};
// Both findings have the same name, so a decision on one of them can't be matched by name alone.
// They are kept out of Layout so that a session can begin without them.
const Sessions::Board Verification = {{Uid<DVQ_GoHazardData>(1), {Name("Too close")}},
                                      {Uid<DVQ_GoHazardData>(2), {Name("Too close")}}};

Sessions::Board All()
{
    // Works on a copy, as Layout is also sent alone. The result has 8 + 2 = 10 objects.
    Sessions::Board all = Layout;
    std::ranges::copy(Verification, std::back_inserter(all));
    return all;
}

// Something of each kind: values, a lock, names, relations, notes, and objects that are made and deleted.
void Decide(Design& design)
{
    design.Get<DVQ_BeoNet>(1).SetName("Ground");
    design.Get<DVQ_BeoNet>(2).SetSensitive(true);
    // Locks the very property that the line before has set, so the value and its lock have to come
    // back together.
    design.Get<DVQ_BeoNet>(2).SetLocked(1, &Design::DBUID_BeoNet_Sensitive);
    design.Get<DVQ_BeoNet>(3).Delete();
    DVQ_BeoNetClass fast;
    fast.Create(&design);
    fast.SetName("Fast");
    auto clock = design.Get<DVQ_BeoNet>(2);
    fast.IncludeBeoNet(clock);
    auto component = design.Get<DVQ_BeoComponent>(1);
    DVQ_GoAttribute note;
    note.Create(&design);
    note.SetName("Note");
    component.IncludeGoAttribute(note);
    // This is R1's own Value from the client. R1 is left with the user's Note in its place.
    design.Get<DVQ_GoAttribute>(1).Delete();
    design.Get<DVQ_GoHazardData>(1).SetNotes("fine");
    // Its namesake has just got notes. If the two were mixed up after a load, the wrong one would
    // be gone.
    design.Get<DVQ_GoHazardData>(2).Delete();
    // Ends the changes in the same way as a load, so that a snapshot taken next can be compared
    // with those taken after loads.
    design.OnEndLoad();
}

} // namespace

// What a client sends again is its own from then on. So a host saves the decisions before, and loads them afterwards.
TEST(DecisionDocuments, StayTheSameWhenTheBoardIsReceivedAgainAndAgain)
{
    for (const bool areLasting : {true, false})
        for (const bool isVerified : {true, false}) {
            SCOPED_TRACE(testing::Message() << areLasting << isVerified);
            Sessions sessions(areLasting);
            Decide(sessions.Begin(All()));
            // Taken before the first save, so it shows what users decided and not what a load has
            // made of it.
            const Snapshot decided = SnapshotOf(*sessions.design);
            sessions.Save();
            Design& design = sessions.Begin(isVerified ? All() : Layout); // what is decided on findings may wait
            design.SetLastingUIDs(true);                                  // within a session they always do
            std::string first;
            // HasFailure looks at the whole test, not at this combination. After one failure, the
            // remaining rounds are skipped here and in the later combinations, and only the first
            // report counts.
            for (int round = 1; round <= 10 && !testing::Test::HasFailure(); ++round) {
                cStorageTree tree;
                // The decisions are put aside before the client sends its board again and are
                // loaded back only after that. Saving after Receive would already take the
                // client's values for what was decided.
                design.Save(tree.GetRoot(), true);
                sessions.Receive(isVerified ? All() : Layout);
                design.Load(tree.GetRoot());
                design.OnEndLoad();
                const std::string saved = sessions.Save();
                if (round == 1)
                    first = saved;
                // Each round is compared with the first one, not with the one before, so slow
                // growth or drift over ten rounds shows.
                EXPECT_EQ(first, saved) << "round " << round;
                // Without the findings, the design can't equal the snapshot, which has them. Then
                // only the saved text is compared.
                EXPECT_EQ("", isVerified ? Differences(decided, SnapshotOf(design)) : "") << "round " << round;
            }
        }
}

TEST(DecisionDocuments, AddNothingWhenTheyAreLoadedAgain)
{
    // Loads with all 10 objects there, with the 8 of Layout while the findings are missing, and
    // with none, where every decision has to wait. The size in the trace tells which one failed.
    for (const Sessions::Board& board : {All(), Layout, Sessions::Board()}) {
        SCOPED_TRACE(board.size());
        Sessions sessions(true);
        Decide(sessions.Begin(All()));
        sessions.Save();
        // Begin has loaded the decisions for the first time here, which is why the loop below
        // counts from 2.
        const Snapshot once = SnapshotOf(sessions.Begin(board));
        const std::string saved = sessions.Save();
        for (int load = 2; load < 5; ++load) {
            sessions.LoadDecisions();
            // Compares the design before saving and the text after it: a doubled object could show
            // in one and not in the other.
            EXPECT_EQ("", Differences(once, SnapshotOf(*sessions.design)));
            EXPECT_EQ(saved, sessions.Save());
        }
    }
}

TEST(DecisionDocuments, FindWhatTheyHaveMadeAgainAfterItWasSavedUnderAnotherName)
{
    Sessions sessions;
    DVQ_BeoNetClass made;
    made.Create(&sessions.Begin());
    made.SetName("Fast");
    sessions.Save();
    // Points the handle to the class that the decisions have made in the new session. It is
    // asserted because the rest works on this handle.
    ASSERT_TRUE(made.GetByName(&sessions.Begin(), "Fast"));
    made.SetName("Slow");
    const cStorageTree design;
    // Goes into a tree of its own, so the decisions on disk still say Fast when they are loaded
    // next. The design has then been saved as Slow, while its decisions know only the former name.
    sessions.design->Save(design.GetRoot(), false);
    sessions.LoadDecisions();
    // The handle still refers to the same object, so its name shows that the load found it and
    // didn't make a second class beside it. The count tells the same.
    EXPECT_EQ("Fast", made.GetName());
    EXPECT_EQ(1, sessions.design->GetCount(&Design::DBUID_BeoNetClass));
}

TEST(DecisionDocuments, MakeNothingForWhatAnotherOneDeletes)
{
    const cStorageTree noted, deleted;
    Sessions first, second, both;
    DVQ_GoAttribute note;
    note.Create(&first.Begin(All()));
    note.SetName("Note");
    // The note exists only on R1, which the second user deletes.
    first.design->Get<DVQ_BeoComponent>(1).IncludeGoAttribute(note);
    first.design->Save(noted.GetRoot(), true);
    second.Begin(All()).Get<DVQ_BeoComponent>(1).Delete();
    second.design->Save(deleted.GetRoot(), true);
    both.Open();
    // Both are loaded before there is any board, first the note and then the deletion. R1 comes
    // only afterwards, so the note mustn't appear, neither on R1 nor alone.
    for (const cStorageTree* document : {&noted, &deleted})
        both.design->Load(document->GetRoot());
    both.Receive(All());
    EXPECT_FALSE(both.design->Get<DVQ_BeoComponent>(1).IsValid());
    EXPECT_FALSE(note.GetByName(both.design.get(), "Note"));
}

TEST(DecisionDocuments, OfTwoTheLaterReplacesOnlyWhatItTells)
{
    // Lets one user decide in a session of his own and returns only the tree, which outlives that
    // session. Both users thus start from the same board and know nothing of each other.
    const auto decided = [](auto decide) {
        auto tree = std::make_unique<cStorageTree>();
        Sessions sessions;
        decide(sessions.Begin(All()));
        sessions.design->Save(tree->GetRoot(), true);
        return tree;
    };
    const auto putInto = [](Design& design, int variant) {
        auto component = design.Get<DVQ_BeoComponent>(1);
        design.Get<DVQ_BeoVariant>(variant).IncludeBeoComponent(component);
    };
    // Ann and Ben disagree on two things: the variant of R1 and the class name of net 2. On
    // finding 1 they set different properties, and the rest only one of them mentions.
    const auto ann = decided([&](Design& design) {
        putInto(design, 1);
        design.Get<DVQ_GoHazardData>(1).SetNotes("by Ann");
        design.Get<DVQ_BeoNet>(1).SetSensitive(true);
        design.Get<DVQ_BeoNet>(2).SetNetClassName("Ann's");
        design.Get<DVQ_BeoNet>(2).SetNoisy(true);
    });
    const auto ben = decided([&](Design& design) {
        putInto(design, 2);
        design.Get<DVQ_GoHazardData>(1).SetRank(7);
        design.Get<DVQ_BeoNet>(3).SetSensitive(true);
        design.Get<DVQ_BeoNet>(2).SetNetClassName("Ben's");
    });
    // The moment when the client's board arrives: before both documents, after them but without a
    // call of OnEndLoad in between, after that call, or only in the next session.
    enum { BeforeTheLoads, BeforeTheEnd, AfterTheLoads, NextSession };
    for (const int received : {BeforeTheLoads, BeforeTheEnd, AfterTheLoads, NextSession}) {
        SCOPED_TRACE(received);
        Sessions sessions;
        Design& first = sessions.Open();
        if (received == BeforeTheLoads)
            sessions.Receive(All());
        first.Load(ann->GetRoot());
        first.Load(ben->GetRoot());
        if (received != BeforeTheEnd)
            first.OnEndLoad();
        // No board has come in the first session, so the decisions of both have to survive a save
        // while they are still waiting.
        if (received == NextSession) {
            sessions.Save();
            sessions.Begin(All());
        } else if (received != BeforeTheLoads)
            sessions.Receive(All());
        // Begin may have started another session, so the design is fetched again instead of using
        // the reference from Open.
        const Design& design = *sessions.design;
        EXPECT_EQ("by Ann", design.Get<DVQ_GoHazardData>(1).GetNotes());
        EXPECT_EQ(7, design.Get<DVQ_GoHazardData>(1).GetRank());
        EXPECT_TRUE(design.Get<DVQ_BeoNet>(1).IsSensitive());
        EXPECT_TRUE(design.Get<DVQ_BeoNet>(3).IsSensitive());
        EXPECT_EQ("Ben's", design.Get<DVQ_BeoNet>(2).GetNetClassName());
        // Ben's variant replaces Ann's: R1 leaves variant 1 and is in variant 2 only. What Ben
        // says nothing about, such as Ann's notes or the noisy net 2, stays.
        EXPECT_EQ(0, design.Get<DVQ_BeoVariant>(1).GetBeoComponentCount());
        EXPECT_EQ(1, design.Get<DVQ_BeoVariant>(2).GetBeoComponentCount());
        EXPECT_TRUE(design.Get<DVQ_BeoNet>(2).IsNoisy());
    }
}

TEST(DecisionDocuments, LeaveInListsWhatClientsHavePutInSinceAndWhatIsThereAlready)
{
    Sessions::Board board = All();
    board.push_back({Uid<DVQ_BeoDiffPair>(1), {Name("USB")}});
    Sessions sessions;
    Design& design = sessions.Begin(board);
    auto component = design.Get<DVQ_BeoComponent>(1);
    design.Get<DVQ_BeoVariant>(1).IncludeBeoComponent(component);
    auto net = design.Get<DVQ_BeoNet>(1);
    DVQ_BeoDiffPairLink link;
    design.Get<DVQ_BeoDiffPair>(1).IncludeBeoNet(net, &link);
    const cStorageTree decisions;
    design.Save(decisions.GetRoot(), true);
    // The client puts R1 into variant 2 after the decisions were saved, which know only variant 1.
    // Loading them has to add to the lists and not reset them, so both variants count one
    // component in the end.
    sessions.Receive({{Uid<DVQ_BeoVariant>(2), {Child(Uid<DVQ_BeoComponent>(1))}}});
    design.Load(decisions.GetRoot());
    design.OnEndLoad();
    for (const int variant : {1, 2})
        EXPECT_EQ(1, design.Get<DVQ_BeoVariant>(variant).GetBeoComponentCount()) << variant;
    // The net was in the pair all the time. A load that took it out and put it in again would have
    // made another link and left this handle invalid.
    EXPECT_TRUE(link.IsValid());
}

namespace {

// Turns pairs of UID and name into rules, in the given order. Names may repeat, since only UIDs
// have to differ within a board.
Sessions::Board Rules(const std::vector<std::pair<int, const char*>>& all)
{
    Sessions::Board board;
    for (const auto& [uid, name] : all)
        board.push_back({Uid<DVQ_GoHazardRule>(uid), {Name(name)}});
    return board;
}

} // namespace

// Where UIDs don't last, they count only while all rules have the same.
TEST(DecisionDocuments, OfTwoTheLaterReplacesNothingThatWaitsForANamesake)
{
    // UID 2 is the second rule in one board and the first in the other. All four have the same
    // name.
    const auto both = Rules({{1, "Clearance"}, {2, "Clearance"}}), others = Rules({{2, "Clearance"}, {3, "Clearance"}});
    // A party decides on the board in "then", and its decision has to show on the board in
    // "later".
    struct Party {
        const char* name;
        int uid;
        Sessions::Board then, later;
    };
    // In the first case UIDs don't last: rule 2 of {1, 2} isn't rule 2 of {2, 3}, so each author
    // must return only with his own set. In the second they last: Ann knew only rule 1 and Ben
    // only rule 2, yet both authors must show once both rules are there.
    const struct {
        bool areUIDsLasting;
        Party parties[2];
    } cases[] = {
        {false, {{"Ann", 2, both, both}, {"Ben", 2, others, others}}},
        {true, {{"Ann", 1, Rules({{1, "Clearance"}}), both}, {"Ben", 2, Rules({{2, "Clearance"}}), both}}},
    };
    for (const auto& [areUIDsLasting, parties] : cases) {
        Sessions common(areUIDsLasting);
        for (const auto& [name, uid, then, later] : parties) {
            Sessions sessions(areUIDsLasting);
            sessions.Begin(then).Get<DVQ_GoHazardRule>(uid).SetAuthor(name);
            const cStorageTree document;
            sessions.design->Save(document.GetRoot(), true);
            // Loaded without a board, so the decision has to wait. Saving after each party lets
            // Ben's document meet Ann's waiting decision in a later session, which it must not
            // replace.
            common.Begin().Load(document.GetRoot());
            common.Save();
        }
        for (const auto& [name, uid, then, later] : parties)
            EXPECT_EQ(SYS_String(name), common.Begin(later).Get<DVQ_GoHazardRule>(uid).GetAuthor()) << areUIDsLasting;
    }
}

TEST(DecisionDocuments, TellOfADeletionOnceHoweverOftenTheyAreLoaded)
{
    const auto rules = Rules({{1, "Clearance"}, {2, "Width"}});
    Sessions sessions;
    sessions.Begin(rules).Get<DVQ_GoHazardRule>(1).Delete();
    const std::string saved = sessions.Save();
    sessions.Begin(rules);
    // Begin has loaded the deletion once. The first pass checks the text after that, the second
    // after one more load.
    for (int load = 1; load < 3; ++load) {
        EXPECT_EQ(saved, sessions.Save());
        sessions.LoadDecisions();
    }
}

// A file lacks what users have deleted, so it alone can't tell that the UIDs are still the same.
TEST(DecisionDocuments, FromAFileTellNamesakesApartAsTheirClientNumbersThem)
{
    const auto rules = Rules({{1, "Clearance"}, {2, "Clearance"}, {3, "Width"}});
    Sessions sessions;
    sessions.Begin(rules).Get<DVQ_GoHazardRule>(3).Delete();
    sessions.Save();
    // Deciding on the second namesake takes both of them from the file. Width is deleted and no
    // longer there, so the file has two rules where the client has three.
    sessions.BeginFromFiles().Get<DVQ_GoHazardRule>(2).SetAuthor("mine");
    sessions.Save();
    EXPECT_EQ("mine", sessions.Begin(rules).Get<DVQ_GoHazardRule>(2).GetAuthor());
}

TEST(DecisionDocuments, AreSavedBelowAnyItemAndOverFormerOnes)
{
    const Folder folder;
    Sessions sessions;
    Design& design = sessions.Begin(All());
    // Loads the item into a session that has no decisions of its own, so both values can come only
    // from there. Three nets mean that none was made twice. A failed assertion leaves just this
    // lambda.
    const auto expectBoth = [](iStorageItem* item) {
        ASSERT_TRUE(item);
        Sessions next;
        next.Begin(All());
        next.design->Load(item);
        next.design->OnEndLoad();
        EXPECT_TRUE(next.design->Get<DVQ_BeoNet>(1).IsSensitive());
        EXPECT_TRUE(next.design->Get<DVQ_BeoNet>(2).IsSensitive());
        EXPECT_EQ(3, next.design->GetCount(&Design::DBUID_BeoNet));
    };

    cStorageTree project;
    project.GetRoot()->GetChild("Window", true)->SetIntAttribute("width", 800);
    design.Get<DVQ_BeoNet>(1).SetSensitive(true);
    design.Get<DVQ_BeoNet>(2).SetSensitive(true);
    // The second save meets the item that the first one has filled. It must neither double the
    // entries nor touch Window beside it.
    for (int save = 0; save < 2; ++save)
        design.Save(project.GetRoot()->GetChild("Decisions", true), true);
    ASSERT_TRUE(project.Save(folder / "project.xml") && project.Load(folder / "project.xml"));
    EXPECT_EQ(800, project.GetRoot()->GetChild("Window")->GetIntAttribute("width"));
    expectBoth(project.GetRoot()->GetChild("Decisions"));

    cStorageTree yesterday, today;
    design.Get<DVQ_BeoNet>(2).SetSensitive(false);
    // Takes back the mark as well as the value, so that yesterday's document tells of net 1 only
    // and net 2 is new in today's.
    design.Get<DVQ_BeoNet>(2).SetModified(0, &Design::DBUID_BeoNet_Sensitive);
    design.Save(yesterday.GetRoot(), true);
    ASSERT_TRUE(yesterday.Save(folder / "yesterday.xml") && today.Inherit(folder / "yesterday.xml"));
    design.Get<DVQ_BeoNet>(2).SetSensitive(true);
    design.Save(today.GetRoot(), true);
    ASSERT_TRUE(today.Save(folder / "today.xml") && today.Load(folder / "today.xml"));
    expectBoth(today.GetRoot());
}

// A window may save, too, or fail.
// One of them throws, the other one saves.
TEST(DecisionDocuments, AreLoadedAsAWholeWhateverListenersDo)
{
    // Runs its deed on each event. The deed has to be set before the first event, as calling an
    // empty std::function throws.
    struct Window : qor_ns::SCL::tListener<qor_ns::SCL::iListener> {
        void OnEvent(int, void*, void*) override { deed(); }
        std::function<void()> deed;
    };
    const auto saved = [](Design& design, cStorageTree& tree) {
        design.Save(tree.GetRoot(), true);
        return documents::Read(*tree.GetRoot(), std::regex(""));
    };
    Sessions first;
    Design& decided = first.Begin(All());
    decided.Get<DVQ_BeoNet>(1).SetName("Ground");
    for (const int uid : {1, 2, 3})
        decided.Get<DVQ_BeoNet>(uid).SetSensitive(true);
    cStorageTree decisions;
    const documents::Lines expected = saved(decided, decisions);

    for (const bool throws : {true, false}) {
        Sessions sessions;
        Design& design = sessions.Begin(All());
        DVQ_BeoNet::Collection nets(&design, true);
        Window window;
        nets.AddListener(&window);
        bool hasActed = false;
        window.deed = [&] {
            // Sets the flag before anything else, so the window acts on the first event only,
            // while decisions on the other nets may still be outstanding.
            if (std::exchange(hasActed, true))
                return;
            if (throws)
                throw 1;
            cStorageTree tree;
            // Saved in the middle of the load, the document must already be whole: what isn't
            // applied yet counts too.
            EXPECT_EQ(expected, saved(design, tree));
        };
        try {
            // Whether the exception gets through Load is left open; either way is accepted. An
            // exception that isn't an int would still fail the test.
            design.Load(decisions.GetRoot());
        } catch (int) {
        }
        EXPECT_TRUE(hasActed);
        cStorageTree tree;
        EXPECT_EQ(expected, saved(design, tree));
    }
}

TEST(DecisionDocuments, MakeNothingOfTypesThatNoLoadReads)
{
    Sessions sessions;
    const cStorageTree tree;
    tree.GetRoot()->SetIntAttribute("changes", 1);
    // Built by hand: one trace named T with a width. Loading has to pass over it without making a
    // trace.
    tree.GetRoot()
        ->GetChild("BeoTrace", true)
        ->GetChild("T", true)
        ->GetChild("Width", true)
        ->SetIntAttribute("value", 1);
    Design& design = sessions.Begin(All());
    design.Load(tree.GetRoot());
    design.OnEndLoad();
    EXPECT_EQ(0, design.GetCount(&Design::DBUID_BeoTrace));
}
