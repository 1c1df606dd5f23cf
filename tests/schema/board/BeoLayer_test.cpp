#include "core/exchange_database.h"
#include "schema/board/BeoLayer.h"
#include "schema/board/Stackup.h"

#include <gtest/gtest.h>

TEST(BeoLayer, IsFoundByItsElectricalNumber)
{
    DVQ_Database design(qor_ns::SDBAIF::CreateDatabase().get());
    for (const auto& [name, id] : {std::pair{"top", 1}, {"inner", 2}, {"copy", 2}}) {
        DVQ_BeoLayer layer;
        EXPECT_EQ(-1, layer.GetID());
        layer.Create(&design);
        layer.SetName(name);
        layer.SetID(id);
    }
    DVQ_BeoLayer layer;
    EXPECT_EQ(1, layer.Get(2, &design));
    EXPECT_EQ("inner", layer.GetName());
    EXPECT_EQ(2, layer.GetLayerElectrical());
    EXPECT_EQ(0, layer.Get(3, &design));
    EXPECT_FALSE(layer.IsValid());
    EXPECT_EQ(0, layer.Get(1, nullptr));
}

TEST(BeoLayer, IsSortedByNumberOnlyByItself)
{
    DVQ_Database design(qor_ns::SDBAIF::CreateDatabase().get());
    DVQ_BeoLayer top, bottom;
    top.Create(&design);
    top.SetName("top");
    top.SetLayerNumber(1);
    bottom.Create(&design);
    bottom.SetName("bottom");
    bottom.SetLayerNumber(2);

    void *const a = top.GetHandle(), *const b = bottom.GetHandle(), *const none = nullptr;
    EXPECT_EQ(-1, DVQ_BeoLayer::DefaultSort(a, b));
    EXPECT_EQ(1, DVQ_BeoLayer::DefaultSort(b, a));
    EXPECT_EQ(0, DVQ_BeoLayer::DefaultSort(a, a));
    EXPECT_EQ(1, DVQ_BeoLayer::DefaultSort(a, none));
    EXPECT_LT(0, SDB_BeoLayer::DefaultSort(a, b));
}
