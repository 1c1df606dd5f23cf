/*
 * Checks layers in two ways: some tests make them straight in a database, others send them as a
 * client does, an object first and then its values and relations under numeric keys. A layer takes
 * its values while it is current, but the design learns of its number only when its update ends,
 * so the tests look at the state on both sides of that call. Names are checked against the objects
 * that already exist and the stackup that holds the layer.
 */
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoLayer.h"
#include "schema/board/Stackup.h"
#include "tests/schema/client.h"

using namespace client;

static constexpr auto Layer = Uid<DVQ_BeoLayer>;

TEST(BeoLayer, IsFoundByItsElectricalNumber)
{
    DVQ_Database design(qor_ns::SDBAIF::CreateDatabase().get());
    // Two layers share number 2, so the search below has to settle on one of them: it finds
    // "inner", the one made first.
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
    // A search that fails also empties the handle, which was still valid from the search before.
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
    // A null handle sorts in front of a layer.
    EXPECT_EQ(1, DVQ_BeoLayer::DefaultSort(a, none));
    // The base class puts the same pair the other way round, so the two sorts can't be exchanged
    // for one another.
    EXPECT_LT(0, SDB_BeoLayer::DefaultSort(a, b));
}

TEST(BeoLayer, ReducesItsTypeAtItsEnd)
{
    using enum ELayerType;
    // No row expects this number as a computed result. Where it survives, the update has left the
    // reduced type alone, which is different from setting Unknown.
    constexpr ELayerType unchanged{77};
    const struct {
        std::vector<int> types;
        int planeType, electrical;
        double dielectricConstant;
        ELayerType reduced;
    } cases[] = {
        {{0, 5, 6, 7, 8, 24, 34}, 0, 1, 0, Plane},
        {{0, 7}, 1, 3, 0, PlaneNegative},
        {{0, 34}, 2, 2, 0, Signal},
        {{0}, 2, 0, 0, Unknown},
        {{0}, 3, 1, 0, unchanged},
        {{2, 9}, 0, 1, 0, Dielectric},
        {{15, 16, 17, 18}, 0, 0, 3.5, Dielectric},
        {{15, 16, 17, 18}, 0, 0, 0, unchanged},
        {{21}, 0, 1, 0, PlaneNegative},
        {{22}, 1, 1, 0, Plane},
        {{23}, 0, 1, 0, Split},
        {{-1, 1, 3, 4, 10, 14, 19, 20, 25, 33, 35, 68}, 0, 1, 3.5, Unknown},
    };
    Design design;
    design.OnAddObject(Layer(1));
    auto layer = design.Get<DVQ_BeoLayer>(1);
    for (const auto& [types, planeType, electrical, dielectricConstant, reduced] : cases)
        for (const int type : types) {
            // The rows share one layer, so what an earlier update left must be overwritten first.
            // With type 0 and plane type 2, electrical number 2 gives Signal but 0 gives Unknown;
            // types 15 to 18 become Dielectric with a constant of 3.5 and stay untouched with 0.
            layer.SetReducedLayerType(unchanged);
            layer.SetDielectricConstant(dielectricConstant);
            design.Receive({Layer(1), {Long(2038, type), Long(2099, planeType), Long(2092, electrical)}});
            EXPECT_EQ(reduced, layer.GetReducedLayerType()) << type << " " << planeType;
        }
}

TEST(BeoLayer, IsRegisteredAtItsEndAndStaysCurrent)
{
    Design design;
    EXPECT_EQ("", LogOf([&] { design.OnAddObject(Layer(1)); }));
    for (const Call& call : {Name("Top"), Long(45, 0), Long(2092, 2)})
        call(design);
    // Number 2 has been sent, yet the design has no bottom layer until the update ends.
    EXPECT_EQ(-1, design.GetBottomLayer());
    EXPECT_EQ("", LogOf([&] { design.OnEndObjectUpdate(); }));
    EXPECT_EQ(2, design.GetBottomLayer());
    // The ended layer still takes values: 0 means accepted, and the colour is read back below.
    EXPECT_EQ(0, Long(17, 5)(design));

    design.SetOwnedType(Layer(2).type);
    design.OnModifyObject(Layer(2));
    // With layers set as an owned type, modifying layer 2 leaves nothing that takes the value. It
    // must not fall to layer 1, which keeps colour 5.
    EXPECT_EQ(2, Long(17, 6)(design));
    EXPECT_EQ(0, design.OnEndObjectUpdate());
    EXPECT_EQ(5, design.Get<DVQ_BeoLayer>(1).GetColor());
    EXPECT_EQ("Top", design.GetLayerName(0));
}

TEST(BeoLayer, IsMadeAgainUnlessOnlyARelationHasMadeIt)
{
    Design design;
    const auto add = [&](int id, const char* name) {
        const std::int64_t before = SDB_BeoLayer::GetCount(&design);
        EXPECT_EQ(0, design.OnAddObject(Layer(id)));
        Name(name)(design);
        return SDB_BeoLayer::GetCount(&design) - before;
    };
    // Neither layer has been sent yet, so the relations make them. The results of add tell an
    // object used again (0) from a new one (1).
    design.Receive({Uid<DVQ_BeoComponent>(1), {Parent(Layer(2)), Parent(Layer(1))}});
    EXPECT_EQ(0, add(1, "Top"));
    EXPECT_EQ(1, design.Get<DVQ_BeoLayer>(1).GetComponentCount());

    design.Receive({Uid<DVQ_BeoComponent>(2), {Parent(Layer(1))}});
    EXPECT_EQ(1, add(1, "Top"));
    EXPECT_EQ("", design.Get<DVQ_BeoLayer>(1).GetName()) << "the newest, whose name was taken";

    design.OnDeleteObject(Layer(2));
    EXPECT_EQ(1, add(2, "Bottom"));
}

TEST(BeoLayer, IsRegisteredWithoutTheNameOfItsStackup)
{
    Design design;
    design.Receive({Layer(1), {Long(45, 3), Name("Top")}});
    auto layer = design.Get<DVQ_BeoLayer>(1);
    DVQ_Stackup stackup;
    stackup.Create(&design);
    stackup.SetName("Board");
    stackup.IncludeBeoLayer(layer);

    // The name has a point of its own: cut at its last point, "Board.Top 1.5" would be registered
    // as "5". Number 3 still holds from the first update.
    design.Receive({Layer(1), {Name("Top 1.5")}});
    EXPECT_EQ("Board.Top 1.5", layer.GetName());
    EXPECT_EQ("Top 1.5", design.GetLayerName(3));
}
