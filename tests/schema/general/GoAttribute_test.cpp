/*
 * Checks that attributes of one name share one DVQ_AttributeName, so that renaming this entry
 * renames them, and that an attribute marks its entry for the kind of owner it gets. The first
 * test uses handles directly, the second sends updates in both orders and finds the entry by name.
 */
#include "schema/general/AttributeName.h"
#include "schema/general/GoAttribute.h"
#include "tests/schema/client.h"

using namespace client;

TEST(GoAttribute, SharesItsNameWithOthers)
{
    DVQ_Database design(qor_ns::SDBAIF::CreateDatabase().get());
    const DVQ_Database newest(qor_ns::SDBAIF::CreateDatabase().get());
    DVQ_GoAttribute first, second;
    first.Create(&design);
    second.Create(&design);
    EXPECT_EQ("", first.GetName());

    for (const char* name : {"Voltage", ""}) {
        EXPECT_TRUE(first.SetName(name));
        EXPECT_TRUE(second.SetName(name));
        DVQ_AttributeName entry;
        EXPECT_TRUE(first.GetAttributeName(&entry));
        EXPECT_EQ(2, entry.GetGoAttributeCount()) << name;
        EXPECT_EQ(name, second.GetName());
        EXPECT_EQ(name, second.SDB_GoAttribute::GetName());
    }
    // The second pass moved both attributes to the empty name, but the entry for Voltage stays,
    // which makes two.
    EXPECT_EQ(2, SDB_AttributeName::GetCount(&design));
    // The database made last must stay empty: an entry belongs in the design of its attribute.
    EXPECT_EQ(0, SDB_AttributeName::GetCount(&newest));

    DVQ_AttributeName entry;
    second.SetName("Voltage");
    second.GetAttributeName(&entry);
    entry.SetName("Current");
    EXPECT_EQ("Current", second.GetName());
    EXPECT_TRUE(DVQ_GoAttribute().SetName("Voltage"));
}

TEST(GoAttribute, MarksTheNameThatItHasWhenItGetsItsOwner)
{
    constexpr std::int16_t component = 2013, net = 2032, pin = 2039, layer = 2029;
    const DVQ_UID attribute = Uid<DVQ_GoAttribute>(1);
    for (const std::int16_t owner : {component, net, pin, layer})
        for (const Way way : AllWays)
            for (const bool isNamedFirst : {true, false}) {
                SCOPED_TRACE(testing::Message() << owner << " " << way << " " << isNamedFirst);
                Design design;
                const Update updates[] = {{attribute, {Name("Value")}}, Relation({1, owner}, attribute, way)};
                // With isNamedFirst the index is 0, so the name arrives before the relation.
                design.Receive(updates[!isNamedFirst]);
                design.Receive(updates[isNamedFirst]);

                // Marking happens when the owner arrives, so a later name stays unmarked.
                const bool isMarked = isNamedFirst && owner != layer && !(owner == net && way == AsChild);
                DVQ_AttributeName entry;
                ASSERT_TRUE(entry.GetByName(&design, "Value"));
                EXPECT_EQ(isMarked, entry.IsDictionary());
                EXPECT_EQ(isMarked && owner == component, entry.IsApplicableToComp());
                EXPECT_EQ(isMarked && owner == net, entry.IsApplicableToPhysNet());
                EXPECT_EQ(isMarked && owner == pin, entry.IsApplicableToPin());
            }
}
