/*
 * Drives an exchange database through its callbacks and checks the answers, the stored data and
 * the log text. Adding or modifying an object makes it current, and the attributes, relations and
 * geometry sent next go to it until it is deleted or the update ends. An answer of 0 doesn't prove
 * an effect, since ignored codes get it too, while 2 comes back for an attribute without a current
 * object. The fixture collects the log in a string, and results are read back through new handles
 * looked up by type and UID.
 */
#include "core/exchange_database.h"
#include "platform/core/log.h"
#include "schema/common/handle.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <memory>
#include <set>

using namespace qor_ns;
using namespace sdb;

namespace {

class ExchangeLoaders : public testing::Test {
protected:
    ExchangeLoaders()
    {
        // Adds the line end that the expected texts carry. The callback holds this fixture's
        // address, so it must be stopped before the fixture goes.
        DBG::StartLog([this](const char* line) { m_log += std::string(line) + "\n"; });
    }
    // Runs before the members are destroyed, so nothing that the database logs while closing can
    // reach a string that is already gone.
    ~ExchangeLoaders() override { DBG::StopLog(); }

    // Empties the log as it returns it, so a test that skips a call finds the older lines in its
    // next comparison.
    std::string TakeLog() { return std::exchange(m_log, ""); }
    // Makes a handle of the given type at run time and points it at the object, so a value read
    // through it comes from the database and not from what the test sent.
    std::unique_ptr<Handle> Find(const TypeFacts& type, std::int64_t uid)
    {
        std::unique_ptr<Handle> object(type.makeHandle());
        object->FindByUID(uid, &design);
        return object;
    }

    DVQ_Database design{SDBAIF::CreateDatabase().get()};
    // Counted up before use, so the objects of one test don't share a UID and earlier cases can't
    // disturb later ones.
    std::int64_t lastUid = 0;

private:
    std::string m_log;
};

// What one call of Send should lead to. An empty shown means that the value must not appear in the
// log at all.
struct Sent {
    int answer;
    Value stored;
    std::string shown; // in the log
};

// Sends a value for a property, as the exchange does for its kind.
Sent Send(DVQ_InputInterface& to, const PropertyFacts& property)
{
    const std::int16_t code = std::int16_t(property.code);
    switch (property.kind) {
    case Kind::Text:
        return {to.OnSetAttributeString(code, "a b"), SYS_String("a b"), "'a b'"};
    case Kind::Bool:
        return {to.OnSetAttributeBool(code, true), true, "true"};
    // Needs more than 16 bits, so a value cut to a short on its way would be noticed.
    case Kind::Int:
        return {to.OnSetAttributeLong(code, -70000), std::int32_t(-70000), "(int)-70000"};
    case Kind::Short:
        return {to.OnSetAttributeShort(code, -7), std::int16_t(-7), "(short)-7"};
    // The char 0xFF has to arrive as -1, not as 255.
    case Kind::Enum:
        return {to.OnSetAttributeChar(code, char(0xFF)), std::int32_t(-1),
                "(" + std::string(property.enumeration) + ")-1"};
    // Lengths are sent in tenths of the stored unit and halves are rounded away from zero: 15 is
    // 1.5 and becomes 2, and the point below turns 25 and -25 into 3 and -3. Angles are stored as
    // they come.
    case Kind::Measure:
        return {to.OnSetAttributeMeasure(code, 15), DVQ_Measure(2), "2"};
    case Kind::Angle:
        return {to.OnSetAttributeAngle(code, 900000), DVQ_Angle(900000), "900000"};
    case Kind::Point:
        return {to.OnSetAttributePoint(code, {25, -25}), DVQ_Point(3, -3), "(3, -3)"};
    // The log shows the type before the id, the reverse of the order in which the UID is built.
    case Kind::Uid:
        return {to.OnSetAttributeUID(code, {15, 2032}), DVQ_UID(15, 2032), "(2032, 15)"};
    case Kind::Double:
        return {to.OnSetAttributeDouble(code, 1.5), 1.5, ""};
    // The floating length is divided by ten as well but keeps its fraction, so 25.0 becomes 2.5.
    case Kind::DMeasure:
        return {to.OnSetAttributeDMeasure(code, 25.0), DVQ_DMeasure(2.5), ""};
    // A kind without a case fails the test here. The empty result holds the answer 0, so the
    // caller's check of the answer alone wouldn't tell.
    default:
        ADD_FAILURE() << property.name << " can't be sent";
        return {};
    }
}

// The answers to all callbacks that need a current object.
std::set<int> SendUnknown(DVQ_InputInterface& to)
{
    constexpr std::int16_t unknown = 32000;
    const DVQ_UID stranger(1, unknown);
    // Returned as a set because the callbacks should agree: a single element means that all
    // sixteen gave the same answer, and one that differs shows up as a second element.
    return {to.OnSetAttributeChar(unknown, 1),       to.OnSetAttributeShort(unknown, 1),
            to.OnSetAttributeLong(unknown, 1),       to.OnSetAttributeString(unknown, "1"),
            to.OnSetAttributeDouble(unknown, 1),     to.OnSetAttributePoint(unknown, {1, 1}),
            to.OnSetAttributeDateTime(unknown, "1"), to.OnSetAttributeBool(unknown, true),
            to.OnSetAttributeMeasure(unknown, 1),    to.OnSetAttributeDMeasure(unknown, 1.0),
            to.OnSetAttributeAngle(unknown, 1),      to.OnSetAttributeUID(unknown, stranger),
            to.OnAddChildRelation(stranger),         to.OnAddStrongChildRelation(stranger),
            to.OnAddParentRelation(stranger),        to.OnAddStrongParentRelation(stranger)};
}

} // namespace

// Sends each property that has a code to a new object of each exchanged type, then checks that
// unknown codes are ignored and that ending the update leaves no current object.
TEST_F(ExchangeLoaders, StoreTheAttributesOfEveryType)
{
    std::size_t exchanged = 0;
    for (const TypeFacts* type : AllTypes) {
        // A negative code marks a type, and below a property, that the exchange doesn't know.
        if (type->code < 0)
            continue;
        ++exchanged;
        SCOPED_TRACE(type->name);
        // UID 7 serves for every type, which works because an object is identified by its type
        // together with its id.
        EXPECT_EQ(0, design.OnAddObject({7, std::int16_t(type->code)}));
        EXPECT_EQ("DVQ Loader: Object created (" + Find(*type, 7)->GetLogString() + ")\n", TakeLog());
        // Being created by the exchange doesn't count as a modification.
        EXPECT_FALSE(Find(*type, 7)->IsModified());

        for (const PropertyFacts& property : type->properties) {
            if (property.code < 0)
                continue;
            const Sent sent = Send(design, property);
            EXPECT_EQ(0, sent.answer) << property.name;
            // Some properties are accepted and logged without being stored, so for them only the
            // answer and the log are compared.
            if (property.isStored) {
                EXPECT_EQ(sent.stored, Find(*type, 7)->GetValue(property)) << property.name;
            }
            EXPECT_EQ(sent.shown.empty() ? "" : "  " + std::string(property.name) + " -> " + sent.shown + "\n",
                      TakeLog());
        }

        // With a current object, unknown codes and relations to an unknown type are answered with
        // 0 and leave no trace in the log.
        EXPECT_EQ(std::set{0}, SendUnknown(design));
        EXPECT_EQ("", TakeLog());
        EXPECT_EQ(0, design.OnEndObjectUpdate());
        // The same calls now get 2. The log is compared after them, so it also shows that the
        // refused calls logged nothing.
        EXPECT_EQ(std::set{2}, SendUnknown(design));
        EXPECT_EQ("DVQ Loader: End object update\n", TakeLog());
    }
    // Keeps the loop honest: a type that lost its code would otherwise be skipped without a
    // failure.
    EXPECT_EQ(202, exchanged);
}

// Type, callback, code and value, against what is stored and logged. Without a log line nothing is stored.
TEST_F(ExchangeLoaders, TakeCodesOnlyByTheirOwnCallbacks)
{
    using Send = int (*)(DVQ_InputInterface&);
    // The lambdas capture nothing and so convert to plain function pointers. Where logged is
    // empty, stored is the value the property has in a new object, such as -1 for BdtopLayer.
    struct {
        std::int16_t type;
        Send send;
        const char* property;
        Value stored;
        const char* logged;
    } const cases[] = {
        {0,
         [](auto& to) {
             return to.OnSetAttributeUID(6, {15, 2032});
         },
         "Uid", DVQ_UID(15, 2032), "  Uid -> (2032, 15)\n"},
        {24, [](auto& to) { return to.OnSetAttributeLong(45, 3); }, "LayerNumber", 3, "  LayerNumber -> (int)3\n"},
        {24, [](auto& to) { return to.OnSetAttributeShort(45, 3); }, "LayerNumber", 0, ""},
        {1002, [](auto& to) { return to.OnSetAttributeString(53, "A"); }, "Name", SYS_String("A"), "  Name -> 'A'\n"},
        {2025, [](auto& to) { return to.OnSetAttributeMeasure(89, 125); }, "Tolerance", DVQ_Measure(13),
         "  Tolerance -> 13\n"},
        {2025, [](auto& to) { return to.OnSetAttributeBool(2069, true); }, "Punched", true, "  Punched -> true\n"},
        {2028, [](auto& to) { return to.OnSetAttributeShort(29, -2); }, "Enabled", -2, "  Enabled -> (EGeEnabled)-2\n"},
        {2039, [](auto& to) { return to.OnSetAttributeLong(2112, 5); }, "BdtopLayer", 5, "  BdtopLayer -> (int)5\n"},
        {2039, [](auto& to) { return to.OnSetAttributeMeasure(2112, 5); }, "BdtopLayer", -1, ""},
        {2056, [](auto& to) { return to.OnSetAttributeChar(2000, char(0xFF)); }, "Anchor", -1,
         "  Anchor -> (EBeeAnchorType)-1\n"},
        {3007, [](auto& to) { return to.OnSetAttributeString(3302, nullptr); }, "TopBlock", SYS_String(),
         "  TopBlock -> ''\n"},
        {4010, [](auto& to) { return to.OnSetAttributeBool(134, true); }, "OnOff", true, "  OnOff -> true\n"},
    };
    for (const auto& [typeCode, send, name, stored, logged] : cases) {
        SCOPED_TRACE(std::to_string(typeCode) + " " + name);
        // The result of the search is dereferenced unchecked, so a type code in the table must
        // occur in AllTypes.
        const TypeFacts& type = **std::ranges::find(AllTypes, typeCode, &TypeFacts::code);
        design.OnAddObject({++lastUid, typeCode});
        TakeLog();
        // A code sent through the wrong callback is answered with 0 like a right one, so the
        // mismatch can be seen only in the log and the stored value.
        EXPECT_EQ(0, send(design));
        EXPECT_EQ(logged, TakeLog());
        EXPECT_EQ(stored, Find(type, lastUid)->GetValue(*type.Property(name)));
    }
}

// The rows build on each other and must keep their order. Modifying the missing pin 1 creates it,
// which is why adding it next is answered with 2, though it still becomes the current object.
TEST_F(ExchangeLoaders, FollowOneObjectAtATime)
{
    const std::int16_t pin = 2039;
    // Objects of this type are reported as existing although none was added. Modifying one is
    // answered with 0 but leaves no current object, so the attribute after it gets 2.
    design.SetOwnedType(2029);
    struct {
        int (DVQ_InputInterface::*callback)(DVQ_UID);
        DVQ_UID uid;
        int answer;
        const char* logged; // of the object's own text the beginning and the end
        int thenAnswer;     // to an attribute
    } const cases[] = {
        {&DVQ_InputInterface::OnDeleteObject, {1, pin}, 2, "Deleting nonexisting object (BeoPin UID 1)", 2},
        {&DVQ_InputInterface::OnModifyObject, {1, pin}, 0, "Modifying nonexisting object (BeoPin UID 1)", 0},
        {&DVQ_InputInterface::OnAddObject, {1, pin}, 2, "Warning: Adding existing object (BeoPin", 0},
        {&DVQ_InputInterface::OnModifyObject, {1, pin}, 0, "Modifying existing object (BeoPin", 0},
        {&DVQ_InputInterface::OnAddObject, {2, pin}, 0, "Object created (BeoPin", 0},
        {&DVQ_InputInterface::OnDeleteObject, {1, pin}, 0, "Object deleted (BeoPin", 2},
        {&DVQ_InputInterface::OnModifyObject, {2, pin}, 0, "Modifying existing object (BeoPin", 0},
        {&DVQ_InputInterface::OnModifyObject, {3, 2029}, 0, "Modifying existing object (BeoLayer", 2},
        {&DVQ_InputInterface::OnModifyObject, {2, 2072}, 0, "", 0}, // isn't a type of the exchange
    };
    for (const auto& [callback, uid, answer, logged, thenAnswer] : cases) {
        SCOPED_TRACE(logged);
        EXPECT_EQ(answer, (design.*callback)(uid));
        const std::string log = TakeLog();
        EXPECT_TRUE(*logged ? log.starts_with(std::string("DVQ Loader: ") + logged) : log.empty()) << log;
        // Used as a probe for the state left behind: 2 means no current object. After the type
        // outside the exchange the answer is 0, so its attributes are passed over rather than
        // refused.
        EXPECT_EQ(thenAnswer, design.OnSetAttributeLong(2112, 1));
        TakeLog();
    }
}

// Sends each relation from the parent and again from the child, in the normal and the strong form,
// and expects a single child in the end.
TEST_F(ExchangeLoaders, RelateObjectsFromEitherEnd)
{
    for (const TypeFacts* parentType : AllTypes)
        for (const ChildFacts& relation : parentType->children) {
            // Where a relation allows several child types, the first stands for the rest.
            const TypeFacts& childType = *relation.types.front();
            const bool isExchanged = parentType->code >= 0 && childType.code >= 0 &&
                                     relation.form != ChildFacts::Form::SecondEnd &&
                                     std::string_view(relation.name) != "AttributeReference";
            if (!isExchanged)
                continue;
            SCOPED_TRACE(std::string(parentType->name) + "." + relation.name);
            const DVQ_UID parent(++lastUid, std::int16_t(parentType->code));
            const DVQ_UID child(++lastUid, std::int16_t(childType.code));

            design.OnAddObject(parent);
            TakeLog();
            // The child hasn't been added at this point, and the relation must be accepted all the
            // same.
            EXPECT_EQ(0, design.OnAddChildRelation(child));
            const std::string childText = "object (" + Find(childType, child.id)->GetLogString() + ")\n";
            EXPECT_EQ("  Including child " + childText, TakeLog());
            EXPECT_EQ(0, design.OnAddStrongChildRelation(child));
            EXPECT_EQ("  Including strong child " + childText, TakeLog());

            design.OnModifyObject(child);
            TakeLog();
            EXPECT_EQ(0, design.OnAddParentRelation(parent));
            const std::string parentText = "object (" + Find(*parentType, parent.id)->GetLogString() + ")\n";
            EXPECT_EQ("  Setting parent " + parentText, TakeLog());
            EXPECT_EQ(0, design.OnAddStrongParentRelation(parent));
            EXPECT_EQ("  Setting strong parent " + parentText, TakeLog());

            // Four calls named the same pair, so a count above 1 would mean that a repeated
            // relation was stored twice.
            EXPECT_EQ(1, Find(*parentType, parent.id)->GetHandle()->GetCount(relation.id));
        }
}

// The first three rows use the same object, so each starts from the shape the row before has left.
TEST_F(ExchangeLoaders, PutShapesOnTheirLayers)
{
    design.SetGeomStackup("Board", 3);
    SDBAIF::iGeomLayer* second = nullptr;
    ASSERT_TRUE(design.GetGeomLayer(2, &second));
    // The height 505 is 50.5 in stored units and rounds to 51. The line's width of 100 becomes 10,
    // which puts 5 on each side of it: -5 to 95 along and -5 to 5 across.
    DVQ_Geometry box = DVQ_Geometry().SetLayer(2).SetFilled().Add(DVQ_Polyline::Box({0, 0}, {900, 505}));
    DVQ_Geometry line = DVQ_Geometry().SetLayer(9).SetWidth(100).Add(DVQ_Polyline::Line({{0, 0}, {900, 0}}));
    struct {
        std::int16_t type;
        DVQ_Geometry* geometry;
        SYS_Box extents;
        SDBAIF::iGeomLayer* layer;
    } const cases[] = {
        {2056, &box, {0, 0, 90, 51}, second},
        {2056, &line, {-5, -5, 95, 5}, nullptr},
        {2056, nullptr, {-5, -5, 95, 5}, nullptr}, // changes nothing
        {2032, &box, {}, nullptr},                 // a net has no shape
    };
    for (const auto& [type, geometry, extents, layer] : cases) {
        design.OnModifyObject({1, type});
        TakeLog();
        EXPECT_EQ(0, design.OnAddGeometry(geometry));
        EXPECT_EQ(geometry && extents.IsValid() ? "  OnAddGeometry...\n" : "", TakeLog());
        const auto object = Find(**std::ranges::find(AllTypes, type, &TypeFacts::code), 1);
        SYS_Box box;
        EXPECT_EQ(extents.IsValid(), object->GetExtents(&box));
        // Where there is no shape, the box passed in must still equal an empty one.
        EXPECT_EQ(extents, box);
        SCL::cSharedPtr<SDBAIF::iGeomLayer> foundLayer;
        object->GetHandle()->GetShape(nullptr, foundLayer.Receive());
        EXPECT_EQ(layer, foundLayer.get());
    }
}
