// What users have deleted, and what they have put in its place.

#include "schema/board/AssemblyVariant.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoLayer.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoNetClass.h"
#include "schema/board/BeoPin.h"
#include "schema/board/BeoVariant.h"
#include "schema/board/BeoVia.h"
#include "schema/common/any_handle.h"
#include "schema/general/GoAttribute.h"
#include "schema/schematic/FeoSheet.h"
#include "schema/schematic/FeoSymbolInstance.h"
#include "schema/verification/GoHazardRule.h"
#include "tests/core/sessions.h"
#include "tests/core/whole/snapshot.h"

using namespace client;

namespace {

// Two of each, which belong to each other.
Sessions::Board SmallDesign()
{
    // Makes 24 objects, 12 for each i. Names of symbols repeat across sheets: symbols 11 and 21
    // are both I1, one on Sheet 1 and one on Sheet 2. So a symbol's name tells it only together
    // with its sheet.
    Sessions::Board board;
    for (const int i : {1, 2}) {
        const auto called = [&](const char* stem) { return Name(stem + std::to_string(i)); };
        const DVQ_UID component = Uid<DVQ_BeoComponent>(i), net = Uid<DVQ_BeoNet>(i), sheet = Uid<DVQ_FeoSheet>(i);
        board.push_back({Uid<DVQ_BeoNetClass>(i), {called("Class ")}});
        board.push_back({net, {called("N")}});
        board.push_back({component, {called("R")}});
        board.push_back({Uid<DVQ_GoAttribute>(i), {Name("Value"), Parent(component)}});
        board.push_back({Uid<DVQ_GoHazardRule>(i), {called("Rule ")}});
        board.push_back({sheet, {called("Sheet ")}});
        for (const int j : {1, 2}) {
            // Pins, their attributes and symbols get 11, 12, 21 and 22: the first digit is the
            // owner, the second the place within it. Attributes 1 and 2 belong to the components,
            // so the numbers don't collide.
            const int uid = 10 * i + j;
            const std::string number = std::to_string(j);
            board.push_back({Uid<DVQ_BeoPin>(uid), {Name(number), Parent(component), Parent(net)}});
            board.push_back({Uid<DVQ_GoAttribute>(uid), {Name("Swap"), Parent(Uid<DVQ_BeoPin>(uid))}});
            board.push_back({Uid<DVQ_FeoSymbolInstance>(uid), {Name("I" + number), Parent(sheet)}});
        }
    }
    return board;
}

// They have no names, so only their UIDs tell them apart.
Sessions::Board Vias(const std::vector<int>& uids)
{
    Sessions::Board board;
    for (const int uid : uids)
        board.push_back({Uid<DVQ_BeoVia>(uid)});
    return board;
}

// All have one name, so only the UIDs and the number of rules can tell which one a decision means.
Sessions::Board Namesakes(const std::vector<int>& uids)
{
    Sessions::Board board;
    for (const int uid : uids)
        board.push_back({Uid<DVQ_GoHazardRule>(uid), {Name("Spacing")}});
    return board;
}

// Makes an object as a user would, without any UID from a client. It has no owner yet; callers
// include it where it belongs.
template <class T> T Make(const Design& design, const char* name)
{
    T object;
    object.Create(&design);
    object.SetName(name);
    return object;
}

template <class T> void Delete(const Design& design, std::int64_t uid)
{
    design.Get<T>(uid).Delete();
}

// A user has made it in the session before.
void DeleteOwnClass(Sessions& sessions)
{
    // Leaves the deletion unsaved in a session from files, so callers choose which file learns of
    // it. The assertion leaves only this function, not the calling test.
    Make<DVQ_BeoNetClass>(sessions.Begin(SmallDesign()), "Mine");
    sessions.Save();
    DVQ_BeoNetClass own;
    ASSERT_TRUE(own.GetByName(&sessions.BeginFromFiles(), "Mine"));
    own.Delete();
}

// The state without any decision, taken in a session of its own. Tests compare with it to show
// that nothing is left of a decision.
Snapshot Undecided()
{
    Sessions sessions;
    return SnapshotOf(sessions.Begin(SmallDesign()));
}

} // namespace

TEST(DeletedObjects, AreReplacedByOthersOfTheirNamesOnce)
{
    const struct {
        const char* what;
        // Plain function pointers, so the lambdas below can't capture anything and get all they
        // need from the design.
        void (*replace)(const Design& design);
    } cases[] = {
        {"a net",
         [](const Design& design) {
             Delete<DVQ_BeoNet>(design, 1);
             Make<DVQ_BeoNet>(design, "N1").SetSensitive(true);
         }},
        {"an attribute",
         [](const Design& design) {
             Delete<DVQ_GoAttribute>(design, 1);
             auto mine = Make<DVQ_GoAttribute>(design, "Value");
             mine.SetValue("mine");
             design.Get<DVQ_BeoComponent>(1).IncludeGoAttribute(mine);
         }},
        {"a symbol, by one from another sheet",
         [](const Design& design) {
             // Symbol 21 has the same name, I1, but comes from Sheet 2. Once it is on Sheet 1, it
             // has the full path of the deleted one.
             Delete<DVQ_FeoSymbolInstance>(design, 11);
             auto moved = design.Get<DVQ_FeoSymbolInstance>(21);
             design.Get<DVQ_FeoSheet>(1).IncludeFeoSymbolInstance(moved);
         }},
        {"a net, by one that gets its name",
         [](const Design& design) {
             Delete<DVQ_BeoNet>(design, 1);
             // Here nothing is made: a client's net with another UID takes over the name of the
             // deleted one.
             design.Get<DVQ_BeoNet>(2).SetName("N1");
         }},
    };
    for (const auto& [what, replace] : cases)
        for (const bool areLasting : {true, false}) {
            SCOPED_TRACE(std::string(what) + (areLasting ? ", lasting UIDs" : ""));
            Sessions sessions(areLasting);
            replace(sessions.Begin(SmallDesign()));
            sessions.design->OnEndLoad();
            // Both sides of the comparison go through Filed, so sessions begun by clients and from
            // files can share one baseline.
            const Snapshot left = Filed(SnapshotOf(*sessions.design));
            sessions.Save();
            // Sessions 2 to 6: two in which clients send all again, two from files only, and one
            // with clients again. The last shows whether the files have kept the deletion and its
            // replacement apart.
            for (int session = 2; const bool isFromFiles : {false, false, true, true, false}) {
                const Design& design = isFromFiles ? sessions.BeginFromFiles() : sessions.Begin(SmallDesign());
                const std::string differences = Differences(left, Filed(SnapshotOf(design)));
                EXPECT_EQ("", differences) << "session " << session << (isFromFiles ? ", from the files" : "");
                // Each session builds on what the one before has saved, so after a difference the
                // later ones would only repeat it.
                if (!differences.empty())
                    break;
                sessions.Save();
                ++session;
            }
        }
}

TEST(DeletedObjects, AreThereAgainAsClientsSendThemOnceThatIsTakenBack)
{
    const Snapshot undecided = Undecided();
    for (const bool areLasting : {true, false})
        for (const int decidedIn : {0, 1, 2}) { // or never
            SCOPED_TRACE(testing::Message() << areLasting << ", decided in session " << decidedIn);
            Sessions sessions(areLasting);
            for (int session = 1; session <= 5; ++session) {
                Design& design = sessions.Begin(SmallDesign());
                const auto component = design.Get<DVQ_BeoComponent>(1);
                if (session == decidedIn) {
                    design.Get<DVQ_BeoPin>(11).SetPackageDelay(5);
                    design.Get<DVQ_GoAttribute>(1).SetValue("22k");
                }
                if (session == 2) {
                    // Takes pins 11 and 12 along, which leaves 2 of the 4 pins in sessions 3 and
                    // 4.
                    design.Get<DVQ_BeoComponent>(1).Delete();
                    design.OnEndLoad();
                } else if (session == 3 || session == 4) {
                    EXPECT_FALSE(component.IsValid());
                    EXPECT_EQ(2, design.GetCount(&Design::DBUID_BeoPin));
                }
                // With false, RegisterDeletion takes a deletion back, given by type and path. The
                // component is checked as missing before that and is expected only in session 5.
                if (session == 4)
                    design.RegisterDeletion("BeoComponent", "R1", false);
                sessions.Save();
            }
            // Nothing but the client's state may return: the package delay and the 22k went with
            // the deletion and stay gone.
            EXPECT_EQ("", Differences(undecided, SnapshotOf(*sessions.design)));
        }
}

// A client that gives it something only names it.
TEST(DeletedObjects, LeaveTheirNamesToTheirReplacementsAlsoOnceThatIsTakenBack)
{
    Sessions sessions;
    Design& design = sessions.Begin(SmallDesign());
    Delete<DVQ_FeoSheet>(design, 1);
    Make<DVQ_FeoSheet>(design, "Sheet 1");
    design.RegisterDeletion("FeoSheet", "Sheet 1", false);
    // The client mentions the sheet only by UID, as the parent of a new symbol, and doesn't send
    // its name. That alone mustn't give Sheet 1 back its name while the user's sheet has it.
    sessions.Receive({{Uid<DVQ_FeoSymbolInstance>(13), {Name("I3"), Parent(Uid<DVQ_FeoSheet>(1))}}});
    sessions.Save();
    // The client's two sheets and the user's own one, which isn't merged with the one that came
    // back.
    EXPECT_EQ(3, sessions.Begin(SmallDesign()).GetCount(DVQ_FeoSheet::Facts.id));
}

TEST(DeletedObjects, StayAwayWhenThatIsDecidedAnewAfterItWasTakenBack)
{
    const DVQ_UID component = Uid<DVQ_BeoComponent>(1);
    // The deletion is decided anew in two ways: by loading the file that still has it, or by
    // deleting the component once more after the client has sent it.
    for (const bool isLoaded : {true, false}) {
        Sessions sessions;
        Delete<DVQ_BeoComponent>(sessions.Begin(SmallDesign()), 1);
        sessions.Save();
        Design& design = sessions.Begin();
        design.RegisterDeletion("BeoComponent", "R1", false);
        if (isLoaded) {
            sessions.LoadDecisions();
        } else {
            design.Receive({component, {Name("R1")}});
            Delete<DVQ_BeoComponent>(design, 1);
            // The client takes the component away as well, so at the save only the decision itself
            // can tell of it.
            EXPECT_NE(0, design.OnDeleteObject(component));
        }
        sessions.Save();
        EXPECT_FALSE(sessions.Begin(SmallDesign()).Get<DVQ_BeoComponent>(1).IsValid()) << isLoaded;
    }
}

// Of two symbols with one name, nothing tells which one is left.
TEST(DeletedObjects, AreTakenBackByTheirPathsWithoutAnyOtherDecision)
{
    Sessions::Board board = SmallDesign();
    for (const int i : {1, 2}) {
        board.push_back({Uid<DVQ_BeoVia>(i)});
        // SmallDesign has attributes 11 and 12 already, on pins 11 and 12. These later entries for
        // the same UIDs name the vias as owners.
        board.push_back({Uid<DVQ_GoAttribute>(10 + i), {Name("Value"), Parent(Uid<DVQ_BeoVia>(i))}});
    }
    // A path has the name first, then the owner's type and the owner's path, each on a new line. A
    // via has no name, so its path is an empty line and its UID. For attribute 11 that gives
    // "Value", "BeoVia", an empty line and "1".
    const struct {
        const sdb::TypeFacts& type;
        int uid;
        const char* path;
    } cases[] = {{DVQ_BeoVia::Facts, 1, "\n1"},
                 {DVQ_GoAttribute::Facts, 11, "Value\nBeoVia\n\n1"},
                 {DVQ_GoAttribute::Facts, 1, "Value\nBeoComponent\nR1"},
                 {DVQ_FeoSymbolInstance::Facts, 11, "I1\nFeoSheet\nSheet 1"}};
    // That all is missing can be tried only in a later session, since the deletion is otherwise
    // taken back in the session that made it.
    for (const auto& [type, uid, path] : cases)
        for (const bool isLater : {false, true})
            for (const bool isMissing : {false, isLater}) {
                SCOPED_TRACE(testing::Message() << path << (isLater ? ", in the next session" : ", at once")
                                                << (isMissing ? ", in which all is missing" : ""));
                Sessions sessions;
                sessions.Begin(board).Get<DVQ_BeoVia>(2).SetPadStackName("decided"); // only the UID tells which
                // The type is known only at run time here, so the object is deleted through a
                // handle that gets its facts as an argument.
                sdb::AnyHandle(type, sessions.design->GetObject()->GetByUID(type.id, uid)).Delete();
                if (isLater) {
                    sessions.Save();
                    sessions.Begin(isMissing ? Sessions::Board() : board);
                    EXPECT_FALSE(sessions.design->GetObject()->GetByUID(type.id, uid));
                }
                sessions.design->RegisterDeletion(type.id->key, path, false);
                sessions.Save();
                // The object has to be back under its own UID, and the decision on via 2 must not
                // have moved to via 1 meanwhile.
                EXPECT_TRUE(sessions.Begin(board).GetObject()->GetByUID(type.id, uid));
                EXPECT_EQ("decided", sessions.design->Get<DVQ_BeoVia>(2).GetPadStackName());
            }
}

TEST(DeletedObjects, OfOnePathAreAllTakenBackByIt)
{
    const DVQ_UID sheet = Uid<DVQ_FeoSheet>(1);
    Sessions::Board board = {{sheet, {Name("Sheet")}}};
    for (const int uid : {1, 2, 3})
        board.push_back({Uid<DVQ_FeoSymbolInstance>(uid), {Name("I1"), Parent(sheet)}});
    Sessions sessions;
    sessions.Begin(board);
    // Both have the same path as symbol 3, which stays. The path can't tell which deletion is
    // meant, so both are taken back and all 3 are there.
    for (const int uid : {1, 2})
        Delete<DVQ_FeoSymbolInstance>(*sessions.design, uid);
    sessions.design->RegisterDeletion("FeoSymbolInstance", "I1\nFeoSheet\nSheet", false);
    sessions.Save();
    EXPECT_EQ(3, sessions.Begin(board).GetCount(&Design::DBUID_FeoSymbolInstance));
}

TEST(DeletedObjects, AreKnownToHaveHadNamesakesAlsoWithinADeletedOwner)
{
    const auto sheet = [](const std::vector<int>& symbols) {
        Sessions::Board board = {{Uid<DVQ_FeoSheet>(1), {Name("Sheet")}}};
        for (const int uid : symbols)
            board.push_back({Uid<DVQ_FeoSymbolInstance>(uid), {Name("I1"), Parent(Uid<DVQ_FeoSheet>(1))}});
        return board;
    };
    Sessions sessions;
    const Design& design = sessions.Begin(sheet({1, 2}));
    // Deleted before its sheet, while its namesake goes only along with the sheet. The record has
    // to keep that there were two.
    Delete<DVQ_FeoSymbolInstance>(design, 1);
    Delete<DVQ_FeoSheet>(design, 1);
    sessions.Save();
    // Sent alone, the symbol may be the deleted one or its namesake, so it stays. Only with both
    // there again, as in the next line, is UID 1 known to be the deleted one.
    EXPECT_TRUE(sessions.Begin(sheet({1})).Get<DVQ_FeoSymbolInstance>(1).IsValid());
    EXPECT_FALSE(sessions.Begin(sheet({1, 2})).Get<DVQ_FeoSymbolInstance>(1).IsValid());
}

TEST(DeletedObjects, StayAwayWhenWhatTheyBelongedToIsPartOfTheNextOne)
{
    const DVQ_UID component = Uid<DVQ_BeoComponent>(1), pin = Uid<DVQ_BeoPin>(1);
    // Each session passes another UID for the attribute, so it can be recognised only by its name
    // and by what it belongs to: Value on pin 1 of R1.
    const auto board = [&](int attribute) -> Sessions::Board {
        return {{component, {Name("R1")}},
                {pin, {Name("1"), Parent(component)}},
                {Uid<DVQ_GoAttribute>(attribute), {Name("Value"), Parent(pin)}}};
    };
    for (const bool isPinTakenAway : {true, false}) {
        Sessions sessions;
        Delete<DVQ_GoAttribute>(sessions.Begin(board(1)), 1);
        Delete<DVQ_BeoComponent>(*sessions.design, 1);
        // Saves the two nested deletions once after the load has been ended and once directly, as
        // the pin may still be there in the second case.
        if (isPinTakenAway)
            sessions.design->OnEndLoad();
        sessions.Save();
        EXPECT_EQ(0, sessions.Begin(board(2)).GetCount(&Design::DBUID_GoAttribute));
        // Takes back only the deletion of R1. The attribute was deleted on its own before, so in
        // the next session the pin returns and the attribute doesn't.
        sessions.design->RegisterDeletion("BeoComponent", "R1", false);
        sessions.Save();
        EXPECT_EQ(1, sessions.Begin(board(3)).GetCount(&Design::DBUID_BeoPin));
        EXPECT_EQ(0, sessions.design->GetCount(&Design::DBUID_GoAttribute));
    }
}

TEST(DeletedObjects, StayAwayWhenTheirClientHasRenamedWhatTheyBelongTo)
{
    const DVQ_UID component = Uid<DVQ_BeoComponent>(1);
    const Sessions::Board renamed = {{component, {Name("R9")}},
                                     {Uid<DVQ_BeoPin>(11), {Name("1"), Parent(component)}},
                                     {Uid<DVQ_BeoPin>(12), {Name("2"), Parent(component)}}};
    for (const bool isDeletedLater : {true, false}) {
        Sessions sessions;
        Delete<DVQ_BeoPin>(sessions.Begin(SmallDesign()), 12);
        // Only the component's new name arrives, after pin 2 was deleted under R1. The deletion of
        // the pin has to follow to R9.
        sessions.Receive({renamed.front()});
        if (isDeletedLater)
            Delete<DVQ_BeoComponent>(*sessions.design, 1);
        sessions.Save();
        sessions.Begin(renamed);
        if (isDeletedLater) {
            // The component was deleted under its new name, so R9 is what takes that back. The
            // pin's own deletion isn't touched by it, and one of the two pins is left.
            sessions.design->RegisterDeletion("BeoComponent", "R9", false);
            sessions.Save();
            sessions.Begin(renamed);
        }
        EXPECT_EQ(1, sessions.design->GetCount(&Design::DBUID_BeoPin));
        // A pin's path is the component's name, a dot and the pin's name. It has to contain R9
        // now, although the deletion was made when the component was still R1.
        sessions.design->RegisterDeletion("BeoPin", "R9.2", false);
        sessions.Save();
        EXPECT_EQ(2, sessions.Begin(renamed).GetCount(&Design::DBUID_BeoPin));
    }
}

// Without pins, a component is taken away again at the end of the load.
TEST(DeletedObjects, StayAwayUnderTheNameThatTheirClientHasGivenThemSince)
{
    const DVQ_UID net = Uid<DVQ_BeoNet>(1), component = Uid<DVQ_BeoComponent>(1);
    Sessions::Board renamed = {{net, {Name("GND")}}, {component, {Name("R9")}}};
    Sessions sessions;
    Delete<DVQ_BeoNet>(sessions.Begin(SmallDesign()), 1);
    Delete<DVQ_BeoComponent>(*sessions.design, 1);
    sessions.Receive(renamed);
    // What a client sends after a deletion is there again for the rest of the session. The next
    // session has to keep it away, though under GND instead of N1.
    EXPECT_TRUE(sessions.design->Get<DVQ_BeoNet>(1).IsValid());
    sessions.Save();
    // With a pin, the component would stay at the end of the load. So if it is missing now, the
    // deletion is the reason.
    renamed.push_back({Uid<DVQ_BeoPin>(11), {Name("1"), Parent(component)}});
    EXPECT_FALSE(sessions.Begin(renamed).Get<DVQ_BeoNet>(1).IsValid());
    EXPECT_FALSE(sessions.design->Get<DVQ_BeoComponent>(1).IsValid());
}

TEST(DeletedObjects, AreKnownToHaveHadNamesakesAlsoAfterSessionsFromFiles)
{
    Sessions sessions;
    sessions.Begin(Namesakes({1, 2})).Get<DVQ_GoHazardRule>(1).SetAuthor("mine");
    Delete<DVQ_GoHazardRule>(*sessions.design, 2);
    // Each file has only the rule that is left. Three such sessions in a row must not make the
    // decisions forget that there were two.
    for (int session = 0; session < 3; ++session) {
        sessions.Save();
        EXPECT_EQ("mine", sessions.BeginFromFiles().Get<DVQ_GoHazardRule>(1).GetAuthor());
    }
    sessions.Save();
    EXPECT_EQ("", sessions.Begin(Namesakes({3})).Get<DVQ_GoHazardRule>(3).GetAuthor()); // it may be either
    sessions.Save();
    // The decision wasn't given to rule 3 and wasn't lost either: it has waited until both UIDs
    // are back. Rule 2 stays deleted, hence the count of 1.
    EXPECT_EQ("mine", sessions.Begin(Namesakes({1, 2})).Get<DVQ_GoHazardRule>(1).GetAuthor());
    EXPECT_EQ(1, sessions.design->GetCount(&Design::DBUID_GoHazardRule));
}

TEST(DeletedObjects, AreTakenForNoOtherWhenTheirNamesakesWereDeletedBeforeAFile)
{
    Sessions sessions;
    sessions.Begin(Namesakes({1, 2}));
    Delete<DVQ_GoHazardRule>(*sessions.design, 1);
    sessions.Save();
    // The file had just this one, as its namesake was deleted before. Both deletions still have to
    // remember that they were two of one name.
    Delete<DVQ_GoHazardRule>(sessions.BeginFromFiles(), 2);
    sessions.Save();
    // Rule 3 may be a new one, as neither of the deleted UIDs is sent. It is left alone.
    EXPECT_EQ(1, sessions.Begin(Namesakes({3})).GetCount(&Design::DBUID_GoHazardRule));
}

// What waits still tells how clients numbered them before.
TEST(DeletedObjects, StayAwayWhenNoneOfTheirTypeIsLeft)
{
    Sessions sessions;
    sessions.Begin(Vias({1, 2})).Get<DVQ_BeoVia>(1).SetPadStackName("mine");
    sessions.Save();
    // The client sends one via where there were two, so the pad stack name of the first session
    // may still be waiting. After this deletion no via is left in the design that could tell its
    // numbers.
    Delete<DVQ_BeoVia>(sessions.Begin(Vias({1})), 1);
    sessions.Save();
    EXPECT_EQ(0, sessions.Begin(Vias({1})).GetCount(&Design::DBUID_BeoVia));
}

TEST(DeletedObjects, StayAwayWhenTheirClientHasTakenThemAwayToo)
{
    Sessions sessions;
    sessions.Begin(Vias({1, 2})).Get<DVQ_BeoVia>(1).SetPadStackName("mine");
    Delete<DVQ_BeoVia>(*sessions.design, 2);
    // The user has deleted the via already, and now the client removes it too. From then on the
    // client's own set is via 1 alone.
    EXPECT_EQ(2, sessions.design->OnDeleteObject(Uid<DVQ_BeoVia>(2)));
    sessions.Save();
    // The set {1} is what the client had last, so the decision applies at once. It needn't wait
    // for via 2.
    EXPECT_EQ("mine", sessions.Begin(Vias({1})).Get<DVQ_BeoVia>(1).GetPadStackName());
    sessions.Save();
    // That the client has removed it as well doesn't cancel what the user decided: when via 2
    // comes back, it is still deleted.
    EXPECT_FALSE(sessions.Begin(Vias({1, 2})).Get<DVQ_BeoVia>(2).IsValid());
}

TEST(DeletedObjects, AreNoNamesakesAnyMoreOnceTheirClientHasTakenThemAwayToo)
{
    Sessions sessions;
    Delete<DVQ_GoHazardRule>(sessions.Begin(Namesakes({1, 2})), 2);
    // Without this call, rule 1 would stay one of two namesakes, and a single rule with a new UID
    // would get nothing. With it, the name is enough and rule 3 gets the author.
    sessions.design->OnDeleteObject(Uid<DVQ_GoHazardRule>(2));
    sessions.design->Get<DVQ_GoHazardRule>(1).SetAuthor("mine");
    sessions.Save();
    EXPECT_EQ("mine", sessions.Begin(Namesakes({3})).Get<DVQ_GoHazardRule>(3).GetAuthor());
}

// A file still has the one that is left as one of two.
TEST(DeletedObjects, AreNoNamesakesAnyMoreOnceTheRestIsSentAgain)
{
    Sessions sessions;
    sessions.Begin(Namesakes({1, 2}));
    sessions.Save();
    Delete<DVQ_GoHazardRule>(sessions.BeginFromFiles(), 2);
    sessions.design->OnDeleteObject(Uid<DVQ_GoHazardRule>(2));
    // The file was written when there were two rules. Only when the client sends rule 1 alone,
    // after rule 2 is gone, is it settled that the name has become unique.
    sessions.Receive(Namesakes({1}));
    sessions.design->Get<DVQ_GoHazardRule>(1).SetAuthor("mine");
    sessions.Save();
    EXPECT_EQ("mine", sessions.Begin(Namesakes({3})).Get<DVQ_GoHazardRule>(3).GetAuthor());
}

TEST(DeletedObjects, StayOnceTheyAreSentAgainAndUsersDecideOnThem)
{
    Sessions sessions;
    Delete<DVQ_BeoNet>(sessions.Begin(SmallDesign()), 1);
    sessions.Receive(SmallDesign());
    // Deciding on an object that is there again makes it stay, unlike one that the client merely
    // sends again.
    sessions.design->Get<DVQ_BeoNet>(1).SetSensitive(true);
    for (int time = 0; time < 2; ++time) {
        // The client drops the net and sends it again, twice. Neither the earlier deletion nor the
        // gap may take the user's value away.
        sessions.design->OnDeleteObject(Uid<DVQ_BeoNet>(1));
        sessions.Receive(SmallDesign());
        EXPECT_TRUE(sessions.design->Get<DVQ_BeoNet>(1).IsSensitive()) << "after it was missing for a load";
    }
    sessions.Save();
    EXPECT_TRUE(sessions.Begin(SmallDesign()).Get<DVQ_BeoNet>(1).IsSensitive());
}

TEST(DeletedObjects, StayAwayWhenTheyComeAfterALayerThatHasTheirNameNow)
{
    // Gives each layer its number in both further values, so the two layers differ in more than
    // their names.
    const auto layer = [](int number, const char* name) {
        return Update{Uid<DVQ_BeoLayer>(number), {Name(name), Long(45, number), Long(2092, number)}};
    };
    const Update top = layer(1, "Top"), bottom = layer(2, "Bottom");
    Sessions sessions;
    Delete<DVQ_BeoLayer>(sessions.Begin({top, bottom}), 1);
    // The layer that is left takes the name of the deleted one. The name alone would now point to
    // the wrong layer.
    sessions.design->Get<DVQ_BeoLayer>(2).SetName("Top");
    sessions.Save();
    // Bottom comes first and is Top by the user's decision before the real Top arrives. The
    // deletion must still hit layer 1 and not be taken as settled by the name.
    sessions.Begin({bottom});
    sessions.Receive({top});
    EXPECT_FALSE(sessions.design->Get<DVQ_BeoLayer>(1).IsValid());
}

TEST(DeletedObjects, StayAwayWhenTheirReplacementsAreDeletedInAFile)
{
    Sessions sessions;
    Delete<DVQ_GoHazardRule>(sessions.Begin(SmallDesign()), 1);
    Make<DVQ_GoHazardRule>(*sessions.design, "Rule 1");
    sessions.Save();
    DVQ_GoHazardRule mine;
    // The client's Rule 1 is deleted, so the name finds the user's one. Deleting that one has to
    // leave the older deletion in force.
    ASSERT_TRUE(mine.GetByName(&sessions.BeginFromFiles(), "Rule 1"));
    mine.Delete();
    sessions.ReceiveAgain(SmallDesign());
    EXPECT_FALSE(sessions.design->Get<DVQ_GoHazardRule>(1).IsValid());
}

TEST(DeletedObjects, StayAwayWhenWhatTheyBelongToIsDrawnAgain)
{
    // The same part each time, but every object gets the given UID. Names and owners are all that
    // links part 1 to part 2.
    const auto part = [](int uid) -> Sessions::Board {
        const DVQ_UID component = Uid<DVQ_BeoComponent>(uid);
        return {{component, {Name("R1")}},
                {Uid<DVQ_BeoPin>(uid), {Name("1"), Parent(component)}},
                {Uid<DVQ_GoAttribute>(uid), {Name("Value"), Parent(component)}}};
    };
    Sessions sessions;
    Delete<DVQ_GoAttribute>(sessions.Begin(part(1)), 1);
    // The client removes the old component after the user has deleted its attribute and sends the
    // new one in the same session. The deletion has to pass from the first R1 to the second.
    sessions.design->OnDeleteObject(Uid<DVQ_BeoComponent>(1));
    sessions.Receive(part(2));
    sessions.Save();
    EXPECT_EQ(0, sessions.Begin(part(2)).GetCount(&Design::DBUID_GoAttribute));
}

TEST(DeletedObjects, AreToldFromOthersThatHadTheirUIDsInAnotherSession)
{
    Sessions sessions;
    Delete<DVQ_BeoVia>(sessions.Begin(Vias({1, 2, 3})), 1);
    sessions.Save();
    // Here UID 1 belongs to another set, {1, 2}, and so counts as another via than the one deleted
    // before.
    Delete<DVQ_BeoVia>(sessions.Begin(Vias({1, 2})), 1);
    sessions.Save();
    // Of the two deletions only the one made with {1, 2, 3} applies, so 3 - 1 = 2 vias are left.
    // If both applied or neither did, the count or the via would be wrong.
    EXPECT_EQ(2, sessions.Begin(Vias({1, 2, 3})).GetCount(&Design::DBUID_BeoVia));
}

TEST(DeletedObjects, AreToldFromThoseOfUsersWhateverTheirUIDs)
{
    const DVQ_UID sheet = Uid<DVQ_FeoSheet>(1);
    Sessions::Board board{{sheet, {Name("A")}}, {Uid<DVQ_FeoSheet>(2), {Name("B")}}};
    for (const int uid : {2, 3})
        board.push_back({Uid<DVQ_FeoSymbolInstance>(uid), {Name("I1"), Parent(sheet)}});
    Sessions sessions;
    const Design& design = sessions.Begin(board);
    // Of two symbols I1 on sheet A, symbol 3 goes to B and symbol 2 is deleted, and then the user
    // makes a third I1 on A. Three objects have had the same path, and a mix-up of any two shows
    // in the snapshot.
    auto moved = design.Get<DVQ_FeoSymbolInstance>(3);
    design.Get<DVQ_FeoSheet>(2).IncludeFeoSymbolInstance(moved);
    Delete<DVQ_FeoSymbolInstance>(design, 2);
    auto mine = Make<DVQ_FeoSymbolInstance>(design, "I1");
    design.Get<DVQ_FeoSheet>(1).IncludeFeoSymbolInstance(mine);
    const Snapshot left = SnapshotOf(design);
    sessions.Save();
    EXPECT_EQ("", Differences(left, SnapshotOf(sessions.Begin(board))));
}

TEST(DeletedObjects, StayAwayWhenOnlyTheirClientSendsThemAgainWithoutTheirOwner)
{
    Sessions sessions;
    const Design& design = sessions.Begin(SmallDesign());
    Delete<DVQ_FeoSymbolInstance>(design, 11);
    Delete<DVQ_FeoSheet>(design, 1);
    // The symbol names its sheet by UID, but the sheet itself isn't sent. This must count neither
    // as a decision of the user nor as taking back either deletion.
    sessions.Receive({{Uid<DVQ_FeoSymbolInstance>(11), {Name("I1"), Parent(Uid<DVQ_FeoSheet>(1))}}});
    sessions.Save();
    EXPECT_FALSE(DVQ_FeoSymbolInstance().FindByUID(11, &sessions.Begin(SmallDesign())));
}

TEST(DeletedObjects, StayReplacedWhenTheirClientBringsThemBackLater)
{
    Sessions sessions;
    int uid = 1; // in each session another one
    // Captures uid by reference, so each call sends the variant under the number of the current
    // session.
    const auto board = [&] { return Sessions::Board{{Uid<DVQ_BeoVariant>(uid), {Name("Lite")}}}; };
    Delete<DVQ_BeoVariant>(sessions.Begin(board()), uid);
    Make<DVQ_BeoVariant>(*sessions.design, "Lite");
    // The client drops its variant after the user has put one of the same name in its place. The
    // deletion must still be known when the client brings Lite back under another UID.
    sessions.design->OnDeleteObject(Uid<DVQ_BeoVariant>(uid));
    for (const bool isThere : {false, true, true, true}) {
        ++uid;
        sessions.Save();
        // The one variant is the user's. When the client sends its own, that neither replaces the
        // user's nor stands beside it.
        EXPECT_EQ(1, sessions.Begin(isThere ? board() : Sessions::Board()).GetCount(&Design::DBUID_BeoVariant));
        EXPECT_FALSE(sessions.design->Get<DVQ_BeoVariant>(uid).IsValid());
    }
}

TEST(DeletedObjects, TakeAlongWhatUsersGaveThem)
{
    for (const bool isDeletedAtOnce : {true, false}) {
        Sessions sessions(true);
        DVQ_GoAttribute note = Make<DVQ_GoAttribute>(sessions.Begin(SmallDesign()), "Note");
        sessions.design->Get<DVQ_BeoComponent>(1).IncludeGoAttribute(note);
        sessions.design->Get<DVQ_GoAttribute>(11).SetValue("mine"); // of a pin
        // Attribute 1 leaves R1 for R2 before R1 is deleted. It belongs to R2 by then and must not
        // go with its former owner.
        auto moved = sessions.design->Get<DVQ_GoAttribute>(1);
        sessions.design->Get<DVQ_BeoComponent>(2).IncludeGoAttribute(moved);
        // When the deletion comes a session later, what the user gave to R1 has already been saved
        // and loaded, and still has to go.
        if (!isDeletedAtOnce) {
            sessions.Save();
            sessions.Begin(SmallDesign());
        }
        Delete<DVQ_BeoComponent>(*sessions.design, 1);
        for (int session = 0; session < 2; ++session) {
            sessions.Save();
            EXPECT_FALSE(note.GetByName(&sessions.Begin(SmallDesign()), "Note"));
            EXPECT_EQ("", sessions.design->Get<DVQ_GoAttribute>(11).GetValue());
            // R2 has its own Value and the one moved from R1. The second round shows that saving
            // once more changes nothing.
            EXPECT_EQ(2, sessions.design->Get<DVQ_BeoComponent>(2).GetGoAttributeCount());
        }
    }
}

TEST(DeletedObjects, AreGoneInTheNextSessionAlsoWhenUsersGaveSomethingToWhatIsSentAgain)
{
    Sessions sessions;
    DVQ_GoAttribute note = Make<DVQ_GoAttribute>(sessions.Begin(SmallDesign()), "Note");
    sessions.design->Get<DVQ_BeoComponent>(1).IncludeGoAttribute(note);
    Delete<DVQ_BeoComponent>(*sessions.design, 1);
    sessions.Receive(SmallDesign());
    // The component is there again until the session ends, but the user's note on it was made
    // before the deletion and doesn't count as a decision to keep it.
    EXPECT_TRUE(sessions.design->Get<DVQ_BeoComponent>(1).IsValid());
    sessions.Save();
    EXPECT_FALSE(sessions.Begin(SmallDesign()).Get<DVQ_BeoComponent>(1).IsValid());
    EXPECT_FALSE(note.GetByName(sessions.design.get(), "Note"));
}

TEST(DeletedObjects, AreThereAgainOnlyUntilTheNextSessionHoweverOftenTheirClientSendsThem)
{
    Sessions sessions(true);
    Delete<DVQ_BeoNet>(sessions.Begin(SmallDesign()), 1);
    // In the first session the net returns whenever the client sends it. In the second the
    // deletion comes from the file, and then no sending brings the net back.
    for (const bool isLater : {false, true}) {
        for (int time = 0; time < 3; ++time) {
            sessions.Receive(SmallDesign());
            EXPECT_EQ(!isLater, sessions.design->Get<DVQ_BeoNet>(1).IsValid());
        }
        sessions.Save();
        sessions.Begin(SmallDesign());
        sessions.LoadDecisions(); // twice
    }
}

// Also when something that belongs to them comes later.
TEST(ObjectsOfUsers, StayAwayOnceTheyAreDeletedOrHaveNoName)
{
    // Each case ties an object named "made" to one of the client's, in either direction. When the
    // client's one comes later, it must not call the user's one back through that relation.
    const struct {
        const char* what;
        const sdb::TypeFacts& type;
        void (*make)(const Design& design);
    } cases[] = {
        {"a net in a client's class", DVQ_BeoNet::Facts,
         [](const Design& design) {
             auto net = Make<DVQ_BeoNet>(design, "made");
             design.Get<DVQ_BeoNetClass>(1).IncludeBeoNet(net);
         }},
        {"a rule in a client's group", DVQ_GoHazardRule::Facts,
         [](const Design& design) {
             auto rule = Make<DVQ_GoHazardRule>(design, "made");
             design.Get<DVQ_GoHazardRule>(1).IncludeChildRule(rule);
         }},
        {"a group with a client's rule", DVQ_GoHazardRule::Facts,
         [](const Design& design) {
             auto rule = design.Get<DVQ_GoHazardRule>(1);
             Make<DVQ_GoHazardRule>(design, "made").IncludeChildRule(rule);
         }},
        {"a variant with a client's part", DVQ_AssemblyVariant::Facts,
         [](const Design& design) {
             auto part = design.Get<DVQ_BeoComponent>(1);
             Make<DVQ_AssemblyVariant>(design, "made").IncludeBeoComponent(part);
         }},
    };
    const Snapshot undecided = Undecided();
    for (const auto& [what, type, make] : cases)
        for (const bool isDeleted : {true, false}) {
            SCOPED_TRACE(std::string(what) + (isDeleted ? " is deleted" : " loses its name"));
            Sessions sessions;
            make(sessions.Begin(SmallDesign()));
            sessions.Save();
            // No board is sent, so the user's object is the only one of its type and has index 0.
            // The check of its name below makes sure of that.
            sdb::AnyHandle made(type, sessions.Begin().GetObject()->GetChild(type.id, 0));
            ASSERT_TRUE(made.IsValid());
            EXPECT_EQ("made", made.GetName());
            if (isDeleted)
                made.Delete();
            else
                made.SetValue(*type.Property("Name"), qor_ns::SYS_String());
            sessions.design->OnEndLoad();
            const std::string saved = sessions.Save();
            if (isDeleted) {
                EXPECT_EQ(saved.npos, saved.find("made")) << saved;
                // The client's half of the relation arrives only now, after the deletion was
                // saved.
                sessions.Receive(SmallDesign());
                EXPECT_EQ("", Differences(undecided, SnapshotOf(*sessions.design)));
            }
            // Both ways have to end alike: an object that has lost its name is gone in the next
            // session just like a deleted one.
            EXPECT_EQ("", Differences(undecided, SnapshotOf(sessions.Begin(SmallDesign()))));
        }
}

TEST(ObjectsOfUsers, LeaveNothingInTheFilesOnceTheseLackThem)
{
    Sessions sessions;
    DeleteOwnClass(sessions);
    // Only the decisions are written. The board's file is older and still has the class, so the
    // decisions must go on telling of its deletion.
    sessions.SaveDecisions();
    sessions.Begin(SmallDesign()); // without the file, which still has it
    sessions.SaveDecisions();
    // The two of SmallDesign. The session in between didn't see the file, yet its save has kept
    // the deletion.
    EXPECT_EQ(2, DVQ_BeoNetClass::GetCount(&sessions.BeginFromFiles()));
    // In the first pass the board is written without the class, but the decisions still name it,
    // as the file they were loaded with had it. After beginning from the new files nothing has it
    // any more, and in the second pass the decisions drop it too.
    for (const bool isInDecisions : {true, false}) {
        EXPECT_EQ(std::string::npos, sessions.SaveBoard().find("Mine"));
        EXPECT_EQ(isInDecisions, sessions.SaveDecisions().find("Mine") != std::string::npos);
        sessions.BeginFromFiles();
    }
}

// A file that still has the deleted one brings back neither too many nor too few.
TEST(ObjectsOfUsers, AreThereOnceWhenAnotherOneIsMadeOrTheDeletionIsTakenBack)
{
    for (const bool isMadeAnew : {true, false}) {
        SCOPED_TRACE(isMadeAnew);
        Sessions sessions;
        DeleteOwnClass(sessions);
        // The user's new class has the same name as the deleted one that the board's file still
        // has. Loading both must give one.
        if (isMadeAnew)
            Make<DVQ_BeoNetClass>(*sessions.design, "Mine");
        sessions.SaveDecisions();
        sessions.Begin(SmallDesign()); // without the file
        // Taken back in a session that knows the class only from the decisions, as no client sends
        // it and the file isn't loaded.
        if (!isMadeAnew)
            sessions.design->RegisterDeletion("BeoNetClass", "Mine", false);
        sessions.SaveDecisions();
        // Two from the client and one Mine. With 4, the file's class would have come in beside the
        // new one; with 2, the deletion would have hit both.
        EXPECT_EQ(3, DVQ_BeoNetClass::GetCount(&sessions.BeginFromFiles()));
    }
}

// Else each net that a user has made ahead of the schematic would be there twice.
TEST(ObjectsOfUsers, BecomeOneWithWhatAClientSendsUnderTheirNames)
{
    Sessions::Board board = SmallDesign();
    Sessions sessions;
    Make<DVQ_BeoNet>(sessions.Begin(board), "N3").SetSensitive(true);
    // From now on the client has a net of the same name. It has to take over the user's value
    // under its own UID, so there are 3 nets and not 4, in the following session too.
    board.push_back({Uid<DVQ_BeoNet>(3), {Name("N3")}});
    for (int session = 2; session < 4; ++session) {
        sessions.Save();
        const Design& design = sessions.Begin(board);
        EXPECT_TRUE(design.Get<DVQ_BeoNet>(3).IsSensitive());
        EXPECT_EQ(3, design.GetCount(&Design::DBUID_BeoNet));
    }
}

TEST(ObjectsOfUsers, StayWhenTheyAreMadeInPlaceOfWhatIsMissingAndWasDeleted)
{
    Sessions sessions;
    Delete<DVQ_GoHazardRule>(sessions.Begin(SmallDesign()), 1);
    sessions.Save();
    // The client's Rule 1 is deleted and not sent now. The waiting deletion must not be applied to
    // the user's new rule of that name when the load ends.
    const auto mine = Make<DVQ_GoHazardRule>(sessions.Begin(), "Rule 1");
    sessions.design->OnEndLoad();
    EXPECT_TRUE(mine.IsValid());
}

TEST(ObjectsOfUsers, TakeAlongNoClientsOfTheirFormerNames)
{
    Sessions sessions;
    Make<DVQ_GoHazardRule>(sessions.Begin(SmallDesign()), "Rule 1").SetAuthor("mine");
    sessions.Save();
    DVQ_GoHazardRule mine;
    // Two rules are named Rule 1, so a search by name might find the client's. The author tells
    // which is the user's, and the assertion ends the loop when there are no more rules.
    for (sessions.BeginFromFiles(); mine.GetAuthor() != "mine";)
        ASSERT_TRUE(mine.GetNext(sessions.design.get()));
    // Renamed first, so neither its present name nor its former one may delete the client's Rule
    // 1.
    mine.SetName("renamed");
    mine.Delete();
    sessions.Save();
    EXPECT_TRUE(sessions.Begin(SmallDesign()).Get<DVQ_GoHazardRule>(1).IsValid());
}

TEST(ObjectsOfUsers, TakeAlongNothingThatWaitsForAClientsOfTheirName)
{
    Sessions sessions;
    sessions.Begin(SmallDesign()).Get<DVQ_BeoNet>(1).SetSensitive(true);
    sessions.Save();
    // The client's N1 isn't there, so its decision waits while the user makes another net of that
    // name. Deleting this net later must leave the waiting decision alone.
    Make<DVQ_BeoNet>(sessions.Begin(), "N1");
    sessions.Save();
    DVQ_BeoNet made;
    ASSERT_TRUE(made.GetByName(&sessions.Begin(), "N1"));
    made.Delete();
    sessions.Save();
    EXPECT_TRUE(sessions.Begin(SmallDesign()).Get<DVQ_BeoNet>(1).IsSensitive());
}

TEST(ObjectsOfUsers, AreToldFromTheClientsOfTheirNamesInFiles)
{
    Sessions sessions;
    Make<DVQ_BeoNet>(sessions.Begin(SmallDesign()), "N1").SetSensitive(true);
    sessions.Save();
    // The files have two nets N1, and only the user's is sensitive. The client's, found by UID 1,
    // must not get that value by its name.
    EXPECT_FALSE(sessions.BeginFromFiles().Get<DVQ_BeoNet>(1).IsSensitive());
}

TEST(ObjectsOfUsers, MakeNoNamesakesOfTheClientsOfTheirNamesInFiles)
{
    Sessions sessions;
    Make<DVQ_GoHazardRule>(sessions.Begin(Namesakes({1})), "Spacing");
    sessions.Save();
    // Decides on the client's rule, beside which the user's rule of the same name lies in the
    // files. If the two counted as namesakes, the author would not pass to rule 2 in the next
    // session.
    sessions.BeginFromFiles().Get<DVQ_GoHazardRule>(1).SetAuthor("mine");
    sessions.Save();
    EXPECT_EQ("mine", sessions.Begin(Namesakes({2})).Get<DVQ_GoHazardRule>(2).GetAuthor());
}

TEST(ObjectsOfUsers, BelongWhereTheyLieAfterTheirFormerOwnerWasDeleted)
{
    Sessions sessions;
    auto symbol = Make<DVQ_FeoSymbolInstance>(sessions.Begin(SmallDesign()), "made");
    sessions.design->Get<DVQ_FeoSheet>(1).IncludeFeoSymbolInstance(symbol);
    // The symbol is on Sheet 1 at this moment and goes to Sheet 2 only afterwards. What counts at
    // the save is where it lies then: 2 symbols of the client and this one make 3.
    Delete<DVQ_FeoSheet>(*sessions.design, 1);
    sessions.design->Get<DVQ_FeoSheet>(2).IncludeFeoSymbolInstance(symbol);
    sessions.Save();
    EXPECT_EQ(3, sessions.Begin(SmallDesign()).Get<DVQ_FeoSheet>(2).GetFeoSymbolInstanceCount());
}

TEST(ObjectsOfUsers, AreBackOnWhatAClientTakesAwayAndBringsBackLater)
{
    const Sessions::Board board = {{Uid<DVQ_FeoSheet>(1), {Name("Sheet")}}};
    Sessions sessions;
    auto symbol = Make<DVQ_FeoSymbolInstance>(sessions.Begin(board), "I1");
    sessions.design->Get<DVQ_FeoSheet>(1).IncludeFeoSymbolInstance(symbol);
    sessions.design->OnDeleteObject(Uid<DVQ_FeoSheet>(1));
    sessions.Save();
    // A whole session without the sheet: the symbol has no place, yet saving must keep it for the
    // sheet's return.
    sessions.Begin();
    sessions.Save();
    EXPECT_EQ(1, sessions.Begin(board).Get<DVQ_FeoSheet>(1).GetFeoSymbolInstanceCount());
    EXPECT_EQ(1, sessions.design->GetCount(&Design::DBUID_FeoSymbolInstance));
}

// Deduces both types from the pointer to the Include method. That method takes its part by
// non-const reference, so the part needs a named handle.
template <class Part, class Owner> static void ExpectToShareItsFate(void (Owner::*include)(Part&))
{
    SCOPED_TRACE(Part::Facts.name);
    Sessions sessions;
    // Begins a session with the given board, walks through all parts up to one whose name ends
    // with "made", and saves again. When GetNext finds no more, the handle is invalid and the
    // answer is false.
    const auto isThere = [&](const Sessions::Board& board) {
        const Design& design = sessions.Begin(board);
        Part part;
        while (part.GetNext(&design) && !part.GetName().ends_with("made")) {
        }
        sessions.Save();
        return part.IsValid();
    };
    auto made = Make<Part>(sessions.Begin(SmallDesign()), "made");
    (sessions.design->Get<Owner>(1).*include)(made);
    sessions.Save();
    // The owner isn't sent, so the part is absent, and the session is saved in that state. The
    // next line shows that it was only waiting.
    EXPECT_FALSE(isThere({}));
    EXPECT_TRUE(isThere(SmallDesign()));
    // Acts in the session that the last call has begun, in which the owner is there. After that
    // the part must not return, with or without the client's board.
    Delete<Owner>(*sessions.design, 1);
    sessions.Save();
    EXPECT_FALSE(isThere({}));
    EXPECT_FALSE(isThere(SmallDesign()));
}

TEST(ObjectsOfUsers, AreThereOnlyWithWhatTheyBelongTo)
{
    ExpectToShareItsFate(&DVQ_BeoComponent::IncludeBeoPin);
    ExpectToShareItsFate(&DVQ_FeoSheet::IncludeFeoSymbolInstance);
}

TEST(ObjectsOfUsers, LeaveWhatIsMissingWhereItsClientHasItWhenTheyAreDeleted)
{
    const DVQ_UID group = Uid<DVQ_GoHazardRule>(1), rule = Uid<DVQ_GoHazardRule>(2);
    const Sessions::Board without = {{group, {Name("Group")}}};
    Sessions::Board board = without;
    board.push_back({rule, {Name("Rule"), Parent(group)}});
    Sessions sessions;
    auto moved = sessions.Begin(board).Get<DVQ_GoHazardRule>(2);
    // The client has the rule in Group; the user moves it into a group of his own.
    Make<DVQ_GoHazardRule>(*sessions.design, "made").IncludeChildRule(moved);
    sessions.Save();
    DVQ_GoHazardRule made;
    // The rule isn't sent now, so deleting the user's group can't move it back. Only the waiting
    // decision on it remains.
    ASSERT_TRUE(made.GetByName(&sessions.Begin(without), "made"));
    made.Delete();
    sessions.Save();
    // The decision to move the rule must have ended with the user's group, so the rule is in Group
    // again as the client sends it.
    EXPECT_EQ(1, sessions.Begin(board).Get<DVQ_GoHazardRule>(1).GetChildRuleCount());
}
