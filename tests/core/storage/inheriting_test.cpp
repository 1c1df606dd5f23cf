/*
 * Checks documents that inherit from others: what a session writes into its own document, and what
 * shows once both are read together. A test typically loads or inherits a base, edits the design,
 * calls SaveModified and Reload, and compares names or written lines. Content is given as lines
 * such as "PhysicalNet/N/Sensitive=1", with one list for each document and the inherited ones
 * first. Edits must come after the load and before the save, and many tests depend on a further
 * save or deletion at an exact point between them.
 */
#include "platform/database/author.h"
#include "schema/analysis/ElecNet.h"
#include "schema/analysis/PinPair.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoPart.h"
#include "schema/board/BeoPin.h"
#include "schema/constraints/CsoPart.h"
#include "schema/constraints/CsoPartPin.h"
#include "schema/general/GoAttribute.h"
#include "schema/schematic/FeoSheet.h"
#include "schema/schematic/FeoSymbolInstance.h"
#include "schema/verification/GoHazardData.h"
#include "schema/verification/RuleParam.h"
#include "schema/verification/ViolationID.h"
#include "tests/schema/documents.h"

using namespace documents;

namespace {

class InheritingDocuments : public Documents {
protected:
    // Meant for designs with a single object of the type; with more, the result depends on their
    // order. If there is none, the test fails but goes on with an empty handle.
    template <class T> T First() const
    {
        T object;
        EXPECT_TRUE(object.GetFirst(design.get()));
        return object;
    }
    // Each part as "name:height".
    Lines Parts() const
    {
        // A part whose height nobody has set gives 0, so "P:0" tells a new part from an inherited
        // "P:1".
        Lines parts;
        for (DVQ_BeoPart part; part.GetNext(design.get());)
            parts.push_back(part.GetName() + ":" + std::to_string(part.GetHeight()));
        return parts;
    }
    // Finds objects whose names change during a test.
    template <class T> T At(std::int64_t uid) const
    {
        T object;
        EXPECT_TRUE(object.GetByUID(uid, design.get())) << uid;
        return object;
    }
    // There the items may be called otherwise.
    void SaveCopy() { design->Save(qor_ns::SCL::cStorageTree().GetRoot(), false); }
};

} // namespace

// So whatever the inherited one says later of the rest shows.
TEST_F(InheritingDocuments, SayOnlyWhatWasDecidedInThem)
{
    // A placed component with a pin. One case has a second document unplace it, whereupon
    // OnEndLoad takes it away; as no user decided that, nothing may be written.
    const Lines component = {"BeoComponent/R2/-UID=1", "BeoComponent/R2/Placed=1", "BeoPin/R2.1/-UID=2",
                             "BeoPin/R2.1/BeoComponent=R2"};
    // The sessions are stored as functions because Forget and Load run between the cases, so each
    // must fetch its objects when it is called.
    const struct {
        const char* what;
        std::vector<Lines> inherited;
        std::function<void()> session;
        Lines own;
    } cases[] = {
        {"a net that clients call otherwise",
         {{"PhysicalNet/N/Name=M"}},
         [&] { First<DVQ_BeoNet>().SetSensitive(1); },
         {"PhysicalNet/N/Sensitive=1"}},
        {"an attribute that clients call otherwise",
         {{"GoAttribute/Value\nPhysicalNet\nN/Name=Worth", "PhysicalNet/N"}},
         [&] { First<DVQ_GoAttribute>().SetValue("3"); },
         {"GoAttribute/Value\nPhysicalNet\nN/Value=3"}},
        {"a parameter, whose item alone tells the name",
         {{"RuleParam/P/Value=3"}},
         [&] { First<DVQ_RuleParam>().SetValue("4"); },
         {"RuleParam/P/Value=4"}},
        {"what the end of a load takes away",
         {component, {"BeoComponent/R2/Placed=0"}},
         [&] { design->OnEndLoad(); },
         {}},
        {"what an inherited document has deleted", {{"PhysicalNet/N"}, {"PhysicalNet/N deleted=1"}}, [] {}, {}},
        {"coupled nets whose link has a value",
         {{"ElectricalNet/A", "ElectricalNet/B/ParentCoupledNet whole=1", "ElectricalNet/B/ParentCoupledNet/A Cm=0.5"}},
         [] {},
         {}},
        {"a part of what is deleted",
         {{"CsoPart/P", "CsoPartPin/1\nCsoPart\nP/CsoPart=P"}},
         [&] { First<DVQ_CsoPart>().Delete(); },
         {"CsoPart/P deleted=1"}},
        {"a part that the end of a load takes along",
         {component},
         [&] {
             // The user deletes only the component. Its pin goes with the end of the load, so no
             // line may speak of the pin.
             First<DVQ_BeoComponent>().Delete();
             design->OnEndLoad();
         },
         {"BeoComponent/R2 deleted=1"}},
    };
    for (const auto& [what, inherited, session, own] : cases) {
        Forget();
        std::vector<Lines> documents = inherited;
        // An empty document on top is the session's own; all that the case lists thereby counts as
        // inherited.
        documents.emplace_back();
        Load(documents);
        session();
        EXPECT_EQ(own, SaveModified()) << what;
        Reload();
        // After the reload nobody has edited anything, but the earlier decisions must be written
        // again, neither fewer nor more.
        EXPECT_EQ(own, SaveModified()) << what << ", once more";
    }
}

// Sessions in the inherited document and in the one over it take turns.
TEST_F(InheritingDocuments, ShowWhatTheInheritedOneSaysLaterOfAllThatWasNotDecided)
{
    const auto* const height = &SDB_Database::DBUID_BeoPart_Height;
    // Sessions 0, 2 and 4 run in the base, 1 and 3 in the document over it. In the case of the
    // taken name, the base calls pin 2 "CLK" while the upper document has given that name to pin
    // 1. The upper one then sets only a pad stack for pin 2, so it must not fix the name that pin
    // 2 bears there, and "RST" from the base shows at the end.
    const struct {
        const char* what;
        std::vector<std::function<void()>> sessions;
        std::function<std::string()> shown;
        std::string expected;
    } cases[] = {
        {"all of one that was empty",
         {[] {}, [&] { Make<DVQ_BeoNet>("Own"); }, [&] { Make<DVQ_BeoNet>("GND"); }},
         [&] { return testing::PrintToString(Names<DVQ_BeoNet>()); },
         "{ \"Own\", \"GND\" }"},
        {"a lock that it takes off",
         {[&] { Make<DVQ_BeoPart>("P"); }, [&] { First<DVQ_BeoPart>().SetHeight(2); },
          [&] { First<DVQ_BeoPart>().SetLocked(1, height); }, [&] { First<DVQ_BeoPart>().SetUndersideHeight(5); },
          [&] { First<DVQ_BeoPart>().SetLocked(0, height); }},
         [&] { return std::string(First<DVQ_BeoPart>().IsLocked(height) ? "locked" : "free"); },
         "free"},
        {"a new owner of what had lost its own",
         {[&] {
              auto symbol = Make<DVQ_FeoSymbolInstance>("U5");
              Make<DVQ_FeoSheet>("S2");
              Make<DVQ_FeoSheet>("S1").IncludeFeoSymbolInstance(symbol);
          },
          [&] {
              // The symbol loses its owner only as a result of this. The new name is a decision
              // about the symbol, but it must not carry the lack of an owner with it.
              Get<DVQ_FeoSheet>("S1").Delete();
              First<DVQ_FeoSymbolInstance>().SetName("U6");
          },
          [&] {
              // The upper document has never decided on an owner, so this one must show there.
              auto symbol = First<DVQ_FeoSymbolInstance>();
              Get<DVQ_FeoSheet>("S2").IncludeFeoSymbolInstance(symbol);
          }},
         [&] {
             DVQ_FeoSheet sheet;
             First<DVQ_FeoSymbolInstance>().GetFeoSheet(&sheet);
             return std::string(sheet.GetName());
         },
         "S2"},
        {"another name in place of one that was taken",
         {[&] { Make<DVQ_BeoPin>("P1", 1), Make<DVQ_BeoPin>("P2", 2); }, [&] { At<DVQ_BeoPin>(1).SetName("CLK"); },
          [&] { At<DVQ_BeoPin>(2).SetName("CLK"); }, [&] { At<DVQ_BeoPin>(2).SetPadStackName("Round"); },
          [&] { At<DVQ_BeoPin>(2).SetName("RST"); }},
         [&] { return std::string(At<DVQ_BeoPin>(2).GetName()); },
         "RST"},
        {"no order of parents, the first of which has no name",
         {[&] {
              // The base has the parents in the order X, B, A, so an "A" in front can't come from
              // here.
              auto pin = Make<DVQ_BeoPin>("P");
              for (const char* name : {"X", "B", "A"})
                  Make<DVQ_PinPair>(name).IncludeBeoPin(pin, 0);
          },
          [&] {
              // The loop walks the pairs of the design and not the parents of the pin, so
              // excluding the pin doesn't disturb it.
              auto pin = First<DVQ_BeoPin>();
              for (DVQ_PinPair pair; pair.GetNext(design.get());)
                  pair.ExcludeBeoPin(pin);
              // The parent without a name comes first, followed by A and B. After the reload A has
              // to be the first.
              Make<DVQ_PinPair>("").IncludeBeoPin(pin, 0);
              for (const char* name : {"A", "B"})
                  Get<DVQ_PinPair>(name).IncludeBeoPin(pin, 0);
          }},
         [&] {
             DVQ_PinPair first;
             First<DVQ_BeoPin>().GetParentPinPair(&first);
             return std::string(first.GetName());
         },
         "A"},
        {"what the end of a load had to take away",
         {[&] {
              // The turns are: the base places the component, the upper document sets its model,
              // the base unplaces it, the end of a load in the upper one takes it away, and the
              // base places it again. The model must have outlived the save made while the
              // component was gone.
              auto pin = Make<DVQ_BeoPin>("1", 2);
              auto component = Make<DVQ_BeoComponent>("R2", 1);
              component.SetPlaced(1);
              component.IncludeBeoPin(pin);
          },
          [&] { First<DVQ_BeoComponent>().SetModelID("mine"); }, [&] { First<DVQ_BeoComponent>().SetPlaced(0); },
          [&] { design->OnEndLoad(); }, [&] { First<DVQ_BeoComponent>().SetPlaced(1); }},
         [&] { return std::string(First<DVQ_BeoComponent>().GetModelID()); },
         "mine"},
        {"the severity of an identity's finding",
         {[&] { Make<DVQ_GoHazardData>("F", 1).SetSeverity(EErrorSeverityType::Information); },
          [&] {
              // The finding comes from the base and the identity only from the upper document. The
              // third turn saves the base once more without an edit.
              auto finding = First<DVQ_GoHazardData>();
              auto identity = Make<DVQ_ViolationID>("I");
              identity.SetNotes("seen");
              identity.IncludeGoHazardData(finding);
          },
          [] {}},
         [&] { return std::to_string(int(First<DVQ_GoHazardData>().GetSeverity())); },
         "2"},
    };
    for (const auto& [what, sessions, shown, expected] : cases) {
        const Folder folder;
        const std::string base = folder / "base.xml", own = folder / "own.xml";
        // Turns alternate, starting with the base. Each reads its own file back first, so it sees
        // what the other has saved meanwhile.
        for (bool isBase = true; const auto& session : sessions) {
            // On the first turn of either document its file doesn't exist yet: the base then
            // starts empty and the other one starts by inheriting the base. The cast to void gives
            // both branches the same type.
            if (!tree.Load(isBase ? base : own))
                isBase ? tree.Clear() : void(tree.Inherit(base));
            Reload();
            session();
            // The base is saved as a whole, the document over it only with its changes.
            design->Save(tree.GetRoot(), !isBase);
            ASSERT_TRUE(tree.Save(isBase ? base : own));
            isBase = !isBase;
        }
        // When the number of sessions is odd, the base was saved last, so the upper document must
        // be read anew to show it.
        ASSERT_TRUE(tree.Load(own));
        Reload();
        EXPECT_EQ(expected, shown()) << what;
        // A second load into the same design must not change what is shown.
        design->Load(tree.GetRoot());
        EXPECT_EQ(expected, shown()) << what << ", loaded twice";
    }
}

// While a design is open, another program adds to the document from which it was loaded.
TEST_F(InheritingDocuments, KeepWhatTheInheritedOneHasGotMeanwhile)
{
    // With UIDs the nets can be recognized by number, without them only by name.
    for (const bool hasUIDs : {true, false}) {
        const Folder folder;
        const std::string base = folder / "base.xml";
        int count = 0;
        const auto add = [&](const Lines& names) {
            Reload();
            for (const std::string& name : names)
                hasUIDs ? Make<DVQ_BeoNet>(name.c_str(), ++count) : Make<DVQ_BeoNet>(name.c_str());
            design->Save(tree.GetRoot(), false);
            // A failure here leaves only the lambda; the test itself goes on.
            ASSERT_TRUE(tree.Save(base));
        };
        tree.Clear();
        add({"GND", "VCC"});
        ASSERT_TRUE(tree.Inherit(base));
        Reload();
        // Sets the open design aside, so that add works as the other program and this design never
        // gets to know CLK.
        std::unique_ptr<DVQ_Database> open = std::move(design);
        ASSERT_TRUE(tree.Load(base));
        add({"CLK"});
        design = std::move(open);
        Get<DVQ_BeoNet>("GND").SetSensitive(1);
        Get<DVQ_BeoNet>("VCC").Delete();
        ASSERT_TRUE(tree.Inherit(base));
        // The open design lacks CLK, but that isn't a deletion: only the two edits may be written.
        EXPECT_EQ((Lines{"PhysicalNet/GND/Sensitive=1", "PhysicalNet/VCC deleted=1"}), SaveModified()) << hasUIDs;
        Reload();
        EXPECT_EQ((Lines{"GND", "CLK"}), Names<DVQ_BeoNet>()) << hasUIDs;
    }
}

TEST_F(InheritingDocuments, LackWhatBothAUserAndItsClientHaveDeleted)
{
    const DVQ_UID net(1, DVQ_BeoNet::Facts.code);
    design->OnAddObject(net);
    design->OnSetAttributeString(53, "GND");
    design->OnEndObjectUpdate();
    SaveAll();
    Inherit();
    // The user's deletion comes first and the client's follows for the same net. The inherited
    // document still has the net, so the second must not cancel the first.
    First<DVQ_BeoNet>().Delete();
    design->OnDeleteObject(net);
    SaveModified();
    Reload();
    EXPECT_EQ(Lines(), Names<DVQ_BeoNet>());
}

TEST_F(InheritingDocuments, LackWhatIsDeletedAlsoWhenACopyIsSavedBetween)
{
    Load({{"PhysicalNet/GND"}});
    Make<DVQ_BeoNet>("CLK");
    SaveModified();
    // What was saved so far, CLK included, is now the inherited document.
    Inherit();
    Get<DVQ_BeoNet>("CLK").Delete();
    // Saving the copy must not use up the deletion, which the inheriting document still needs in
    // the next save.
    SaveCopy();
    SaveModified();
    Reload();
    EXPECT_EQ(Lines{"GND"}, Names<DVQ_BeoNet>());
}

TEST_F(InheritingDocuments, KeepWhatHasLostItsOwner)
{
    Load({{"CsoPart/P", "CsoPartPin/1\nCsoPart\nP/CsoPart=P"}, {}});
    First<DVQ_CsoPart>().Delete();
    SaveModified();
    Reload();
    // The inherited item of the pin still names P as its owner. That must neither bring P back nor
    // take the pin away.
    EXPECT_EQ(Lines{"1"}, Names<DVQ_CsoPartPin>());
    EXPECT_EQ(Lines(), Names<DVQ_CsoPart>());
}

TEST_F(InheritingDocuments, LeaveNoPinsOfDeletedComponents)
{
    Load({{"BeoComponent/R2/-UID=1", "BeoComponent/R2/Placed=1", "BeoPin/R2.1/-UID=2", "BeoPin/R2.1/BeoComponent=R2",
           "BeoPin/R2.1/BeoNet=GND"},
          {}});
    First<DVQ_BeoComponent>().Delete();
    SaveModified();
    Reload();
    // The pin is inherited and nobody has deleted it, so it goes only here, once its component is
    // missing. Its net doesn't hold it.
    design->OnEndLoad();
    EXPECT_EQ(Lines(), Names<DVQ_BeoPin>());
}

TEST_F(InheritingDocuments, TellNewObjectsFromInheritedOnesOfTheirName)
{
    const struct {
        const char* what;
        std::vector<Lines> documents;
        std::function<void()> session;
        Lines parts;
    } cases[] = {
        {"with its UID",
         {{"BeoPart/P/Height=1", "BeoPart/P/-UID=7"}, {}},
         [&] {
             First<DVQ_BeoPart>().Delete();
             // The deletion is already in the document when a part with the same name and UID
             // appears. The new part must replace it without getting back the inherited height of
             // 1.
             SaveModified();
             Make<DVQ_BeoPart>("P", 7);
         },
         {"P:0"}},
        {"once it is deleted, and a copy had it in another item",
         {{"BeoPart/P\n2/Name=P", "BeoPart/P\n2/Height=1"}, {}},
         [&] {
             // The part comes from the item "P\n2", but a copy may put it elsewhere. The deletion
             // after it must still hit "P\n2", or the old height would show again.
             SaveCopy();
             First<DVQ_BeoPart>().Delete();
             SaveModified();
             Make<DVQ_BeoPart>("P");
         },
         {"P:0"}},
    };
    for (const auto& [what, documents, session, parts] : cases) {
        Forget();
        Load(documents);
        session();
        SaveModified();
        Reload();
        EXPECT_EQ(parts, Parts()) << what;
    }
}

TEST_F(InheritingDocuments, LackWhatUsersHadDeletedBeforeACopyWasSaved)
{
    Make<DVQ_BeoPart>("P");
    SaveAll();
    Inherit();
    First<DVQ_BeoPart>().Delete();
    // The part is already gone from the design and so from the copy, but the deletion has to wait
    // for the save over the inherited document.
    SaveCopy();
    EXPECT_EQ(Lines{"BeoPart/P deleted=1"}, SaveModified());
}

TEST_F(InheritingDocuments, HaveTheirOwnObjectsBesideInheritedOnesOfTheirName)
{
    const Folder folder;
    const std::string base = folder / "base.xml", own = folder / "own.xml";
    Make<DVQ_BeoPart>("P", 1).SetHeight(1);
    SaveAll();
    ASSERT_TRUE(tree.Save(base) && tree.Inherit(base));
    Reload();
    // Has the name of the inherited part but no UID, so the two must stay separate objects.
    Make<DVQ_BeoPart>("P").SetHeight(2);
    SaveModified();
    ASSERT_TRUE(tree.Save(own) && tree.Load(own));
    Reload();
    SaveCopy();
    // The tree now holds only what the base says, so the next save has to write the second part
    // again in full, even though the copy may have moved it to another item.
    ASSERT_TRUE(tree.Inherit(base));
    SaveModified();
    Reload();
    EXPECT_EQ((Lines{"P:1", "P:2"}), Parts());
}

// It may take over the items of former objects, but nothing that these say.
TEST_F(InheritingDocuments, LeaveNothingOldInAWholeDesign)
{
    Load({{"PhysicalNet/N/ElecNet=E", "ElectricalNet/E", "BeoPart/P/Height=1"}});
    // The new net takes the name of one that was linked to E. If the link stayed in the item, E
    // would count one net at the end instead of none.
    First<DVQ_BeoNet>().Delete();
    Make<DVQ_BeoNet>("N");
    First<DVQ_BeoPart>().Delete();
    // "P\n7" joins the name and the UID of the part made next, so a deletion is on record for an
    // item that this part might take.
    design->RegisterDeletion("BeoPart", "P\n7", true);
    Make<DVQ_BeoPart>("P", 7);
    Make<DVQ_BeoPart>("P");
    // What was loaded now lies beneath the tree, so anything old that the whole save fails to
    // override, such as the height of 1, would show after the reload.
    Inherit();
    design->Save(tree.GetRoot(), false);
    Reload();
    EXPECT_EQ(0, First<DVQ_ElecNet>().GetBeoNetCount());
    EXPECT_EQ((Lines{"P:0", "P:0"}), Parts());
}
