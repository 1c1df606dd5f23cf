/*
 * Sends objects, attributes, relations and geometries of the exchanged types through the callbacks
 * of the input interface and compares the answers, the log and the stored values with what the
 * facts of each type promise. Two tables pair callbacks with what to send or expect; the loops
 * combine them with the facts, and IsStandard leaves out departures. The callbacks act on a
 * current object, which adding or modifying sets and deleting or ending an update clears, so the
 * order of calls matters. TakeLog also empties the log, so that each comparison sees just the
 * lines since the last one.
 */
#include "schema/board/BeoDrawObject.h"
#include "tests/schema/exchange_departures.h"
#include "tests/schema/logged_intake.h"

#include <functional>
#include <map>
#include <optional>
#include <set>

using namespace qor_ns;
using namespace sdb;

namespace {

using Input = DVQ_InputInterface;

struct AttributeCallback {
    // Parameter is deduced from the callback alone, because type_identity_t keeps the value out of
    // deduction. That lets a row give nullptr or a braced list such as {25, -44}, which is then
    // converted to the parameter's type.
    template <class Parameter>
    AttributeCallback(const char* name, int (Input::*callback)(std::int16_t, Parameter),
                      std::type_identity_t<Parameter> value, std::optional<Kind> kind, Value stored, const char* shown)
        : name(name), send([=](Input& to, int code) { return (to.*callback)(std::int16_t(code), value); }), kind(kind),
          stored(std::move(stored)), shown(shown)
    {
    }

    const char* name;
    // Hides the parameter type, so that one loop can run all rows. The code is cut to 16 bits, so
    // callers must stay within -32768 to 32767.
    std::function<int(Input&, int code)> send;
    // Empty if no property takes the value: an empty optional equals no kind, so the loops find no
    // property for the row.
    std::optional<Kind> kind; // of the properties that take the value
    Value stored;
    const char* shown; // in the log; null without a line
};

// Lengths arrive in units ten times finer than the stored ones, and whole numbers are rounded with
// halves away from zero: 25 gives 3, -44 gives -4, -15 gives -2. A DMeasure keeps its fraction,
// 25.0 giving 2.5, and angles stay as they are. Rows run in this order, so the null string has to
// replace the text stored before it, and false has to replace true. The %s must reach the log
// unformatted.
const AttributeCallback AttributeCallbacks[] = {
    {"OnSetAttributeChar", &Input::OnSetAttributeChar, char(0xFE), Kind::Enum, -2, "-2"},
    {"OnSetAttributeShort", &Input::OnSetAttributeShort, -300, Kind::Enum, -300, "-300"},
    {"OnSetAttributeShort", &Input::OnSetAttributeShort, -300, Kind::Short, std::int16_t(-300), "(short)-300"},
    {"OnSetAttributeLong", &Input::OnSetAttributeLong, 70005, Kind::Enum, 70005, "70005"},
    {"OnSetAttributeLong", &Input::OnSetAttributeLong, -70005, Kind::Int, -70005, "(int)-70005"},
    {"OnSetAttributeString", &Input::OnSetAttributeString, "50 %s", Kind::Text, SYS_String("50 %s"), "'50 %s'"},
    {"OnSetAttributeString", &Input::OnSetAttributeString, nullptr, Kind::Text, SYS_String(), "''"},
    {"OnSetAttributeDouble", &Input::OnSetAttributeDouble, 1.5, Kind::Double, 1.5, nullptr},
    {"OnSetAttributePoint", &Input::OnSetAttributePoint, {25, -44}, Kind::Point, DVQ_Point(3, -4), "(3, -4)"},
    {"OnSetAttributeDateTime", &Input::OnSetAttributeDateTime, "noon", {}, {}, nullptr},
    {"OnSetAttributeBool", &Input::OnSetAttributeBool, true, Kind::Bool, true, "true"},
    {"OnSetAttributeBool", &Input::OnSetAttributeBool, false, Kind::Bool, false, "false"},
    {"OnSetAttributeMeasure", &Input::OnSetAttributeMeasure, -15, Kind::Measure, DVQ_Measure(-2), "-2"},
    {"OnSetAttributeDMeasure", &Input::OnSetAttributeDMeasure, 25.0, Kind::DMeasure, DVQ_DMeasure(2.5), nullptr},
    {"OnSetAttributeAngle", &Input::OnSetAttributeAngle, 4500005, Kind::Angle, DVQ_Angle(4500005), "4500005"},
    {"OnSetAttributeUID",
     &Input::OnSetAttributeUID,
     {5'000'000'000, 2032},
     Kind::Uid,
     DVQ_UID(5'000'000'000, 2032),
     "(2032, 5000000000)"},
};

// Whether any value that the callback carries is one for the property.
bool Carries(std::string_view callback, const PropertyFacts& property)
{
    // One row isn't enough to decide this: OnSetAttributeShort has a row for Enum and another for
    // Short, and properties of both kinds take its value.
    return std::ranges::any_of(AttributeCallbacks, [&](const AttributeCallback& each) {
        return each.name == callback && each.kind == property.kind;
    });
}

// The UID sent names the other end of the relation: the parent of the current object if toParent
// is set, otherwise a child.
struct RelationCallback {
    const char* name;
    int (Input::*send)(DVQ_UID);
    bool toParent;
    const char* logged;
};

const RelationCallback RelationCallbacks[] = {
    {"OnAddChildRelation", &Input::OnAddChildRelation, false, "  Including child object "},
    {"OnAddStrongChildRelation", &Input::OnAddStrongChildRelation, false, "  Including strong child object "},
    {"OnAddParentRelation", &Input::OnAddParentRelation, true, "  Setting parent object "},
    {"OnAddStrongParentRelation", &Input::OnAddStrongParentRelation, true, "  Setting strong parent object "},
};

std::vector<const TypeFacts*> ExchangedTypes()
{
    std::vector<const TypeFacts*> types;
    std::ranges::copy_if(AllTypes, std::back_inserter(types), [](const TypeFacts* type) { return type->code >= 0; });
    return types;
}

// The types whose objects become current.
std::vector<const TypeFacts*> ReceivedTypes()
{
    std::vector<const TypeFacts*> types = ExchangedTypes();
    std::erase(types, &SDB_BeoDrawObject::Facts);
    return types;
}

// The relation in which objects of one type receive those of another; null without one.
const ChildFacts* RelationBetween(const TypeFacts& parent, const TypeFacts& child)
{
    // The first match wins, so a child that fits several relations is expected in the earliest. A
    // SecondEnd or an AttributeReference doesn't count; a pair linked by nothing else is
    // unrelated, and IgnoresAllOtherRelations expects its UIDs to have no effect.
    for (const ChildFacts& relation : parent.children)
        for (const TypeFacts* type : relation.types)
            if (type == &child && relation.form != ChildFacts::Form::SecondEnd &&
                relation.name != std::string_view("AttributeReference"))
                return &relation;
    return nullptr;
}

using Values = std::map<std::string_view, Value>;

Values ValuesOf(const Handle& object)
{
    // Comparing such snapshots of the whole object, instead of one value, also shows when a
    // callback changes a property it wasn't meant for.
    Values values;
    for (const PropertyFacts& property : object.GetFacts().properties)
        values[property.name] = object.GetValue(property);
    return values;
}

DVQ_Geometry Box(int layer)
{
    // The corners are in the finer units and end up as (-2, 0) and (90, 51): -1.5 becomes -2, 0.4
    // becomes 0 and 50.5 becomes 51.
    return DVQ_Geometry().SetLayer(layer).SetFilled().Add(DVQ_Polyline::Box({-15, 4}, {900, 505}));
}

class EveryExchangedType : public LoggedIntake {
protected:
    static std::string Shown(DVQ_UID uid)
    {
        return "(" + std::string(TypeWithCode(uid.type).id->key) + " UID " + std::to_string(uid.id) + ")";
    }

    // Sends an attribute that no property takes, so the answer depends just on the current object:
    // 0 with one, 2 without. It stores and logs nothing and can therefore stand between other
    // checks.
    bool HasCurrentObject() { return design.OnSetAttributeDateTime(0, "") == 0; }

    const std::vector<const TypeFacts*> types = ExchangedTypes();
    const std::vector<const TypeFacts*> receivedTypes = ReceivedTypes();
};

} // namespace

TEST_F(EveryExchangedType, IsAddedModifiedAndDeleted)
{
    // The loops would pass silently if types dropped out of the list. The number has to follow
    // when an exchanged type is added or removed.
    ASSERT_EQ(202, types.size());
    for (const TypeFacts* type : types) {
        const DVQ_UID first = NewUid(type->code), second = NewUid(type->code), missing = NewUid(type->code);
        const auto line = [](const std::string& what, DVQ_UID uid) { return "DVQ Loader: " + what + " " + Shown(uid); };
        const std::pair add{"OnAddObject", &Input::OnAddObject}, modify{"OnModifyObject", &Input::OnModifyObject},
            remove{"OnDeleteObject", &Input::OnDeleteObject};
        // Each step starts from what the one before left, so the order is fixed; the count runs 1,
        // 1, 1, 0, 1, 2, 1, 1. Refused calls answer 2. Deleting a missing object also leaves none
        // current, though first still exists, whereas adding an existing one makes it current all
        // the same.
        struct {
            std::pair<const char*, int (Input::*)(DVQ_UID)> callback;
            DVQ_UID uid;
            int answer;
            std::string logged;
            bool isThere; // afterwards, and then also current
            int count;
            // Set where a modification creates the object: a type with its own rule for
            // OnAddObject may depart in that step too.
            bool adds = false; // as the type does
        } const steps[] = {
            {modify, first, 0, line("Modifying nonexisting object", first) + "\n" + line("Object created", first), true,
             1, true},
            {remove, missing, 2, line("Deleting nonexisting object", missing), false, 1},
            {modify, first, 0, line("Modifying existing object", first), true, 1},
            {remove, first, 0, line("Object deleted", first), false, 0},
            {add, first, 0, line("Object created", first), true, 1},
            {add, second, 0, line("Object created", second), true, 2},
            {remove, second, 0, line("Object deleted", second), false, 1},
            {add, first, 2, line("Warning: Adding existing object", first), true, 1},
        };
        // Counts are compared as differences, so objects that were there before don't matter.
        const std::int64_t before = Count(*type);
        for (const auto& [callback, uid, answer, logged, isThere, count, adds] : steps) {
            SCOPED_TRACE(logged);
            // The callback runs and the log is emptied even for a departing type, because the next
            // steps need the state that this one leaves.
            const int given = (design.*callback.second)(uid);
            const std::string log = TakeLog();
            if (!IsStandard(*type, callback.first) || (adds && !IsStandard(*type, "OnAddObject")))
                continue;
            EXPECT_EQ(answer, given);
            EXPECT_EQ(logged, log);
            EXPECT_EQ(isThere, Find(uid)->IsValid());
            EXPECT_EQ(isThere, HasCurrentObject());
            EXPECT_EQ(before + count, Count(*type));
            EXPECT_FALSE(Find(uid)->IsModified());
        }
    }
}

TEST_F(EveryExchangedType, LetsGoOfItsObjectAtTheEndOfAnUpdate)
{
    for (const TypeFacts* type : types) {
        if (!IsStandard(*type, "OnEndObjectUpdate"))
            continue;
        SCOPED_TRACE(type->name);
        const DVQ_UID uid = Add(type->code);
        const Values values = ValuesOf(*Find(uid));
        // The second round has no current object left to end, and still must give the same answer
        // and line.
        for (int end = 0; end < 2; ++end) {
            EXPECT_EQ(0, design.OnEndObjectUpdate());
            EXPECT_EQ("DVQ Loader: End object update", TakeLog());
            EXPECT_FALSE(HasCurrentObject());
        }
        EXPECT_TRUE(Find(uid)->IsValid());
        EXPECT_EQ(values, ValuesOf(*Find(uid)));
    }
}

TEST_F(EveryExchangedType, IsNotMadeByAModificationWhenItIsOwned)
{
    for (const TypeFacts* type : types) {
        if (!IsStandard(*type, "OnModifyObject"))
            continue;
        SCOPED_TRACE(type->name);
        // For an owned type, a modification finds its object or makes none. It answers 0 either
        // way; for a missing object the log line has just the type's key in parentheses, without a
        // UID, and the object that Add left current is let go.
        design.SetOwnedType(type->code);
        const DVQ_UID present = Add(type->code), missing = NewUid(type->code);

        EXPECT_EQ(0, design.OnModifyObject(missing));
        EXPECT_EQ("DVQ Loader: Modifying existing object (" + std::string(type->id->key) + ")", TakeLog());
        EXPECT_FALSE(Find(missing)->IsValid());
        EXPECT_FALSE(HasCurrentObject());

        EXPECT_EQ(0, design.OnModifyObject(present));
        EXPECT_EQ("DVQ Loader: Modifying existing object " + Shown(present), TakeLog());
        EXPECT_TRUE(HasCurrentObject());
    }
}

TEST_F(EveryExchangedType, StoresItsAttributes)
{
    for (const TypeFacts* type : receivedTypes) {
        // Add leaves the new object current and the log empty; the attributes below are stored in
        // this object.
        const auto object = Find(Add(type->code));
        for (const PropertyFacts& property : type->properties) {
            if (property.code < 0)
                continue;
            SCOPED_TRACE(std::string(type->name) + " " + property.name);
            bool hasCallback = false;
            for (const auto& [name, send, kind, stored, shown] : AttributeCallbacks) {
                // Noted before departures are skipped, so a kind without a row in the table fails
                // instead of going untested.
                hasCallback |= kind == property.kind;
                if (kind != property.kind || !IsStandard(*type, name, property.name))
                    continue;
                // Starts from the present values, since earlier rows have already stored
                // something.
                Values expected = ValuesOf(*object);
                expected[property.name] = stored;
                const std::string cast = property.enumeration ? "(" + std::string(property.enumeration) + ")" : "";

                EXPECT_EQ(0, send(design, property.code)) << name;
                EXPECT_EQ(expected, ValuesOf(*object)) << name;
                EXPECT_EQ(shown ? "  " + std::string(property.name) + " -> " + cast + shown : "", TakeLog()) << name;
            }
            EXPECT_TRUE(hasCallback);
        }
    }
}

// A client looks a code up by the name of the property that takes it.
TEST_F(EveryExchangedType, TellsTheCodeOfWhatTakesAValue)
{
    for (const TypeFacts* type : receivedTypes) {
        const auto object = Find(Add(type->code));
        for (const PropertyFacts& sent : type->properties)
            for (const AttributeCallback& callback : AttributeCallbacks) {
                if (sent.code < 0 || callback.kind != sent.kind)
                    continue;
                const Values before = ValuesOf(*object);
                callback.send(design, sent.code);
                const Values after = ValuesOf(*object);
                // Departures aren't skipped here. A type may change several properties, but one of
                // them must have the code that was sent: if sending the code of A changed only B,
                // which has another code, the test would fail. A call that changes nothing passes.
                const auto tookIt = [&](const PropertyFacts& property) {
                    return property.code == sent.code && before.at(property.name) != after.at(property.name);
                };
                EXPECT_TRUE(before == after || std::ranges::any_of(type->properties, tookIt))
                    << type->name << " " << sent.code;
            }
    }
}

// The codes of other types, its own in the wrong callbacks, and those that nobody has.
TEST_F(EveryExchangedType, IgnoresAllOtherAttributes)
{
    std::set<int> codes{-32768, -1, 0, 32767};
    for (const TypeFacts* type : types)
        for (const PropertyFacts& property : type->properties)
            codes.insert(property.code);

    for (const TypeFacts* type : receivedTypes) {
        const auto object = Find(Add(type->code));
        const Values values = ValuesOf(*object);
        for (const AttributeCallback& callback : AttributeCallbacks) {
            SCOPED_TRACE(std::string(type->name) + " " + callback.name);
            // Goes by the callback's name, not by the kind in this row: in the Enum row of
            // OnSetAttributeShort, codes of Short properties would be taken too and mustn't be
            // tried.
            std::vector<int> taken;
            for (const PropertyFacts& property : type->properties)
                if (property.code >= 0 && Carries(callback.name, property))
                    taken.push_back(property.code);

            // A single nonzero answer survives the or: 0, 2 and 0 give 2.
            int answers = 0;
            for (const int code : codes)
                if (std::ranges::find(taken, code) == taken.end())
                    answers |= callback.send(design, code);
            EXPECT_EQ(0, answers);
            EXPECT_EQ("", TakeLog());
        }
        EXPECT_EQ(values, ValuesOf(*object)) << type->name;
        EXPECT_FALSE(object->IsModified()) << type->name;
    }
}

TEST_F(EveryExchangedType, AppendsChildrenAndIsAppendedToParents)
{
    for (const TypeFacts* parentType : receivedTypes)
        for (const TypeFacts* childType : receivedTypes) {
            const ChildFacts* const relation = RelationBetween(*parentType, *childType);
            if (!relation)
                continue;
            for (const auto& [name, send, toParent, logged] : RelationCallbacks) {
                // The type under test is the one whose object is current, so departures are looked
                // up for it, with the other end as subject.
                const TypeFacts& type = toParent ? *childType : *parentType;
                const TypeFacts& otherType = toParent ? *parentType : *childType;
                if (!IsStandard(type, name, otherType.name))
                    continue;
                SCOPED_TRACE(std::string(type.name) + " " + name + " " + otherType.name);

                // The first time, the other object has to be made; the second time it is there.
                const DVQ_UID parent = NewUid(parentType->code);
                const DVQ_UID first = NewUid(childType->code), second = Add(childType->code);
                for (const DVQ_UID child : {first, second}) {
                    const DVQ_UID other = toParent ? parent : child;
                    // Makes the near end current, creating it if needed. It has to come after Add,
                    // which made second current.
                    design.OnModifyObject(toParent ? child : parent);
                    TakeLog();
                    // Taken once the near end exists, so that a relation within one type is
                    // counted right. In the first round the callback itself makes the other end,
                    // which adds one.
                    const std::int64_t count = Count(otherType) + (child == first);

                    EXPECT_EQ(0, (design.*send)(other));
                    EXPECT_EQ(logged + Shown(other), TakeLog());
                    EXPECT_EQ(count, Count(otherType));
                }
                // The order is that of relating: second was made before first, but related after
                // it.
                EXPECT_EQ((std::vector{first.id, second.id}), Children(parent, *relation));
            }
        }
}

TEST_F(EveryExchangedType, IgnoresAllOtherRelations)
{
    for (const TypeFacts* type : receivedTypes) {
        const DVQ_UID uid = Add(type->code);
        // A related object is made on demand, so a UID accepted by mistake would raise this total.
        const std::int64_t count = CountAll();
        for (const auto& [name, send, toParent, logged] : RelationCallbacks) {
            if (!IsStandard(*type, name))
                continue;
            int answers = 0;
            for (const std::int16_t unknown : {-1, 30, 2072, 32767})
                answers |= (design.*send)(NewUid(unknown));
            for (const TypeFacts* other : types)
                if (!(toParent ? RelationBetween(*other, *type) : RelationBetween(*type, *other)))
                    answers |= (design.*send)(NewUid(other->code));
            EXPECT_EQ(0, answers) << type->name << " " << name;
            EXPECT_EQ("", TakeLog()) << type->name << " " << name;
        }
        EXPECT_EQ(count, CountAll()) << type->name;
        EXPECT_FALSE(Find(uid)->IsModified()) << type->name;
    }
}

TEST_F(EveryExchangedType, StoresAGeometryIfItHasAShape)
{
    design.SetGeomStackup("Board", 3);
    SDBAIF::iGeomLayer* const second = design.GetGeomLayer(2);
    // With a null layer, the comparison below couldn't tell a stored layer from none.
    ASSERT_TRUE(second);
    DVQ_Geometry box = Box(2);

    for (const TypeFacts* type : receivedTypes) {
        if (!IsStandard(*type, "OnAddGeometry"))
            continue;
        SCOPED_TRACE(type->name);
        const auto object = Find(Add(type->code));
        const Values values = ValuesOf(*object);
        EXPECT_EQ(0, design.OnAddGeometry(&box));
        EXPECT_EQ(type->hasShape ? "  OnAddGeometry..." : "", TakeLog());
        // A null geometry and a deletion answer 0 but change nothing: the checks below still find
        // the box added before.
        EXPECT_EQ(0, design.OnAddGeometry(nullptr));
        EXPECT_EQ(0, design.OnDeleteGeometry());
        EXPECT_EQ("", TakeLog());

        SCL::cSharedPtr<SDBAIF::iGeomIter> shape;
        SCL::cSharedPtr<SDBAIF::iGeomLayer> layer;
        EXPECT_EQ(type->hasShape, object->GetHandle()->GetShape(shape.Receive(), layer.Receive()));
        EXPECT_EQ(type->hasShape ? second : nullptr, layer.get());
        SYS_Box extents;
        object->GetExtents(&extents);
        EXPECT_EQ((type->hasShape ? SYS_Box{-2, 0, 90, 51} : SYS_Box()), extents);
        EXPECT_EQ(values, ValuesOf(*object));
    }
}

TEST_F(EveryExchangedType, KeepsAttributesAndRelationsThatAreDeleted)
{
    for (const TypeFacts* type : receivedTypes) {
        SCOPED_TRACE(type->name);
        const DVQ_UID uid = Add(type->code);
        for (const PropertyFacts& property : type->properties) {
            // Takes the first row of the kind, so an Enum goes through OnSetAttributeChar.
            // Departing types need no exception, as the value is compared just before and after
            // the deletion.
            const auto callback = std::ranges::find(AttributeCallbacks, property.kind, &AttributeCallback::kind);
            if (property.code < 0 || callback == std::end(AttributeCallbacks))
                continue;
            callback->send(design, property.code);
            TakeLog();
            const Value value = ValueOf(uid, property.name);
            EXPECT_EQ(0, design.OnDeleteAttribute(property.code));
            EXPECT_EQ("  OnDeleteAttribute(" + std::to_string(property.code) + ")", TakeLog());
            EXPECT_EQ(value, ValueOf(uid, property.name));
        }
        for (const TypeFacts* childType : types)
            if (const ChildFacts* relation = RelationBetween(*type, *childType)) {
                const DVQ_UID child = NewUid(childType->code);
                design.OnAddChildRelation(child);
                TakeLog();
                EXPECT_EQ(0, design.OnDeleteRelation(child));
                EXPECT_EQ("  OnDeleteRelation (UID " + std::to_string(child.id) + ")", TakeLog());
                EXPECT_EQ(1, std::ranges::count(Children(uid, *relation), child.id));
            }
    }
}

TEST_F(EveryExchangedType, ChangesNothingWithoutACurrentObject)
{
    DVQ_Geometry box = Box(0);
    for (const TypeFacts* type : types) {
        SCOPED_TRACE(type->name);
        const auto former = Find(Add(type->code));
        // Deleting another object leaves none current while former lives on, so a stray write to
        // it would show as a modification.
        design.OnDeleteObject(Add(type->code));
        TakeLog();
        const std::int64_t count = CountAll();

        for (const AttributeCallback& callback : AttributeCallbacks) {
            // The missing object counts before the code does: 32767 gets 2 here, but 0 when an
            // object is current.
            EXPECT_EQ(2, callback.send(design, 32767)) << callback.name;
            for (const PropertyFacts& property : type->properties)
                if (property.code >= 0 && callback.kind == property.kind) {
                    EXPECT_EQ(2, callback.send(design, property.code)) << property.name;
                }
        }
        for (const auto& [name, send, toParent, logged] : RelationCallbacks) {
            // The calls are made for departing types too; just their number of refusals goes
            // unchecked, while the log and the count below still hold.
            const auto refused = std::ranges::count_if(
                types, [&, send = send](const TypeFacts* other) { return (design.*send)(NewUid(other->code)) == 2; });
            if (IsStandard(*type, name, "without object")) {
                EXPECT_EQ(std::ssize(types), refused) << name;
            }
        }
        if (IsStandard(*type, "OnAddGeometry")) {
            EXPECT_EQ(0, design.OnAddGeometry(&box));
        }
        EXPECT_EQ(0, design.OnDeleteGeometry());
        EXPECT_EQ(0, design.OnDeleteAttribute(-1));
        EXPECT_EQ(0, design.OnDeleteRelation({-1, 2032}));

        // The attribute, relation and geometry callbacks must have added no line before these two.
        // The id -1 is printed as an unsigned 64-bit number.
        EXPECT_EQ("  OnDeleteAttribute(-1)\n  OnDeleteRelation (UID 18446744073709551615)", TakeLog());
        EXPECT_EQ(count, CountAll());
        EXPECT_FALSE(former->IsModified());
    }
}
