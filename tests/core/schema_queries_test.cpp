/*
 * Asks a DVQ_Database about its schema, without any objects in it: which IDs are types, what
 * belongs to a type, and which types a relation connects. IDs are found by their keys, in which a
 * line break parts the owner from the name of an attribute or a relation. The fixture turns such
 * keys into initialised IDs and answers back into text. Two tests walk through whole tables of the
 * schema, so they also notice what is added there.
 */
#include "core/exchange_database.h"
#include "platform/utility/prop_node.h"
#include "schema/common/facts.h"

#include <gtest/gtest.h>
#include <map>

using namespace qor_ns;
using SDBAIF::DBUID;

namespace {

class SchemaQueries : public testing::Test {
protected:
    // Every call fills the same static ID and returns its address, so an answer has to be used
    // before the next call. InitID has to come first: an ID that has just its key is not
    // recognised, as KnowNoOtherIDsAsTypes shows.
    const DBUID* ID(const char* key)
    {
        static DBUID id;
        id = {key};
        EXPECT_TRUE(database.InitID(&id, false)) << key;
        return &id;
    }
    static const char* Key(const DBUID* id) { return id ? id->key : "none"; }

    DVQ_Database database{SDBAIF::CreateDatabase().get()};
};

} // namespace

TEST_F(SchemaQueries, KnowEveryType)
{
    for (const sdb::TypeFacts* type : sdb::AllTypes) {
        const SYS_String key = type->id->key;
        EXPECT_EQ(key + "\nSelected", Key(database.GetSelectionPropId(type->id)));
        EXPECT_EQ(key + "\nHighlighted", Key(database.GetHighlightPropId(type->id)));
        SCC_PropNode* const nodes = database.GetPropList(type->id);
        ASSERT_TRUE(nodes) << key;
        // This ID has the same key but another address, so the lookup can't go by comparing
        // pointers.
        EXPECT_EQ(nodes, database.GetPropList(ID(type->id->key)));

        // The handle stands for the type but for no object yet, hence it is not valid. Whoever
        // gets one gives it back with DeleteInterface, which also takes null.
        SYSDB::External::cInterface* const handle = database.GetInterface(type->id);
        ASSERT_TRUE(handle) << key;
        EXPECT_EQ(type->id, handle->GetTypeId());
        EXPECT_FALSE(handle->IsValid());
        database.DeleteInterface(handle);
    }
    database.DeleteInterface(nullptr);
}

TEST_F(SchemaQueries, KnowNoOtherIDsAsTypes)
{
    // It has the key of a real type but never went through InitID. The others are initialised but
    // belong to attributes and a relation.
    const DBUID unnumbered{"BeoPin"};
    for (const DBUID* id : std::initializer_list<const DBUID*>{
             &unnumbered, &SDB_Database::DBUID__UID, &SDB_Database::DBUID__Geometry, &SDB_Database::DBUID_BeoPin_Name,
             &SDB_Database::DBUID_BeoComponent_BeoPin}) {
        EXPECT_EQ(nullptr, database.GetPropList(id)) << id->key;
        EXPECT_EQ(nullptr, database.GetSelectionPropId(id)) << id->key;
        EXPECT_EQ(nullptr, database.GetHighlightPropId(id)) << id->key;
        EXPECT_EQ(nullptr, database.GetInterface(id)) << id->key;
        EXPECT_EQ(nullptr, database.GetSelector(id)) << id->key;
    }
    EXPECT_EQ(nullptr, database.GetInterface(nullptr));
}

TEST_F(SchemaQueries, KnowBothEndsOfARelation)
{
    // The name behind the line break needn't be that of the child's type: BeoLayer\nComponent
    // leads to BeoComponent. "none" stands for a null answer, which attributes and types give for
    // both ends.
    struct {
        const char *relation, *parent, *child;
    } const cases[] = {
        {"BeoComponent\nBeoPin", "BeoComponent", "BeoPin"},
        {"AttributeName\nGoAttribute", "AttributeName", "GoAttribute"},
        {"BeoLayer\nComponent", "BeoLayer", "BeoComponent"},
        {"BeoComponent\nOriginalAssemblyOutline", "BeoComponent", "CompAssemblyOutline"},
        {"ElectricalNet\nFreqSrcPin", "ElectricalNet", "BeoPin"},
        {"ObjectList\nItem", "ObjectList", "ObjectListNode"},
        {"ObjectList\nReference", "ObjectList", "GoHazardRule"},
        {"NetDiffPair\nNet", "NetDiffPair", "PhysicalNet"},
        {"AssemblyVariant\nChildVariant", "AssemblyVariant", "AssemblyVariant"},
        {"GoHazardRule\nGoAttribute", "GoHazardRule", "GoAttribute"},
        {"BeoTestPoint\nBeoPadInstance", "BeoTestPoint", "BeoPadInstance"},
        {"Filter\nObjectList", "Filter", "ObjectList"},
        // Through links, from the first end.
        {"BeoDiffPair\nPhysicalNet", "BeoDiffPair", "PhysicalNet"},
        {"ElectricalNet\nCoupledNet", "ElectricalNet", "ElectricalNet"},
        {"BeoNet\nBeoDiffPair", "none", "none"},
        {"ElecNet\nParentCoupledNet\nR", "none", "none"},
        // The children don't know their parent.
        {"BeoLayer\nGoAttribute", "BeoLayer", "none"},
        {"ObjectList\nObjectList", "ObjectList", "none"},
        {"CompPinDevice\nImpl", "CompPinDevice", "none"},
        {"BeoPin", "none", "none"},
        {"BeoPin\nName", "none", "none"},
        {"PhysicalNet\nBeoPinCount", "none", "none"},
    };
    for (const auto& [relation, parent, child] : cases) {
        EXPECT_STREQ(parent, Key(database.GetRelationshipParentID(ID(relation)))) << relation;
        EXPECT_STREQ(child, Key(database.GetRelationshipChildID(ID(relation)))) << relation;
    }
}

TEST_F(SchemaQueries, KnowTheChildrenSaveForSomeOfAnyParent)
{
    std::map<std::string, int> unknown;
    // The table ends with a null pointer.
    for (const DBUID* const* id = SDB_Database::s_DBUID; *id; ++id) {
        const bool isRelation = database.GetRelationshipParentID(*id);
        const std::string key = (*id)->key;
        // Counts the IDs of which just one end is known, by the name behind the line break:
        // BeoLayer\nGoAttribute counts for GoAttribute. Plain attributes and types have neither
        // end and are passed over. A key without a line break would count as a whole, since npos +
        // 1 is 0.
        if (isRelation != bool(database.GetRelationshipChildID(*id)))
            ++unknown[key.substr(key.find('\n') + 1)];
    }
    // A new relation whose child doesn't know its parent changes a number here.
    const std::map<std::string, int> expected = {{"GoAttribute", 31},
                                                 {"ObjectList", 21},
                                                 {"AttributeReference", 20},
                                                 {"BeoPadInstance", 4},
                                                 {"ProducedObject", 3},
                                                 {"DiffPairSource", 2},
                                                 {"Impl", 1}};
    EXPECT_EQ(expected, unknown);
}
