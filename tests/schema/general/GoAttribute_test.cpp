#include "core/exchange_database.h"
#include "schema/general/AttributeName.h"
#include "schema/general/GoAttribute.h"

#include <gtest/gtest.h>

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
    EXPECT_EQ(2, SDB_AttributeName::GetCount(&design));
    EXPECT_EQ(0, SDB_AttributeName::GetCount(&newest));

    DVQ_AttributeName entry;
    second.SetName("Voltage");
    second.GetAttributeName(&entry);
    entry.SetName("Current");
    EXPECT_EQ("Current", second.GetName());
    EXPECT_TRUE(DVQ_GoAttribute().SetName("Voltage"));
}
