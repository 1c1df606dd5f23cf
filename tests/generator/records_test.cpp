/*
 * Reads the schema at SCHEMA and compares what the generator makes of it with expected texts and
 * tables: the totals in the readme, the keys and order of the records, and the types, operations
 * and parents of relations. The model is read once and shared as a constant, so the tests can run
 * in any order. Where cases are checked one by one, a failure prints the record or type that it
 * concerns.
 */
#include "generator/read/reader.h"
#include "generator/records.h"
#include "generator/write/totals.h"

#include <algorithm>
#include <fstream>
#include <gtest/gtest.h>
#include <map>
#include <sstream>

using namespace generator;

// The local static is filled on the first call and then shared. If reading throws, it stays unset,
// and the next test that asks for it tries again.
static const Model& design()
{
    static const Model model = read(load(SCHEMA));
    return model;
}

// A file that can't be opened gives an empty string instead of an error, so it shows up as a
// failed comparison.
static std::string text(const char* path)
{
    return (std::ostringstream() << std::ifstream(path).rdbuf()).str();
}

// Searches by the name of a record, not by its key. The table is built on the first call only, as
// the tests look up many names. The name has to be that of a record with a relation.
static const Relation& relation(const std::string& name)
{
    static const std::vector<Record> table = records(design());
    return *std::ranges::find(table, name, &Record::name)->relation;
}

// The totals must be the very end of the readme, down to the last line feed. On failure the
// message is the text that the readme has to end with.
TEST(Schema, HasTheTotalsThatItsReadmeStates)
{
    std::ostringstream totals;
    writeTotals(design(), totals);
    EXPECT_TRUE(text(SCHEMA "/README.md").ends_with(totals.str())) << totals.str();
}

// An empty comment fails as well, since it has no full stop at its end.
TEST(Schema, SaysOfEachTypeWhatItIs)
{
    for (const Type& type : design().types)
        EXPECT_TRUE(type.comment.ends_with('.')) << type.place;
}

TEST(Records, StandInTheOrderOfTheTypes)
{
    std::string keys;
    // Keys with a line feed are those of the members of a type. Leaving them out keeps one key to
    // a line, so the file can be compared as a whole, order included.
    for (const Record& record : records(design()))
        if (record.key.find('\n') == std::string::npos)
            keys += record.key + "\n";
    EXPECT_EQ(text(TYPE_KEYS), keys);
}

// A slash stands for the line feed of a key.
TEST(Records, OfATypeAreItsPropertiesCountsAndRelations)
{
    // Order and repetition count: BeoNetClass/GoAttributeCount stands twice because two records
    // bear that key. A key may also end in its line feed, which gives CoupledTrace/ with nothing
    // behind it. Each text ends in a space because the loop below puts one after each key.
    const std::map<std::string, std::string> groups = {
        {"BeoBoardOutline", "BeoBoardOutline BeoBoardOutline/Name BeoBoardOutline/Thickness BeoBoardOutline/Selected "
                            "BeoBoardOutline/Highlighted BeoBoardOutline/StackupCount "
                            "BeoBoardOutline/BeoDimensionCount BeoBoardOutline/Stackup BeoBoardOutline/BeoDimension "},
        {"BeoNetClass", "BeoNetClass BeoNetClass/Name BeoNetClass/Selected BeoNetClass/Highlighted "
                        "BeoNetClass/GoAttributeCount BeoNetClass/GoAttributeCount BeoNetClass/ObjectListNodeCount "
                        "BeoNetClass/ElectricalNetCount BeoNetClass/PhysicalNetCount BeoNetClass/GoAttribute "
                        "BeoNetClass/AttributeReference BeoNetClass/ObjectList BeoNetClass/ElectricalNet "
                        "BeoNetClass/PhysicalNet "},
        {"BeoDiffPairLink", "BeoDiffPairLink BeoDiffPairLink/Selected BeoDiffPairLink/Highlighted BeoNet/BeoDiffPair "},
        {"CoupledElecNet", "CoupledElecNet CoupledElecNet/Name CoupledElecNet/CoupledLength CoupledElecNet/Cm "
                           "CoupledElecNet/Lm CoupledElecNet/Selected CoupledElecNet/Highlighted "
                           "ElecNet/ParentCoupledNet/R "},
        {"ObjectSource", "ObjectSource ObjectSource/Selected ObjectSource/Highlighted ObjectSource/Parent "
                         "ObjectSource/Child "},
        {"CoupledTrace", "CoupledTrace CoupledTrace/ CoupledTrace/Selected CoupledTrace/Highlighted "},
    };
    std::map<std::string, std::string> found;
    std::string type;
    for (const Record& record : records(design())) {
        // A type record opens a group that lasts until the next one. Membership thus follows from
        // position and not from the key: BeoNet/BeoDiffPair counts towards BeoDiffPairLink.
        if (record.subject == Record::Subject::Type)
            type = record.name;
        if (!groups.contains(type))
            continue;
        found[type] += record.key + " ";
        std::ranges::replace(found[type], '\n', '/');
    }
    // A type that the records lack has no entry in found, so it fails here too.
    EXPECT_EQ(groups, found);
}

// The child type is empty where there are several. The records of the joined relations are read as the first of them.
TEST(Relations, KnowTheirTypesAndTheirPeers)
{
    struct Case {
        std::string record, parent, child, joinedWith;
    };
    // The types are spelled out because the name of a record doesn't settle them: the child in
    // BeoLayer_Component is BeoComponent, and that in Trace_AttributeReference is GoAttribute.
    const Case cases[] = {
        {"BeoComponent_BeoPin", "BeoComponent", "BeoPin", ""},
        {"BeoDiffPair_BeoNet", "BeoDiffPair", "BeoNet", ""},
        {"BeoLayer_Component", "BeoLayer", "BeoComponent", ""},
        {"NetDiffPair_Net", "NetDiffPair", "BeoNet", ""},
        {"NetDiffPair_ForcedNonSeries", "NetDiffPair", "BeoComponent", ""},
        {"ElecNet_CoupledNet", "ElecNet", "ElecNet", ""},
        {"ObjectList_Item", "ObjectList", "ObjectListNode", ""},
        {"CompPinDevice_Impl", "CompPinDevice", "", ""},
        {"BeoPin_GoAttribute", "BeoPin", "GoAttribute", "BeoLayer_GoAttribute"},
        {"GoHazardRule_GoAttribute", "GoHazardRule", "GoAttribute", "BeoLayer_GoAttribute"},
        {"AttributeName_GoAttribute", "AttributeName", "GoAttribute", ""},
        {"Trace_AttributeReference", "Trace", "GoAttribute", "BeoLayer_AttributeReference"},
        {"BeoTestPoint_BeoPadInstance", "BeoTestPoint", "BeoPadInstance", "BeoFiducial_BeoPadInstance"},
        {"ObjectList_ObjectList", "ObjectList", "ObjectListNode", "BeoLayer_ObjectList"},
        {"Filter_ObjectList", "Filter", "ObjectList", ""},
    };
    for (const auto& [record, parent, child, joinedWith] : cases) {
        const Relation& found = relation(record);
        EXPECT_EQ(parent, found.parent->name) << record;
        EXPECT_EQ(child, found.children.size() == 1 ? found.children.front()->name : "") << record;
        // A relation that is joined with no other has a null pointer here, which reads as the
        // empty string of the table.
        EXPECT_EQ(joinedWith, found.joinedWith ? recordName(*found.joinedWith) : "") << record;
    }
}

TEST(Relations, HaveTheOperationsOfTheirForm)
{
    struct Case {
        std::string record;
        bool isCounted, hasCollection, findsByName, hasOperations;
    };
    // The first two rows differ only in findsByName, which depends on whether the child type has a
    // name. The last two are both second ends of a link, yet the one between objects of the same
    // type has no operations at all.
    const Case cases[] = {
        {"BeoComponent_BeoPin", true, true, true, true},         // plain, of a named type
        {"BeoPin_BeoPadInstance", true, true, false, true},      // plain
        {"BeoTieleg_BeoTrace", false, false, false, true},       // single
        {"PinPair_BeoPin", false, true, false, true},            // indexed
        {"BeoDiffPair_BeoNet", true, false, false, true},        // first end of a link
        {"BeoNet_BeoDiffPair", false, false, false, true},       // second end
        {"ElecNet_ParentCoupledNet", false, false, false, false} // second end, of the type of the first
    };
    for (const Case& expected : cases) {
        const Relation& found = relation(expected.record);
        EXPECT_EQ(expected.isCounted, found.isCounted()) << expected.record;
        EXPECT_EQ(expected.hasCollection, found.hasCollection()) << expected.record;
        EXPECT_EQ(expected.findsByName, found.findsByName()) << expected.record;
        EXPECT_EQ(expected.hasOperations, found.hasOperations()) << expected.record;
    }
}

TEST(Parents, AreStoredByTheNameOfTheirItem)
{
    // The items stand in the order of the type's parents, with a dash for a parent without an
    // item. BeoNet has six parents, the last of them without one; both parents of BeoDiffPairLink
    // lack it.
    const std::map<std::string, std::string> items = {
        {"BeoNet", "BeoNetClass ElecNet FeoFloorplan BeoDiffPair DiffPair -"},
        {"BeoPadInstance", "Parent BeoTestPoint BeoBondPin -"},
        {"BeoDiffPairLink", "- -"},
        {"CompAssemblyOutline", "BeoComponent OriginalComponent"},
        {"ElecNet", "BeoNetClass ParentCoupledNet DiffPair CsoConstraintClass"},
        {"GoAttribute", "Parent Reference AttributeName GoHazardRule"},
        {"ObjectSource", "- -"},
        {"RuleParam", "ParentRuleParam GoHazardRuleType GoHazardRule"},
    };
    for (const auto& [type, expected] : items) {
        std::string found;
        for (const Parent& parent : design().type(type)->parents)
            found += (found.empty() ? "" : " ") + (parent.item.empty() ? "-" : parent.item);
        EXPECT_EQ(expected, found) << type;
    }
}
