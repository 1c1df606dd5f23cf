/*
 * Checks how deletions are recorded per section and name, written by a save as items marked
 * "deleted", and dropped again. The fixture tests work on one database: they delete objects or
 * call RegisterDeletion directly, then look at HasRegisteredDeletions and at the text that Saved
 * builds. The last test goes through a client design instead, where objects arrive as updates and
 * a deletion is taken back by a path made of names.
 */
#include "core/storage/decided_objects.h"
#include "platform/core/storage_tree.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoPin.h"
#include "schema/general/GoAttribute.h"
#include "schema/schematic/FeoSheet.h"
#include "schema/schematic/FeoSymbolInstance.h"
#include "tests/schema/client.h"

using namespace client;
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
        // Both loops read into the same name variable, so the section's name has to be added to
        // the text before the inner loop overwrites it. An item without deleted = 1 shows up as "
        // not " plus its name, which makes a comparison fail visibly.
        for (SCL::tHandle<void> sections; tree.GetRoot()->GetNextChild(sections, &section, &name);) {
            text += name + ":";
            for (SCL::tHandle<void> items; section->GetNextChild(items, &item, &name);)
                text += (item->GetIntAttribute("deleted") == 1 ? " " : " not ") + name;
        }
        return text;
    }

    // Declared before database because members are built in this order and destroyed in reverse,
    // so the pointer passed to database is valid for its whole life.
    SCL::cSharedPtr<iDatabase> root = CreateDatabase();
    DVQ_Database database{root.get()};
};

} // namespace

TEST_F(Deletions, OfInheritedObjectsAreRegistered)
{
    MakeNet("own", false)->Delete();
    EXPECT_FALSE(database.HasRegisteredDeletions("PhysicalNet"));
    EXPECT_EQ("", Saved());

    // The repeated name and the descending order are deliberate: the expected text has "inherited
    // 2" once and the names sorted.
    for (const char* name : {"inherited 2", "inherited 1", "inherited 2"})
        MakeNet(name, true)->Delete();
    EXPECT_EQ("PhysicalNet: inherited 1 inherited 2", Saved());
}

TEST_F(Deletions, AreSavedUnlessAnObjectWasLoadedFromTheItem)
{
    for (const char* name : {"C", "A", "B"})
        database.RegisterDeletion("PhysicalNet", name, true);
    // This C exists in the database but doesn't come from a loaded item, so its deletion is still
    // saved. B is in the loaded tree and drops out, which leaves "A C".
    MakeNet("C", false);
    const SCL::cStorageTree loaded;
    loaded.GetRoot()->GetChild("PhysicalNet", true)->GetChild("B", true);
    database.Load(loaded.GetRoot());
    EXPECT_EQ("PhysicalNet: A C", Saved());

    for (const char* name : {"C", "A"})
        database.RegisterDeletion("PhysicalNet", name, false);
    // Nothing is written now, yet B is still registered: loading its item only keeps it out of the
    // save. It takes an explicit call with false to remove the last entry.
    EXPECT_EQ("", Saved());
    EXPECT_TRUE(database.HasRegisteredDeletions("PhysicalNet"));
    database.RegisterDeletion("PhysicalNet", "B", false);
    EXPECT_FALSE(database.HasRegisteredDeletions("PhysicalNet"));
}

TEST_F(Deletions, AreForgottenWhenTheDesignIsCleared)
{
    // Clearing must not count as deleting, so this inherited net may not leave an entry behind,
    // and the entry made for the pin has to go too.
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

TEST(DeletionsOfClients, AreTakenBackByThePathsThatTheyKnowNow)
{
    const DVQ_UID component = Uid<DVQ_BeoComponent>(1), net = Uid<DVQ_BeoNet>(1), sheet = Uid<DVQ_FeoSheet>(1),
                  value = Uid<DVQ_GoAttribute>(1), ofNet = Uid<DVQ_GoAttribute>(2), pin = Uid<DVQ_BeoPin>(1),
                  first = Uid<DVQ_FeoSymbolInstance>(1), second = Uid<DVQ_FeoSymbolInstance>(2);
    // Parents stand before the children that name them. Both symbol instances are called "I1" on
    // the same sheet, so that a path has to tell them apart by number.
    const std::vector<Update> board = {{component, {Name("R1")}},
                                       {net, {Name("GND")}},
                                       {sheet, {Name("Power")}},
                                       {value, {Name("Value"), Parent(component)}},
                                       {ofNet, {Name("Value"), Parent(net)}},
                                       {pin, {Name("1"), Parent(component)}},
                                       {first, {Name("I1"), Parent(sheet)}},
                                       {second, {Name("I1"), Parent(sheet)}}};
    const Update renamed = {component, {Name("R9")}};
    const struct {
        std::vector<DVQ_UID> deleted;
        std::vector<Update> sent; // afterwards
        std::vector<std::pair<const char*, const char*>> paths;
        // The number of items still marked as deleted in the save. With both instances deleted,
        // "I1" without a number takes back both and leaves 0, while "I1\n2" takes back one and
        // leaves 1.
        int left;
    } cases[] = {
        {{value, ofNet}, {renamed}, {{"GoAttribute", "Value\nBeoComponent\nR9"}}, 1},
        {{pin}, {renamed}, {{"BeoPin", "R9.1"}}, 0},
        {{pin}, {renamed}, {{"BeoPin", "R1.1"}}, 0},
        {{pin}, {{pin, {Name("2"), Parent(component)}}}, {{"BeoPin", "R1.2"}}, 0},
        {{pin, component}, {renamed}, {{"BeoComponent", "R9"}, {"BeoPin", "R9.1"}}, 0},
        {{second}, {}, {{"FeoSymbolInstance", "I2\n2\nFeoSheet\nPower"}}, 1},
        {{first, second}, {}, {{"FeoSymbolInstance", "I1\nFeoSheet\nPower"}}, 0},
        {{first, second}, {}, {{"FeoSymbolInstance", "I1\n2\nFeoSheet\nPower"}}, 1},
        {{first}, {{first, {Name("I2"), Parent(sheet)}}}, {{"FeoSymbolInstance", "I2\nFeoSheet\nPower"}}, 0},
    };
    for (const auto& [deleted, sent, paths, left] : cases) {
        SCOPED_TRACE(paths.back().second);
        Design design;
        std::ranges::for_each(board, [&](const Update& update) { design.Receive(update); });
        const auto typeOf = [](DVQ_UID object) {
            return (*std::ranges::find(sdb::AllTypes, object.type, &sdb::TypeFacts::code))->id;
        };
        // The result of GetByUID is used unchecked, so an object must still exist when its turn
        // comes. That is why a case lists the pin before its component.
        for (const DVQ_UID object : deleted)
            design.GetObject()->GetByUID(typeOf(object), object.id)->Delete();
        // Sent after the deletion, so an update can rename a deleted object or its parent. A pin
        // deleted under R1 is then found by "R9.1" as well as by "R1.1".
        std::ranges::for_each(sent, [&](const Update& update) { design.Receive(update); });
        design.OnEndLoad();
        for (const auto& [type, path] : paths)
            design.RegisterDeletion(type, path, false);
        const qor_ns::SCL::cStorageTree decisions;
        design.Save(decisions.GetRoot(), true);
        int count = 0;
        sdb::ForItems(*decisions.GetRoot(), [&](const sdb::TypeFacts&, auto& item) { count += sdb::IsDeleted(item); });
        EXPECT_EQ(left, count);
    }
}
