/*
 * Tests how a database finds its layers by layer number and by electrical number, and how long it
 * knows them. The fixture Layers creates layers directly and reports them with OnAddLayer; the
 * tests without it send layers to a client::Design, partly by way of a saved and loaded storage
 * tree. A layer is added to those known after a load, while the first one within a new load
 * replaces those from before. The last test turns to the layers of the geometry stackup.
 */
#include "platform/core/storage_tree.h"
#include "schema/board/BeoConductiveShape.h"
#include "schema/board/BeoLayer.h"
#include "schema/general/Area.h"
#include "tests/schema/client.h"

#include <limits>

using namespace qor_ns;

namespace {

// The same value as std::uint64_t(-1), which GetPhysicalLayerNumber gives for numbers outside the
// table.
constexpr auto NoLayer = std::numeric_limits<std::uint64_t>::max();

class Layers : public testing::Test {
protected:
    // The database is told of the layer only after its numbers are set, as they decide where it
    // can be found.
    DVQ_BeoLayer Add(int number, int electricalNumber, int type = 1, const char* name = "L")
    {
        DVQ_BeoLayer layer;
        layer.Create(&database);
        layer.SetLayerNumber(number);
        layer.SetLayerElectrical(electricalNumber);
        layer.SetLayerType(EBeeLayerType(type));
        layer.SetNameDirect(name);
        database.OnAddLayer(layer);
        return layer;
    }
    // The layer with the electrical number, or none.
    SDBAIF::iDBObject* Electrical(std::uint64_t number) const
    {
        DVQ_BeoLayer layer;
        const bool isFound = database.GetLayer(number, &layer);
        // Checks with every lookup that the answer and the handle agree, so callers need only
        // compare the handle.
        EXPECT_EQ(isFound, layer.IsValid());
        return layer.GetHandle();
    }

    DVQ_Database database{SDBAIF::CreateDatabase().get()};
};

} // namespace

TEST_F(Layers, AreFoundByTheirNumbers)
{
    const DVQ_BeoLayer top = Add(5, 1, 3, "Top");
    Add(9, 0, 7, "Notes");
    const DVQ_BeoLayer inner = Add(2, 4);
    // Shares electrical number 1 with layer 5. The one that came first keeps it, as the check of
    // top below shows.
    Add(7, 1, 3, "Top again");

    struct {
        int number;
        const char* name;
        int type;
        // Number 4 is a gap below the highest number, 9, and gives type -1 and physical number 0.
        // Number 10 lies beyond it and gives back itself as the type, and NoLayer.
        std::uint64_t physical;
    } const cases[] = {{5, "Top", 3, 1}, {9, "Notes", 7, 0},    {7, "Top again", 3, 1},
                       {4, "", -1, 0},   {10, "", 10, NoLayer}, {-1, "", -1, NoLayer}};
    for (const auto& [number, name, type, physical] : cases) {
        EXPECT_EQ(name, database.GetLayerName(number)) << number;
        EXPECT_EQ(type, database.GetLayerType(number)) << number;
        EXPECT_EQ(physical, database.GetPhysicalLayerNumber(number)) << number;
    }

    EXPECT_EQ(top.GetHandle(), Electrical(1));
    EXPECT_EQ(inner.GetHandle(), Electrical(4));
    // 0 finds nothing although "Notes" has that electrical number; 2 is a gap, and the others are
    // above 255.
    for (const std::uint64_t unknown : {std::uint64_t(0), std::uint64_t(2), std::uint64_t(300), NoLayer})
        EXPECT_EQ(nullptr, Electrical(unknown)) << unknown;
    // The highest electrical number in use, not a count of layers.
    EXPECT_EQ(4, database.GetBottomLayer());
    EXPECT_FALSE(database.GetLayer(1, nullptr));
}

TEST_F(Layers, AreTheNewestOnceTheyHaveComeAgain)
{
    Add(1, 1);
    Add(2, 2);
    // A layer that repeats both numbers replaces the former one, within the same load as well as
    // in a new one.
    for (const bool isNewLoad : {false, true}) {
        if (isNewLoad)
            database.OnStartLoad();
        const DVQ_BeoLayer top = Add(1, 1);
        EXPECT_EQ(top.GetHandle(), Electrical(1));
        DVQ_BeoLayer found;
        EXPECT_TRUE(found.Get(1, &database));
        EXPECT_EQ(top.GetHandle(), found.GetHandle());
    }
}

TEST_F(Layers, WithNumbersOutOfRangeAreInNoTable)
{
    database.OnAddLayer(DVQ_BeoLayer());
    // Each pair has one number just outside its range: layer numbers go from 0 to 65535,
    // electrical numbers up to 255. None of the three may leave a trace, so the bottom layer is
    // still -1.
    for (const auto& [number, electricalNumber] : {std::pair{-1, 1}, {65536, 1}, {1, 256}})
        Add(number, electricalNumber);
    EXPECT_EQ(-1, database.GetBottomLayer());
    EXPECT_EQ(3, database.GetPhysicalLayerNumber(3)); // there is no layer yet

    Add(65535, 255);
    EXPECT_EQ(255, database.GetPhysicalLayerNumber(65535));
    EXPECT_EQ(255, database.GetBottomLayer());
}

TEST_F(Layers, TakeAnElectricalNumberThatHasBecomeFree)
{
    DVQ_BeoLayer deleted = Add(1, 1), moved = Add(2, 2);
    // The deletion alone frees electrical number 1; the database isn't told of it in any other
    // way.
    deleted.Delete();
    EXPECT_EQ(nullptr, Electrical(1));
    moved.SetLayerElectrical(3);
    database.OnAddLayer(moved);

    EXPECT_EQ(moved.GetHandle(), Electrical(3));

    // The first holder of an electrical number keeps it, so both lookups would fail if the deleted
    // layer or the former number of the moved one still counted.
    const DVQ_BeoLayer first = Add(3, 1), second = Add(4, 2);
    EXPECT_EQ(first.GetHandle(), Electrical(1));
    EXPECT_EQ(second.GetHandle(), Electrical(2));
}

TEST_F(Layers, AreKnownUntilALoadBringsOthers)
{
    // Without layers, a number stands for itself as type and as physical number.
    const auto expectNone = [&] {
        EXPECT_EQ(-1, database.GetBottomLayer());
        EXPECT_EQ(nullptr, Electrical(2));
        EXPECT_EQ("", database.GetLayerName(3));
        EXPECT_EQ(3, database.GetLayerType(3));
        EXPECT_EQ(3, database.GetPhysicalLayerNumber(3));
    };
    EXPECT_EQ(0, database.OnStartLoad());
    expectNone();
    const DVQ_BeoLayer first = Add(3, 2, 7, "Inner");

    database.OnStartLoad(); // another client's
    // The layers stay known through a load that brings none and after its end. In the second pass
    // the bottom layer is 4, since layer 5 was added without replacing "Inner".
    for (const bool isOver : {false, true}) {
        EXPECT_EQ(first.GetHandle(), Electrical(2));
        EXPECT_EQ("Inner", database.GetLayerName(3));
        EXPECT_EQ(7, database.GetLayerType(3));
        EXPECT_EQ(2, database.GetPhysicalLayerNumber(3));
        EXPECT_EQ(isOver ? 4 : 2, database.GetBottomLayer());
        database.OnEndLoad();
        Add(5, 4); // a single change
    }

    database.OnStartLoad();
    // The first layer of the new load drops the earlier ones. The highest number is now 4, so 5
    // lies outside the table and gives -1.
    Add(4, 1);
    EXPECT_EQ(1, database.GetBottomLayer());
    EXPECT_EQ(nullptr, Electrical(2));
    EXPECT_EQ(std::uint64_t(-1), database.GetPhysicalLayerNumber(5));
    database.Clear();
    expectNone();
}

TEST_F(Layers, IncludeOneForWhatBelongsToNoSingleOne)
{
    database.OnStartLoad();
    // A second start must not add another layer 0: the count below stays 1.
    database.OnStartLoad();
    DVQ_BeoLayer all;
    ASSERT_TRUE(all.Get(0, &database));
    EXPECT_EQ("(All layers)", all.GetName());
    EXPECT_EQ(1, DVQ_BeoLayer::GetCount(&database));
    EXPECT_GE(DVQ_Database::DBUID_Antipad.id, 0);
}

TEST(LayersOfAFile, AreKnownWhereAClientHasSentNoneOfTheirNumbers)
{
    using namespace client;
    const auto send = [](Design& to, int number, const char* name, int electrical, int type) {
        to.Receive(
            {Uid<DVQ_BeoLayer>(number), {Name(name), Long(45, number), Long(2092, electrical), Long(2038, type)}});
    };
    Design saved;
    send(saved, 1, "Top", 1, 7);
    send(saved, 2, "Mask", 0, 17);
    send(saved, 3, "Bottom", 2, 7);
    SCL::cStorageTree tree;
    saved.Save(tree.GetRoot(), false);

    // The second pass has a layer 1 from a client before the file is loaded. That one wins over
    // "Top", while numbers 2 and 3 still come from the file.
    for (const bool isReceived : {false, true}) {
        Design design;
        if (isReceived)
            send(design, 1, "Notes", 0, 19);
        design.OnStartLoad();
        design.Load(tree.GetRoot());
        EXPECT_EQ(isReceived ? "Notes" : "Top", design.GetLayerName(1));
        EXPECT_EQ(isReceived ? 19 : 7, design.GetLayerType(1));
        EXPECT_EQ(17, design.GetLayerType(2));
        EXPECT_EQ(2, design.GetPhysicalLayerNumber(3));
        EXPECT_EQ(2, design.GetBottomLayer());
        EXPECT_EQ(-1, design.GetLayerType(0)) << "no client means (All layers)";

        // The first layer that a client sends within the load replaces all those of the file, so
        // number 3 has no name any more.
        send(design, 4, "New", 1, 7);
        EXPECT_EQ("", design.GetLayerName(3)) << "the load has brought layers of its own";
    }
}

TEST(LayersOfALoad, HoldTheCopperThatComesLater)
{
    using namespace client;
    // Names layer 13, whose electrical number is 2. The geometry must end up on 2, as the last
    // check says.
    const Update fill{Uid<DVQ_BeoConductiveShape>(1),
                      {Shape(DVQ_Geometry().SetLayer(13).Add(DVQ_Polyline::Box({0, 0}, {100, 100})))}};
    Design received, loaded;
    for (const auto& [number, name, electrical] : {std::tuple{11, "Top", 1}, {12, "Core", 0}, {13, "Inner", 2}})
        received.Receive({Uid<DVQ_BeoLayer>(number), {Name(name), Long(45, number), Long(2092, electrical)}});
    received.Receive(fill);
    received.OnEndLoad();
    SCL::cStorageTree tree;
    received.Save(tree.GetRoot(), false);
    loaded.Load(tree.GetRoot());
    received.OnStartLoad(); // of a client without layers
    received.OnEndLoad();

    // Both designs get the copper again without layers in the same load, one after an empty load
    // and the other after loading a file. The repeated UID must leave a single area.
    for (Design* design : {&received, &loaded}) {
        design->Receive(fill);
        design->OnEndLoad();
        ASSERT_EQ(1, DVQ_Area::GetCount(design));
        DVQ_Area area;
        area.GetFirst(design);
        DVQ_BeoLayer layer;
        EXPECT_TRUE(area.GetBeoLayer(&layer));
        EXPECT_EQ("Inner", layer.GetShortName());
        SCL::cSharedPtr<SDBAIF::iGeomIter> shape;
        SCL::cSharedPtr<SDBAIF::iGeomLayer> place;
        ASSERT_TRUE(area.GetGeometry(shape.Receive(), place.Receive()));
        EXPECT_EQ(2, place->GetNumber());
    }
}

TEST(LayersOfALoad, AreUnknownOnceTheNextOneLacksThem)
{
    using namespace client;
    Design design;
    const auto load = [&](const std::vector<std::pair<int, const char*>>& layers) { // UIDs and names, from the top on
        design.OnStartLoad();
        int number = 0;
        for (const auto& [uid, name] : layers) {
            // The number is the place in the list, so it can change while the UID stays.
            ++number;
            design.Receive({Uid<DVQ_BeoLayer>(uid), {Name(name), Long(45, number), Long(2092, number)}});
        }
        design.OnEndLoad();
    };
    load({{1, "Top"}, {2, "Ground"}, {3, "Ground"}, {4, "Bottom"}});
    // "Bottom" moves from number 4 to 3, which the missing layer with UID 3 had before. That layer
    // must not be found under the number.
    load({{1, "Top"}, {2, "Ground"}, {4, "Bottom"}});

    EXPECT_EQ("Bottom", design.GetLayerName(3));
    EXPECT_EQ(3, design.GetBottomLayer());
    DVQ_BeoLayer bottom;
    EXPECT_TRUE(design.GetLayer(3, &bottom));
    EXPECT_EQ("Bottom", bottom.GetShortName());
}

TEST_F(Layers, OfGeometryBelongToTheStackup)
{
    SCL::cSharedPtr<SDBAIF::iGeomLayer> layer;
    EXPECT_FALSE(database.GetGeomLayer(0, layer.Receive()));

    // The start of a load provides the stackup; before it even layer 0 is refused. Its last layer
    // is 399.
    database.OnStartLoad();
    EXPECT_EQ("DEFAULT_STACKUP", database.GetGeomStackupName());
    ASSERT_TRUE(database.GetGeomLayer(399, layer.Receive()));
    EXPECT_EQ(399, layer->GetNumber());
    EXPECT_FALSE(database.GetGeomLayer(400, layer.Receive()));
    EXPECT_FALSE(database.GetGeomLayer(NoLayer, layer.Receive()));
    EXPECT_FALSE(database.GetGeomLayer(399, nullptr));
    EXPECT_EQ(399, database.GetGeomLayer(399)->GetNumber()) << "the reference that was given back was the caller's own";

    database.SetGeomStackup("DEFAULT_STACKUP", -1);
    EXPECT_TRUE(database.GetGeomLayer(399, layer.Receive()));
    // After this call layer 0 is no longer found, but the stackup keeps its name despite the null.
    database.SetGeomStackup(nullptr, 8);
    EXPECT_FALSE(database.GetGeomLayer(0, layer.Receive()));
    EXPECT_EQ("DEFAULT_STACKUP", database.GetGeomStackupName());
}
