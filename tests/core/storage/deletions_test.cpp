#include "core/exchange_database.h"
#include "platform/core/storage_tree.h"

#include <gtest/gtest.h>

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace {

class Deletions : public testing::Test {
protected:
    iDBObject* MakeNet(const char* name, bool isInherited)
    {
        iDBObject* const net = database.Create(&SDB_Database::DBUID_BeoNet);
        net->SetProp(&SDB_Database::DBUID_BeoNet_Name, name);
        net->SetFlag(&DBUID_Inherited, WholeObject, isInherited);
        return net;
    }
    // The items that a save writes, as "section: name name".
    SYS_String Saved() const
    {
        const SCL::cStorageTree tree;
        database.SaveDeleted(&SDB_Database::DBUID_BeoNet, tree.GetRoot());
        SYS_String text, name;
        SCL::iStorageItem *section, *item;
        for (SCL::tHandle<void> sections; tree.GetRoot()->GetNextChild(sections, &section, &name);) {
            text += name + ":";
            for (SCL::tHandle<void> items; section->GetNextChild(items, &item, &name);)
                text += (item->GetIntAttribute("deleted") == 1 ? " " : " not ") + name;
        }
        return text;
    }

    SCL::cSharedPtr<iDatabase> root = CreateDatabase();
    DVQ_Database database{root.get()};
};

} // namespace

TEST_F(Deletions, OfInheritedObjectsAreRegistered)
{
    MakeNet("own", false)->Delete();
    EXPECT_FALSE(database.HasRegisteredDeletions("PhysicalNet"));
    EXPECT_EQ("", Saved());

    for (const char* name : {"inherited 2", "inherited 1", "inherited 2"})
        MakeNet(name, true)->Delete();
    EXPECT_EQ("PhysicalNet: inherited 1 inherited 2", Saved());
}

TEST_F(Deletions, AreSavedUnlessAnObjectWasLoadedFromTheItem)
{
    for (const char* name : {"C", "A", "B"})
        database.RegisterDeletion("PhysicalNet", name, true);
    MakeNet("C", false);
    const SCL::cStorageTree loaded;
    loaded.GetRoot()->GetChild("PhysicalNet", true)->GetChild("B", true);
    database.Load(loaded.GetRoot());
    EXPECT_EQ("PhysicalNet: A C", Saved());

    for (const char* name : {"C", "A"})
        database.RegisterDeletion("PhysicalNet", name, false);
    EXPECT_EQ("", Saved());
    EXPECT_TRUE(database.HasRegisteredDeletions("PhysicalNet"));
    database.RegisterDeletion("PhysicalNet", "B", false);
    EXPECT_FALSE(database.HasRegisteredDeletions("PhysicalNet"));
}

TEST_F(Deletions, AreForgottenWhenTheDesignIsCleared)
{
    MakeNet("inherited", true);
    database.RegisterDeletion("BeoPin", "1", true);
    database.Clear();
    EXPECT_EQ(0, database.GetCount(&SDB_Database::DBUID_BeoNet));
    EXPECT_FALSE(database.HasRegisteredDeletions("PhysicalNet"));
    EXPECT_FALSE(database.HasRegisteredDeletions("BeoPin"));
}

TEST_F(Deletions, InAFormerDesignDontCount)
{
    iDBObject* const former = MakeNet("inherited", true);
    database.Attach(CreateDatabase().get(), nullptr);
    former->Delete();
    EXPECT_FALSE(database.HasRegisteredDeletions("PhysicalNet"));
}
