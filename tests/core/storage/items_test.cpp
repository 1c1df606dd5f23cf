/*
 * Checks how the objects of a design find their items in a storage tree and how those items get
 * their keys: the object's name, a UID or number where that is taken, and the owner's path where
 * names count only within an owner. The tests build or load a design through the Documents
 * fixture, save it whole or as changes, and compare the saved lines or what a later load leaves.
 * Design and tree are shared within a test, so the order of saving, Inherit, Forget and Reload
 * decides what an expectation sees. Table-driven cases call Forget first, to keep out the objects
 * of the case before.
 */
#include "schema/board/BeoFromTo.h"
#include "schema/board/BeoHole.h"
#include "schema/board/BeoPart.h"
#include "schema/board/BeoText.h"
#include "schema/constraints/CsoAttribute.h"
#include "schema/constraints/CsoConstraint.h"
#include "schema/constraints/CsoNetClass.h"
#include "schema/verification/GoHazardRule.h"
#include "schema/verification/RuleParam.h"
#include "tests/schema/documents.h"

using namespace documents;

namespace {

class Items : public Documents {
protected:
    // Each part as "name:height".
    Lines Parts() const
    {
        Lines parts;
        // An empty handle makes GetNext begin with the first part, and the loop ends when it
        // returns false. The lines keep the order of the design, on which the expectations below
        // rely.
        for (DVQ_BeoPart part; part.GetNext(design.get());)
            parts.push_back(part.GetName() + ":" + std::to_string(part.GetHeight()));
        return parts;
    }
};

} // namespace

TEST_F(Items, AreNamedAfterTheirObjectsWithAUIDOrANumberWhereThatIsTaken)
{
    // The deletion occupies the plain key "Gone", so the part of that name made below has to add
    // its UID 8.
    design->RegisterDeletion("BeoPart", "Gone", true);
    Make<DVQ_BeoPart>("P", 7);
    Make<DVQ_BeoPart>("P", 2);
    Make<DVQ_BeoPart>("P");
    // UID 2 is already used in a key of this name, so a number is counted up instead: this part
    // becomes "P\n3" and the next one, whose UID is negative, "P\n4".
    Make<DVQ_BeoPart>("P", 2);
    Make<DVQ_BeoPart>("P", -9);
    Make<DVQ_BeoPart>("Gone", 8);
    // A nameless part is not among the saved names, and after the reload six parts are back, not
    // seven.
    Make<DVQ_BeoPart>("", 9);
    EXPECT_EQ((Lines{"BeoPart/Gone deleted=1", "BeoPart/P\n7/Name=P", "BeoPart/P\n2/Name=P", "BeoPart/P/Name=P",
                     "BeoPart/P\n3/Name=P", "BeoPart/P\n4/Name=P", "BeoPart/Gone\n8/Name=Gone"}),
              SaveAll("Name|Gone$"));
    Reload();
    EXPECT_EQ((Lines{"P", "P", "P", "P", "P", "Gone"}), Names<DVQ_BeoPart>());
}

TEST_F(Items, BearThePathsOfObjectsWhoseNamesCountOnlyWithinAnOwner)
{
    auto netClass = Make<DVQ_CsoNetClass>("HS");
    // Both constraints have the same name and the same owner, so their UIDs go into the keys. A
    // path runs from the inside out: the attribute of the first is "A", then its constraint
    // "Max\n5", then the net class "HS".
    for (const int uid : {5, 6}) {
        auto constraint = Make<DVQ_CsoConstraint>("Max", uid);
        netClass.IncludeCsoConstraint(constraint);
        auto attribute = Make<DVQ_CsoAttribute>("A");
        constraint.IncludeCsoAttribute(attribute);
    }
    // This one has no owner, so it doesn't compete with the two in HS and keeps the plain key
    // "Max".
    Make<DVQ_CsoConstraint>("Max");
    const Lines saved = {
        "CsoAttribute/A\nCsoConstraint\nMax\n5\nCsoNetClass\nHS/Name=A",
        "CsoAttribute/A\nCsoConstraint\nMax\n6\nCsoNetClass\nHS/Name=A",
        "CsoConstraint/Max\n5\nCsoNetClass\nHS/Name=Max",
        "CsoConstraint/Max\n6\nCsoNetClass\nHS/Name=Max",
        "CsoConstraint/Max/Name=Max",
    };
    EXPECT_EQ(saved, SaveAll("^Cso[AC][^/]*/[^/]*/Name"));
    Reload();
    // The same lines after a reload show that the paths were read back to the same owners.
    EXPECT_EQ(saved, SaveAll("^Cso[AC][^/]*/[^/]*/Name"));
}

TEST_F(Items, TellOwnersByTheirNamesButMakeNoneThatAreGone)
{
    // An item with an owner's path matches just a constraint of that owner: "Max" in HS changes 1
    // to 5 and leaves the ownerless 2 alone. Where HS has no such constraint, one is added to it,
    // even if the name itself contains a line break. LS doesn't exist, so its item makes nothing.
    const struct {
        const char* item;
        Lines constraints; // each as "owner:value"; before, there are HS:1 and one without an owner
    } cases[] = {
        {"Max\nCsoNetClass\nHS", {"HS:5", ":2"}},
        {"Min\nCsoNetClass\nHS", {"HS:1", ":2", "HS:5"}},
        {"Two\nlines\nCsoNetClass\nHS", {"HS:1", ":2", "HS:5"}},
        {"Max\nCsoNetClass\nLS", {"HS:1", ":2"}},
        {"Max", {"HS:1", ":5"}},
    };
    for (const auto& [item, constraints] : cases) {
        Forget();
        auto constraint = Make<DVQ_CsoConstraint>("Max");
        constraint.SetValue("1");
        Make<DVQ_CsoNetClass>("HS").IncludeCsoConstraint(constraint);
        Make<DVQ_CsoConstraint>("Max").SetValue("2");
        // The attribute's item comes first and refers to a constraint that may not be there yet,
        // so loading can't depend on owners being listed before what they own.
        Load({{"CsoAttribute/A\nCsoConstraint\n" + std::string(item) + "/Value=1",
               "CsoConstraint/" + std::string(item) + "/Value=5"}});
        Lines found;
        for (DVQ_CsoConstraint each; each.GetNext(design.get());) {
            DVQ_CsoNetClass owner;
            // The handle is new in each turn and stays empty for a constraint without an owner,
            // which gives ":2" with nothing before the colon.
            each.GetCsoNetClass(&owner);
            found.push_back(owner.GetName() + ":" + each.GetValue());
        }
        EXPECT_EQ(constraints, found) << item;
        EXPECT_EQ(Lines{"HS"}, Names<DVQ_CsoNetClass>()) << item;
    }
}

TEST_F(Items, FindOwnersOfWhichTheTreeHasNone)
{
    auto constraint = Make<DVQ_CsoConstraint>("Max");
    Make<DVQ_CsoNetClass>("HS").IncludeCsoConstraint(constraint);
    // The tree has an item for the attribute alone. Its owner is known just from the path and has
    // to be found among the objects of the design.
    Load({{"CsoAttribute/A\nCsoConstraint\nMax\nCsoNetClass\nHS/Value=1"}});
    EXPECT_EQ(1, constraint.GetCsoAttributeCount());

    constraint.Delete();
    // With the constraint gone, the same path leads nowhere. The attribute is there after the
    // load, but its path doesn't bring the constraint back.
    design->Load(tree.GetRoot());
    EXPECT_EQ(Lines{"A"}, Names<DVQ_CsoAttribute>());
    EXPECT_EQ(Lines(), Names<DVQ_CsoConstraint>());
}

TEST_F(Items, HoldTheirObjectsAlsoUnderAnOwnerThatIsNotSaved)
{
    auto attribute = Make<DVQ_CsoAttribute>("A", 5);
    Make<DVQ_CsoConstraint>("Max").IncludeCsoAttribute(attribute);
    SaveAll();
    Inherit();
    auto unsaved = Make<DVQ_CsoConstraint>("Min");
    // The net class has no name and so isn't saved, nor is the constraint "Min" within it. The
    // attribute moves there after its first item was inherited, and must still be found once after
    // the reload.
    Make<DVQ_CsoNetClass>("").IncludeCsoConstraint(unsaved);
    unsaved.IncludeCsoAttribute(attribute);
    SaveModified();
    Reload();
    EXPECT_EQ(Lines{"Max"}, Names<DVQ_CsoConstraint>());
    EXPECT_EQ(Lines{"A"}, Names<DVQ_CsoAttribute>());
}

TEST_F(Items, OfAFullSaveAreNamedAnewAndChangesOverItKnowThem)
{
    Load({{"BeoPart/A/Height=1", "BeoPart/B/Height=2"}});
    auto a = Get<DVQ_BeoPart>("A"), b = Get<DVQ_BeoPart>("B");
    // The names are swapped, so a full save puts the part of height 1 under "B" and the other
    // under "A", whatever items they were read from.
    a.SetName("B");
    b.SetName("A");
    SaveAll();
    Inherit();
    // Without the mark on their names the changes have to reach the parts by key. Height 3 goes to
    // "A", the new key of b; under its former key "B" it would overwrite the height 1 of a.
    for (DVQ_BeoPart part : {a, b})
        part.SetModified(0, &SDB_Database::DBUID_BeoPart_Name);
    b.SetHeight(3);
    SaveModified();
    Reload();
    EXPECT_EQ((Lines{"B:1", "A:3"}), Parts());
}

TEST_F(Items, OfFormerObjectsLeaveAFullSave)
{
    for (const char* name : {"First", "Second"}) {
        Forget();
        Make<DVQ_BeoPart>(name);
        // An object without a name gets an item too. Its count below stays 1 in the second round,
        // so the item of the former one has to leave the tree although no name tells them apart.
        DVQ_BeoFromTo nameless;
        nameless.Create(design.get());
        design->Save(tree.GetRoot(), false);
        EXPECT_EQ(Lines{"BeoPart/" + std::string(name) + "/Name=" + name},
                  Read(*tree.GetRoot(), std::regex("^BeoPart.*Name")));
        EXPECT_EQ(1u, Read(*tree.GetRoot(), std::regex("^BeoFromTo/.*/ToLayer")).size());
    }
    // Once the document is inherited, leaving the item out would not be enough, as the part would
    // come back from below. So the full save of the empty design writes a deletion.
    Inherit();
    Forget();
    design->Save(tree.GetRoot(), false);
    EXPECT_EQ(Lines{"BeoPart/Second deleted=1"}, Read(*tree.GetRoot(), std::regex("^BeoPart")));
}

TEST_F(Items, OfFormerObjectsLeaveTheLastFullSaveAlsoWhenChangesWentElsewhereFirst)
{
    const auto replace = [&](int height) {
        // In the first round there is no part yet, GetFirst returns false and nothing is deleted.
        if (DVQ_BeoPart former; former.GetFirst(design.get()))
            former.Delete();
        Make<DVQ_BeoPart>("P").SetHeight(height);
    };
    for (const int height : {1, 2}) {
        replace(height);
        SaveAll();
    }
    Get<DVQ_BeoPart>("P").Delete();
    Make<DVQ_BeoPart>("P");
    // Changes are first saved to another tree. The save to the usual tree must still know what its
    // own last full save held and drop the former part's height 2, which leaves just the name.
    const qor_ns::SCL::cStorageTree changes;
    design->Save(changes.GetRoot(), true);
    EXPECT_EQ(Lines{"BeoPart/P/Name=P"}, SaveModified());
}

TEST_F(Items, AreKeptForTheObjectThatHasTakenOverTheName)
{
    Load({{"BeoPart/Q/Height=2", "BeoPart/P/Height=1"}});
    auto successor = Get<DVQ_BeoPart>("P");
    // The name Q is given up before the other part takes it, so the two don't bear it at the same
    // time.
    Get<DVQ_BeoPart>("Q").SetName("");
    successor.SetName("Q");
    const qor_ns::SCL::cStorageTree whole;
    for (int save = 0; save < 2; ++save) {
        design->Save(whole.GetRoot(), false);
        EXPECT_EQ(Lines{"BeoPart/Q/Height=1"}, Read(*whole.GetRoot(), std::regex("^BeoPart/.*/Height")));
        design->Load(whole.GetRoot());
        // If the item "Q" still belonged to the part once read from it, the nameless part would
        // get height 1. The second round checks that loading hasn't restored that link.
        EXPECT_EQ((Lines{":2", "Q:1"}), Parts());
    }
}

TEST_F(Items, GiveUpTheUIDThatAClientHasGivenToAnotherObject)
{
    for (const bool isInherited : {false, true}) {
        Forget();
        // The client's object has UID 1 and is called B in the end, while the document gives UID 1
        // to A and UID 2 to B. What the client says wins, and A is left without a UID.
        design->OnModifyObject({1, 2038});
        design->OnSetAttributeString(53, "B");
        design->OnEndObjectUpdate();
        Load({{"BeoPart/A/-UID=1", "BeoPart/B/-UID=2"}});
        if (isInherited)
            Inherit();
        design->Save(tree.GetRoot(), false);
        Reload();
        DVQ_BeoPart bearer;
        EXPECT_TRUE(bearer.GetByUID(1, design.get()));
        EXPECT_EQ("B", bearer.GetName()) << isInherited;
        std::int64_t uid;
        EXPECT_FALSE(Get<DVQ_BeoPart>("A").GetUID(uid)) << isInherited;
    }
}

TEST_F(Items, OfOnePathAreToldApartByValuesHoweverTheyAreWritten)
{
    for (const int kind : {1, 2})
        Make<DVQ_BeoText>("T").SetFontHorizontalJustification(EGeFontHorizontalJustification(kind));
    // The items list the kinds as 2 and 1, the texts have 1 and 2. Matching by order would swap
    // the kinds; matching by value leaves both texts as they are.
    Load({{"BeoText/T/FontHorizontalJustification=2", "BeoText/T\n2/Name=T",
           "BeoText/T\n2/FontHorizontalJustification=1"}});
    std::vector<int> kinds;
    for (DVQ_BeoText text; text.GetNext(design.get());)
        kinds.push_back(int(text.GetFontHorizontalJustification()));
    EXPECT_EQ((std::vector{1, 2}), kinds);
}

TEST_F(Items, OfOnePathAreToldApartByShapesWhateverAUserHasSet)
{
    const auto drill = [](iStorageItem& item, const char* radius) {
        item.SetStringAttribute("shape", std::string("Circle closed filled 0,0,") + radius);
    };
    for (const char* radius : {"1", "2", "3"}) {
        const qor_ns::SCL::cStorageTree shape;
        drill(*shape.GetRoot(), radius);
        SDB_BeoHole::Loader::LoadGeometry(shape.GetRoot(), Make<DVQ_BeoHole>("H"), design->GetGeomLayer(1));
    }
    Write({"BeoHole/H/DrillSize=5", "BeoHole/H\n2/Name=H", "BeoHole/H\n2/DrillSize=6"}, *tree.GetRoot());
    iStorageItem& section = *tree.GetRoot()->GetChild("BeoHole");
    // The radius is written "3.0" here and "3" above, so shapes have to be compared as shapes and
    // not as text. The item "H" thus belongs to the third hole and "H\n2" to the first, which
    // gives the sizes 6, 0 and 5.
    drill(*section.GetChild("H")->GetChild("-Geom", true), "3.0");
    drill(*section.GetChild("H\n2")->GetChild("-Geom", true), "1.0");
    design->Load(tree.GetRoot());
    std::vector<int> sizes;
    for (DVQ_BeoHole hole; hole.GetNext(design.get());)
        sizes.push_back(hole.GetDrillSize());
    EXPECT_EQ((std::vector{6, 0, 5}), sizes);
}

TEST_F(Items, KeepTheirNamesOnceLoadedButNotForHavingBeenSaved)
{
    LoadInherited({"BeoPart/A/Height=1", "BeoPart/B/Height=2", "BeoPart/C\n2/Name=C"});
    auto a = Get<DVQ_BeoPart>("A"), b = Get<DVQ_BeoPart>("B");
    a.SetName("B");
    b.SetName("A");
    Get<DVQ_BeoPart>("C").SetHeight(3);
    // Loaded items keep their keys: A now holds the name B, and C stays under "C\n2" although
    // plain "C" is free.
    EXPECT_EQ((Lines{"BeoPart/A/Name=B", "BeoPart/B/Name=A", "BeoPart/C\n2/Height=3"}), SaveModified());
    Reload();
    EXPECT_EQ((Lines{"B:1", "A:2", "C:3"}), Parts());

    Forget();
    Load({{"BeoPart/X/Name=P", "BeoPart/X key=Q"}});
    EXPECT_EQ(Lines{"BeoPart/X/Name=P"}, SaveModified("X|P")) << "although the part gets a key of its own";

    auto made = Make<DVQ_BeoPart>("D");
    SaveAll();
    // A key that came from a save alone is not kept. The next full save calls the item "E", and
    // none is left under "D".
    made.SetName("E");
    EXPECT_EQ(Lines{"BeoPart/E/Name=E"}, SaveAll("/[DE]/Name"));
}

TEST_F(Items, FindTheirObjectsAmongThoseThatAreThere)
{
    const struct {
        // A UID picks the part if one has it, otherwise the first free part of the name is taken.
        // An item more than there are parts makes a new one: X, Y and P give 5, 6 and 7. UID 2
        // under the name Q renames the second part, but not if the document also has an item P.
        Lines document;
        Lines parts; // there are two parts P before, with the UIDs 1 and 2
    } cases[] = {
        {{"BeoPart/P/Height=5"}, {"P:5", "P:0"}},
        {{"BeoPart/P/Height=5", "BeoPart/P/-UID=2"}, {"P:0", "P:5"}},
        {{"BeoPart/P/Height=5", "BeoPart/P/-UID=3"}, {"P:5", "P:0"}},
        {{"BeoPart/X/Name=P", "BeoPart/X/Height=5", "BeoPart/Y/Name=P", "BeoPart/Y/Height=6", "BeoPart/P/Height=7"},
         {"P:5", "P:6", "P:7"}},
        {{"BeoPart/X Name=P", "BeoPart/X/Height=5"}, {"X:5", "P:0"}},
        {{"BeoPart/P\n2/Name=P", "BeoPart/P\n2/Height=5", "BeoPart/P\n2/-UID=2"}, {"P:0", "P:5"}},
        {{"BeoPart/P\n2/Name=P", "BeoPart/P\n2/Height=5"}, {"P:5", "P:0"}},
        {{"BeoPart/P/Height=5", "BeoPart/P/-UID=2", "BeoPart/P\n2/Name=P", "BeoPart/P\n2/Height=6",
          "BeoPart/P\n2/-UID=2"},
         {"P:6", "P:5"}},
        {{"BeoPart/Q/Height=5", "BeoPart/Q/-UID=2"}, {"P:0", "Q:5"}},
        {{"BeoPart/Q/Height=5", "BeoPart/Q/-UID=2", "BeoPart/P"}, {"P:0", "P:0", "Q:5"}},
        {{"BeoPart/P deleted=1"}, {"P:0"}},
        {{"BeoPart/P\n2 deleted=1"}, {"P:0", "P:0"}},
    };
    for (const auto& [document, parts] : cases) {
        Forget();
        Make<DVQ_BeoPart>("P", 1);
        Make<DVQ_BeoPart>("P", 2);
        Load({document});
        EXPECT_EQ(parts, Parts()) << testing::PrintToString(document);
    }
    Forget();
    Make<DVQ_BeoPart>("P", 1);
    Make<DVQ_BeoPart>("Q", 2);
    // Name and UID point to different parts here. The name decides, and Q isn't touched.
    Load({{"BeoPart/P/Height=5", "BeoPart/P/-UID=2"}});
    EXPECT_EQ((Lines{"P:5", "Q:0"}), Parts()) << "an item has one object";
}

TEST_F(Items, FindTheObjectsThatWereReadFromThemWhateverTheirNames)
{
    Load({{"BeoPart/P", "BeoPart/P\n2/Name=P"}});
    Get<DVQ_BeoPart>("P").SetName("Q");
    // The first item goes back to the part that was read from it, which is called P again.
    // Matching by name alone would have left Q and added a third part.
    design->Load(tree.GetRoot());
    EXPECT_EQ((Lines{"P", "P"}), Names<DVQ_BeoPart>());
}

TEST_F(Items, AreDeletedUnlessANearerDocumentHoldsThemAgain)
{
    // The documents are layered, the nearest last. "Back" returns with height 1 from the first
    // one, although the third has no value for it.
    Load({{"BeoPart/Back/Height=1", "BeoPart/Gone"},
          {"BeoPart/Back deleted=1", "BeoPart/Gone deleted=1"},
          {"BeoPart/Back"}});
    EXPECT_EQ(Lines{"Back:1"}, Parts());
    // The pattern is matched against the path without " deleted=1", so it selects the entries of
    // items and not those of their properties.
    EXPECT_EQ(Lines{"BeoPart/Gone deleted=1"}, SaveAll("^BeoPart/[A-Za-z]*$"));
}

TEST_F(Items, OfDeletedObjectsStayAwayWhenOnlyAnotherSectionIsSaved)
{
    Load({{"BeoPart/P"}, {"BeoPart/P deleted=1"}});
    // Saving the section of the holes must leave the deletion of P in the tree, or the reload
    // would bring the part back.
    SDB_BeoHole::Loader(design.get()).Save(tree.GetRoot(), true);
    Reload();
    EXPECT_EQ(Lines(), Parts());

    const qor_ns::SCL::cStorageTree alone;
    SDB_BeoHole::Loader(design.get()).Save(alone.GetRoot(), false);
    EXPECT_EQ(Lines(), Read(*alone.GetRoot(), std::regex("")));
}

TEST_F(Items, OfDeletedObjectsStayAwayWhateverTheObjectsWereCalledLast)
{
    Load({{"BeoPart/Inherited/Height=1"}, {"BeoPart/Inherited/Height=2", "BeoPart/Own/Height=3"}});
    auto saved = Make<DVQ_BeoPart>("Saved");
    SaveModified();
    // Deleting ends the handle's object, so each turn starts again with GetFirst until no part is
    // left. The renaming comes first, so that the last names are of no use for finding the items.
    for (DVQ_BeoPart part; part.GetFirst(design.get()); part.Delete())
        part.SetName("Renamed");
    Make<DVQ_BeoPart>("Inherited");
    Make<DVQ_BeoPart>("Own");
    // Just the inherited item needs a deletion mark, which also keeps its key, so the new part
    // gets "Inherited\n2". "Own" is simply replaced, and "Saved" leaves no trace.
    EXPECT_EQ((Lines{"BeoPart/Inherited deleted=1", "BeoPart/Inherited\n2/Name=Inherited", "BeoPart/Own/Name=Own"}),
              SaveModified());
}

TEST_F(Items, OfDeletedObjectsAreToldApartFromTheirNamesakes)
{
    for (const auto& [uid, name] : {std::pair(7, "P"), {8, "P"}, {9, ""}}) {
        design->OnModifyObject({uid, DVQ_BeoPart::Facts.code});
        design->OnSetAttributeString(53, name);
        design->OnEndObjectUpdate();
    }
    SaveAll();
    for (const int uid : {8, 9})
        if (DVQ_BeoPart part; part.FindByUID(uid, design.get()))
            part.Delete();
    // The mark bears the UID 8, which tells the deleted part from the P with UID 7 that stays. The
    // nameless part leaves no mark.
    EXPECT_EQ(Lines{"BeoPart/P\n8 deleted=1"}, SaveAll("^BeoPart/[^/]*$"));
}

// Its path changes while the items get their names.
TEST_F(Items, OfAnAttributeMayLieInThatOfAnotherOne)
{
    // Outer has the name A, so its key changes from "Outer" to "A" on saving. Inner's path
    // contains that key and has to follow.
    Load({{"GoAttribute/Outer/-UID=2", "GoAttribute/Outer/Name=A", "GoAttribute/Inner\nGoAttribute\nOuter/-UID=3",
           "GoAttribute/Inner\nGoAttribute\nOuter/Parent=A type=GoAttribute item=Outer"}});
    EXPECT_EQ((Lines{"GoAttribute/A/-UID=2", "GoAttribute/Inner\nGoAttribute\nA/-UID=3"}), SaveAll("/-UID$"));
}

TEST_F(Items, OfDeletedObjectsHoldThemAgainOnceAnotherDocumentHasBroughtThemBack)
{
    LoadInherited({"BeoPart/P/Height=1"});
    Get<DVQ_BeoPart>("P").Delete();
    SaveModified();
    const qor_ns::SCL::cStorageTree other;
    Write({"BeoPart/P/Height=2"}, *other.GetRoot());
    design->Load(other.GetRoot());
    // This save has to take back the deletion written before, or the reload would find no part.
    SaveModified();
    Reload();
    EXPECT_EQ(Lines{"P:2"}, Parts());
}

TEST_F(Items, OfDeletedObjectsAreMarkedOnceTheirDocumentIsInherited)
{
    Load({{"BeoPart/P"}});
    Inherit();
    Get<DVQ_BeoPart>("P").Delete();
    EXPECT_EQ(Lines{"BeoPart/P deleted=1"}, SaveModified());
}

TEST_F(Items, OfRuleParametersTellANameOnlyWhereTheirOwnWontDo)
{
    Make<DVQ_RuleParam>("P");
    Make<DVQ_RuleParam>("P");
    // The key "P" already tells the name. "P\n2" doesn't, so just that item has a Name.
    EXPECT_EQ(Lines{"RuleParam/P\n2/Name=P"}, SaveAll("/Name$"));
    // The second round sets the name back to P. It equals the key again but is still written,
    // because the inherited document now says Q.
    for (const std::string name : {"Q", "P"}) {
        Inherit();
        Reload();
        DVQ_RuleParam first;
        first.GetFirst(design.get());
        first.SetName(name);
        EXPECT_EQ(Lines{"RuleParam/P/Name=" + name}, SaveModified());
        Reload();
        EXPECT_EQ((Lines{name, "P"}), Names<DVQ_RuleParam>());
    }

    Forget();
    // A Name on the item itself counts for rule parameters, whereas a part in the same situation
    // above is called X after its key.
    Load({{"RuleParam/X Name=Sought"}});
    EXPECT_EQ(Lines{"Sought"}, Names<DVQ_RuleParam>());
}

TEST_F(Items, OfRuleParametersFindThemByTheNamesInTheRulesText)
{
    auto rule = Make<DVQ_GoHazardRule>("R");
    for (const char* name : {"Gap", "Width"}) {
        auto parameter = Make<DVQ_RuleParam>("");
        parameter.SetParamName(name);
        rule.IncludeRuleParam(parameter);
    }
    // "Least" finds the parameter whose ParamName is Width and names it. "Other" asks for Width
    // too, but that one is taken, so a third is made; Gap stays nameless.
    Load({{"GoAttribute/A\nRuleParam\nLeast\nGoHazardRule\nR/Value=1",
           "RuleParam/Least\nGoHazardRule\nR/ParamName=Width", "RuleParam/Other\nGoHazardRule\nR/ParamName=Width"}});
    EXPECT_EQ((Lines{"", "Least", "Other"}), Names<DVQ_RuleParam>());
}
