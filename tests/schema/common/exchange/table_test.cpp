/*
 * Holds the exchange table to literal codes: which callback and code set which property, which
 * pairs of types are related, and which type codes are known. A row is sent to a new object, then
 * the log and the stored result are compared. A call that doesn't fit the current object's type is
 * ignored with the answer 0, so a mismatch shows in the log or the value. The answer 2 means that
 * there is no object to take the call.
 */
#include "tests/schema/logged_intake.h"

#include <functional>

using namespace qor_ns;
using namespace sdb;

// The numbers are those that the clients send. They are written out here so that a change in a schema file shows.

namespace {

using Input = DVQ_InputInterface;
using ExchangeCodes = LoggedIntake;

// Short names for the table rows. The callback matters as much as the code: 45 sets LayerNumber
// through Long and is ignored through Short.
constexpr auto Char = &Input::OnSetAttributeChar;
constexpr auto Short = &Input::OnSetAttributeShort;
constexpr auto Long = &Input::OnSetAttributeLong;
constexpr auto String = &Input::OnSetAttributeString;
constexpr auto Double = &Input::OnSetAttributeDouble;
constexpr auto Point = &Input::OnSetAttributePoint;
constexpr auto DateTime = &Input::OnSetAttributeDateTime;
constexpr auto Bool = &Input::OnSetAttributeBool;
constexpr auto Measure = &Input::OnSetAttributeMeasure;
constexpr auto DMeasure = &Input::OnSetAttributeDMeasure;
constexpr auto Angle = &Input::OnSetAttributeAngle;
constexpr auto UID = &Input::OnSetAttributeUID;

struct Attribute {
    // The type is deduced from the callback alone. std::type_identity_t keeps the value out of the
    // deduction, so the literal 3 converts to the 16-bit type of Short and the braces {15, 2032}
    // become a UID; otherwise the types would conflict.
    template <class Parameter>
    Attribute(int (Input::*callback)(std::int16_t, Parameter), std::int16_t code, std::type_identity_t<Parameter> value)
        : send([=](Input& to) { return (to.*callback)(code, value); })
    {
    }

    std::function<int(Input&)> send;
};

} // namespace

TEST_F(ExchangeCodes, NameAPropertyInItsOwnCallbacks)
{
    using Text = SYS_String;
    struct {
        int type;
        Attribute attribute;
        const char* property;
        // Measures and points are divided by ten and rounded, halves away from zero: 125 gives 13,
        // -45 gives -5 and 994 gives 99. A DMeasure keeps its fraction, 355.0 giving 35.5, and an
        // angle stays as it was sent.
        Value stored;
        // An empty text alone doesn't mean that the call was ignored: a Double or DMeasure that is
        // stored leaves no line either, so there the stored value decides.
        const char* logged;
    } const cases[] = {
        // General objects
        {0, {UID, 6, {15, 2032}}, "Uid", DVQ_UID(15, 2032), "  Uid -> (2032, 15)"},
        {0, {UID, 6, {-1, -1}}, "Uid", DVQ_UID(), "  Uid -> (-1, -1)"},
        {22, {String, 92, "3.3V"}, "Value", Text("3.3V"), "  Value -> '3.3V'"},
        {24, {Long, 45, 35}, "LayerNumber", 35, "  LayerNumber -> (int)35"},
        {24, {Short, 45, 3}, "LayerNumber", 0, ""},
        // Verification
        {1, {String, 104, "May"}, "CommentDate", Text("May"), "  CommentDate -> 'May'"},
        {1, {DateTime, 104, "May"}, "CommentDate", Text(), ""},
        {8, {UID, 6, {4, 2039}}, "Uid", DVQ_UID(4, 2039), "  Uid -> (2039, 4)"},
        {20, {Char, 120, 25}, "ProductName", 25, "  ProductName -> (EGeProductName)25"},
        {23, {Long, 17, 255}, "Color", 255, "  Color -> (int)255"},
        // Schematic
        {1002, {String, 53, "A"}, "Name", Text("A"), "  Name -> 'A'"},
        {1007, {Point, 57, {14, -15}}, "Origin", DVQ_Point(1, -2), "  Origin -> (1, -2)"},
        {1010, {Long, 1000, 7}, "BusIndex", 7, "  BusIndex -> (int)7"},
        {1010, {Long, 1003, -1}, "NetIndex", -1, "  NetIndex -> (int)-1"},
        {1020, {String, 37, "Mono"}, "FontName", Text("Mono"), "  FontName -> 'Mono'"},
        // Board
        {2025, {Measure, 89, 125}, "Tolerance", DVQ_Measure(13), "  Tolerance -> 13"},
        {2025, {Bool, 2069, true}, "Punched", true, "  Punched -> true"},
        {2028, {Short, 29, -2}, "Enabled", -2, "  Enabled -> (EGeEnabled)-2"},
        {2029, {String, 53, "Top"}, "Name", Text("Top"), "  Name -> 'Top'"},
        {2029, {DMeasure, 87, 355.0}, "Thickness", DVQ_DMeasure(35.5), ""},
        {2029, {Double, 87, 355.0}, "Thickness", DVQ_DMeasure(), ""},
        {2029, {Double, 3082, 355.0}, "Height", 355.0, ""},
        {2035, {Angle, 55, 4500000}, "Orientation", DVQ_Angle(4500000), "  Orientation -> 4500000"},
        {2038, {Measure, 2083, 994}, "UndersideHeight", DVQ_Measure(99), "  UndersideHeight -> 99"},
        {2039, {Long, 2112, 5}, "BdtopLayer", 5, "  BdtopLayer -> (int)5"},
        {2039, {Measure, 2112, 5}, "BdtopLayer", -1, ""},
        {2039, {Bool, 2110, false}, "SmdPin", false, "  SmdPin -> false"},
        {2053, {String, 53, "A"}, "Name", Text(), ""},
        {2056, {Char, 2000, char(0xFF)}, "Anchor", -1, "  Anchor -> (EBeeAnchorType)-1"},
        {2061, {Measure, 72, -45}, "PositionZ", DVQ_Measure(-5), "  PositionZ -> -5"},
        {2071, {Long, 2131, 1}, "BendOrigin", 1, "  BendOrigin -> (EBeeBendOrigin)1"},
        {2071, {Char, 2132, 1}, "BendOrder", 0, ""},
        // Constraints
        {5, {Double, 86, 85.5}, "Temperature", 85.5, ""},
        {3007, {String, 3302, nullptr}, "TopBlock", Text(), "  TopBlock -> ''"},
        {3009, {Long, 3038, 1}, "Analog", 1, "  Analog -> (int)1"},
        {3009, {Bool, 3303, true}, "PowerNet", true, "  PowerNet -> true"},
        {3042, {Double, 3255, 9.81}, "ThermalGravity", 9.81, ""},
        {3047, {Short, 3017, 300}, "ValueType", 300, "  ValueType -> (ECseValueType)300"},
        // Commands
        {4000, {String, 4000, "noon"}, "StartTime", Text("noon"), "  StartTime -> 'noon'"},
        {4000, {DateTime, 4000, "noon"}, "StartTime", Text(), ""},
        {4006, {Short, 124, 40}, "Percent", std::int16_t(40), "  Percent -> (short)40"},
        {4006, {Long, 124, 40}, "Percent", std::int16_t(0), ""},
        {4010, {Bool, 134, true}, "OnOff", true, "  OnOff -> true"},
        {4011, {Long, 4005, 2}, "ScriptType", 2, "  ScriptType -> (ECeScriptType)2"},
    };
    for (const auto& [type, attribute, property, stored, logged] : cases) {
        SCOPED_TRACE(std::to_string(type) + " " + property);
        // A new object for each row, so after an ignored call the property still has its default,
        // such as 0 for LayerNumber or -1 for BdtopLayer.
        const DVQ_UID uid = Add(type);
        EXPECT_EQ(0, attribute.send(design));
        EXPECT_EQ(logged, TakeLog());
        EXPECT_EQ(stored, ValueOf(uid, property));

        // With its object deleted, the same call answers 2, even in the rows where it was ignored
        // with 0 before.
        design.OnDeleteObject(uid);
        EXPECT_EQ(2, attribute.send(design));
    }
}

TEST_F(ExchangeCodes, NameARelationAtBothEnds)
{
    // The two names are those in the log, which can differ from the relation's own: a Violation
    // under a Violation is kept as GoHazardData.
    struct {
        int parent, child;
        const char* parentName;
        const char* childName;
        const char* relation; // null: each ignores the other
    } const cases[] = {
        {2032, 22, "PhysicalNet", "GoAttribute", "GoAttribute"},
        {2023, 22, "", "", nullptr}, // a fiducial only refers to attributes
        {1, 13, "GoComment", "GoCommentHistory", "GoCommentHistory"},
        {1, 17, "", "", nullptr},
        {3, 3, "Violation", "Violation", "GoHazardData"},
        {25, 25, "GoHazardRule", "GoHazardRule", "ChildRule"},
        {25, 2, "GoHazardRule", "GoHazardType", "GoHazardType"},
        {1002, 2032, "FeoFloorplan", "PhysicalNet", "BeoNet"},
        {1009, 1004, "FeoRipper", "FeoNet", "FeoNet"},
        {1000, 1009, "FeoBus", "FeoRipper", "FeoRipper"},
        {1009, 1000, "", "", nullptr}, // the second end of a link is no parent
        {2032, 2019, "", "", nullptr},
        {2029, 2013, "BeoLayer", "BeoComponent", "Component"},
        {2054, 2056, "BeoTieleg", "BeoTrace", "BeoTrace"},
        {2062, 2036, "BeoBondPin", "BeoPadInstance", "BeoPadInstance"},
        {3005, 3005, "CsoConstraintClass", "CsoConstraintClass", "CsoConstraintClass"},
        {3041, 3048, "CsoViaSpan", "CsoConstraint", "CsoConstraint"},
        {4000, 24, "CoStartVerification", "GoArea", "GoArea"},
        {4000, 2, "", "", nullptr},
    };
    for (const auto& [parentType, childType, parentName, childName, relation] : cases)
        for (const bool byChild : {false, true}) {
            SCOPED_TRACE(std::to_string(parentType) + " " + std::to_string(childType) + (byChild ? " up" : " down"));
            const DVQ_UID current = Add(byChild ? childType : parentType);
            // Just a UID so far. If the types are related, the relation call has to make the
            // object as well.
            const DVQ_UID other = NewUid(byChild ? parentType : childType);
            EXPECT_EQ(0, byChild ? design.OnAddParentRelation(other) : design.OnAddChildRelation(other));
            // An unrelated pair is passed over with the answer 0, and the other object isn't made.
            if (!relation) {
                EXPECT_EQ("", TakeLog());
                EXPECT_FALSE(Find(other)->IsValid());
                continue;
            }
            const std::string shown =
                std::string(byChild ? parentName : childName) + " UID " + std::to_string(other.id);
            EXPECT_EQ((byChild ? "  Setting parent object (" : "  Including child object (") + shown + ")", TakeLog());
            // Back to parent and child, since the relation is read from the parent's side
            // whichever end told of it.
            const auto [parent, child] = byChild ? std::pair{other, current} : std::pair{current, other};
            EXPECT_EQ(std::vector{child.id}, Children(parent, *TypeWithCode(parentType).Child(relation)));
        }
}

TEST_F(ExchangeCodes, OfTypesFillFiveRanges)
{
    // The first and last code of each range, both included. The loop goes one further at both
    // ends, so -1 and 30 must be unknown while 0 and 29 are known.
    const std::pair<int, int> ranges[] = {{0, 29}, {1000, 1023}, {2000, 2071}, {3000, 3051}, {4000, 4023}};
    for (const auto& [first, last] : ranges)
        for (int code = first - 1; code <= last + 1; ++code) {
            const DVQ_UID uid = NewUid(code);
            const bool isType = code >= first && code <= last;
            if (code == 2064) // drawing objects aren't to be received
                continue;
            // No object has these UIDs, so deleting one of a known type answers 2 and is logged,
            // while a code without a type is answered with 0 in silence.
            EXPECT_EQ(isType ? 2 : 0, design.OnDeleteObject(uid)) << code;
            EXPECT_EQ(isType, !TakeLog().empty()) << code;
            // The failed delete leaves no current object, hence 2; after an unknown type, values
            // are dropped with 0.
            EXPECT_EQ(isType ? 2 : 0, design.OnSetAttributeString(53, "A")) << code;
        }
}
