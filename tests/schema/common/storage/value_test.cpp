/*
 * Checks the texts of single property values in both directions. Each table row has a type, a
 * property, a text and a value, and Prepare makes one object with that property in a new design.
 * The row is then either set and saved, or loaded and compared. Rows that hold both ways are in
 * the first table; the other two show what is written for values without a text of their own, and
 * how odd texts are read.
 */
#include "schema/common/storage/table.h"
#include "tests/schema/documents.h"

using namespace documents;
using sdb::Value;

namespace {

struct Case {
    const char* type;
    const char* property;
    const char* text;
    Value value;
};

class StoredValues : public Documents {
protected:
    const sdb::PropertyFacts& Prepare(const Case& c)
    {
        Forget();
        const sdb::TypeFacts& type = *sdb::TypeNamed(c.type);
        object.reset(type.makeHandle());
        object->Create(design.get());
        // Line builds its path with the same X, which is how a loaded line finds this object.
        object->SetValue(*type.Property("Name"), qor_ns::SYS_String("X"));
        return *type.Property(c.property);
    }
    static std::string Line(const Case& c) { return std::string(c.type) + "/X/" + c.property + "=" + c.text; }

    void ExpectWritten(const Case& c)
    {
        const sdb::PropertyFacts& property = Prepare(c);
        ASSERT_TRUE(object->SetValue(property, c.value)) << Line(c);
        EXPECT_EQ(Lines{Line(c)}, SaveAll(("/" + std::string(c.property) + "$").c_str()));
    }
    void ExpectRead(const Case& c)
    {
        const sdb::PropertyFacts& property = Prepare(c);
        // Starting from 2 shows whether a load left the value alone or fell back to 0 or 1.
        if (property.kind == sdb::Kind::Enum)
            object->SetValue(property, 2);
        Load({{Line(c)}});
        EXPECT_TRUE(c.value == object->GetValue(property)) << Line(c);
    }

    // As a member of the derived class it is destroyed before the design it belongs to.
    std::unique_ptr<sdb::Handle> object;
};

} // namespace

TEST_F(StoredValues, ComeBackFromTheirTexts)
{
    // 0.1 + 0.2 needs 17 digits to come back exactly. Numbers of MountRestrictions that have no
    // name, such as 11 and 1024, are written as digits.
    const Case cases[] = {
        {"BeoPin", "PinType", "Receiver", 3},
        {"BeoPin", "NodeIndex", "-2147483648", INT32_MIN},
        {"BeoPin", "PackageDelay", "0.30000000000000004", 0.1 + 0.2},
        {"BeoPin", "Position", "100,-200", DVQ_Point(100, -200)},
        {"BeoPin", "Orientation", "900000", DVQ_Angle(900000)},
        {"BeoPin", "SmdPin", "1", true},
        {"BeoLayer", "Thickness", "1.5e+06", DVQ_DMeasure(1.5e6)},
        {"BeoLayer", "NarrowTop", "5", 5},
        {"PhysicalNet", "Analog", "2", 2},
        {"GoHazardRule", "Percent", "-3", std::int16_t(-3)},
        {"GoObjectReference", "Uid", "18446744073709551615,-1", DVQ_UID()},
        {"GoObjectReference", "Uid", "5000000000,2039", DVQ_UID(5'000'000'000, 2039)},
        {"BeoCell", "MountRestrictions", "MountRestrictionOrtho", 0},
        {"BeoCell", "MountRestrictions", "MountRestrictionTop270", 10},
        {"BeoCell", "MountRestrictions", "11", 11},
        {"BeoCell", "MountRestrictions", "1024", 1024},
    };
    for (const Case& c : cases) {
        ExpectWritten(c);
        ExpectRead(c);
    }
}

TEST_F(StoredValues, ThatHaveNoTextAreWrittenAsOnesThatHave)
{
    // These are only written, since their texts do not lead back to the same values: 1.2345678 is
    // cut to six digits.
    const Case cases[] = {
        {"BeoPin", "PinType", "Other", 12},
        {"BeoPin", "PinType", "Other", -1},
        {"BeoComponent", "AssignModelBy", "", -1}, // never set
        {"BeoCell", "MountRestrictions", "MountRestrictionTop", 1025},
        {"BeoCell", "MountRestrictions", "MountRestrictionTop", -1},
        {"BeoLayer", "Thickness", "1.23457", DVQ_DMeasure(1.2345678)},
    };
    for (const Case& c : cases)
        ExpectWritten(c);
}

TEST_F(StoredValues, AreReadFromAnyText)
{
    // Overflow depends on the type. 4294967299 is 2^32 + 3 and gives 0, not 3, but 16-bit numbers
    // wrap: 70000 - 65536 = 4464, and in a UID 67575 - 65536 = 2039. A missing or unreadable
    // second coordinate becomes 0.
    const Case cases[] = {
        {"BeoPin", "PinType", "5", 5},
        {"BeoPin", "PinType", "12", 0},
        {"BeoPin", "PinType", "4294967299", 0},
        {"BeoPin", "PinType", "receiver", 0},
        {"BeoPin", "PinType", "-1", 0},
        {"BeoPin", "PinType", "", 2}, // as it was
        {"BeoComponent", "AssignModelBy", "", 2},
        {"FeoBus", "LineType", "", 0},
        {"BeoCell", "MountRestrictions", "1025", 1},
        {"BeoCell", "MountRestrictions", "Upright", 1},
        {"BeoPin", "NodeIndex", "4294967299", 0},
        {"BeoPin", "SmdPin", "5", true},
        {"PhysicalNet", "Analog", "3", 1},
        {"PhysicalNet", "Analog", "-1", 1},
        {"GoHazardRule", "Percent", "70000", std::int16_t(4464)},
        {"BeoPin", "Position", "12", DVQ_Point(12, 0)},
        {"BeoPin", "Position", "12,x", DVQ_Point(12, 0)},
        {"BeoPin", "Position", "4294967299,+7", DVQ_Point(0, 7)},
        {"GoObjectReference", "Uid", "7,67575", DVQ_UID(7, 2039)},
        {"GoObjectReference", "Uid", "18446744073709551616,3", DVQ_UID(0, 3)},
        {"GoObjectReference", "Uid", "none", DVQ_UID()},
    };
    for (const Case& c : cases)
        ExpectRead(c);
}

TEST_F(StoredValues, OfAUIDThatIsTooLongAreIgnored)
{
    Load({{"BeoPart/P/-UID=9223372036854775807"}});
    // One more than a signed 64-bit number can hold. The design is kept between the loads, so the
    // first UID stays.
    Load({{"BeoPart/P/-UID=9223372036854775808"}});
    EXPECT_EQ(Lines{"BeoPart/P/-UID=9223372036854775807"}, SaveAll("UID"));
}
