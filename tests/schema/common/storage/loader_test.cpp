/*
 * Loads storage documents into a design and saves it again, comparing values, flags and saved
 * lines. A line such as PhysicalNet/N/Voltage=5 names the type, the item, the property and its
 * value, and a final mark after it asks for a lock. Where several documents are loaded together,
 * the last one is the document itself and the earlier ones count as inherited. The tests settle
 * which source wins when items, names, locks and related objects disagree, and that loading again
 * changes nothing.
 */
#include "schema/analysis/TransmissionLine.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoFromTo.h"
#include "schema/board/BeoLayer.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoPin.h"
#include "schema/general/Annotation.h"
#include "schema/general/Area.h"
#include "schema/general/AttributeName.h"
#include "schema/general/GoAttribute.h"
#include "schema/verification/GoHazardRule.h"
#include "schema/verification/ViolationID.h"
#include "tests/platform/database/geometry/figures.h"
#include "tests/schema/client.h"
#include "tests/schema/documents.h"

using namespace documents;
using namespace qor_ns;
using Ids = SDB_Database;

namespace {

using StorageLoader = Documents;

// The letters come in the fixed order L, I, M, so LIM means locked, inherited and modified.
// Without an ID the flags are those of the object itself.
std::string Flags(const sdb::Handle& object, const sdb::DBUID* id = nullptr)
{
    return std::string(object.IsLocked(id) ? "L" : "") + (object.IsInherited(id) ? "I" : "") +
           (object.IsModified(id) ? "M" : "");
}

} // namespace

TEST_F(StorageLoader, TakesTheFlagsFromTheLevelAndTheFinalMark)
{
    const struct {
        bool isInherited;
        std::string mark;
        const char* flags;
        const char* ofIndexedValues;
    } cases[] = {
        {false, "", "M", "M"}, {false, " final", "LM", "LM"}, {true, "", "I", "I"}, {true, " final", "LI", "L"}};
    for (const auto& [isInherited, mark, flags, ofIndexedValues] : cases) {
        // Starts each case afresh, since flags left by the previous one would add to those
        // expected.
        Forget();
        const Lines lines = {"PhysicalNet/N/Voltage=5" + mark, "PhysicalNet/N/ElecNet=E" + mark,
                             "PhysicalNet/N/BeoDiffPair" + mark, "Area/A/-Geom" + mark,
                             "TransmissionLine/T/End" + mark};
        isInherited ? LoadInherited(lines) : Load({lines});
        for (const auto* id : {&Ids::DBUID_BeoNet_Voltage, &Ids::DBUID_ElecNet_BeoNet, &Ids::DBUID_BeoDiffPair_BeoNet})
            EXPECT_EQ(flags, Flags(Get<DVQ_BeoNet>("N"), id)) << id->key;
        EXPECT_EQ(flags, Flags(Get<DVQ_Area>("A"), &Ids::DBUID__Geometry));
        EXPECT_EQ(ofIndexedValues, Flags(Get<DVQ_TransmissionLine>("T"), &Ids::DBUID_TransmissionLine_End));
    }
}

TEST_F(StorageLoader, MarksAnObjectAsModifiedOnlyForWhatTheDocumentItselfSays)
{
    // The pin comes last, and changes the counts of nets that have been read.
    Load({{"PhysicalNet/Kept/Voltage=1", "PhysicalNet/Edited/Voltage=1", "PhysicalNet/Odd/Name=Odd",
           "BeoPin/1/BeoNet=Kept", "BeoPin/2/BeoNet=Made"},
          {"PhysicalNet/Edited/Voltage=2", "PhysicalNet/Odd/Unknown=2", "PhysicalNet/New"}});
    // Edited has values from both documents and gets both flags. The unknown property of Odd
    // doesn't count as a change, New exists only in the document itself, and Made has no item at
    // all but arises from the pin that refers to it.
    for (const auto& [name, flags] :
         {std::pair{"Kept", "I"}, {"Edited", "IM"}, {"Odd", "I"}, {"New", "M"}, {"Made", ""}})
        EXPECT_EQ(flags, Flags(Get<DVQ_BeoNet>(name))) << name;
    EXPECT_EQ("I", Flags(Get<DVQ_BeoNet>("Kept"), &Ids::DBUID_BeoNet_Name));
    EXPECT_EQ("M", Flags(Get<DVQ_BeoNet>("New"), &Ids::DBUID_BeoNet_Name));
    // The item of New is empty, and still it was enough to create the net.
    EXPECT_FALSE(tree.GetRoot()->GetChild("PhysicalNet")->GetChild("New")->HasContent());
}

TEST_F(StorageLoader, KeepsLockedValuesButNotLockedParentsAndLogsWhatItDoes)
{
    // These values come from the document itself, so the inherited ones loaded below meet locks
    // that are already there.
    Load({{"PhysicalNet/N/Voltage=5 final", "PhysicalNet/N/ElecNet=E final", "Area/A/-Geom final", "PhysicalNet/Old"}});
    const std::string log = client::LogOf([&] {
        LoadInherited({"PhysicalNet/N/ElecNet=F", "PhysicalNet/N/Voltage=6", "PhysicalNet/N/Color=3 final",
                       "PhysicalNet/N/AssumedType final", "PhysicalNet/N/-UID=7", "PhysicalNet/Old deleted=1",
                       "PhysicalNet/Never deleted=1", "Area/A/-Geom", "Area/B/-Geom", "RuleParam/P"});
    });
    // The net takes the new Color but not the Voltage. Deleting Never, which doesn't exist, leaves
    // no line, nor do the lock without a value and the UID. The expression cuts out the addresses,
    // which differ from run to run.
    EXPECT_EQ("Loader: Loading object PhysicalNet N\n"
              "   not updating locked property Voltage\n"
              "   Color -> 3 (final)\n"
              "   Name -> N\n"
              "Loader: End loading object\n"
              "Loader: Deleting object PhysicalNet Old\n"
              "Loader: Loading object Area A\n"
              "   not updating locked Geometry\n"
              "   Name -> A\n"
              "Loader: End loading object\n"
              "Loader: Created object Area\n"
              "Loader: Loading object Area\n"
              "   Geometry -> \n"
              "   Name -> B\n"
              "Loader: End loading object\n"
              "Loader: Created object RuleParam\n"
              "Loader: Loading object RuleParam\n"
              "Loader: End loading object\n",
              std::regex_replace(log, std::regex(R"( \[0x\w+\])"), ""));
    EXPECT_EQ("LIM", Flags(Get<DVQ_BeoNet>("N"), &Ids::DBUID_BeoNet_Voltage));
    EXPECT_EQ((Lines{"PhysicalNet/N/Voltage=5 final", "PhysicalNet/N/ElecNet=F final"}),
              SaveAll("^PhysicalNet/N/(Voltage|ElecNet|AssumedType)"));
}

TEST_F(StorageLoader, SavesOfWhatWasModifiedOnlyThatWithTheUIDAndTheLocks)
{
    LoadInherited({"PhysicalNet/N/-UID=7", "PhysicalNet/N/Color=3", "PhysicalNet/Other/-UID=8"});
    DVQ_BeoFromTo nameless;
    nameless.Create(design.get());
    nameless.SetToLayer(2);
    auto net = Get<DVQ_BeoNet>("N");
    net.SetVoltage(1.5);
    net.SetLocked(1, &Ids::DBUID_BeoNet_Name);
    net.SetLocked(1, &Ids::DBUID_BeoNet_AssumedType);

    // A full save includes the object without a name, and it doesn't settle the changes: the net
    // still counts as changed. Only saving the modified parts does that, while the modified flag
    // outlasts both.
    SaveAll();
    EXPECT_TRUE(net.IsChanged());
    EXPECT_TRUE(tree.GetRoot()->GetChild("BeoFromTo"));
    tree.Clear();
    // Color is missing because it was only inherited. The name is saved for its lock, and
    // AssumedType appears with a lock alone, without a value. The UID goes along so that the net
    // can be found again.
    EXPECT_EQ((Lines{"PhysicalNet/N/-UID=7", "PhysicalNet/N/AssumedType final", "PhysicalNet/N/Voltage=1.5",
                     "PhysicalNet/N/Name=N final"}),
              SaveModified("PhysicalNet/N"));
    EXPECT_FALSE(net.IsChanged());
    EXPECT_TRUE(net.IsModified());

    Reload();
    EXPECT_EQ(Lines(), Names<DVQ_BeoNet>()) << "changes wait for their object";
    // Now a client announces an object with the UID 7. Loading the same tree once more finds it
    // and applies the changes that had no object before.
    design->OnModifyObject({7, DVQ_BeoNet::Facts.code});
    design->OnSetAttributeString(53, "N");
    design->OnEndObjectUpdate();
    design->Load(tree.GetRoot());
    EXPECT_EQ("LM", Flags(Get<DVQ_BeoNet>("N"), &Ids::DBUID_BeoNet_Name));
    // The UID leads to the existing net, so no second one named M arises, and the locked name
    // stays N.
    Load({{"PhysicalNet/N/Name=M", "PhysicalNet/N/-UID=7"}});
    EXPECT_EQ(Lines{"N"}, Names<DVQ_BeoNet>());
}

TEST_F(StorageLoader, ReplacesAndRemovesAnInheritedShape)
{
    SDBAIF::iGeomLayer* const layer = design->GetGeomLayer(2);
    for (const char* name : {"Replaced", "Removed"})
        Make<DVQ_Area>(name).SetGeometry(SDBAIF::Iterator("Segment 0,0 9,9 Segment 1,1 5,5").get(), layer, nullptr);
    SaveAll();
    // What was just saved becomes the inherited level, so the edits after the reload stand as
    // changes to it.
    Inherit();
    Reload();
    Get<DVQ_Area>("Replaced").SetGeometry(SDBAIF::Iterator("Segment 3,3 4,4").get(), nullptr, nullptr);
    Get<DVQ_Area>("Removed").RemoveGeometry();
    // A removal has to be written as an empty shape. If the line were missing, the next load would
    // bring back the inherited one.
    EXPECT_EQ((Lines{"Area/Replaced/-Geom shape=Segment 3,3 4,4", "Area/Removed/-Geom shape="}), SaveModified());

    Reload();
    SCL::cSharedPtr<SDBAIF::iGeomIter> shape;
    SCL::cSharedPtr<SDBAIF::iGeomLayer> found;
    EXPECT_FALSE(Get<DVQ_Area>("Removed").GetGeometry(shape.Receive()));
    ASSERT_TRUE(Get<DVQ_Area>("Replaced").GetGeometry(shape.Receive(), found.Receive()));
    EXPECT_EQ("Segment 3,3 4,4", SDBAIF::Text(*shape));
    // The new shape was set without a layer. Layer 0 shows that the inherited layer 2 doesn't
    // shine through.
    EXPECT_EQ(0, found->GetNumber());
}

TEST_F(StorageLoader, ReadsIndexedValuesEachForItselfAndSavesThemWithoutTheirLock)
{
    Load({{"TransmissionLine/T/End/0=1,2", "TransmissionLine/T/End/1=3,4", "TransmissionLine/T/NodeIndex/1=9"}});
    // A value that can't be read, like x, becomes 0,0 without harm to the one beside it. The lock
    // in the same document doesn't keep its values out, but the inherited 7,8 loaded next has no
    // effect.
    Load({{"TransmissionLine/T/End/0=5,6", "TransmissionLine/T/End/1=x", "TransmissionLine/T/End final"}});
    LoadInherited({"TransmissionLine/T/End/0=7,8"});
    EXPECT_TRUE(Get<DVQ_TransmissionLine>("T").IsModified(&Ids::DBUID_TransmissionLine_End));
    // The index 0 of NodeIndex was never given and is saved as -1. The value at index 1 survives
    // the later documents, which don't mention it.
    EXPECT_EQ((Lines{"TransmissionLine/T/End/0=5,6", "TransmissionLine/T/End/1=0,0",
                     "TransmissionLine/T/NodeIndex/0=-1", "TransmissionLine/T/NodeIndex/1=9"}),
              SaveAll("/End|NodeIndex"));
}

TEST_F(StorageLoader, LetsTheChainedTypeDecideOnlyWhereAPinHasNoType)
{
    Load({{"BeoPin/1/BeoNet=N", "BeoPin/1/PinType=Receiver", "BeoPin/1/PinChainedType=PinChainedTypeSource",
           "BeoPin/2/BeoNet=N", "BeoPin/2/PinChainedType=PinChainedTypeSource"}});
    // The first pin has a type of its own and keeps it beside the chained type. The second has
    // none and becomes a driver. The counts of the net must agree with these final types.
    EXPECT_EQ(EPinType::Receiver, Get<DVQ_BeoPin>("1").GetPinType());
    EXPECT_EQ(EBeePinChainedType::PinChainedTypeSource, Get<DVQ_BeoPin>("1").GetPinChainedType());
    EXPECT_EQ(EPinType::Driver, Get<DVQ_BeoPin>("2").GetPinType());
    EXPECT_EQ(1, Get<DVQ_BeoNet>("N").GetReceiverPinsCount());
    EXPECT_EQ(1, Get<DVQ_BeoNet>("N").GetDriverPinsCount());
}

TEST_F(StorageLoader, KeepsTheNameOfAPinThatHasMovedToAnotherComponent)
{
    // The second round has to find the same pin by its item, although the name starts with U1 and
    // the component is U2. Otherwise a second pin or another name would appear.
    for (int load = 0; load < 2; ++load) {
        Load({{"BeoPin/U1.1/BeoComponent=U2", "BeoPin/U1.1/Name=U1.1"}});
        EXPECT_EQ(Lines{"U1.1"}, Names<DVQ_BeoPin>());
    }
}

TEST_F(StorageLoader, NumbersANameThatAnotherPinBears)
{
    Load({{"BeoPin/A/Name=U1.1", "BeoPin/B/Name=U1.1"}});
    EXPECT_EQ((Lines{"U1.1", "U1.1_(1)"}), Names<DVQ_BeoPin>());
}

TEST_F(StorageLoader, RenamesPinsThatAreThereInWhateverOrder)
{
    // Pins may swap names or take one that is being given up. A name that stays in use is not
    // taken: in the third case U1.1 keeps its own. In the fourth U1.2 has lost its name to the
    // first pin and can't have U1.3, so it gets a number.
    const struct {
        Lines newer;
        Lines names;
    } cases[] = {
        {{"BeoPin/U1.1/Name=U1.2", "BeoPin/U1.2/Name=U1.1"}, {"U1.2", "U1.1", "U1.3"}},
        {{"BeoPin/U1.1/Name=U2.1", "BeoPin/U1.1/BeoComponent=U2"}, {"U2.1", "U1.2", "U1.3"}},
        {{"BeoPin/U1.1/Name=U1.2"}, {"U1.1", "U1.2", "U1.3"}},
        {{"BeoPin/U1.1/Name=U1.2", "BeoPin/U1.2/Name=U1.3"}, {"U1.2", "U1.3_(1)", "U1.3"}},
    };
    const Lines older = {"BeoPin/U1.1/BeoComponent=U1", "BeoPin/U1.2/BeoComponent=U1", "BeoPin/U1.3/BeoComponent=U1"};
    for (const auto& [newer, names] : cases) {
        Forget();
        Load({older});
        Load({older, newer, {}});
        EXPECT_EQ(names, Names<DVQ_BeoPin>());
        EXPECT_EQ("I", Flags(Get<DVQ_BeoPin>(names[0].c_str()), &Ids::DBUID_BeoPin_Name));
    }
}

TEST_F(StorageLoader, LetsTheItemOfAnIdentityDecideOverThoseOfItsViolations)
{
    const auto saying = [](const std::string& item, bool isNew) {
        return Lines{item + (isNew ? "/Notes=new" : "/Notes=old"),
                     item + (isNew ? "/Status=Approved" : "/Status=Ignored"),
                     item + (isNew ? "/Severity=Warning" : "/Severity=Error")};
    };
    const Lines oldViolation = saying("Violation/V", false), newViolation = saying("Violation/V", true);
    const Lines oldIdentity = saying("ViolationID/I", false), newIdentity = saying("ViolationID/I", true);
    const Lines joined = {"Violation/V/ViolationID=I"};
    // The identity must end up with the new values in each case. Its own item wins over the
    // violation's, whether they were joined before or are joined now. A violation that moves to J
    // doesn't carry its old values into I. Without an item for I, the values of its violation
    // apply.
    const struct {
        const char* what;
        std::vector<Lines> before, documents;
    } cases[] = {
        {"a newer document", {oldIdentity, oldViolation, joined}, {oldIdentity, oldViolation, joined, newIdentity}},
        {"joined since", {joined}, {newIdentity, oldViolation}},
        {"moved to another", {newIdentity, joined}, {oldViolation, {"Violation/V/ViolationID=J"}}},
        {"without an item", {oldIdentity, joined}, {newViolation, joined}},
    };
    for (const auto& [what, before, documents] : cases) {
        Forget();
        Load(before);
        Load(documents);
        // Loads the same tree once more, since the outcome must not depend on the state left by
        // the first time.
        design->Load(tree.GetRoot());
        const auto identity = Get<DVQ_ViolationID>("I");
        EXPECT_EQ("new", identity.GetNotes()) << what;
        EXPECT_EQ(EErrorStatus::Approved, identity.GetStatus()) << what;
        EXPECT_EQ(EErrorSeverityType::Warning, identity.GetSeverity()) << what;
    }
}

TEST_F(StorageLoader, LeavesToAnItemWhatTheSettersOfOthersChange)
{
    const Lines group = {"GoHazardRule/G/Status=2", "GoHazardRule/A/Status=2", "GoHazardRule/A/GoHazardRule=G",
                         "GoHazardRule/B/Status=2", "GoHazardRule/B/GoHazardRule=G"};
    Load({group});
    // The new status of A could change that of its group, but the group has an item that says 2
    // and keeps it. In the next load that item names no status, and the group follows its two
    // members to 1.
    Load({{"GoHazardRule/G/Status=2", "GoHazardRule/A/Status=1"}});
    EXPECT_EQ(2, Get<DVQ_GoHazardRule>("G").GetStatus());
    Load({{"GoHazardRule/G/Name=G", "GoHazardRule/A/Status=1", "GoHazardRule/B/Status=1"}});
    EXPECT_EQ(1, Get<DVQ_GoHazardRule>("G").GetStatus());

    const Lines stackup = {"Stackup/S/Name=S", "BeoLayer/S.Top/Stackup=S"};
    Load({stackup});
    // Renaming the stackup concerns the names of its layers as well. The layer's own item has the
    // last word, so it becomes S.Front.
    Load({stackup, {"Stackup/S/Name=T", "BeoLayer/S.Top/Name=S.Front"}});
    EXPECT_EQ(Lines{"S.Front"}, Names<DVQ_BeoLayer>());
}

TEST_F(StorageLoader, PutsAnAttributeUnderTheEntryOfItsName)
{
    DVQ_GoAttribute withoutEntry;
    withoutEntry.Create(design.get());
    // Calls the base class directly and so passes by the setter that would provide the entry. The
    // load has to make up for it, which is why Tolerance is among the entries below.
    withoutEntry.SDB_GoAttribute::SetName("Tolerance");
    // The entry has been renamed; its old name must not come back with the attribute.
    Load({{"GoAttribute/Tolerance", "GoAttribute/Value/Name=Value", "GoAttribute/Value/AttributeName=Value",
           "AttributeName/Value"},
          {"AttributeName/Value/Name=Rating"}});
    EXPECT_EQ((Lines{"Tolerance", "Rating"}), Names<DVQ_GoAttribute>());
    EXPECT_EQ((Lines{"Tolerance", "Rating"}), Names<DVQ_AttributeName>());
}

TEST_F(StorageLoader, GivesAnObjectThePropertiesInTheItemOfAnotherOne)
{
    // The item is keyed by the attribute's name, the type of its owner and the owner's name,
    // separated by line breaks.
    Load({{"GoAttribute/A\nBeoComponent\nU/Value=5", "BeoComponent/U"}});
    auto copy = Make<DVQ_GoAttribute>("B");
    SDB_GoAttribute::Loader loader(design.get());
    // Takes over the value only. The copy keeps the name B and doesn't join the component, which
    // still has one attribute.
    loader.LoadProperties(copy, tree.GetRoot()->GetChild("GoAttribute")->GetChild("A\nBeoComponent\nU"));
    EXPECT_EQ("5", copy.GetValue());
    EXPECT_EQ("B", copy.GetName());
    EXPECT_EQ(1, Get<DVQ_BeoComponent>("U").GetGoAttributeCount());
}

TEST_F(StorageLoader, OfOneTypeWorksOnItsOwn)
{
    // Both components are called U and differ in their number. The saved reference therefore needs
    // the key of the item, U and 2, besides the name.
    auto first = Make<DVQ_BeoComponent>("U", 1), second = Make<DVQ_BeoComponent>("U", 2);
    auto pin = Make<DVQ_BeoPin>("1");
    second.IncludeBeoPin(pin);
    const std::unique_ptr<SDB_BeoPin::Loader> pins(SDB_BeoPin::GetLoader(design.get()));
    pins->Save(tree.GetRoot(), false);
    EXPECT_EQ(Lines{"BeoPin/1/BeoComponent=U item=U\n2"}, Read(*tree.GetRoot(), std::regex("BeoComponent")));

    pin.Delete();
    iStorageItem* const section = tree.GetRoot()->GetChild("BeoPin");
    // Nothing in the design answers to the item once the pin is deleted. The null arguments below
    // must be accepted without effect, before a load of the section creates the pin again.
    EXPECT_FALSE(pins->FindObject(section->GetChild("1"), pin));
    pins->Load(nullptr);
    SDB_BeoPin::Loader::LoadGeometry(nullptr, first, nullptr);
    SDB_BeoPin::Loader::SaveGeometry(nullptr, first);
    SDB_BeoPin::Loader(design.get()).Load(section);
    ASSERT_TRUE(pins->FindObject(section->GetChild("1"), pin));
    pin.SetName("2");
    // The pin is still known by the item it was loaded from, even under its new name.
    EXPECT_EQ("1", pins->GetObjectId(pin));

    iStorageItem* const item = tree.GetRoot()->GetChild("Elsewhere", true);
    // Saving the properties of a single object needs no design. The name is written in full, with
    // that of the component in front: U.2.
    SDB_BeoPin::Loader(nullptr).SaveProperties(pin, item, false);
    EXPECT_EQ("U.2", item->GetChild("Name")->GetStringAttribute("value"));
}
