// Each session shows what users have made, renamed, moved and deleted as the last one left it.

#include "platform/database/author.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoLayer.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoNetClass.h"
#include "schema/board/BeoPin.h"
#include "schema/common/any_handle.h"
#include "schema/general/GoAttribute.h"
#include "schema/models/PkgModel.h"
#include "schema/models/PkgPinModel.h"
#include "schema/verification/GoHazardRule.h"
#include "tests/core/sessions.h"
#include "tests/schema/documents.h"

using namespace client;
using qor_ns::SYS_String;

namespace {

// A package with pins, or another object, that the host or its users make.
DVQ_PkgModel MakePackage(Design& design, const char* name, double thickness, const std::vector<const char*>& pins = {})
{
    DVQ_PkgModel package;
    package.Create(&design);
    package.SetName(name);
    package.SetPkgThickness(thickness);
    for (const char* pin : pins) {
        DVQ_PkgPinModel model;
        model.Create(&design);
        package.IncludePkgPinModel(model);
        model.SetName(pin);
        // The pins count on from the package's thickness, so each has a value of its own: a
        // package of 10 has pins with 11 and 12. A pin that is mistaken for another one thus
        // shows.
        model.SetC(++thickness);
    }
    return package;
}

// A pin is found by its owner's name and its own, as in "A.1". If nothing is found, the test fails
// but goes on with an empty handle, because ASSERT_TRUE can't be used in a function that returns a
// value.
template <class T> T Find(Design& design, const char* name)
{
    T object;
    EXPECT_TRUE(object.GetByName(&design, name)) << name;
    return object;
}

// The new name is just the object's own part: "A.1" is renamed to "2", not to "A.2".
template <class T> void Rename(Design& design, const char* name, const char* newName)
{
    Find<T>(design, name).SetName(newName);
}

using Lines = std::multiset<std::string>;

// The picture of a design that sessions are compared by. It is a multiset, so the order of objects
// doesn't count but a doubled one does. Other types and properties don't appear in it; a test that
// is about them needs checks of its own.
Lines Shown(const Design& design)
{
    Lines lines;
    for (DVQ_PkgModel package; package.GetNext(&design);)
        lines.insert(package.GetName() + ": " + std::to_string(int(package.GetPkgThickness())));
    for (DVQ_PkgPinModel pin; pin.GetNext(&design);) {
        // A new handle for each pin, so that one without a package doesn't show the package of the
        // pin before.
        DVQ_PkgModel package;
        pin.GetPkgModel(&package);
        lines.insert(pin.GetName() + " in " + package.GetName() + ": " + std::to_string(int(pin.GetC())));
    }
    for (DVQ_BeoPin pin; pin.GetNext(&design);) {
        DVQ_BeoComponent component;
        pin.GetBeoComponent(&component);
        lines.insert(pin.GetName() + " in " + component.GetName() + ": " + pin.GetPadStackName());
    }
    for (DVQ_BeoLayer layer; layer.GetNext(&design);)
        lines.insert(layer.GetName() + ": " + std::to_string(layer.GetLayerNumber()));
    for (DVQ_GoHazardRule rule; rule.GetNext(&design);)
        lines.insert(rule.GetName() + ": " + rule.GetDescription());
    return lines;
}

// An importer makes the same file again and again.
void Import(Sessions& sessions, const std::vector<const char*>& packages = {"A", "B"})
{
    Design& design = sessions.Open();
    // The thickness grows by 10 from one package to the next: A has 10 with pins of 11 and 12, B
    // has 20 with 21 and 22. The same list gives the same content each time.
    for (double thickness = 0; const char* name : packages)
        MakePackage(design, name, thickness += 10, {"1", "2"});
    sessions.SaveBoard();
}

Sessions::Board Sent(const std::vector<const char*>& pins = {"1", "2", "3"})
{
    // UIDs are counted for each type on its own, so a component, a rule, a layer and a pin can all
    // have UID 1 here.
    const DVQ_UID component = Uid<DVQ_BeoComponent>(1);
    Sessions::Board board = {{component, {Name("U1")}},
                             {Uid<DVQ_BeoComponent>(2), {Name("U2")}},
                             {Uid<DVQ_BeoPin>(99), {Name("1"), Parent(Uid<DVQ_BeoComponent>(2))}},
                             {Uid<DVQ_GoHazardRule>(1), {Name("Clearance")}}};
    for (int number = 0; const char* layer : {"Top", "Bottom"}) {
        ++number;
        board.push_back({Uid<DVQ_BeoLayer>(number), {Name(layer), Long(45, number), Long(2092, number)}});
    }
    board.push_back({Uid<DVQ_BeoLayer>(3), {Name("Drawing"), Long(45, 3), Long(2038, 1)}}); // not in the stackup
    // The pins of U1 get their UIDs by their place in the list, from 1 on. A test that passes
    // another list changes which name belongs to which UID. The pin of U2 has 99 to stay clear of
    // them.
    for (int uid = 0; const char* pin : pins)
        board.push_back({Uid<DVQ_BeoPin>(++uid), {Name(pin), Parent(component)}});
    return board;
}

struct Story {
    // Names the story in the messages of failed expectations.
    const char* what;
    std::vector<std::function<void(Design&)>> sessions; // what users do in each
};

// Each session begins with what a client or an importer has, or with the last file of the host, or with both in turn.
void Play(const Story& story, const std::function<Design&(Sessions&)>& beginAnew)
{
    // Each story is played six times: with and without lasting UIDs, and with 0, 1 or 9 sessions
    // from files after one that begins anew.
    for (const bool areUIDsLasting : {false, true})
        for (const int filesBetween : {0, 1, 9}) {
            Sessions sessions(areUIDsLasting);
            Lines left;
            // Three sessions follow the last step of the story, to show that its result stays and
            // doesn't just survive one save.
            for (std::size_t number = 0; number < story.sessions.size() + 3; ++number) {
                // With 0 between, each session begins anew, with 1 every other one. With 9 it is
                // just the first, as the longest story takes 3 + 3 = 6 sessions.
                Design& design = number % (filesBetween + 1) ? sessions.BeginFromFiles() : beginAnew(sessions);
                if (number > 0) {
                    // What is shown on opening must equal what was shown before the last save. The
                    // first session has nothing to compare with.
                    EXPECT_EQ(left, Shown(design)) << story.what << ", session " << number + 1 << ", " << filesBetween
                                                   << " from files between" << (areUIDsLasting ? ", lasting UIDs" : "");
                }
                if (number < story.sessions.size())
                    story.sessions[number](design);
                // Taken after the user's step and before saving, so it is the state that the next
                // session has to restore.
                left = Shown(design);
                sessions.Save();
            }
        }
}

} // namespace

TEST(OwnObjects, StayAsTheyWereOnTopOfAnImportersFile)
{
    const Story stories[] = {
        {"a pin is renamed",
         {[](Design& design) { MakePackage(design, "own", 1, {"1"}); },
          [](Design& design) { Rename<DVQ_PkgPinModel>(design, "own.1", "2"); }}},
        {"names are passed on",
         {[](Design& design) {
              MakePackage(design, "X", 1);
              MakePackage(design, "Y", 2);
          },
          [](Design& design) {
              // Y gives up its name before X takes it. In the next session a new package is called
              // X, so in the end X has thickness 3, Y has 1 and Z has 2, and a mix-up by name
              // would show in the numbers.
              Rename<DVQ_PkgModel>(design, "Y", "Z");
              Rename<DVQ_PkgModel>(design, "X", "Y");
          },
          [](Design& design) { MakePackage(design, "X", 3); }}},
        {"a pin takes the name of a deleted one", {[](Design& design) {
             // The name is free once the first pin is gone. The pin that bears it now has the
             // value 12, while the importer's file still has one called 1 with the value 11.
             Find<DVQ_PkgPinModel>(design, "A.1").Delete();
             Rename<DVQ_PkgPinModel>(design, "A.2", "1");
         }}},
        {"another one of the same name", {[](Design& design) { MakePackage(design, "A", 1); }}},
        {"one in place of a deleted one", {[](Design& design) {
             // The importer will make its A of thickness 10 again. The deletion has to hit that
             // one and spare the user's A of thickness 1.
             Find<DVQ_PkgModel>(design, "A").Delete();
             MakePackage(design, "A", 1);
         }}},
        {"the same a session later, and once more",
         {[](Design& design) { Find<DVQ_PkgModel>(design, "A").Delete(); },
          [](Design& design) { MakePackage(design, "A", 1); },
          [](Design& design) {
              // The importer's A was deleted two steps earlier, so this finds the user's own A.
              // Both must stay away while the newest one, of thickness 2, remains.
              Find<DVQ_PkgModel>(design, "A").Delete();
              MakePackage(design, "A", 2);
          }}},
        {"a renamed pin moves", {[](Design& design) {
             Rename<DVQ_PkgPinModel>(design, "A.1", "3");
             auto package = Find<DVQ_PkgModel>(design, "B");
             // After the renaming the pin is found as "A.3". B already has pins 1 and 2, so the
             // new name also avoids a clash where the pin moves to.
             auto pin = Find<DVQ_PkgPinModel>(design, "A.3");
             package.IncludePkgPinModel(pin);
         }}},
        {"a package is renamed, then its pin, and one of its own", {[](Design& design) {
             auto package = Find<DVQ_PkgModel>(design, "A");
             DVQ_PkgPinModel pin;
             pin.Create(&design);
             package.IncludePkgPinModel(pin);
             pin.SetName("3");
             package.SetName("C");
             // The pin is still found under "A.1" although its package has just been renamed to C.
             // The order matters: the decision on the pin follows the one on its owner and must be
             // restored in spite of it.
             Rename<DVQ_PkgPinModel>(design, "A.1", "4");
         }}},
    };
    for (const Story& story : stories)
        Play(story, [](Sessions& sessions) -> Design& {
            // The importer writes its file anew and knows nothing of the user's changes. Those
            // have to be put on top when the session is opened from the files.
            Import(sessions);
            return sessions.BeginFromFiles();
        });
}

TEST(OwnObjects, StayAsTheyWereOnTopOfAClientsBoard)
{
    const Story stories[] = {
        {"another rule of the same name", {[](Design& design) {
             DVQ_GoHazardRule rule;
             rule.Create(&design);
             rule.SetName("Clearance");
             // The client's rule has the same name and no description, so this text is what tells
             // the two apart in the picture.
             rule.SetDescription("own");
         }}},
        {"a component is renamed, then its pin, then the component again", {[](Design& design) {
             Rename<DVQ_BeoComponent>(design, "U1", "C1");
             // As with packages, the pin is still found under the component's former name. The
             // component is then renamed once more, so the pin's decision lies between two of its
             // owner.
             Rename<DVQ_BeoPin>(design, "U1.1", "N");
             Rename<DVQ_BeoComponent>(design, "C1", "D1");
         }}},
        {"a renamed pin moves", {[](Design& design) {
             Rename<DVQ_BeoPin>(design, "U1.1", "N");
             auto component = Find<DVQ_BeoComponent>(design, "U2");
             // The pin has to be looked up by its new name, in U1, before it moves to U2.
             auto pin = Find<DVQ_BeoPin>(design, "U1.N");
             component.IncludeBeoPin(pin);
         }}},
        {"a layer takes the name of a deleted one", {[](Design& design) {
             design.Get<DVQ_BeoLayer>(1).Delete();
             // The layer keeps its number 2 under the name of the deleted one. When the client
             // sends both again, the deletion must hit the one with number 1.
             design.Get<DVQ_BeoLayer>(2).SetName("Top");
         }}},
        {"the same a session later",
         {[](Design&) {},
          [](Design& design) {
              // The first session of this story changes nothing, so here the decisions are made on
              // a board that has been saved and sent again.
              design.Get<DVQ_BeoLayer>(1).Delete();
              design.Get<DVQ_BeoLayer>(2).SetName("Top");
          }}},
        {"layers of the user's own take the names of deleted ones", {[](Design& design) {
             // One of the two layers belongs to the stackup and the other, "Drawing", does not.
             // Own layers have to replace both kinds.
             for (const int uid : {1, 3}) {
                 auto sent = design.Get<DVQ_BeoLayer>(uid);
                 // The name is copied before the layer is deleted, because the new layer needs it
                 // afterwards.
                 const SYS_String name = sent.GetShortName();
                 sent.Delete();
                 DVQ_BeoLayer layer;
                 layer.Create(&design);
                 layer.SetName(name);
             }
         }}},
        {"a layer of the user's own has the name that another one has within the stackup", {[](Design& design) {
             DVQ_BeoLayer layer;
             layer.Create(&design);
             // The client's "Top" in the stackup stays. The own layer lies outside it, so the two
             // can bear the same name and both must come back.
             layer.SetName("Top");
         }}},
        {"a pin takes the name of a deleted one", {[](Design& design) {
             design.Get<DVQ_BeoPin>(1).Delete();
             // The pin with UID 2 takes over the name of the one with UID 1. The client will send
             // both under their old names, and a match by the present name alone would take the
             // wrong one.
             design.Get<DVQ_BeoPin>(2).SetName("1");
         }}},
    };
    for (const Story& story : stories) {
        // Each story is played twice: first with the board there when the session begins, then
        // with a session that is opened without it and gets it later.
        Play(story, [](Sessions& sessions) -> Design& { return sessions.Begin(Sent()); });
        Play(story, [](Sessions& sessions) -> Design& {
            sessions.Begin(); // the decisions wait for the client
            sessions.Receive(Sent());
            // The reference is taken from the sessions after the board has been received, when the
            // waiting decisions have met their objects.
            return *sessions.design;
        });
    }
}

// What comes to bear its name becomes one with it, unless it was there before.
TEST(OwnObjects, MeetNewOnesOfTheirNames)
{
    for (const bool isRenamed : {false, true}) {
        Sessions sessions;
        Import(sessions);
        // The user's package has thickness 5. An imported C is the third of its list and has 30,
        // so the number tells which of the two is shown.
        MakePackage(sessions.BeginFromFiles(), "C", 5);
        sessions.Save();
        if (isRenamed)
            Rename<DVQ_PkgModel>(sessions.BeginFromFiles(), "C", "D");
        sessions.Save();
        // The importer now brings a C as well. If the user's package still has that name, the two
        // become one and the user's 5 stays. If it was renamed to D before, the imported C stands
        // beside it.
        Import(sessions, {"A", "B", "C"});
        const Lines left = Shown(sessions.BeginFromFiles());
        EXPECT_EQ(isRenamed, left.contains("C: 30"));
        EXPECT_EQ(isRenamed ? 1 : 0, left.count("D: 5"));
        EXPECT_EQ(isRenamed ? 0 : 1, left.count("C: 5"));
        sessions.Save();
        // Whether the two have become one must not be decided differently in the following
        // session.
        EXPECT_EQ(left, Shown(sessions.BeginFromFiles()));
    }
}

TEST(UsersNames, ComeBackOnceTheyAreFree)
{
    // A taken name means that the client also sends a pin N, the name that the user gives to
    // another pin below. It comes last and so shows up as the third.
    const auto client = [](Sessions& sessions, bool isTaken) -> Design& {
        return sessions.Begin(isTaken ? Sent({"5", "7", "N"}) : Sent({"5", "7"}));
    };
    const auto importer = [](Sessions& sessions, bool isTaken) -> Design& {
        Design& design = sessions.Open();
        // The package is called U1 like the client's component, so the same names and expectations
        // serve for both types of pins.
        MakePackage(design, "U1", 1, isTaken ? std::vector{"5", "7", "N"} : std::vector{"5", "7"});
        sessions.SaveBoard();
        return sessions.BeginFromFiles();
    };
    const auto names = [](const Design& design, const sdb::TypeFacts& type) {
        std::vector<std::string> names;
        // Collects at most three names in the design's order. The pin of U2 is left out, because
        // the importer has none like it.
        for (sdb::AnyHandle pin(type, nullptr); pin.GetNext(&design) && names.size() < 3;)
            if (pin.GetName() != "U2.1")
                names.push_back(pin.GetName());
        return names;
    };
    const struct {
        // The type is chosen at run time, which is why the pins are handled through AnyHandle
        // below.
        const sdb::TypeFacts& type;
        std::function<Design&(Sessions&, bool)> begin;
    } cases[] = {{DVQ_BeoPin::Facts, client}, {DVQ_PkgPinModel::Facts, importer}};
    for (const auto& [type, begin] : cases)
        for (const bool isFromFilesBetween : {false, true}) {
            Sessions sessions;
            const auto rename = [&, &type = type](Design& design, const char* name, const char* newName) {
                sdb::AnyHandle pin(type, nullptr);
                ASSERT_TRUE(pin.GetByName(&design, name));
                pin.SetValue(*type.Property("Name"), SYS_String(newName));
            };
            Design& first = begin(sessions, false);
            // The pin 7 becomes N first, which frees its name for the pin 5. In the other order
            // two pins of U1 would be called 7.
            rename(first, "U1.7", "N");
            rename(first, "U1.5", "7");
            sessions.Save();
            for (int time = 0; time < 2; ++time) {
                // The first pin bears its new name 7. The second wants N, but the client's pin has
                // it, so it gets "N_(1)" for the time being. The client's own pin comes last and
                // keeps its name.
                const std::vector<std::string> numbered = {"U1.7", "U1.N_(1)", "U1.N"};
                EXPECT_EQ(numbered, names(begin(sessions, true), type)) << type.name;
                sessions.Save();
                // A full save must hold the result by itself: a new design that loads nothing else
                // shows the same three names.
                const qor_ns::SCL::cStorageTree whole;
                sessions.design->Save(whole.GetRoot(), false);
                Design alone;
                alone.Load(whole.GetRoot());
                EXPECT_EQ(numbered, names(alone, type)) << type.name;
                if (isFromFilesBetween) {
                    EXPECT_EQ(numbered, names(sessions.BeginFromFiles(), type)) << type.name;
                    sessions.Save();
                }
            }
            // Without the client's N the number goes away again. So what is remembered is the name
            // that the user chose and not the numbered substitute, even after several saves.
            const std::vector<std::string> free = {"U1.7", "U1.N"};
            EXPECT_EQ(free, names(begin(sessions, false), type)) << type.name;
            // Neither round calls Save, so the deletion of N in the first doesn't carry over to
            // the second.
            for (const bool isRenamedAgain : {false, true}) {
                Design& last = begin(sessions, true);
                if (isRenamedAgain)
                    rename(last, "U1.N_(1)", "M");
                sdb::AnyHandle pin(type, nullptr);
                ASSERT_TRUE(pin.GetByName(&last, "U1.N"));
                pin.Delete();
                // The names are compared after the load has been ended again, when the pin may
                // have the name that it was waiting for.
                last.OnEndLoad();
                EXPECT_EQ(isRenamedAgain ? (std::vector<std::string>{"U1.7", "U1.M"}) : free, names(last, type));
            }
        }
}

TEST(OwnObjects, StayBesideAClientsOfTheirNameAlsoOnceThatWasMissing)
{
    // The own rule is made either beside the client's rule of the same name or before that one
    // arrives.
    for (const bool isClientFirst : {true, false}) {
        Sessions sessions;
        DVQ_GoHazardRule rule;
        rule.Create(&sessions.Begin(isClientFirst ? Sent() : Sessions::Board()));
        rule.SetName("Clearance");
        if (!isClientFirst)
            sessions.Receive(Sent());
        sessions.Save();
        // In this session the client sends nothing, so just the own rule is there. Saving now must
        // not forget that another one belongs beside it.
        EXPECT_EQ(1, DVQ_GoHazardRule::GetCount(&sessions.Begin()));
        sessions.Save();
        // The client's rule returns and there are two again. Had the own rule been taken for it,
        // there would be one.
        EXPECT_EQ(2, DVQ_GoHazardRule::GetCount(&sessions.Begin(Sent()))) << isClientFirst;
    }
}

TEST(OwnObjects, LeaveAClientsOfTheirNameWhatWasDecidedOnIt)
{
    const Sessions::Board net = {{Uid<DVQ_BeoNet>(1), {Name("GND")}}};
    for (const bool isCompletedBetween : {false, true}) {
        Sessions sessions;
        Design& design = sessions.Begin(net);
        // The user's decision on the client's net. The client then deletes the net, and the 5 has
        // to wait for its return.
        design.Get<DVQ_BeoNet>(1).SetFrequency(5);
        design.OnDeleteObject(Uid<DVQ_BeoNet>(1));
        DVQ_BeoNet own;
        own.Create(&design);
        own.SetName("GND");
        if (isCompletedBetween)
            design.OnEndLoad();
        sessions.Receive(net);
        EXPECT_EQ(0, own.GetFrequency()) << isCompletedBetween;
        EXPECT_EQ(5, design.Get<DVQ_BeoNet>(1).GetFrequency()) << isCompletedBetween;
    }
}

TEST(OwnObjects, StayWhenAClientThatHasSentThemTooTakesItsAway)
{
    for (const bool areUIDsLasting : {false, true})
        for (const bool isFromFilesBetween : {false, true}) {
            Sessions sessions(areUIDsLasting);
            DVQ_BeoNetClass own;
            own.Create(&sessions.Begin());
            own.SetName("Fast");
            // First the client sends a class of the same name, then it sends none. Both times
            // there must be one class: the two become one, and the own one outlives the client's.
            for (const Sessions::Board& board : {Sessions::Board{{Uid<DVQ_BeoNetClass>(1), {Name("Fast")}}}, {}}) {
                sessions.Save();
                EXPECT_EQ(1, DVQ_BeoNetClass::GetCount(&sessions.Begin(board))) << board.size();
                if (isFromFilesBetween) {
                    // Saves what was merged and reads it from the files, where a class counted
                    // twice or lost would show before the client comes again.
                    sessions.Save();
                    EXPECT_EQ(1, DVQ_BeoNetClass::GetCount(&sessions.BeginFromFiles())) << board.size();
                }
            }
        }
}

TEST(OwnObjects, ThatAClientHasSentTooStayAwayOnceTheyAreDeleted)
{
    const Sessions::Board board = {{Uid<DVQ_BeoNetClass>(1), {Name("Fast")}}};
    Sessions sessions;
    DVQ_BeoNetClass own;
    own.Create(&sessions.Begin());
    own.SetName("Fast");
    sessions.Save();
    // Deletes the object that the own class and the client's have become. The deletion has to
    // cover both, or one of them would be back when the client sends its class again.
    sessions.Begin(board).Get<DVQ_BeoNetClass>(1).Delete();
    sessions.Save();
    EXPECT_EQ(0, DVQ_BeoNetClass::GetCount(&sessions.Begin(board)));
}

TEST(OwnObjects, OfOneNameInAnImportersFileAreToldApart)
{
    for (const bool isImportedAgain : {false, true}) {
        Sessions sessions;
        const auto import = [&] {
            Design& design = sessions.Open();
            // The three packages differ in nothing but their thickness, so the name can't tell
            // which of them was deleted.
            for (const int thickness : {1, 2, 3})
                MakePackage(design, "A", thickness);
            sessions.SaveBoard();
        };
        import();
        // The handle goes to the second package, the one of thickness 2, and deletes it. The first
        // and the third have to remain.
        DVQ_PkgModel package;
        package.GetFirst(&sessions.BeginFromFiles());
        package.GetNext(sessions.design.get());
        package.Delete();
        for (int session = 0; session < 2; ++session) {
            sessions.Save();
            // The second run writes the importer's file anew before each opening, so the deletion
            // must find the middle one again and not the first of the name.
            if (isImportedAgain)
                import();
            EXPECT_EQ((Lines{"(All layers): 0", "A: 1", "A: 3"}), Shown(sessions.BeginFromFiles()));
        }
    }
}

TEST(OwnObjects, OfOneNameThatTheHostMakesAnewAreTakenInTurn)
{
    Sessions sessions;
    for (int session = 0; session < 3; ++session) {
        Design& design = sessions.Open();
        for (int i = 0; i < 2; ++i)
            MakePackage(design, "A", 1);
        // The decisions are loaded after both packages have been made, and the saved ones of that
        // name are matched to them one after the other. Without that the count would grow by two
        // in each session.
        sessions.LoadDecisions();
        EXPECT_EQ(2, DVQ_PkgModel::GetCount(&design));
        sessions.Save();
    }
}

// The first value counts.
TEST(OwnObjects, OfOneNameKeepTheirOrder)
{
    Sessions sessions;
    sessions.Begin(Sent());
    std::vector<std::string> given;
    // Twelve values go beyond one digit. If keys were sorted as text, 10, 11 and 12 would come
    // before 2.
    for (int value = 1; value <= 12; ++value) {
        DVQ_GoAttribute attribute;
        attribute.Create(sessions.design.get());
        attribute.SetName("Value");
        // Keeps the value in the list and sets it in one step, so what is expected can't differ
        // from what was set.
        attribute.SetValue(given.emplace_back(std::to_string(value)));
        sessions.design->Get<DVQ_BeoComponent>(1).IncludeGoAttribute(attribute);
    }
    // The second round saves what has been loaded, to show that the order doesn't depend on the
    // session in which the attributes were made.
    for (int session = 0; session < 2; ++session) {
        sessions.Save();
        sessions.Begin(Sent());
        std::vector<std::string> values;
        for (DVQ_GoAttribute each; sessions.design->Get<DVQ_BeoComponent>(1).GetNextGoAttribute(&each);)
            values.push_back(each.GetValue());
        EXPECT_EQ(given, values);
    }
}

TEST(OwnObjects, OfFormerDocumentsStayBeforeNewOnesOfTheirName)
{
    const qor_ns::SCL::cStorageTree former;
    former.GetRoot()->SetIntAttribute("changes", 1);
    // Both items give the name A, and just their keys differ, the second one by "_(1)".
    documents::Write({"PkgModel/own\nA/Name=A", "PkgModel/own\nA/PkgThickness=1", "PkgModel/own\nA_(1)/Name=A",
                      "PkgModel/own\nA_(1)/PkgThickness=2"},
                     *former.GetRoot());
    Sessions sessions;
    sessions.Begin().Load(former.GetRoot());
    // The new package must come after the two of the document, although all three have the same
    // name. The thicknesses 1, 2 and 3 show the order.
    MakePackage(*sessions.design, "A", 3);
    sessions.Save();
    sessions.Begin();
    std::vector<double> thicknesses;
    for (DVQ_PkgModel package; package.GetNext(sessions.design.get());)
        if (package.GetName() == "A")
            thicknesses.push_back(package.GetPkgThickness());
    EXPECT_EQ((std::vector<double>{1, 2, 3}), thicknesses);
}

// The host makes one in each session with its client.
TEST(OwnObjects, ThatAreMadeAnewAreTakenBehindADeletedOneOfTheirName)
{
    Sessions sessions;
    MakePackage(sessions.Begin(Sent()), "A", 1);
    sessions.Save();
    // The user deletes the host's package of thickness 1 and makes an own one of the same name
    // with thickness 2.
    Find<DVQ_PkgModel>(sessions.BeginFromFiles(), "A").Delete();
    MakePackage(*sessions.design, "A", 2);
    for (int session = 0; session < 2; ++session) {
        sessions.Save();
        sessions.Open();
        sessions.Receive(Sent());
        // The host makes its package again before the decisions are loaded. The deletion has to
        // take this one; if the user's A were matched to it first, the wrong one of the two would
        // remain.
        MakePackage(*sessions.design, "A", 1);
        sessions.LoadDecisions();
        EXPECT_EQ(1, Shown(*sessions.design).count("A: 2"));
        EXPECT_EQ(0, Shown(*sessions.design).count("A: 1"));
    }
}

TEST(OwnObjects, StayInPlaceOfTheOnlyOneThatAClientHasSent)
{
    Sessions sessions;
    // The client's one rule is deleted, and the user's own of the same name takes its place. One
    // rule must be left, whether or not the client is there.
    sessions.Begin({{Uid<DVQ_GoHazardRule>(1), {Name("Clearance")}}}).Get<DVQ_GoHazardRule>(1).Delete();
    DVQ_GoHazardRule rule;
    rule.Create(sessions.design.get());
    rule.SetName("Clearance");
    for (const bool isMissing : {false, true}) {
        sessions.Save();
        if (isMissing) {
            // A session without the client is saved in between. It must not lose the own rule.
            sessions.Begin();
            sessions.Save();
        }
        EXPECT_EQ(1, DVQ_GoHazardRule::GetCount(&sessions.BeginFromFiles()));
    }
}

TEST(OwnObjects, AreNotDoubledByAFileThatHasNothingElse)
{
    Sessions sessions(true);
    Design& design = sessions.Begin({{Uid<DVQ_BeoNetClass>(1), {Name("Fast")}}});
    DVQ_BeoNetClass own;
    own.Create(&design);
    own.SetName("Fast");
    sessions.Save();
    sessions.Begin();
    // The client's class was missing in this session, so the files now hold the own class alone.
    // Read back, it must count once and not also as the client's former one.
    sessions.Save();
    EXPECT_EQ(1, sessions.BeginFromFiles().GetCount(&Design::DBUID_BeoNetClass));
}

TEST(OwnObjects, OfTwoDocumentsStayApart)
{
    Sessions sessions;
    MakePackage(sessions.Begin(), "A", 1);
    const qor_ns::SCL::cStorageTree first, second;
    sessions.design->Save(first.GetRoot(), true);
    MakePackage(*sessions.design, "A", 2);
    // Deletes the package of thickness 1, which the first tree already holds. The second tree is
    // saved with the package of thickness 2 left.
    Find<DVQ_PkgModel>(*sessions.design, "A").Delete();
    sessions.design->Save(second.GetRoot(), true);
    sessions.Open();
    for (const auto* document : {&first, &second})
        sessions.design->Load(document->GetRoot());
    // Both packages are called A, but they come from different documents. If the second document's
    // item were matched by name, its 2 would overwrite the 1 of the first.
    const Lines shown = Shown(*sessions.design);
    EXPECT_TRUE(shown.contains("A: 1") && shown.contains("A: 2")) << testing::PrintToString(shown);
}

// Two pins can't have one name.
TEST(OwnObjects, BecomeOneWithAPinThatAClientSendsUnderTheirName)
{
    Sessions sessions(true);
    DVQ_BeoPin own;
    // The client has just pin 1 on U1 at this time, so the name N is free for the user's pin.
    own.Create(&sessions.Begin(Sent({"1"})));
    auto component = sessions.design->Get<DVQ_BeoComponent>(1);
    component.IncludeBeoPin(own);
    own.SetName("N");
    own.SetPadStackName("own");
    for (int session = 0; session < 2; ++session) {
        sessions.Save();
        Design& design = sessions.Begin(Sent({"1", "N"}));
        // The three are pins 1 and N of U1 and pin 1 of U2. The own pin has become one with the
        // client's N and has handed on its pad stack, as the next expectation shows.
        EXPECT_EQ(3, DVQ_BeoPin::GetCount(&design));
        EXPECT_EQ("own", design.Get<DVQ_BeoPin>(2).GetPadStackName());
    }
}

// Those called their items by the paths that the objects had first, also while a net was awaited.
TEST(OwnObjects, ComeFromFormerDocuments)
{
    const qor_ns::SCL::cStorageTree former;
    former.GetRoot()->SetIntAttribute("changes", 1);
    // The class of the item "A" is called B by now, and the net refers to it by both: the name B
    // and the item A. The entry for the net has to wait until a client sends CLK.
    documents::Write({"BeoNetClass/A/Name=B", "BeoNetClass/C/Name=C", "earlier/1/BeoNetClass/A made=1",
                      "earlier/1/PhysicalNet/CLK sent=1", "earlier/1/PhysicalNet/CLK/BeoNetClass=B item=A"},
                     *former.GetRoot());
    const Sessions::Board net = {{Uid<DVQ_BeoNet>(5), {Name("CLK")}}};
    // The net arrives at once or after one or two sessions that were saved without it, so the
    // reference must also survive being saved again.
    for (const int sessionsBefore : {0, 1, 2}) {
        Sessions sessions;
        sessions.Begin().Load(former.GetRoot());
        for (int session = 0; session < sessionsBefore; ++session) {
            sessions.Save();
            sessions.Begin();
        }
        sessions.Receive(net);
        EXPECT_EQ(2, DVQ_BeoNetClass::GetCount(sessions.design.get()));
        // The net belongs to the class that was renamed to B. C has none, which shows that the
        // reference went to the right one of the two.
        EXPECT_EQ(1, Find<DVQ_BeoNetClass>(*sessions.design, "B").GetBeoNetCount());
        EXPECT_EQ(0, Find<DVQ_BeoNetClass>(*sessions.design, "C").GetBeoNetCount());
    }
}

// The first session saves the board alone.
TEST(OwnObjects, ThatAreMadeAnewHaveWhatWasDecidedOnAFile)
{
    for (const bool isClientsBeside : {false, true})
        for (const bool isMadeFirst : {false, true}) {
            SCOPED_TRACE(testing::Message() << isClientsBeside << isMadeFirst);
            // Makes the host's rule the same way each time. Its author tells it from the client's
            // rule, which has the same name if isClientsBeside is set.
            const auto make = [&](Design& design) {
                DVQ_GoHazardRule rule;
                rule.Create(&design);
                rule.SetName(isClientsBeside ? "Clearance" : "own");
                rule.SetAuthor("host");
                return rule;
            };
            Sessions sessions;
            make(sessions.Begin(Sent()));
            sessions.SaveBoard();
            const Design& file = sessions.BeginFromFiles();
            // The decision is made on the object read from the file, not on the one that the host
            // made. It must pass to the rule that the host makes anew in the next session.
            for (DVQ_GoHazardRule rule; rule.GetNext(&file);)
                if (rule.GetAuthor() == "host")
                    rule.SetDescription("decided");
            sessions.Save();
            sessions.Open();
            sessions.Receive(Sent());
            // The host makes its rule before or after the decisions are loaded. In the second case
            // they find no object at first and have to wait until the load is ended.
            if (isMadeFirst)
                make(*sessions.design);
            sessions.LoadDecisions();
            if (!isMadeFirst)
                make(*sessions.design);
            sessions.design->OnEndLoad();
            for (DVQ_GoHazardRule rule; rule.GetNext(sessions.design.get());)
                EXPECT_EQ(rule.GetAuthor() == "host" ? "decided" : "", rule.GetDescription());
        }
}

// The importer knows nothing of clients, which may be there in one session and not in the other.
TEST(OwnObjects, OfAnImporterHaveWhatWasDecidedOnItsFormerFile)
{
    const struct {
        const char* what;
        // What the user does to A. A new thickness has to win over the importer's 10, and a new
        // name has to come back without changing the thickness.
        std::function<void(DVQ_PkgModel)> decide;
        Lines left;
    } cases[] = {{"a value", [](DVQ_PkgModel package) { package.SetPkgThickness(5); }, {"A: 5", "B: 20"}},
                 {"a name", [](DVQ_PkgModel package) { package.SetName("C"); }, {"B: 20", "C: 10"}}};
    for (const auto& [what, decide, left] : cases)
        for (const bool isClientFirst : {false, true})
            for (const bool isClientThen : {false, true})
                for (const bool isMadeTwice : {false, true}) {
                    SCOPED_TRACE(testing::Message() << what << isClientFirst << isClientThen << isMadeTwice);
                    Sessions sessions;
                    const auto import = [&](bool hasClient) {
                        Design& design = sessions.Open();
                        if (hasClient)
                            sessions.Receive({{Uid<DVQ_BeoNet>(1), {Name("GND")}}});
                        // A is made, saved and deleted before the A that counts. The leftover of
                        // the first must not keep the user's decision from reaching the second.
                        if (isMadeTwice) {
                            MakePackage(design, "A", 1);
                            sessions.SaveBoard();
                            Find<DVQ_PkgModel>(design, "A").Delete();
                        }
                        MakePackage(design, "A", 10);
                        MakePackage(design, "B", 20);
                        sessions.SaveBoard();
                    };
                    import(isClientFirst);
                    decide(Find<DVQ_PkgModel>(sessions.BeginFromFiles(), "A"));
                    for (int session = 0; session < 2; ++session) {
                        // Just the decisions are saved, because the importer writes its own file
                        // anew right after it.
                        sessions.SaveDecisions();
                        import(isClientThen);
                        Lines shown = Shown(sessions.BeginFromFiles());
                        // This line doesn't come from the packages made here, so it is taken out
                        // before comparing.
                        shown.erase("(All layers): 0");
                        EXPECT_EQ(left, shown) << session;
                    }
                }
}

TEST(OwnObjects, KeepTheirLocksAfterASessionFromFiles)
{
    Sessions sessions;
    // The lock is set on the thickness alone. After a session from files and one with the client,
    // both the value 1 and the lock must still be there.
    MakePackage(sessions.Begin(Sent()), "own", 1).SetLocked(1, &Design::DBUID_PkgModel_PkgThickness);
    sessions.Save();
    sessions.BeginFromFiles();
    sessions.Save();
    const auto package = Find<DVQ_PkgModel>(sessions.Begin(Sent()), "own");
    EXPECT_EQ(1, package.GetPkgThickness());
    EXPECT_TRUE(package.IsLocked(&Design::DBUID_PkgModel_PkgThickness));
}

TEST(OwnObjects, KeepWhatIsDecidedOnTheAttributesThatAToolGivesThem)
{
    const auto check = [](Design& design) {
        // While this object lives, what is made counts as the client's. It ends with the function,
        // so the value that is set on the returned attribute below lies outside it.
        const qor_ns::SDBAIF::Authorship tool(qor_ns::SDBAIF::Author::Client);
        DVQ_GoAttribute checked;
        checked.Create(&design);
        checked.SetName("Checked");
        Find<DVQ_PkgModel>(design, "own").IncludeGoAttribute(checked);
        return checked;
    };
    Sessions sessions;
    MakePackage(sessions.Begin(), "own", 1);
    check(*sessions.design).SetValue("decided");
    sessions.Save();
    // The tool makes its attribute anew, without a value. The user's "decided" has to find it by
    // its name and its owner, the package that the user made, at the latest when the load is
    // ended.
    const auto checked = check(sessions.Begin());
    sessions.design->OnEndLoad();
    EXPECT_EQ("decided", checked.GetValue());
}

TEST(OwnObjects, HaveTheSameKeysInEachRun)
{
    // Builds everything from nothing, so the two calls share no state. It deletes an object and
    // makes two of one name, because such cases need more than a name to be told apart.
    const auto decide = [] {
        Sessions sessions;
        Import(sessions);
        Design& design = sessions.BeginFromFiles();
        Find<DVQ_PkgModel>(design, "A").Delete();
        for (const char* name : {"A", "A", "C"})
            MakePackage(design, name, 1, {"1"});
        return sessions.Save();
    };
    // Keys that depended on chance, the time or addresses in memory would make the two results
    // differ.
    EXPECT_EQ(decide(), decide());
}
