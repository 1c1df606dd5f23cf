/*
 * Gives a database storage trees that are cut off, circular, contradictory or very large, and
 * checks which objects come through loading and saving. Tests build their trees with Item, and
 * many then leave the rest to ExpectCount, which loads twice and makes a round trip through a
 * fresh design. The others write files or look at relations themselves. In the large cases the
 * counts show only that nothing is lost; work that grows too fast shows as a test that hardly
 * ends.
 */
#include "core/exchange_database.h"
#include "platform/core/storage_tree.h"
#include "schema/common/any_handle.h"
#include "schema/common/storage/table.h"
#include "tests/folder.h"

#include <fstream>
#include <gtest/gtest.h>

using namespace qor_ns;
using SCL::cStorageTree;
using SCL::iStorageItem;

namespace {

// Work that grows with the square of this takes minutes.
constexpr int Many = 100000;

struct Design : DVQ_Database {
    Design() : DVQ_Database(SDBAIF::CreateDatabase().get()) {}
    std::int64_t Count(const char* type) const { return GetObject()->GetCount(sdb::TypeNamed(type)->id); }
    // The pair must exist, as the result of GetByName is used unchecked.
    std::int64_t CountNetsInPair() const
    {
        return GetObject()->GetByName(&DBUID_ElecNetDiffPair, "pair")->GetCount(&DBUID_ElecNetDiffPair_Net);
    }
};

class HostileStorage : public testing::Test {
protected:
    // Makes what is missing on the path. The same path leads to the same item again, so tests call
    // this twice to set two attributes of one item.
    iStorageItem* Item(std::initializer_list<std::string> path)
    {
        iStorageItem* item = tree.GetRoot();
        for (const std::string& name : path)
            item = item->GetChild(name.c_str(), true);
        return item;
    }

    // The objects are there after a load, after a second one, and when they have been saved and loaded.
    void ExpectCount(std::int64_t count, const char* type)
    {
        // The second load meets the objects of the first and must find them again instead of
        // adding to them.
        for (int time = 1; time <= 2; ++time) {
            design.Load(tree.GetRoot());
            EXPECT_EQ(count, design.Count(type)) << "load " << time;
        }
        // Without this the fresh design could get its objects from the test's input instead of
        // from what was saved.
        tree.Clear();
        design.Save(tree.GetRoot(), false);
        Design again;
        again.Load(tree.GetRoot());
        EXPECT_EQ(count, again.Count(type));
    }

    cStorageTree tree;
    Design design;
};

} // namespace

TEST_F(HostileStorage, AFileThatCantBeReadChangesNothing)
{
    Item({"PhysicalNet", "GND"});
    design.Load(tree.GetRoot());

    const Folder folder;
    // If VCC were taken and GND dropped, the count would still be 1. That is why the loop below
    // also asks for registered deletions.
    const std::string sound = "<item name='PhysicalNet'><item name='VCC'/>"
                              "<item name='GND'><attribute name='deleted' value='1'/></item></item>";
    // Each stream is a temporary that closes at the end of its statement, so the files are
    // complete before they are read.
    std::ofstream(folder / "cut.xml") << "<storage>" << sound << "<item name=";
    // This file is well formed itself; the error must name the inherited one.
    std::ofstream(folder / "heir.xml") << "<storage inherits='cut.xml'>" << sound << "</storage>";
    std::ofstream(folder / "orphan.xml") << "<storage inherits='lost.xml'>" << sound << "</storage>";
    for (const auto& [file, blamed] : {std::pair{"cut.xml", "cut.xml: line 1"},
                                       {"heir.xml", "cut.xml: line 1"},
                                       {"orphan.xml", "lost.xml: can't be found"}}) {
        EXPECT_FALSE(tree.Load(folder / file));
        EXPECT_NE(std::string::npos, tree.GetError().find(blamed)) << tree.GetError();
        design.Load(tree.GetRoot());
        EXPECT_EQ(1, design.Count("PhysicalNet")) << file;
        EXPECT_FALSE(design.HasRegisteredDeletions("PhysicalNet")) << file;
    }
}

TEST_F(HostileStorage, AFailedSaveLosesNeitherTheOldFileNorTheEdits)
{
    const Folder folder;
    Item({"PhysicalNet", "GND"});
    ASSERT_TRUE(tree.Save(folder / "base.xml") && tree.Inherit(folder / "base.xml"));
    design.Load(tree.GetRoot());
    Item({"BeoPart", "R"});
    design.Load(tree.GetRoot());
    // From here on the design holds two edits that no file has: a new part and a deleted net.
    design.GetObject()->GetByName(&Design::DBUID_BeoNet, "GND")->Delete();

    // The first save goes to the very file that the tree inherits and must fail, leaving one net
    // and no part in it. The second must still find both edits in the design, which gives no net
    // and one part.
    for (const auto& [file, isSaved] : {std::pair{"base.xml", false}, {"heir.xml", true}}) {
        // The Load at the end of the previous round has replaced the content of the tree.
        ASSERT_TRUE(tree.Inherit(folder / "base.xml"));
        design.Save(tree.GetRoot(), true);
        EXPECT_EQ(isSaved, tree.Save(folder / file)) << tree.GetError();
        ASSERT_TRUE(tree.Load(folder / file));
        Design loaded;
        loaded.Load(tree.GetRoot());
        EXPECT_EQ(isSaved ? 0 : 1, loaded.Count("PhysicalNet"));
        EXPECT_EQ(isSaved ? 1 : 0, loaded.Count("BeoPart"));
    }
}

TEST_F(HostileStorage, CirclesOfParentsStayOpen)
{
    for (const int length : {1, 2, Many})
        for (int i = 0; i < length; ++i) {
            const auto name = [&](int number) { return std::to_string(length) + '.' + std::to_string(number); };
            // The remainder closes the circle: of length 2, "2.0" has the parent "2.1" and that
            // has "2.0". With length 1 an object is its own parent.
            Item({"RuleParam", name(i), "ParentRuleParam"})->SetStringAttribute("value", name((i + 1) % length));
        }
    ExpectCount(1 + 2 + Many, "RuleParam");
    int roots = 0;
    for (sdb::AnyHandle each(*sdb::TypeNamed("RuleParam"), nullptr); each.GetNext(&design);)
        roots += !each.GetHandle()->GetParent(&Design::DBUID_RuleParam_RuleParam);
    // One object in each of the three circles is left without a parent, so each circle is opened
    // at just one place.
    EXPECT_EQ(3, roots);
}

// Each one has a child before it gets its parent, which lies below all that came before.
TEST_F(HostileStorage, ALongChainOfParents)
{
    for (int i = 1; i <= Many / 2; ++i) {
        const std::string name = std::to_string(i);
        Item({"RuleParam", "below " + name, "ParentRuleParam"})->SetStringAttribute("value", name);
        Item({"RuleParam", name, "ParentRuleParam"})->SetStringAttribute("value", std::to_string(i - 1));
    }
    // Many / 2 links and as many children make Many; the one more is "0", which has no item and is
    // only named as the parent of "1".
    ExpectCount(Many + 1, "RuleParam");
}

// Of what is decided; each may be there only for others to speak of it.
TEST_F(HostileStorage, CirclesOfOwnersInDecisionsLeaveThemWaiting)
{
    tree.GetRoot()->SetIntAttribute("changes", 1);
    for (const bool isSent : {true, false})
        for (const int length : {1, 2, Many / 4})
            for (int i = 0; i < length; ++i) {
                // Keeps the six circles apart, as in "2s0" and "2own0". Their UIDs do repeat,
                // since each circle counts from 1.
                const auto name = [&](int number) {
                    return std::to_string(length) + (isSent ? "s" : "own") + std::to_string(number);
                };
                iStorageItem& item = *Item({"GoAttribute", name(i)});
                item.SetIntAttribute("sent", isSent);
                item.SetStringAttribute("owner", "\nGoAttribute\n" + name((i + 1) % length));
                Item({"GoAttribute", name(i), "-UID"})->SetIntAttribute("value", i + 1);
                Item({"GoAttribute", name(i), "Value"})->SetStringAttribute("value", "decided");
            }
    for (const bool areUIDsLasting : {true, false}) {
        design.SetLastingUIDs(areUIDsLasting);
        design.Load(tree.GetRoot());
        // Every item waits for an owner that waits as well, so none may become an object. The
        // decisions must not get lost over this: the save has to put them under "earlier".
        EXPECT_EQ(0, design.Count("GoAttribute"));
        cStorageTree saved;
        design.Save(saved.GetRoot(), true);
        EXPECT_TRUE(saved.GetRoot()->GetChild("earlier"));
    }
}

TEST_F(HostileStorage, ManyBearersOfOneName)
{
    // Neither the name nor the UID tells these items apart, yet each must remain an object of its
    // own.
    for (int i = 0; i < Many; ++i) {
        Item({"BeoPart", std::to_string(i), "Name"})->SetStringAttribute("value", "R");
        Item({"BeoPart", std::to_string(i), "-UID"})->SetIntAttribute("value", 7);
    }
    ExpectCount(Many, "BeoPart");
}

TEST_F(HostileStorage, ALongListOfLinks)
{
    Item({"ElectricalNet", "CLK", "ParentCoupledNet"})->SetIntAttribute("whole", 1);
    for (int i = 0; i < Many / 2; ++i)
        Item({"ElectricalNet", "CLK", "ParentCoupledNet", std::to_string(i)});
    // Each link becomes an object, although the nets that the links name have no items.
    ExpectCount(Many / 2, "CoupledElecNet");
}

TEST_F(HostileStorage, ALongListOfParents)
{
    Item({"BeoPin", "1", "PinPair"})->SetIntAttribute("whole", 1);
    for (int i = 0; i < Many / 50; ++i)
        Item({"BeoPin", "1", "PinPair", std::to_string(i)});
    ExpectCount(Many / 50, "PinPair");
}

// The free places before it would take thousands of times the memory of its item.
TEST_F(HostileStorage, AFarPositionIsRefused)
{
    // The last one is the largest signed 32-bit number, to which 1 can't be added in an int.
    for (const char* end : {"5", "65000", "2147483647"}) {
        Item({"ElectricalNet", end, "DiffPair"})->SetStringAttribute("value", "pair");
        Item({"ElectricalNet", end, "DiffPair"})->SetStringAttribute("end", end);
    }
    ExpectCount(3, "ElectricalNet");
    // Only one of the three nets gets into the pair, and the free places before it don't count.
    // The refused nets themselves stay, as the count above shows.
    EXPECT_EQ(1, design.CountNetsInPair());
}

// A negative position appends. All that were taken come back.
TEST_F(HostileStorage, APairIsFilledOnlyAsFarAsPositionsGo)
{
    for (int i = 0; i < 2000; ++i) {
        Item({"ElectricalNet", std::to_string(i), "DiffPair"})->SetStringAttribute("value", "pair");
        Item({"ElectricalNet", std::to_string(i), "DiffPair"})->SetIntAttribute("end", -1);
    }
    design.Load(tree.GetRoot());
    tree.Clear();
    design.Save(tree.GetRoot(), true);
    Design again;
    again.Load(tree.GetRoot());
    // Compares two designs instead of expecting a number, so the test holds wherever the limit
    // lies.
    EXPECT_EQ(design.CountNetsInPair(), again.CountNetsInPair());
}
