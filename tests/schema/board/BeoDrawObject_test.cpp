/*
 * Checks that the design makes draw objects only from the relations of other objects and ignores
 * what is sent for them directly, while their own loader does receive it.
 */
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoDimension.h"
#include "schema/board/BeoDrawObject.h"
#include "tests/schema/board/outlines.h"

using namespace client;
using namespace outlines;

namespace {

constexpr auto Drawing = Uid<DVQ_BeoDrawObject>;
constexpr std::int16_t LayerType = 2038;

} // namespace

TEST(BeoDrawObject, ComesOnlyByTheRelationsOfOthers)
{
    Design design;
    design.Receive({Uid<DVQ_BeoComponent>(1), {Child(Drawing(1))}});
    design.Receive({Uid<DVQ_BeoDimension>(1), {Parent(Drawing(2))}});

    const auto sendAll = [&] {
        using In = DVQ_InputInterface;
        // The object 1 exists by a relation and 3 doesn't, so this covers both changing a known
        // object and adding a new one. Beginning, shape and end are answered with 0 although
        // nothing is stored, attribute and relation with 2.
        for (const int id : {1, 3})
            for (const auto begin : {&In::OnAddObject, &In::OnModifyObject, &In::OnDeleteObject}) {
                EXPECT_EQ(0, (design.*begin)(Drawing(id)));
                EXPECT_EQ(2, Long(LayerType, 5)(design));
                EXPECT_EQ(2, Parent(Uid<DVQ_BeoComponent>(2))(design));
                EXPECT_EQ(0, LineOn(1, {0, 0}, {9, 9})(design));
                EXPECT_EQ(0, design.OnEndObjectUpdate());
            }
    };
    EXPECT_EQ("", LogOf(sendAll));

    // Still 1 and 2: the object 3 was not added, and the delete call did not remove 1.
    EXPECT_EQ(2, DVQ_BeoDrawObject::GetCount(&design));
    EXPECT_EQ(1, design.Get<DVQ_BeoComponent>(1).GetBeoDrawObjectCount());
    EXPECT_EQ(1, design.Get<DVQ_BeoDrawObject>(2).GetBeoDimensionCount());
    EXPECT_EQ("", ShapeOf(design.Get<DVQ_BeoDrawObject>(1)));
}

TEST(BeoDrawObject, IsReceivedByTheStandardLoader)
{
    Design design;
    // The caller owns the loader, so it is held in a unique pointer.
    const std::unique_ptr<DVQ_InputInterface_DB> loader(SDB_BeoDrawObject::GetDVQLoader(&design));
    loader->OnAddObject(Drawing(1));
    for (const Call& call : {Long(LayerType, 5), LineOn(1, {0, 0}, {9, 9})})
        EXPECT_EQ(0, call(*loader));
    EXPECT_EQ(EBeeLayerType(5), design.Get<DVQ_BeoDrawObject>(1).GetLayerType());
    EXPECT_EQ("1: 0,0 9,9", ShapeOf(design.Get<DVQ_BeoDrawObject>(1)));
}
