/*
 * Checks where the shape of a pad is stored in the geometry layers and what the pad says of
 * itself. The key of a shape depends on the pad's owner, on whether it is negative, and on the
 * layer it is sent on, while its pad type comes from its outline. Owner, shape and sign arrive as
 * separate messages, so many tests send them in every order and demand the same end state. The
 * helpers send a fixed set of layers and list the stored shapes as text.
 */
#include "schema/board/BeoPadInstance.h"
#include "tests/schema/client.h"

using namespace client;
using namespace qor_ns;

namespace {

constexpr DVQ_UID pad(1, 2036), pin(1, 2039);
// Numbers as the client sends them. Gap is 7 and is never sent as a layer, though 8 is; Beyond is
// 9, above the highest layer sent.
enum LayerNumber { Top = 1, Bottom, PasteTop, PasteBottom, MaskTop, MaskBottom, Gap, Silk, Beyond };

// Bottom is layer 2 for the client but has electrical number 4. The two differ so that a shape
// stored under the wrong one would show.
void ReceiveLayers(Design& design)
{
    design.ReceiveLayer(Top, 1);
    design.ReceiveLayer(Bottom, 4);
    for (const auto& [number, type] :
         {std::pair{PasteTop, 15}, {PasteBottom, 16}, {MaskTop, 17}, {MaskBottom, 18}, {Silk, 19}})
        design.ReceiveLayer(number, 0, type);
}

Call RoundOn(int layer)
{
    return Shape(DVQ_Geometry().SetLayer(layer).SetFilled().Add(DVQ_Polyline::Circle({0, 0}, 500)));
}

Call Negative(bool isNegative)
{
    return [=](DVQ_InputInterface& to) { return to.OnSetAttributeBool(2049, isNegative); };
}

// The keys under which the geometry layers have a shape, each with the layer's number.
std::string Shapes(Design& design)
{
    // The antipad key is added by hand; the others are the keys of the types in the tables.
    std::vector<const SDBAIF::DBUID*> keys{&DVQ_Database::DBUID_Antipad};
    for (const sdb::TypeFacts* type : sdb::AllTypes)
        keys.push_back(type->id);
    std::string found;
    SCL::cSharedPtr<SDBAIF::iGeomLayer> layer;
    // Stops at the first layer that doesn't exist and looks no further than 4. The box searched
    // lies around the origin, so shapes must touch it to be found. Entries are joined without a
    // separator: a shape left under its old key would give a longer text and fail the comparison.
    for (int number = 0; number <= 4 && design.GetGeomLayer(number, layer.Receive()); ++number)
        for (const SDBAIF::DBUID* key : keys)
            if (SCL::cSharedPtr<SDBAIF::iGeomIter> shapes; layer->GetObjects(-1, -1, 1, 1, key, 0, shapes.Receive()))
                found += FormattedString("%s %d", key->key, number);
    return found;
}

} // namespace

TEST(BeoPadInstance, LiesUnderItsOwnersKeyInEveryOrder)
{
    const struct {
        std::int16_t code;
        EPadParentType parent;
        const char* shapes;
    } owners[] = {{2039, EPadParentType::Pin, "BeoPin 4"},
                  {2058, EPadParentType::Via, "BeoVia 4"},
                  {2031, EPadParentType::MountingHole, "BeoMountingHole 4"},
                  {2023, EPadParentType::Fiducial, "BeoFiducial 4"}};
    for (const auto& owner : owners)
        for (const Way way : AllWays) {
            SCOPED_TRACE(testing::Message() << owner.code << " " << way);
            const auto check = [&](Design& design) {
                EXPECT_EQ(owner.parent, design.Get<DVQ_BeoPadInstance>(1).GetPadParent());
                EXPECT_EQ("Antipad 4", Shapes(design));
                // While negative, the shape lies under the antipad key whoever owns it. Taking
                // that back must move it to the owner's key and not leave it in both places.
                design.Receive({pad, {Negative(false)}});
                EXPECT_EQ(owner.shapes, Shapes(design));
            };
            InEveryOrder({Relation({1, owner.code}, pad, way), {pad, {RoundOn(Bottom)}}, {pad, {Negative(true)}}},
                         check, ReceiveLayers);
        }
}

TEST(BeoPadInstance, DependsOnTheOrderUnderOtherOwners)
{
    const Call testPoint = Parent({1, 2052}), bondPin = Parent({1, 2062}), cellPin = Parent({1, 2006});
    // Here the order matters. A test point that comes before the shape becomes its key, but one
    // that comes after leaves it where it is. Without an owner, a later negative sign doesn't move
    // it either. Of two owners the later one counts, and after the bond pin even the pad parent
    // set by the pin is gone.
    const std::pair<std::vector<Call>, const char*> cases[] = {
        {{RoundOn(Top), Negative(true)}, "BeoPadInstance 1"},
        {{RoundOn(Top), testPoint}, "BeoPadInstance 1"},
        {{testPoint, RoundOn(Top)}, "BeoTestPoint 1"},
        {{Parent(pin), bondPin, RoundOn(Top)}, "BeoBondPin 1"},
        {{cellPin, RoundOn(Top)}, ""},
    };
    for (const auto& [calls, shapes] : cases) {
        Design design;
        design.Receive({pad, calls});
        EXPECT_EQ(shapes, Shapes(design));
        EXPECT_EQ(EPadParentType(-1), design.Get<DVQ_BeoPadInstance>(1).GetPadParent()) << shapes;
    }
}

TEST(BeoPadInstance, IsWhatItsLayerMakesIt)
{
    using enum EDFFType;
    const struct {
        LayerNumber sentOn;
        EDFFType role;
        int layer;
        const char* shapes;
    } cases[] = {
        {Top, None, 1, "BeoPin 1"},
        {PasteTop, SolderPaste, 1, "SolderPaste 1"},
        {PasteBottom, SolderPaste, 4, "SolderPaste 4"},
        {MaskTop, SolderMask, 1, "SolderMask 1"},
        {MaskBottom, SolderMask, 4, "SolderMask 4"},
        {Gap, None, 0, ""},
        {Silk, None, 0, ""},
        {Beyond, None, -1, ""},
    };
    for (const auto& expected : cases) {
        SCOPED_TRACE(expected.sentOn);
        const auto check = [&](Design& design) {
            const auto received = design.Get<DVQ_BeoPadInstance>(1);
            EXPECT_EQ(expected.role, received.GetDFFType());
            EXPECT_EQ(expected.layer, received.GetLayer());
            EXPECT_EQ(expected.layer != 0, received.GetGeometry(nullptr));
            EXPECT_EQ(expected.shapes, Shapes(design));
            EXPECT_EQ(EPadParentType::Pin, received.GetPadParent());
            EXPECT_EQ(EPadType::Round, received.GetPadType());
        };
        InEveryOrder({{pad, {RoundOn(expected.sentOn)}}, {pad, {Parent(pin)}}}, check, ReceiveLayers);
    }
}

TEST(BeoPadInstance, IsClassifiedByItsOutline)
{
    const auto circle = DVQ_Polyline::Circle({0, 0}, 500);
    // The first outline decides, so the box inside the circle in the first row changes nothing.
    // The second row is 100 by 100 as sent, so the sides must be compared before they are rounded
    // for storing. A width, on the geometry or on the outline, makes even a circle a Polygon.
    const std::pair<DVQ_Geometry, EPadType> cases[] = {
        {DVQ_Geometry().Add(circle).Add(DVQ_Polyline::Box({0, 0}, {90, 90})), EPadType::Round},
        {DVQ_Geometry().Add(DVQ_Polyline::Box({-5, 100}, {95, 0})), EPadType::Square}, // stored as 11 by 10
        {DVQ_Geometry().Add(DVQ_Polyline::Box({0, 0}, {100, 200})), EPadType::Rectangle},
        {DVQ_Geometry().Add(DVQ_Polyline::Polygon({{0, 0}, {100, 0}, {0, 100}})), EPadType::Polygon},
        {DVQ_Geometry().SetWidth(20).Add(circle), EPadType::Polygon},
        {DVQ_Geometry().Add(DVQ_Polyline(circle).SetWidth(20)), EPadType::Polygon},
        {DVQ_Geometry(), EPadType::Polygon},
    };
    for (auto [geometry, type] : cases) {
        Design design;
        design.Receive({pad, {Shape(geometry.SetLayer(Top))}});
        EXPECT_EQ(type, design.Get<DVQ_BeoPadInstance>(1).GetPadType());
    }
}

TEST(BeoPadInstance, AnswersInItsOwnWay)
{
    Design design;
    design.OnAddObject(pad);
    EXPECT_EQ(0, design.OnAddGeometry(nullptr));
    EXPECT_EQ(EPadType::Unknown, design.Get<DVQ_BeoPadInstance>(1).GetPadType());
    EXPECT_EQ("", LogOf([&] { RoundOn(Top)(design); }));

    design.OnEndObjectUpdate();
    // Once the update has ended, shapes and values are refused with 2, but parent relations still
    // return 0.
    EXPECT_EQ(2, RoundOn(Top)(design));
    EXPECT_EQ(2, Negative(true)(design));
    EXPECT_EQ(0, design.OnAddParentRelation(pin));
    EXPECT_EQ(0, design.OnAddStrongParentRelation(pin));
}

TEST(BeoPadInstance, GoesAtTheEndOfTheLoadIfItsLastKnownLayerHasNoPads)
{
    // The last shape on a layer that has been sent decides. Silk followed by Gap still goes,
    // because Gap is unknown and doesn't replace Silk, and Gap alone gives no reason to go. A
    // later shape on Top or MaskTop saves the pad, and so does an owner of type 2006.
    const std::pair<std::vector<Call>, bool> cases[] = {
        {{RoundOn(Silk)}, false},
        {{RoundOn(Top), RoundOn(Silk)}, false},
        {{RoundOn(Silk), RoundOn(Gap)}, false},
        {{RoundOn(Silk), RoundOn(Top), RoundOn(Silk)}, false},
        {{RoundOn(Silk), RoundOn(Silk), RoundOn(Top)}, true},
        {{RoundOn(Silk), RoundOn(MaskTop)}, true},
        {{RoundOn(Gap)}, true},
        {{Parent({1, 2006}), RoundOn(Silk)}, true},
    };
    for (int row = 0; const auto& [calls, stays] : cases) {
        SCOPED_TRACE(row++);
        Design design;
        ReceiveLayers(design);
        design.Receive({pad, calls});
        const auto received = design.Get<DVQ_BeoPadInstance>(1);
        design.OnStartLoad();
        // The pad must outlive the start of the load; it is removed when the load ends.
        EXPECT_TRUE(received.IsValid());
        design.OnEndLoad();
        EXPECT_EQ(stays, received.IsValid());
    }
}

TEST(BeoPadInstance, StaysWhatItIsUntilAShapeCanBeStored)
{
    const auto box = DVQ_Polyline::Box({0, 0}, {100, 200});
    // None of these can be stored: there is no outline, or the first outline is empty, or the
    // layer takes no pads. The mask shape sent before must then stay in place, with its pad type,
    // role and layer unchanged.
    const DVQ_Geometry dropped[] = {
        DVQ_Geometry().SetLayer(Bottom),
        DVQ_Geometry().SetLayer(Bottom).SetWidth(20).Add(DVQ_Polyline()),
        DVQ_Geometry().SetLayer(Bottom).Add(DVQ_Polyline()).Add(box), // only a hole
        DVQ_Geometry().SetLayer(Gap).Add(box),
        DVQ_Geometry().SetLayer(Silk).Add(box),
    };
    for (int row = 0; const DVQ_Geometry& geometry : dropped) {
        SCOPED_TRACE(row++);
        Design design;
        ReceiveLayers(design);
        design.Receive({pad, {RoundOn(MaskTop), Shape(geometry), Parent(pin)}});
        const auto received = design.Get<DVQ_BeoPadInstance>(1);
        const auto values = [&] {
            return std::tuple(received.GetPadType(), received.GetDFFType(), received.GetLayer());
        };
        EXPECT_EQ("SolderMask 1", Shapes(design));
        EXPECT_EQ(std::tuple(EPadType::Round, EDFFType::SolderMask, 1), values());

        // The owner was received while the mask shape was in place, yet it now gives the key: 100
        // by 200 on Bottom becomes a Rectangle under the pin on layer 4.
        design.Receive({pad, {Shape(DVQ_Geometry().SetLayer(Bottom).Add(box))}});
        EXPECT_EQ("BeoPin 4", Shapes(design));
        EXPECT_EQ(std::tuple(EPadType::Rectangle, EDFFType::None, 4), values());
    }
}
