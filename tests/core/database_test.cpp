/*
 * Tests the database itself: how it numbers the schema, moves from one root to another, registers
 * deletions, and answers for selection, notifications, products and clients. Most tests wrap a
 * root from CreateDatabase() in a DVQ_Database and then attach a second root or call the input
 * methods directly. The ids of the schema are static and so shared by all databases of the
 * process, which is why two numberings must agree and why other threads that make databases must
 * not disturb them.
 */
#include "core/exchange_database.h"
#include "platform/utility/exception.h"
#include "schema/board/BeoLayer.h"
#include "schema/common/facts.h"
#include "schema/verification/GoHazardDrawing.h"
#include "schema/verification/GoProduct.h"

#include <atomic>
#include <gtest/gtest.h>
#include <thread>

using namespace qor_ns;
using namespace qor_ns::SDBAIF;

namespace {

// Numbers ids like its root, and counts them.
class CountingIDs : public iIDSet {
public:
    explicit CountingIDs(iDatabase* root) : m_root(root) {}
    bool AssignID(DBUID* id, bool reserved) override
    {
        // Counted before the root is asked, so a request that it refuses counts as well.
        ++count;
        return m_root->AssignID(id, reserved);
    }
    int count = 0;

private:
    // Not owned: the root has to outlive this set.
    iDatabase* m_root;
};

// Numbers from 20000 upwards without asking a root, and so disagrees with ids that have been
// numbered already.
class OwnIDs : public iIDSet {
public:
    bool AssignID(DBUID* id, bool) override
    {
        id->id = m_next++;
        return true;
    }

private:
    int m_next = 20000;
};

// Keeps the codes of the events in the order of their arrival and drops the other arguments.
class Events : public SCL::tListener<SCL::iListener> {
public:
    void OnEvent(int event, void*, void*) override { received.push_back(event); }
    std::vector<int> received;
};

} // namespace

TEST(Database, NumbersTheSchemaByTheGivenIDs)
{
    const auto root = CreateDatabase();
    DVQ_Database database(root.get());
    CountingIDs ids(root.get());
    database.Attach(root.get(), &ids);

    int count = 0;
    // The list ends with a null pointer. Its length must equal the number of requests that the one
    // Attach() has made.
    for (DBUID* const* id = SDB_Database::s_DBUID; *id; ++id, ++count)
        EXPECT_GE((*id)->id, 0) << (*id)->key;
    EXPECT_EQ(count, ids.count);
    EXPECT_EQ(sdb::AllTypes.size(), database.GetTypesCount());
}

TEST(Database, RefusesIDsThatNumberOtherwise)
{
    const auto root = CreateDatabase();
    DVQ_Database database(root.get());
    OwnIDs ids;
    // The refusal must leave the database as it was: it still has its first root and can create a
    // pin there.
    EXPECT_THROW(database.Attach(CreateDatabase().get(), &ids), SYS_Exception);
    EXPECT_EQ(root.get(), database.GetObject());
    EXPECT_TRUE(database.Create(&SDB_Database::DBUID_BeoPin));
}

TEST(Database, TakesShapesAfterItIsAttachedToAnotherRoot)
{
    // With 0 the new root has no layers of its own and takes over the 4 of the former one; with 2
    // it keeps its 2.
    for (const int ownLayers : {0, 2}) {
        DVQ_Database database(CreateDatabase().get());
        database.SetGeomStackup("Main", 4);
        const auto root = CreateDatabase();
        if (ownLayers)
            root->GetGeomStackup("Main", true)->SetGeomLayerCount(ownLayers);
        database.Attach(root.get(), nullptr);
        EXPECT_EQ(ownLayers ? ownLayers : 4, root->GetGeomStackup("Main", true)->GetGeomLayerCount());

        DVQ_Geometry square = DVQ_Geometry().SetLayer(1).Add(DVQ_Polyline::Box({0, 0}, {100, 100}));
        // The geometry names no object, so the object that it belongs to has to be announced
        // first.
        database.OnAddObject({1, SDB_GoHazardDrawing::Facts.code});
        database.OnAddGeometry(&square);
        DVQ_GoHazardDrawing drawing;
        SYS_Box box;
        EXPECT_TRUE(drawing.GetByUID(1, &database) && drawing.GetExtents(&box));
    }
}

TEST(Database, ForgetsTheFormerDesignOnlyWithAnotherRoot)
{
    for (const bool isSame : {false, true}) {
        const auto former = CreateDatabase();
        DVQ_Database database(former.get());
        DVQ_BeoLayer layer;
        layer.Create(&database);
        layer.SetLayerNumber(3);
        layer.SetID(1);
        database.OnAddLayer(layer);
        database.RegisterDeletion("BeoPin", "U1.1", true);
        // Only noted here; the pad stays in the root until a load ends.
        database.DeletePad(database.Create(&SDB_Database::DBUID_BeoPadInstance));

        database.Attach(isSame ? former.get() : CreateDatabase().get(), nullptr);
        EXPECT_EQ(isSame, database.GetLayer(1, &layer));
        EXPECT_EQ(isSame, database.HasRegisteredDeletions("BeoPin"));
        database.OnEndLoad();
        // With the same root the end of the load carries out the noted deletion and 0 pads are
        // left. With another root the note is forgotten, and the former root keeps its 1 pad.
        EXPECT_EQ(isSame ? 0 : 1, former->GetCount(&SDB_Database::DBUID_BeoPadInstance));
    }
}

TEST(Database, TakesDeletionsBeforeADesignIsAttached)
{
    DVQ_Database database(nullptr);
    database.OnDeleteObject({1, SDB_GoHazardDrawing::Facts.code});
    // The same name is registered as deleted and then as not deleted, which must leave no entry
    // behind.
    for (const bool isDeleted : {true, false})
        database.RegisterDeletion("BeoPin", "U1.1", isDeleted);
    EXPECT_FALSE(database.HasRegisteredDeletions("BeoPin"));
}

TEST(Database, IsNotDisturbedByThoseThatOtherThreadsMake)
{
    DVQ_Database database(CreateDatabase().get());
    const int antipad = DVQ_Database::DBUID_Antipad.id;
    iDBObject* const pin = database.Create(&SDB_Database::DBUID_BeoPin);
    // Set to 2 before the threads start, so that the loop below can't end before both are done.
    std::atomic<int> running = 2;
    const auto make = [&] {
        for (int i = 0; i < 20; ++i)
            DVQ_Database(CreateDatabase().get()).OnStartLoad();
        --running;
    };
    // Declared last and therefore destroyed first: a failed ASSERT that returns early still joins
    // both threads before the counter that they use is gone.
    const std::jthread one(make), other(make);
    for (int index = 0; running; ++index) {
        // The prop and the count are checked over and over while the others work, since a clash
        // would show only now and then.
        ASSERT_EQ(1, pin->SetProp(&SDB_Database::DBUID_BeoPin_NodeIndex, index));
        ASSERT_EQ(1, database.GetCount(&SDB_Database::DBUID_BeoPin));
    }
    EXPECT_EQ(antipad, DVQ_Database::DBUID_Antipad.id);
}

TEST(Database, IsTheInstanceWhileItIsTheNewest)
{
    const auto root = CreateDatabase();
    // Holds only if no database of an earlier test is left.
    EXPECT_EQ(nullptr, DVQ_Database::Instance());
    DVQ_Database older(root.get());
    {
        DVQ_Database newer(root.get());
        EXPECT_EQ(&newer, DVQ_Database::Instance());
        EXPECT_EQ(&newer, DVQ_Database::s_db);
    }
    // The older database still exists, but it doesn't become the instance again when the newer one
    // goes.
    EXPECT_EQ(nullptr, DVQ_Database::Instance());
    static_assert(!std::is_copy_constructible_v<DVQ_Database> && !std::is_copy_assignable_v<DVQ_Database>);
}

TEST(Database, ShowsTheSelectedAndTheHighlightedObjectsOfEveryType)
{
    DVQ_Database database(CreateDatabase().get());
    for (const sdb::TypeFacts* type : sdb::AllTypes) {
        // This one stays unmarked. A selector that listed all three objects would fail the check
        // for a size of 1.
        database.Create(type->id);
        iDBObject* const selected = database.Create(type->id);
        iDBObject* const highlighted = database.Create(type->id);
        selected->SetProp(database.GetSelectionPropId(type->id), true);
        highlighted->SetProp(database.GetHighlightPropId(type->id), true);

        SYSDB::External::cHandle handle;
        EXPECT_EQ(1, database.GetSelector(type->id)->GetSize()) << type->name;
        EXPECT_TRUE(database.GetSelector(type->id)->GetHandleAt(0, handle));
        EXPECT_EQ(selected, handle.GetHandle()) << type->name;
        EXPECT_TRUE(database.GetHighlighter(type->id)->GetHandleAt(0, handle));
        EXPECT_EQ(highlighted, handle.GetHandle()) << type->name;
    }
}

TEST(Database, SwitchesTheNotificationsOfItsRoot)
{
    DVQ_Database database(CreateDatabase().get());
    Events events;
    database.AddListener(&events, &SDB_Database::DBUID_BeoPin);

    // The result is the state before the call: 1 at first, then the 0 that this line has set.
    EXPECT_EQ(1, database.EnableNotifications(0, 0));
    EXPECT_EQ(0, database.EnableNotifications(1, 2));
    database.NotifyAll();
    EXPECT_EQ((std::vector<int>{AnythingChanged, AnythingChanged}), events.received);
}

TEST(Database, NamesTheProductThatTheDesignComesFrom)
{
    DVQ_Database database(CreateDatabase().get());
    EXPECT_EQ("", database.GetDesignType());
    DVQ_GoProduct product;
    product.Create(&database);
    // Code 8 has no name here and gives the same empty text as a design without a product.
    for (const auto& [code, name] : {std::pair{7, "VESK"}, {25, "Allegro"}, {116, "Carrowmede"}, {8, ""}}) {
        product.SetProductName(EGeProductName(code));
        EXPECT_EQ(name, database.GetDesignType());
    }
}

TEST(Database, KnowsTheTypesOfItsClients)
{
    DVQ_Database database(CreateDatabase().get());
    database.SetClientType(12, 7);
    // The later type replaces the former one of the same client; a client that was not set gives
    // -1.
    database.SetClientType(12, 3);
    EXPECT_EQ(3, database.GetClientType(12));
    EXPECT_EQ(-1, database.GetClientType(13));
}

TEST(UniqueName, IsADummyWithoutADatabase)
{
    // Taken up only when the bare name is in use: the first two calls leave it at 1, so the third
    // makes P1.
    std::int64_t counter = 1;
    EXPECT_EQ("dummy", GetUniqueName(nullptr, &SDB_Database::DBUID_BeoPin, "P", counter));

    DVQ_Database database(CreateDatabase().get());
    EXPECT_EQ("P", GetUniqueName(&database, &SDB_Database::DBUID_BeoPin, "P", counter));
    database.Create(&SDB_Database::DBUID_BeoPin)->SetProp(&SDB_Database::DBUID_BeoPin_Name, "P");
    EXPECT_EQ("P1", GetUniqueName(&database, &SDB_Database::DBUID_BeoPin, "P", counter));
}
