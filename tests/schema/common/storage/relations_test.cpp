/*
 * Checks how relations between objects come through a save into a layered storage tree and a load
 * from it. Tests build a design by calls or from document lines, change some relations, and then
 * compare the saved lines or question the loaded objects. A single parent is the value of one
 * item, while links to several objects are items below a list. Loading works on the design as it
 * stands, so a test that needs a new one calls Forget or Reload.
 */
#include "schema/analysis/ElecNet.h"
#include "schema/analysis/ElecNetDiffPair.h"
#include "schema/analysis/PinPair.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoDiffPair.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoNetClass.h"
#include "schema/board/BeoPin.h"
#include "schema/board/BeoVariant.h"
#include "schema/general/GoAttribute.h"
#include "schema/general/ObjectListNode.h"
#include "schema/models/CompPinDevice.h"
#include "schema/models/CompPinDeviceDriver.h"
#include "schema/models/CompPinDeviceReceiver.h"
#include "tests/schema/documents.h"

using namespace documents;

using StoredParents = Documents;
using StoredLinks = Documents;

TEST_F(StoredParents, AreThoseOfTheItemThatIsNamed)
{
    // A stored parent names an item, not an object: C leads to the class now called Renamed, and
    // item=C\n2 to the one called C. A search by object name would mix them up.
    const Lines classes = {"BeoNetClass/C/Name=Renamed", "BeoNetClass/C\n2/Name=C"};
    // A nearer value without item= does not pick up the inherited item, so the third case gives
    // Renamed. An empty value or a deleted class leaves no parent, while an unknown name makes a
    // new class.
    const struct {
        Lines inherited, own;
        const char* parent;
    } cases[] = {
        {{"PhysicalNet/N/BeoNetClass=C"}, {}, "Renamed"},
        {{"PhysicalNet/N/BeoNetClass=C item=C\n2"}, {}, "C"},
        {{"PhysicalNet/N/BeoNetClass=C item=C\n2"}, {"PhysicalNet/N/BeoNetClass=C"}, "Renamed"},
        {{"PhysicalNet/N/BeoNetClass=C"}, {"PhysicalNet/N/BeoNetClass="}, ""},
        {{"PhysicalNet/N/BeoNetClass=Missing"}, {}, "Missing"},
        {{"BeoNetClass/D", "PhysicalNet/N/BeoNetClass=D"}, {"BeoNetClass/D deleted=1"}, ""},
    };
    for (const auto& [inherited, own, parent] : cases)
        for (const bool parentsFirst : {false, true}) {
            SCOPED_TRACE(testing::PrintToString(inherited) + testing::PrintToString(own));
            Forget();
            Lines farther = inherited, nearer = own;
            // The parent has to be found whether its item comes before or after the net that
            // refers to it.
            farther.insert(parentsFirst ? farther.begin() : farther.end(), classes.begin(), classes.end());
            if (parentsFirst)
                nearer.insert(nearer.begin(), "BeoNetClass");
            Load({farther, nearer});
            DVQ_BeoNetClass found;
            EXPECT_EQ(*parent != 0, Get<DVQ_BeoNet>("N").GetBeoNetClass(&found));
            EXPECT_EQ(parent, found.GetName());
            EXPECT_FALSE(found.IsModified());
            // Missing adds a third class to the two above, and the deleted D must not be counted.
            EXPECT_EQ(parent == std::string("Missing") ? 3 : 2, DVQ_BeoNetClass::GetCount(design.get()));
        }
}

TEST_F(StoredParents, ThatWereRemovedAreWrittenEmptyByBothKindsOfSave)
{
    // Never has had no parent and must get no item in either save.
    LoadInherited({"PhysicalNet/N/BeoNetClass=C", "PhysicalNet/Never", "GoAttribute/A/Parent=N type=PhysicalNet"});
    auto net = Get<DVQ_BeoNet>("N");
    auto attribute = Get<DVQ_GoAttribute>("A");
    Get<DVQ_BeoNetClass>("C").ExcludeBeoNet(net);
    net.ExcludeGoAttribute(attribute);
    const Lines removed = {"PhysicalNet/N/BeoNetClass=", "GoAttribute/A/Parent="};
    EXPECT_EQ(removed, SaveModified("/(BeoNetClass|Parent)$"));
    // This save starts from a cleared tree, where no inherited value is left to override, and
    // still writes the empty items.
    EXPECT_EQ(removed, SaveAll("/(BeoNetClass|Parent)$"));
}

// The receiver was set first and must still be the answer after loading, although the driver is
// stored ahead of it.
TEST_F(StoredParents, OfASingleRelationHaveOnlyTheChildThatTheyAnswer)
{
    auto device = Make<DVQ_CompPinDevice>("D");
    auto receiver = Make<DVQ_CompPinDeviceReceiver>("R");
    auto driver = Make<DVQ_CompPinDeviceDriver>("D"); // comes first in storage
    device.SetImpl(receiver);
    device.SetImpl(driver);
    // The second pass saves what the first one loaded, so objects read from the own document must
    // still count as modified.
    for (const bool modifiedOnly : {false, true}) {
        tree.Clear();
        design->Save(tree.GetRoot(), modifiedOnly);
        Reload();
        EXPECT_EQ(DVQ_CompPinDeviceReceiver().GetType(), Get<DVQ_CompPinDevice>("D").GetImplType());
    }
}

TEST_F(StoredParents, WithoutANameKeepTheirChildren)
{
    auto net = Make<DVQ_BeoNet>("N");
    auto netClass = Make<DVQ_BeoNetClass>("");
    auto pair = Make<DVQ_BeoDiffPair>("");
    netClass.IncludeBeoNet(net);
    pair.IncludeBeoNet(net);
    // A parent without a name cannot be referred to, so these items look the same as for a net
    // with no parent.
    EXPECT_EQ((Lines{"PhysicalNet/N/BeoNetClass=", "PhysicalNet/N/BeoDiffPair whole=1"}),
              SaveAll("BeoNetClass|BeoDiff"));
    // Taken literally, the empty value and the empty whole list would remove the net from both.
    design->Load(tree.GetRoot());
    EXPECT_EQ(1, netClass.GetBeoNetCount());
    EXPECT_EQ(1, pair.GetBeoNetCount());

    pair.ExcludeBeoNet(net);
    pair.IncludeBeoNet(net); // now it is decided
    tree.Clear();
    SaveModified();
    design->Load(tree.GetRoot());
    EXPECT_EQ(1, pair.GetBeoNetCount());
}

TEST_F(StoredParents, OfAnyTypeWithoutANameGetAnItemOnlyAgainstAnInheritedOne)
{
    const std::string parent = "/Parent=N type=PhysicalNet";
    Load({{"ObjectListNode/Inherited" + parent}, {"ObjectListNode/Own" + parent}});
    Make<DVQ_ObjectListNode>("New");
    auto holder = Make<DVQ_BeoNet>("");
    for (DVQ_ObjectListNode node; node.GetNext(design.get());)
        holder.IncludeObjectList(node);
    // Only the inherited value needs an empty item to hide it. The value of Own just disappears
    // from its document, and New never had one there.
    EXPECT_EQ(Lines{"ObjectListNode/Inherited/Parent="}, SaveModified("/Parent$"));
    EXPECT_EQ(Lines(), SaveAll("/Parent$"));
}

TEST_F(StoredParents, MayChangePlacesWithTheirChildren)
{
    Load({{"RuleParam/A", "RuleParam/B/ParentRuleParam=A", "RuleParam/C/ParentRuleParam=B"}});
    // A is to go below B while B is still below A, so setting the parents one by one could close a
    // loop on the way.
    const Lines reversed = {"RuleParam/A/ParentRuleParam=B", "RuleParam/B/ParentRuleParam=C",
                            "RuleParam/C/ParentRuleParam="};
    LoadInherited(reversed);
    // The design now agrees with the inherited document, which leaves nothing to write.
    EXPECT_EQ(Lines(), SaveModified());
    EXPECT_EQ((Lines{reversed[0], reversed[1]}), SaveAll("/ParentRuleParam"));
}

TEST_F(StoredParents, OfAnUnknownOrNamelessTypeChangeNothing)
{
    Load({{"GoAttribute/A/Parent=N type=PhysicalNet"}});
    // The design is kept between the rounds, so A still has N from the first load. BeoNet is
    // refused because nets are stored as PhysicalNet.
    for (const std::string type : {"NoSuchType", "BeoNet", "FeoInstancePin", "PhysicalNet\nName", ""}) {
        Load({{"GoAttribute/A/Parent=X type=" + type}});
        EXPECT_EQ(Lines{"GoAttribute/A\nPhysicalNet\nN/Parent=N type=PhysicalNet"}, SaveAll("/Parent$")) << type;
    }
    sdb::DBUID unknown{"NoSuchType"};
    EXPECT_FALSE(design->InitID(&unknown, false));
    // The refused parent of this type must not leave an object behind.
    EXPECT_EQ(0, design->GetCount(&SDB_Database::DBUID_FeoInstancePin));
}

TEST_F(StoredParents, InASharedRelationFollowTheFirstWithTheirPositions)
{
    LoadInherited({"BeoPin/1/PinPair=A end=1 whole=1", "BeoPin/1/PinPair/B end=0", "BeoPin/1/PinPair/C end=1"});
    auto pin = Get<DVQ_BeoPin>("1");
    Get<DVQ_PinPair>("A").ExcludeBeoPin(pin);
    Make<DVQ_PinPair>("D").IncludeBeoPin(pin, 3);
    // With A gone, B moves up from the further items into the value and keeps its position 0.
    Lines expected = {"BeoPin/1/PinPair=B end=0 whole=1", "BeoPin/1/PinPair/C end=1", "BeoPin/1/PinPair/D end=3"};
    EXPECT_EQ(expected, SaveModified("^BeoPin/1/PinPair"));

    Get<DVQ_PinPair>("B").ExcludeBeoPin(pin);
    Get<DVQ_PinPair>("A").IncludeBeoPin(pin, 0);
    // The calls left the order C, D, A; the whole list brings back B, C, D.
    design->Load(tree.GetRoot());
    EXPECT_EQ(expected, SaveAll("^BeoPin/1/PinPair"));

    expected.push_back("BeoPin/1/PinPair/E end=1");
    // Without whole=1 even the value only adds, so E goes last and B stays first. C and E may both
    // have end=1, since it is the position within each pair.
    Load({{"BeoPin/1/PinPair=E end=1"}});
    EXPECT_EQ(expected, SaveAll("^BeoPin/1/PinPair"));
}

TEST_F(StoredParents, HaveTheSameFirstOneHoweverTheFurtherOnesAreListed)
{
    auto component = Make<DVQ_BeoComponent>("R");
    for (const char* name : {"A", "", "C", "B"})
        Make<DVQ_BeoVariant>(name).IncludeBeoComponent(component);
    // The design holds A, the nameless one, C, B, but the document lists A, B, C.
    Load({{"BeoComponent/R/BeoVariant=A whole=1", "BeoComponent/R/BeoVariant/B", "BeoComponent/R/BeoVariant/C"}});
    DVQ_BeoVariant first;
    EXPECT_TRUE(component.GetBeoVariant(&first));
    EXPECT_EQ("A", first.GetName());
}

TEST_F(StoredParents, StayWhenAFurtherOneRefusesThePosition)
{
    Load({{"BeoPin/1/PinPair=A end=1 whole=1", "BeoPin/1/PinPair/B end=65000"}});
    // B gets no link at all, rather than one at some other position.
    EXPECT_EQ(Lines{"BeoPin/1/PinPair=A end=1 whole=1"}, SaveAll("^BeoPin/1/PinPair"));
}

TEST_F(StoredParents, TellTheRealPositionOfAnElectricalNet)
{
    auto net = Make<DVQ_ElecNet>("E");
    Make<DVQ_ElecNetDiffPair>("P").IncludeNet(net, 2);
    SaveAll();
    Reload();
    // The pair holds just this one net, so the 2 can only be the stored position.
    EXPECT_EQ(Lines{"ElectricalNet/E/DiffPair=P end=2"}, SaveAll("/DiffPair$"));
}

TEST_F(StoredLinks, AreExactlyThoseOfAWholeListAndOtherwiseOnlyAdded)
{
    // Without whole=1 a list adds to A and B, and B is not doubled. With it, earlier links go,
    // also those listed by a farther document, so C below an empty whole list gives nothing. An
    // item without a name adds no link.
    const std::string list = "PhysicalNet/N/BeoDiffPair";
    const struct {
        std::vector<Lines> documents;
        std::string pairs; // the net is in A and B before
    } cases[] = {
        {{{list + "/B", list + "/C"}}, "ABC"},
        {{{list + " whole=1", list + "/B", list + "/C"}}, "BC"},
        {{{list + " whole=1", list + "/C", list + "/D"}, {list + " whole=1", list + "/D"}}, "D"},
        {{{list + " whole=1", list + "/C"}, {list + "/D"}}, "CD"},
        {{{list + "/C"}, {list + " whole=1"}}, ""},
        {{{list + "/"}}, "AB"},
    };
    for (const auto& [documents, pairs] : cases) {
        Forget();
        Load({{list + "/A", list + "/B"}});
        Load(documents);
        Lines expected;
        for (const char pair : pairs)
            expected.push_back(list + "/" + pair);
        EXPECT_EQ(std::ssize(pairs), Get<DVQ_BeoNet>("N").GetBeoDiffPairCount()) << pairs;
        EXPECT_EQ(expected, SaveAll("/BeoDiffPair/"));
    }
}

TEST_F(StoredLinks, NameTheItemsOfTheirOtherEndsAlsoWhereTheyAreInherited)
{
    LoadInherited({"PhysicalNet/N/BeoDiffPair/Kept", "PhysicalNet/N/BeoDiffPair/Left", "BeoDiffPair/Kept"});
    auto net = Get<DVQ_BeoNet>("N");
    Get<DVQ_BeoDiffPair>("Left").ExcludeBeoNet(net);
    Get<DVQ_BeoDiffPair>("Kept").SetName("Renamed");
    Make<DVQ_BeoDiffPair>("Kept", 5).IncludeBeoNet(net);
    // The renamed pair is still linked by its inherited item name, so the new Kept needs its UID
    // in the item name. Left needs no mark, because whole=1 drops whatever is not listed.
    EXPECT_EQ((Lines{"PhysicalNet/N/BeoDiffPair whole=1", "PhysicalNet/N/BeoDiffPair/Kept",
                     "PhysicalNet/N/BeoDiffPair/Kept\n5"}),
              SaveModified("/BeoDiffPair"));
}

TEST_F(StoredLinks, ThatHaveNoOtherEndStay)
{
    auto net = Make<DVQ_BeoNet>("N");
    const sdb::ChildFacts& relation = *DVQ_BeoDiffPair::Facts.Child("BeoNet");
    // Fills only the net's end of the link. With no pair to look for in the list, the link must
    // survive a whole list that is empty.
    net.GetHandle()->Include(relation.farEnd, design->Create(relation.link->id));
    Load({{"PhysicalNet/N/BeoDiffPair whole=1"}});
    EXPECT_EQ(1, net.GetBeoDiffPairCount());
}
