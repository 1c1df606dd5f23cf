#include "core/exchange_database.h"
#include "schema/board/BeoLayer.h"

#include <gtest/gtest.h>
#include <limits>

using namespace qor_ns;

namespace {

constexpr auto NoLayer = std::numeric_limits<std::uint64_t>::max();

class Layers : public testing::Test {
protected:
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
    Add(7, 1, 3, "Top again");

    struct {
        int number;
        const char* name;
        int type;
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
    for (const std::uint64_t unknown : {std::uint64_t(0), std::uint64_t(2), std::uint64_t(300), NoLayer})
        EXPECT_EQ(nullptr, Electrical(unknown)) << unknown;
    EXPECT_EQ(4, database.GetBottomLayer());
    EXPECT_FALSE(database.GetLayer(1, nullptr));
}

TEST_F(Layers, AreTheNewestOnceTheyHaveComeAgain)
{
    Add(1, 1);
    Add(2, 2);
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
    deleted.Delete();
    EXPECT_EQ(nullptr, Electrical(1));
    moved.SetLayerElectrical(3);
    database.OnAddLayer(moved);

    EXPECT_EQ(moved.GetHandle(), Electrical(3));

    const DVQ_BeoLayer first = Add(3, 1), second = Add(4, 2);
    EXPECT_EQ(first.GetHandle(), Electrical(1));
    EXPECT_EQ(second.GetHandle(), Electrical(2));
}

TEST_F(Layers, AreForgottenWhenALoadStarts)
{
    for (int load = 0; load < 2; ++load) {
        EXPECT_EQ(0, database.OnStartLoad());
        EXPECT_EQ(-1, database.GetBottomLayer());
        EXPECT_EQ(nullptr, Electrical(2));
        EXPECT_EQ("", database.GetLayerName(3));
        EXPECT_EQ(3, database.GetLayerType(3));
        EXPECT_EQ(3, database.GetPhysicalLayerNumber(3));
        Add(3, 2);
    }

    DVQ_BeoLayer all;
    ASSERT_TRUE(all.Get(0, &database));
    EXPECT_EQ("(All layers)", all.GetName());
    EXPECT_EQ(3, DVQ_BeoLayer::GetCount(&database)); // with one of each load
    EXPECT_GE(DVQ_Database::DBUID_Antipad.id, 0);
}

TEST_F(Layers, OfGeometryBelongToTheStackup)
{
    SCL::cSharedPtr<SDBAIF::iGeomLayer> layer;
    EXPECT_FALSE(database.GetGeomLayer(0, layer.Receive()));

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
    database.SetGeomStackup(nullptr, 8);
    EXPECT_FALSE(database.GetGeomLayer(0, layer.Receive()));
    EXPECT_EQ("DEFAULT_STACKUP", database.GetGeomStackupName());
}
