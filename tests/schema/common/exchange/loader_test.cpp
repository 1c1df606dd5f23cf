/*
 * Feeds exchange callbacks to the fixture's database and checks the answers, the log and the
 * objects that result. An add, modify or delete call decides which object is current, and the
 * calls for values, relations and shapes that follow go to that one. The tests therefore look at
 * what happens when no object is current, when the object is missing or gone, and when the same
 * relation is told more than once.
 */
#include "platform/utility/exception.h"
#include "schema/common/exchange/loader.h"
#include "tests/schema/logged_intake.h"

using namespace qor_ns;
using namespace sdb;

namespace {

using Input = DVQ_InputInterface;
using ExchangeLoaders = LoggedIntake;

constexpr std::int16_t Name = 53;
constexpr std::int16_t Component = 2013, Layer = 2029, Net = 2032, Part = 2038, Room = 2044;

} // namespace

TEST_F(ExchangeLoaders, FollowOneObjectAtATime)
{
    // `namesake` has the ID of `one` but another type, which must keep the two apart. `stranger`
    // has a type code that the loaders don't know.
    const DVQ_UID one(1, Part), two(2, Part), namesake(1, Net), missingRoom(1, Room), room(2, Room), stranger(2, 2072);
    // A modify call doesn't make a missing object of an owned type: for the missing room it
    // answers 0, but the name sent next gets 2. The missing part in the last step is made.
    design.SetOwnedType(Room);
    struct {
        int (Input::*callback)(DVQ_UID);
        DVQ_UID uid;
        int answer;
        const char* logged;
        // Shows which object is current after the call. Adding `one` again answers 2 yet makes it
        // current, since it takes the name c. After the stranger, the name is answered with 0 but
        // dropped: `two` is still called d in a later step.
        const char* name; // is sent next
        int nameAnswer;
    } const steps[] = {
        {&Input::OnAddObject, one, 0, "DVQ Loader: Object created (BeoPart UID 1)", "a", 0},
        {&Input::OnAddObject, two, 0, "DVQ Loader: Object created (BeoPart UID 2)", "b", 0},
        {&Input::OnAddObject, one, 2, "DVQ Loader: Warning: Adding existing object (BeoPart UID 1 a)", "c", 0},
        {&Input::OnModifyObject, two, 0, "DVQ Loader: Modifying existing object (BeoPart UID 2 b)", "d", 0},
        {&Input::OnModifyObject, stranger, 0, "", "lost", 0},
        {&Input::OnDeleteObject, namesake, 2, "DVQ Loader: Deleting nonexisting object (PhysicalNet UID 1)", "lost", 2},
        {&Input::OnAddObject, namesake, 0, "DVQ Loader: Object created (PhysicalNet UID 1)", "e", 0},
        {&Input::OnAddObject, room, 0, "DVQ Loader: Object created (BeoRoom UID 2)", "f", 0},
        {&Input::OnModifyObject, missingRoom, 0, "DVQ Loader: Modifying existing object (BeoRoom)", "lost", 2},
        {&Input::OnModifyObject, two, 0, "DVQ Loader: Modifying existing object (BeoPart UID 2 d)", "g", 0},
        {&Input::OnDeleteObject, one, 0, "DVQ Loader: Object deleted (BeoPart UID 1 c)", "lost", 2},
        {&Input::OnModifyObject, one, 0,
         "DVQ Loader: Modifying nonexisting object (BeoPart UID 1)\nDVQ Loader: Object created (BeoPart UID 1)", "h",
         0},
    };
    for (const auto& [callback, uid, answer, logged, name, nameAnswer] : steps) {
        SCOPED_TRACE(logged);
        EXPECT_EQ(answer, (design.*callback)(uid));
        EXPECT_EQ(logged, TakeLog());
        EXPECT_EQ(nameAnswer, design.OnSetAttributeString(Name, name));
        // Drops the log of the name, so that the next step sees its own lines alone.
        TakeLog();
    }
    for (const auto& [uid, name] : {std::pair{one, "h"}, {two, "g"}, {namesake, "e"}, {room, "f"}})
        EXPECT_EQ(name, Find(uid)->GetName());
    EXPECT_EQ(4, CountAll());
}

TEST_F(ExchangeLoaders, TellObjectsApartByTheirWholeIds)
{
    // Cut to 32 bits, 1 + 2^32 would equal 1, INT64_MAX would equal -1 and INT64_MIN would equal
    // 0. The objects are added before the first lookup, so such a mix-up shows as a refused
    // addition or a wrong name.
    const std::int64_t ids[] = {0, 1, 1 + (std::int64_t(1) << 32), -1, -2, INT64_MAX, INT64_MIN};
    for (const std::int64_t id : ids) {
        EXPECT_EQ(0, design.OnAddObject({id, Part})) << id;
        design.OnSetAttributeString(Name, std::to_string(id).c_str());
    }
    for (const std::int64_t id : ids) {
        EXPECT_EQ(std::to_string(id), Find({id, Part})->GetName().c_str());
        EXPECT_EQ(0, design.OnDeleteObject({id, Part})) << id;
    }
    EXPECT_EQ(0, CountAll());
}

TEST_F(ExchangeLoaders, MakeObjectsOfOwnedTypesForRelations)
{
    design.SetOwnedType(Part);
    Add(Component);
    const DVQ_UID part = NewUid(Part);
    // The relation comes before the part itself, so it has to make the part, which must not count
    // as modified by that.
    EXPECT_EQ(0, design.OnAddParentRelation(part));
    ASSERT_TRUE(Find(part)->IsValid());
    EXPECT_FALSE(Find(part)->IsModified());

    // A modify call makes nothing for an owned type, so the name being taken shows that the object
    // from the relation was found.
    EXPECT_EQ(0, design.OnModifyObject(part));
    EXPECT_EQ(0, design.OnSetAttributeString(Name, "7400"));
    EXPECT_EQ("7400", Find(part)->GetName());
}

TEST_F(ExchangeLoaders, RefuseValuesForAnObjectThatTheHostHasDeleted)
{
    // Deleted past the loader while it is the current object. The successor has the same type and
    // may take its place in memory, yet must not receive its values.
    Find(Add(Part))->Delete();
    const std::unique_ptr<Handle> successor(TypeWithCode(Part).makeHandle());
    successor->Create(&design);

    EXPECT_EQ(2, design.OnSetAttributeString(Name, "7400"));
    EXPECT_EQ(2, design.OnAddChildRelation(NewUid(Component)));
    EXPECT_EQ("", successor->GetName());
    EXPECT_EQ(1, CountAll());
}

TEST_F(ExchangeLoaders, MakeNothingWithoutADatabase)
{
    for (const TypeFacts* type : AllTypes) {
        if (type->code < 0)
            continue;
        // A type with a loader of its own is tested with that one, the rest with the general
        // loader; both get null for the database.
        const std::unique_ptr<DVQ_InputInterface_DB> loader(type->makeOwnLoader ? type->makeOwnLoader(nullptr)
                                                                                : new ExchangeLoader(nullptr, *type));
        DVQ_Geometry box = DVQ_Geometry().SetLayer(1).Add(DVQ_Polyline::Box({0, 0}, {100, 100}));
        const DVQ_UID uid(1, type->code);
        for (const auto begin : {&Input::OnAddObject, &Input::OnModifyObject, &Input::OnDeleteObject}) {
            (loader.get()->*begin)(uid);
            loader->OnSetAttributeString(Name, "A");
            loader->OnAddParentRelation({1, Layer});
            loader->OnAddChildRelation({1, Component});
            loader->OnAddGeometry(&box);
            try {
                loader->OnEndObjectUpdate();
            } catch (const SYS_Exception&) {
                // a multi-board outline
            }
            EXPECT_EQ(nullptr, loader->GetDBObject()) << type->name;
        }
    }
}

TEST_F(ExchangeLoaders, KeepAChildOnceUnderItsLastParentUnlessItIsShared)
{
    struct {
        int parent, child;
        const char* relation;
        bool isShared;
    } const cases[] = {{Part, Component, "BeoComponent", false},
                       {2024, 2039, "BeoPin", true},
                       {1000, 1004, "FeoNet", true},
                       {1009, 1004, "FeoNet", true}};
    for (const auto& [parentType, childType, name, isShared] : cases) {
        SCOPED_TRACE(name);
        const ChildFacts& relation = *TypeWithCode(parentType).Child(name);
        const DVQ_UID child = NewUid(childType), first = Add(parentType);
        design.OnAddChildRelation(child);
        const DVQ_UID second = Add(parentType);
        // For an unshared child this second parent replaces the first; for a shared one it is
        // added.
        design.OnAddChildRelation(child);
        design.OnModifyObject(child);
        // Tells the same relation again from the child's end, which must not list the child twice.
        design.OnAddStrongParentRelation(second);

        EXPECT_EQ(isShared, !Children(first, relation).empty());
        EXPECT_EQ(std::vector{child.id}, Children(second, relation));
    }
}

TEST_F(ExchangeLoaders, LinkTwoObjectsOnceWhicheverEndTellsOfIt)
{
    struct {
        int first, second;
        const char* relation;
    } const cases[] = {
        {2019, Net, "BeoNet"}, {2070, 2071, "BeoBendArea"}, {25, 2, "GoHazardType"}, {1000, 1009, "FeoRipper"}};
    for (const auto& [firstType, secondType, name] : cases)
        for (const bool secondBegins : {false, true}) {
            SCOPED_TRACE(name);
            const ChildFacts& relation = *TypeWithCode(firstType).Child(name);
            // Links of earlier rounds stay in the database, so the checks count from here.
            const std::int64_t links = Count(*relation.link);
            // Now the first end of the link has more links than the second, now fewer.
            const DVQ_UID a = NewUid(firstType), b = NewUid(firstType);
            const DVQ_UID x = NewUid(secondType), y = NewUid(secondType), z = NewUid(secondType);
            // The four pairs are told from one end, then from the other, in a plain and a strong
            // call each: 16 calls for 4 links. `a` has three links and `x` one, while `b` has one
            // and `z` two, so a link is looked for from either side of the imbalance.
            for (const bool bySecond : {secondBegins, !secondBegins})
                for (const auto& [first, second] : {std::pair{a, x}, {a, y}, {a, z}, {b, z}}) {
                    design.OnModifyObject(bySecond ? second : first);
                    EXPECT_EQ(0, bySecond ? design.OnAddParentRelation(first) : design.OnAddChildRelation(second));
                    TakeLog();
                    EXPECT_EQ(0, bySecond ? design.OnAddStrongParentRelation(first)
                                          : design.OnAddStrongChildRelation(second));
                    EXPECT_NE("", TakeLog());
                }
            EXPECT_EQ((std::vector{x.id, y.id, z.id}), Children(a, relation));
            EXPECT_EQ(std::vector{z.id}, Children(b, relation));
            EXPECT_EQ(links + 4, Count(*relation.link));

            // `z` hangs on `a` and `b`, so two of the four links go with it.
            design.OnDeleteObject(z);
            EXPECT_EQ((std::vector{x.id, y.id}), Children(a, relation));
            EXPECT_EQ(links + 2, Count(*relation.link));
        }
}

TEST_F(ExchangeLoaders, PutShapesOnTheirElectricalLayers)
{
    design.OnStartLoad();
    const auto layer = Find(Add(Layer));
    // A shape finds its layer by this number, and the electrical number becomes that of the
    // geometry layer: in the first case 5 leads to 2.
    layer->SetValue(*layer->GetFacts().Property("LayerNumber"), 5);
    layer->SetValue(*layer->GetFacts().Property("LayerElectrical"), 2);
    design.OnEndObjectUpdate();

    // Extents come out as a tenth of what is sent, rounded: 505 gives 51, and the radius 245 gives
    // 25 around (100, -100). The line reaches 5 beyond its points on each side because of its
    // width. The arc's box goes down to y -10 although both its ends lie at y 0.
    const DVQ_Geometry box = DVQ_Geometry().SetFilled().Add(DVQ_Polyline::Box({0, 0}, {900, 505}));
    const DVQ_Geometry line = DVQ_Geometry().SetWidth(95).Add(DVQ_Polyline::Line({{0, 0}, {900, 0}}));
    const DVQ_Geometry circle = DVQ_Geometry().Add(DVQ_Polyline::Circle({1000, -1000}, 245));
    const DVQ_Geometry arc = DVQ_Geometry().Add(DVQ_Polyline::Line({{100, 0}}).ArcTo({-100, 0}, {0, 0}, -100));
    struct {
        DVQ_Geometry geometry;
        int exchangeLayer;
        SYS_Box extents;
        int layer; // -1: none
    } cases[] = {
        {box, 5, {0, 0, 90, 51}, 2},
        {line, 6, {-5, -5, 95, 5}, -1},
        {circle, 4, {75, -125, 125, -75}, 0},
        {arc, -1, {-10, -10, 10, 0}, -1},
    };
    const auto room = Find(Add(Room)); // each shape replaces the one before
    for (auto& [geometry, exchangeLayer, extents, number] : cases) {
        SCOPED_TRACE(exchangeLayer);
        EXPECT_EQ(0, design.OnAddGeometry(&geometry.SetLayer(exchangeLayer)));
        EXPECT_EQ("  OnAddGeometry...", TakeLog());
        SYS_Box found;
        EXPECT_TRUE(room->GetExtents(&found));
        EXPECT_EQ(extents, found);
        SCL::cSharedPtr<SDBAIF::iGeomLayer> foundLayer;
        room->GetHandle()->GetShape(nullptr, foundLayer.Receive());
        EXPECT_EQ(number, foundLayer ? foundLayer->GetNumber() : -1);
    }

    // A geometry without polylines takes away the shape that the last case left.
    DVQ_Geometry empty = DVQ_Geometry().SetWidth(10);
    EXPECT_EQ(0, design.OnAddGeometry(&empty));
    SYS_Box found;
    EXPECT_FALSE(room->GetExtents(&found));
}
