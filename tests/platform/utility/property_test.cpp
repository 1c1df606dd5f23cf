/*
 * Reads, sets and resets properties of one Part or of a Parts container. GetValue and SetValue
 * work in the displayed form, with convertor and validation between the caller and the stored
 * value, which GetRawValue shows directly. A container is treated as one object: it has a value
 * only if its parts agree, and it changes as a whole or not at all. Further tests put a choice or
 * another property in front of a data source, and try the convertors of choices and units alone.
 */
#include "platform/utility/choice.h"
#include "platform/utility/unit.h"
#include "tests/platform/utility/parts.h"

#include <gtest/gtest.h>

using namespace qor_ns;

namespace {

using Property = SCC_SharedPointer<SCC_StdProperty>;

// An empty variant stands for a value that couldn't be had, as the answer of GetValue is dropped.
// The pointer keeps its type, because as a void pointer a container couldn't be told from a Part.
SCC_Variant ValueOf(const Property& property, auto* objects)
{
    SCC_Variant value;
    property->GetValue(objects, value);
    return value;
}

TEST(Property, IsShownAndSetInItsUnit)
{
    Part part;
    const Property frequency = new PartProperty<&Part::frequency>;
    frequency->SetConvertor(SUM::Unit(std::mega()).GetConvertor(0));
    // The stored 1e6 divided by the unit of 1e6 is shown as 1.
    EXPECT_EQ(SCC_Variant(1.0), ValueOf(frequency, &part));

    EXPECT_EQ(1, frequency->SetValue(&part, "2.5"));
    EXPECT_EQ(2.5e6, part.frequency);
    SCC_Variant raw;
    EXPECT_EQ(1, frequency->GetRawValue(&part, raw));
    EXPECT_EQ(SCC_Variant(2.5e6), raw);

    // The answer is 1 all the same; only with validateOnly, as in the next test, does such a text
    // give 0.
    EXPECT_EQ(1, frequency->SetValue(&part, "fast")) << "can't be converted, so nothing changes";
    EXPECT_EQ(2.5e6, part.frequency);
}

TEST(Property, OnlyValidatesWhenAsked)
{
    Part part;
    const Property frequency = new PartProperty<&Part::frequency>;
    frequency->SetConvertor(SUM::Unit(std::mega()).GetConvertor(0));
    // The range applies to the stored value: 1000 becomes 1e9, which is just within it, and 1001
    // is too much.
    frequency->SetValidation("0..1e9");
    EXPECT_EQ(1, frequency->SetValue(&part, 1000, true));
    EXPECT_EQ(0, frequency->SetValue(&part, 1001, true));
    EXPECT_EQ(0, frequency->SetValue(&part, "fast", true));
    EXPECT_EQ(1e6, part.frequency);
}

TEST(Property, RefusesWhatItCannotTake)
{
    Part part;
    const Property pins = new PartProperty<&Part::pins>;
    // No convertor is set here, so the text gets as far as SetRawValue, which can't read an int
    // from it and answers 0.
    EXPECT_EQ(0, pins->SetValue(&part, "many"));
    EXPECT_EQ(0, pins->SetValue(&part, "many", true));
    part.locked = 1;
    EXPECT_EQ(0, pins->SetValue(&part, 8));
    // A lock also makes validation fail, so a caller can learn beforehand that a change would be
    // refused.
    EXPECT_EQ(0, pins->SetValue(&part, 8, true));
    EXPECT_EQ(2, part.pins);

    // The base class has neither a value nor a set method, so it refuses both and leaves the
    // variant alone.
    const Property readOnly = new SCC_StdProperty;
    EXPECT_EQ(0, readOnly->SetValue(&part, 8));
    SCC_Variant value = "kept";
    EXPECT_EQ(0, readOnly->GetValue(&part, value));
    EXPECT_EQ(SCC_Variant("kept"), value);
}

TEST(Property, ReturnsToItsDefault)
{
    Part part{.pins = 8};
    const Property pins = new PartProperty<&Part::pins>;
    EXPECT_FALSE(pins->HasDefaultValue(&part));
    EXPECT_TRUE(pins->ResetToDefault(&part));
    EXPECT_TRUE(pins->HasDefaultValue(&part));
    EXPECT_EQ(2, part.pins);
    EXPECT_FALSE(Property(new SCC_StdProperty)->ResetToDefault(&part));
}

TEST(Property, HasTheValueThatAllObjectsOfAContainerShare)
{
    Parts parts{Part{.pins = 8}, Part{.pins = 8}, Part{.pins = 8}};
    const Property pins = new PartProperty<&Part::pins>;
    EXPECT_EQ(SCC_Variant(8), ValueOf(pins, &parts));
    // One part that differs is enough to leave the container without a common value. A container
    // without parts looks the same to the caller.
    parts[2].pins = 9;
    EXPECT_TRUE(ValueOf(pins, &parts).IsEmpty());
    Parts none{};
    EXPECT_TRUE(ValueOf(pins, &none).IsEmpty());
}

TEST(Property, ChangesAllObjectsOfAContainerOrNone)
{
    Parts parts{{}, {}, {}};
    const Property pins = new PartProperty<&Part::pins>;
    // The last part is locked, so the first could be changed before the lock is met. That it keeps
    // its 2 pins shows that all locks are asked first.
    parts[2].locked = 2;
    EXPECT_EQ(2, pins->IsLocked(&parts));
    EXPECT_EQ(0, pins->SetValue(&parts, 8));
    EXPECT_EQ(2, parts[0].pins);

    // Set on the container, the state reaches the locked part as well.
    pins->SetLocked(&parts, 0);
    EXPECT_EQ(0, pins->IsLocked(&parts));
    EXPECT_EQ(1, pins->SetValue(&parts, 8));
    EXPECT_EQ(SCC_Variant(8), ValueOf(pins, &parts));

    parts[1].locked = 1;
    EXPECT_EQ(0, pins->ResetToDefault(&parts));
    EXPECT_EQ(8, parts[0].pins);
    parts[1].locked = 0;
    EXPECT_EQ(1, pins->ResetToDefault(&parts));
    EXPECT_TRUE(pins->HasDefaultValue(&parts));

    // Forbids setting and resetting for several objects at once, though nothing is locked any
    // more. A container with a single part isn't affected.
    pins->AllowGroupSet(0);
    EXPECT_EQ(0, pins->SetValue(&parts, 9) + pins->ResetToDefault(&parts));
    EXPECT_EQ(2, parts[0].pins);
    Parts one{{}};
    EXPECT_EQ(1, pins->SetValue(&one, 9)) << "is no group";
}

TEST(Property, OfAChoiceHandsOutTheObject)
{
    Part part;
    SCC_Variant value;
    // With no data source to take a number from, the raw value is the address of the object.
    EXPECT_EQ(1, Property(new SCC_ChoiseProperty<const char*>(statusNames, 3))->GetRawValue(&part, value));
    EXPECT_EQ(&part, static_cast<void*>(value));
}

TEST(Property, OfAChoiceShowsTheNumberInItsDataSourceByName)
{
    Part part{.status = EStatus::Checked};
    const Property choice = new SCC_ChoiseProperty<const char*>(statusNames, 3);
    // The answer is the choice itself, so calls can be chained.
    EXPECT_EQ(choice.get(), choice->SetDataSource(new PartProperty<&Part::status>));
    EXPECT_EQ(SCC_Variant("Checked"), ValueOf(choice, &part));
    // The name is looked up as 2, which the data source then stores as the status.
    EXPECT_EQ(1, choice->SetValue(&part, "Released"));
    EXPECT_EQ(EStatus::Released, part.status);
    // 7 has no name, so the value is empty and not the default, but a reset still works and writes
    // New.
    part.status = EStatus(7);
    EXPECT_EQ(SCC_Variant(), ValueOf(choice, &part));
    EXPECT_FALSE(choice->HasDefaultValue(&part));
    EXPECT_EQ(1, choice->ResetToDefault(&part));
    EXPECT_EQ(EStatus::New, part.status);
    // The choice respects a lock that only its data source knows of.
    part.locked = 2;
    EXPECT_EQ(0, choice->SetValue(&part, "Released") + choice->ResetToDefault(&part));
}

TEST(Property, ShowsItsDataSourceOnlyWithoutAValueOfItsOwn)
{
    // The plain property has no value and so shows the 2 pins of its source; the other has a name
    // and shows that instead.
    for (const auto& [property, shown] :
         {std::pair<Property, SCC_Variant>{new SCC_StdProperty, 2}, {new PartProperty<&Part::name>, "U1"}}) {
        Part part;
        property->SetDataSource(new PartProperty<&Part::pins>);
        EXPECT_EQ(shown, ValueOf(property, &part));
        EXPECT_TRUE(property->HasDefaultValue(&part));
    }
}

TEST(ChoiceConvertor, ConvertsBetweenNumbersAndExactNames)
{
    // Direction 0 turns a number into a name, and 1 or 7 a name into a number. Only 0 to 2 have
    // names here, so -1 and 3 give nothing, and a name must match in case and spaces.
    struct {
        SCC_Variant value;
        int direction;
        SCC_Variant converted;
    } const cases[] = {
        {0, 0, "New"},     {2, 0, "Released"}, {3, 0, {}},         {-1, 0, {}},     {{}, 0, {}},
        {"Checked", 1, 1}, {"Checked", 7, 1},  {"checked", 1, {}}, {"New ", 1, {}}, {"", 1, {}},
    };
    SCC_ChoiseConvertor<const char*> convertor(statusNames, 3);
    // Without a list there is nothing to convert to, whatever the value.
    SCC_ChoiseConvertor<const char*> none(nullptr, 0);
    for (const auto& [value, direction, converted] : cases) {
        EXPECT_EQ(converted, convertor.Convert(value, direction, nullptr)) << SYS_String(value);
        EXPECT_TRUE(none.Convert(value, direction, nullptr).IsEmpty());
    }
}

TEST(Unit, IsWhatEngineersExpect)
{
    // Stored values are divided by the factor of the unit for display: 5e-12 by 1e-12 gives 5, and
    // 254000 by 100000 gives 2.54.
    struct {
        const SUM::Unit& unit;
        double stored;
        double displayed;
    } const cases[] = {
        {SUM::Capacitance, 5e-12, 5}, {SUM::Current, 0.02, 20},   {SUM::Distance, 254000, 2.54},
        {SUM::Frequency, 100, 100},   {SUM::Inductance, 3e-9, 3}, {SUM::Resistance, 50, 50},
        {SUM::Time, 1.5e-9, 1.5},     {SUM::Voltage, 3.3, 3.3},
    };
    for (const auto& [unit, stored, displayed] : cases) {
        const auto convertor = unit.GetConvertor(0);
        // The division may round, so the last few bits of the displayed number may differ.
        EXPECT_DOUBLE_EQ(displayed, double(convertor->Convert(stored, SCC_Convertor::ToDisplay, nullptr)));
        EXPECT_EQ(SCC_Variant(stored), convertor->Convert(displayed, SCC_Convertor::ToStored, nullptr));
        EXPECT_TRUE(convertor->Convert("much", SCC_Convertor::ToStored, nullptr).IsEmpty());
        // A unit has a convertor at 0 but none at 1, so callers must expect an empty pointer.
        EXPECT_FALSE(unit.GetConvertor(1));
    }
}

} // namespace
