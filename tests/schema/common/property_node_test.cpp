/*
 * Exercises the properties through which values of objects are shown and edited without knowing
 * their type. A type offers a tree of nodes; Node finds one by name, and its GetProperty yields a
 * property that reads, writes, validates, locks and filters the object passed to it. The fixture
 * supplies a design with one rule and one pin, and OfRule, OfPin and Read shorten the way to a
 * value. The tests cover the order of the nodes, conversions, lists of objects, locks, event masks
 * and searches.
 */
#include "core/exchange_database.h"
#include "platform/utility/prop_filter.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoPin.h"
#include "schema/general/AttributeName.h"
#include "schema/general/GoAttribute.h"
#include "schema/general/GoGeometry.h"
#include "schema/general/GoObjectReference.h"
#include "schema/verification/GoHazardRule.h"
#include "schema/verification/GoHazardType.h"
#include "schema/verification/RuleParam.h"

#include <algorithm>
#include <gtest/gtest.h>

using namespace qor_ns;

namespace {

using Property = SCC_SharedPointer<SCC_StdProperty>;

// The name must be that of a direct child, because the result of the search is dereferenced at
// once. The first star yields the node pointer, the second the node.
SCC_PropNode& Node(SCC_PropNode* root, const char* name)
{
    return **std::ranges::find(root->GetChildren(), name, &SCC_PropNode::GetName);
}

// Puts a space after each name, the last one included, which is why the expected lists end with
// one. A single comparison thus covers both the names and their order.
SYS_String Names(SCC_PropNode* root)
{
    SYS_String names;
    for (const SCC_PropNode* node : root->GetChildren())
        names += node->GetName() + " ";
    return names;
}

class PropertyNodes : public testing::Test {
protected:
    PropertyNodes()
    {
        rule.Create(&design);
        pin.Create(&design);
    }
    // The number of an enumeration has the index 4.
    static Property OfRule(const char* name, int index = 0)
    {
        return Node(SDB_GoHazardRule::GetPropList(), name).GetProperty(index, nullptr, 1);
    }
    // With writable 0 the property is asked for reading only and has no setter, even where the
    // value could be written.
    static Property OfPin(const char* name, int index = 0, int writable = 1)
    {
        return Node(SDB_BeoPin::GetPropList(), name).GetProperty(index, nullptr, writable);
    }
    static SCC_Variant Read(const Property& property, void* object)
    {
        SCC_Variant value;
        // A failed read is reported but doesn't stop the test; the caller then gets the variant as
        // GetValue left it.
        EXPECT_EQ(1, property->GetValue(object, value));
        return value;
    }

    // Stands above the handles so that it is built before they are used and destroyed after them.
    DVQ_Database design{SDBAIF::CreateDatabase().get()};
    DVQ_GoHazardRule rule;
    DVQ_BeoPin pin;
};

TEST_F(PropertyNodes, HangUnderTheirTypeInTheOrderOfTheSchema)
{
    EXPECT_EQ("Selected Highlighted ", Names(SDB_GoGeometry::GetPropList()));
    EXPECT_EQ("Type Name Selected Highlighted ", Names(SDB_GoObjectReference::GetPropList()));
    EXPECT_EQ(
        "Type ShortName PadStackName Freq IndexInElecNet NodeIndex PinType PinTechType PackageLength PackageDelay "
        "BdtopLayer BdbotLayer Name Anchor PinChainedType SmdPin Selected Highlighted BeoPadInstanceCount "
        "BeoTeardropCount GoAttributeCount AttributeReferenceCount ObjectListCount BeoDimensionCount "
        "BeoHoleInstanceCount ",
        Names(SDB_BeoPin::GetPropList()));
    const std::pair<const sdb::DBUID&, const char*> others[] = {
        {SchemaIds::DBUID_GoAttribute, "Type ValueType Name Value Selected Highlighted "},
        {SchemaIds::DBUID_BeoDiffPair, "Type DelayTolerance Name Selected Highlighted BeoNetCount "},
        {SchemaIds::DBUID_BeoPad, "Negative Selected Highlighted "},
        {SchemaIds::DBUID_PinPair, "Type Name PinPairType Selected Highlighted ProducedObjectCount "},
    };
    for (const auto& [type, names] : others)
        EXPECT_EQ(names, Names(design.GetPropList(&type))) << type.key;
    // The root only holds the children together and has no name of its own, while each child
    // carries the ID of its type.
    EXPECT_EQ("", SDB_BeoPin::GetPropList()->GetName());
    EXPECT_EQ(SDB_Database::DBUID_BeoPin.id, Node(SDB_BeoPin::GetPropList(), "Name").GetTypeId());
}

TEST_F(PropertyNodes, OfferAPropertyForEveryType)
{
    for (const sdb::TypeFacts* type : sdb::AllTypes)
        for (SCC_PropNode* node : design.GetPropList(type->id)->GetChildren())
            EXPECT_TRUE(Property(node->GetProperty(0, nullptr, 1)).get()) << type->name << "." << node->GetName();
}

TEST_F(PropertyNodes, ReadAndWriteEveryKindOfValue)
{
    // The stored value is what the field makes of the given one: the text 17 becomes the number
    // 17, 65536 + 40 comes back as 40, and true as 1. Title accepts a write with the answer 1 and
    // still shows an empty text.
    const struct {
        const char* name;
        SCC_Variant initial, given, stored;
    } cases[] = {{"Name", "", "Clearance", "Clearance"},
                 {"Applied", 1, "17", 17},
                 {"Percent", 0, 65536 + 40, 40},
                 {"Rank", 1.0, 2.5, 2.5},
                 {"Packed", 0, true, 1},
                 {"Group", 0, 2, 2},
                 {"Selected", false, 1, true},
                 {"Title", "", "lost", ""}};
    for (const auto& [name, initial, given, stored] : cases) {
        const Property property = OfRule(name);
        EXPECT_EQ(initial, Read(property, rule.GetHandle())) << name;
        EXPECT_EQ(1, property->SetValue(rule.GetHandle(), given)) << name;
        EXPECT_EQ(stored, Read(property, rule.GetHandle())) << name;
        // An empty variant is accepted too, but leaves the value as it was.
        EXPECT_EQ(1, property->SetValue(rule.GetHandle(), SCC_Variant())) << name;
        EXPECT_EQ(stored, Read(property, rule.GetHandle())) << name;
        // Resetting must bring back exactly the value found before the first write.
        EXPECT_EQ(1, property->ResetToDefault(static_cast<void*>(rule.GetHandle()))) << name;
        EXPECT_EQ(initial, Read(property, rule.GetHandle())) << name;
    }
    // Text that is no number is refused, and the default of 1, restored by the loop, stays.
    EXPECT_EQ(0, OfRule("Applied")->SetValue(rule.GetHandle(), "many"));
    EXPECT_EQ(1, rule.GetApplied());
}

TEST_F(PropertyNodes, ChangeNothingWhenWhatTheyShowIsWritten)
{
    for (const sdb::TypeFacts* type : sdb::AllTypes) {
        const std::unique_ptr<sdb::Handle> object(type->makeHandle());
        object->Create(&design);
        for (SCC_PropNode* node : design.GetPropList(type->id)->GetChildren()) {
            const Property property = node->GetProperty(0, nullptr, 1);
            const SCC_Variant shown = Read(property, object->GetHandle());
            // Writing back the shown value answers 1 where there is a setter and 0 where there is
            // none. Neither that nor the same value as text may mark the object as modified.
            EXPECT_EQ(property->HasSetMethod(), property->SetValue(object->GetHandle(), shown));
            property->SetValue(object->GetHandle(), SYS_String(shown));
            EXPECT_FALSE(object->IsModified()) << type->name << " " << node->GetName();
            // Clears the mark after the check, so that one property that fails doesn't make the
            // following ones of the object fail as well.
            object->SetModified(0);
        }
    }

    const Property length = OfPin("PackageLength");
    // The lengths are shown in a unit of 1e5 stored ones, so 1e5 / 3 shows as a third, which no
    // decimal text holds exactly. Writing that back must still leave the stored number unchanged
    // to the last bit, because the comparison below is exact.
    for (const double stored : {30.0, 1e5 / 3, 254000.0, 70e6 + 0.1}) {
        pin.SetPackageLength(stored);
        pin.SetModified(0);
        EXPECT_EQ(1, length->SetValue(pin.GetHandle(), Read(length, pin.GetHandle())));
        EXPECT_EQ(1, length->SetValue(pin.GetHandle(), SYS_String(Read(length, pin.GetHandle()))));
        EXPECT_EQ(stored, pin.GetPackageLength());
        EXPECT_FALSE(pin.IsModified());
    }
}

TEST_F(PropertyNodes, ValidateOnlyWhatTheyWouldWrite)
{
    DVQ_BeoComponent component;
    component.Create(&design);
    component.SetName("U1");
    component.IncludeBeoPin(pin);
    DVQ_BeoPin other;
    other.Create(&design);
    other.SetName("U1.2");
    // The pin belongs to U1, where U1.2 is taken, so 2 and U1.2 are both refused as names while 1
    // is free. As an index, 7.6 is accepted, but a word, an empty text and 1e10, which is beyond a
    // 32-bit integer, are not.
    const struct {
        const char* name;
        SCC_Variant value;
        int isTaken;
    } cases[] = {{"Name", "1", 1},          {"Name", "2", 0},     {"Name", "U1.2", 0},   {"NodeIndex", 7.6, 1},
                 {"NodeIndex", "seven", 0}, {"NodeIndex", "", 0}, {"NodeIndex", 1e10, 0}};
    for (const auto& [name, value, isTaken] : cases) {
        const Property property = OfPin(name);
        const SCC_Variant before = Read(property, pin);
        // The third argument asks for validation alone. The value must be the same afterwards, and
        // the real write below must give the same answer as the validation did.
        EXPECT_EQ(isTaken, property->SetValue(pin, value, true)) << name << " " << SYS_String(value);
        EXPECT_EQ(before, Read(property, pin));
        EXPECT_EQ(isTaken, property->SetValue(pin, value)) << name << " " << SYS_String(value);
    }
}

TEST_F(PropertyNodes, ChangeAllObjectsOfAListOrNone)
{
    DVQ_BeoPin others[2];
    for (DVQ_BeoPin& other : others)
        other.Create(&design);
    SDB_BeoPin::Collection pins(&design, true);
    // A list in place of an object stands for all its members. One name for three pins is refused
    // as a whole, so the first pin must not have got it either.
    EXPECT_EQ(0, OfPin("Name")->SetValue(&pins, "A")) << "no two pins can have one name";
    EXPECT_EQ("", pin.GetName());

    // They leave the list as they change.
    SCC_StdPropFilter* const first = OfPin("NodeIndex")->GetFilter();
    // The three new pins all have an index below 7. Writing 7 takes each of them out of the very
    // list that is being changed, and the write must still reach all three.
    first->SetCondition(SCC_Relation::Less, 7);
    pins.SetFilter(first);
    EXPECT_EQ(3, pins.GetSize());
    EXPECT_EQ(1, OfPin("NodeIndex")->SetValue(&pins, 7));
    EXPECT_EQ(0, pins.GetSize());
    // Without the filter the pins are in the list again, ready for the next write.
    pins.SetFilter(nullptr);

    // The listener throws when it hears of the write. The exception has to reach the caller, yet
    // the pins checked below must both have the new value, so the change is complete in spite of
    // it.
    struct : SCL::tListener<SCL::iListener> {
        void OnEvent(int, void*, void*) override { throw std::runtime_error("heard"); }
    } listener;
    design.GetObject()->ChangesOf(&SDB_Database::DBUID_BeoPin)->AddListener(&listener);
    EXPECT_THROW(OfPin("NodeIndex")->SetValue(&pins, 8), std::runtime_error);
    listener.Disconnect();
    EXPECT_EQ(SCC_Variant(8), Read(OfPin("NodeIndex"), others[0]));
    EXPECT_EQ(SCC_Variant(8), Read(OfPin("NodeIndex"), others[1]));
}

TEST_F(PropertyNodes, KeepToTheRulesOfTheirType)
{
    DVQ_GoAttribute attribute;
    attribute.Create(&design);
    const Property name = Node(SDB_GoAttribute::GetPropList(), "Name").GetProperty(0, nullptr, 1);
    // Writing the name through the property must also give the attribute its entry of that name.
    // The later rename of the entry then shows in the attribute, which a plain copy of the text
    // would not do.
    EXPECT_EQ(1, name->SetValue(attribute.GetHandle(), "Value"));
    DVQ_AttributeName entry;
    ASSERT_TRUE(attribute.GetAttributeName(&entry));
    entry.SetName("Part No");
    EXPECT_EQ(SCC_Variant("Part No"), Read(name, attribute.GetHandle()));
}

TEST_F(PropertyNodes, ShowWhatCannotBeWritten)
{
    DVQ_RuleParam param;
    param.Create(&design);
    rule.IncludeRuleParam(param);
    DVQ_GoHazardType types[2];
    for (DVQ_GoHazardType& type : types) {
        type.Create(&design);
        rule.IncludeGoHazardType(type);
    }
    // These are asked for as writable and still have no setter: a write answers 0. The counts
    // follow the objects included above, one parameter and two hazard types.
    for (const auto& [name, value] : {std::pair<const char*, SCC_Variant>{"Type", SDB_Database::DBUID_GoHazardRule.id},
                                      {"Score", 0.0},
                                      {"ChildRuleCount", 0},
                                      {"RuleParamCount", 1},
                                      {"GoHazardTypeCount", 2}}) {
        const Property property = OfRule(name);
        EXPECT_EQ(value, Read(property, rule.GetHandle())) << name;
        EXPECT_EQ(0, property->HasSetMethod()) << name;
        EXPECT_EQ(0, property->SetValue(rule.GetHandle(), 7)) << name;
    }
    EXPECT_EQ(0, OfPin("NodeIndex", 0, 0)->HasSetMethod()) << "asked for only to read";
}

TEST_F(PropertyNodes, AnswerNothingForNoObjectOfTheirType)
{
    // Neither null, nor a pin, nor the object of the database is a rule. Reading answers 0 and
    // leaves the variant untouched.
    for (void* const nothing : std::initializer_list<void*>{nullptr, pin, design.GetObject()})
        for (SCC_PropNode* node : SDB_GoHazardRule::GetPropList()->GetChildren()) {
            // Index 4 exists for enumerations only, which are thus tested by their number; the
            // other properties fall back to index 0.
            Property property = node->GetProperty(4, nullptr, 1);
            if (!property)
                property = node->GetProperty(0, nullptr, 1);
            SCC_Variant value = "before";
            EXPECT_EQ(0, property->GetValue(nothing, value)) << node->GetName();
            EXPECT_EQ(SCC_Variant("before"), value) << node->GetName();
            // A writable property answers 1 here although there is nothing to write to. The checks
            // after the loop make sure that the pin was not changed instead.
            EXPECT_EQ(property->HasSetMethod(), property->SetValue(nothing, 1)) << node->GetName();
            property->SetLocked(nothing, 2);
            EXPECT_EQ(0, property->IsLocked(nothing)) << node->GetName();
        }
    EXPECT_FALSE(pin.IsModified());
    EXPECT_FALSE(pin.IsLocked(&SDB_Database::DBUID_GoHazardRule_Rank));
}

TEST_F(PropertyNodes, OnlyKeepTheirDataSource)
{
    const Property source = OfRule("Applied");
    rule.SetApplied(17);
    for (const auto& [name, isWritable] : {std::pair{"Rank", 1}, {"Score", 0}, {"RuleParamCount", 0}, {"Type", 0}}) {
        const Property property = OfRule(name);
        const SCC_Variant own = Read(property, rule);
        // The source is kept and given back, nothing more. Reading, writing and locking go on with
        // the property's own value, so Applied stays 17 while Rank becomes 5.
        EXPECT_EQ(source.get(), property->SetDataSource(source.get())->GetDataSource()) << name;
        EXPECT_EQ(own, Read(property, rule)) << name;
        EXPECT_EQ(isWritable, property->SetValue(rule, 5)) << name;
        property->SetLocked(rule, 2);
        EXPECT_EQ(0, source->IsLocked(rule)) << name;
    }
    EXPECT_EQ(17, rule.GetApplied());
    EXPECT_EQ(5.0, rule.GetRank());
}

TEST_F(PropertyNodes, ConvertUnits)
{
    const Property length = OfPin("PackageLength");
    // One shown unit is 1e5 stored ones: the text 2.5 is stored as 250000 and shown as 2.5 again,
    // while GetRawValue gives the stored number.
    EXPECT_EQ(1, length->SetValue(pin.GetHandle(), "2.5"));
    EXPECT_EQ(2.5e5, pin.GetPackageLength());
    EXPECT_EQ(SCC_Variant(2.5), Read(length, pin.GetHandle()));
    SCC_Variant stored;
    EXPECT_EQ(1, length->GetRawValue(pin.GetHandle(), stored));
    EXPECT_EQ(SCC_Variant(2.5e5), stored);
}

TEST_F(PropertyNodes, OfferTheNamesOfAnEnumeration)
{
    const Property number = OfPin("PinTechType", 4);
    EXPECT_EQ(1, number->SetValue(pin.GetHandle(), 1));
    EXPECT_EQ(SCC_Variant(1), Read(number, pin.GetHandle()));

    // Index 0 shows the text of the value and takes such a text, index 4 works with its number.
    // The raw value of the choice is the object itself.
    const Property choice = OfPin("PinTechType");
    SCC_Variant value;
    EXPECT_EQ(1, choice->GetRawValue(pin.GetHandle(), value));
    EXPECT_EQ(pin.GetHandle(), static_cast<void*>(value));

    EXPECT_EQ(SCC_Variant(EPinTechTypeStrings[1]), Read(choice, pin.GetHandle()));
    EXPECT_EQ(1, choice->SetValue(pin.GetHandle(), EPinTechTypeStrings[0]));
    EXPECT_EQ(EPinTechType(0), pin.GetPinTechType());
    EXPECT_EQ(0, OfPin("PinTechType", 0, 0)->SetValue(pin.GetHandle(), EPinTechTypeStrings[1]));

    // Index 0 and 4 are the only ones of these six that give a property for an enumeration; a
    // plain value such as Name has none at index 4 either.
    for (const int index : {1, 2, 3, 5})
        EXPECT_FALSE(OfPin("PinTechType", index)) << index;
    for (const int index : {1, 4})
        EXPECT_FALSE(OfPin("Name", index)) << index;
}

// The levels are 0 for free, 1 for a lock that is inherited and 2 for one set on the object
// itself. The steps build on each other, so their order matters.
TEST_F(PropertyNodes, RefuseToWriteWhatIsLocked)
{
    const Property rank = OfRule("Rank"), count = OfRule("RuleParamCount");
    const SDBAIF::DBUID& id = SDB_Database::DBUID_GoHazardRule_Rank;
    SDBAIF::iDBObject* const object = rule.GetHandle();
    rule.SetInherited(1, &id);
    EXPECT_EQ(0, rank->IsLocked(object));
    rank->SetLocked(object, 1);
    EXPECT_EQ(0, rank->IsLocked(object)) << "an inherited lock isn't set here";
    // Level 2 locks the value and takes away its inherited mark. Setting that mark again below
    // turns the same lock into an inherited one, which reads as 1.
    rank->SetLocked(object, 2);
    EXPECT_EQ(2, rank->IsLocked(object));
    EXPECT_FALSE(rule.IsInherited(&id));
    rule.SetInherited(1, &id);
    EXPECT_EQ(1, rank->IsLocked(object));
    EXPECT_EQ(0, rank->SetValue(object, 3.0));
    // Validation is refused like the write itself as long as the lock is there.
    EXPECT_EQ(0, rank->SetValue(object, 3.0, 1));
    EXPECT_EQ(1.0, rule.GetRank());
    // An inherited lock can't be removed here. Only after the inherited mark is taken away does
    // the same call succeed.
    rank->SetLocked(object, 0);
    EXPECT_EQ(1, rank->IsLocked(object));
    rule.SetInherited(0, &id);
    rank->SetLocked(object, 0);
    EXPECT_EQ(1, rank->SetValue(object, 3.0, 1));
    EXPECT_EQ(1.0, rule.GetRank()) << "was only to be validated";
    EXPECT_EQ(1, rank->SetValue(object, 3.0));
    EXPECT_EQ(3.0, rule.GetRank());

    EXPECT_EQ(0, count->IsLocked(object));
    // A count has no setter, but it can carry a lock, set here through the rule and read through
    // the property.
    rule.SetLocked(1, &SDB_Database::DBUID_GoHazardRule_RuleParamCount);
    EXPECT_EQ(2, count->IsLocked(object));
}

TEST_F(PropertyNodes, TellWhichEventsConcernThem)
{
    for (const auto& [name, id] : {std::pair{"Rank", &SDB_Database::DBUID_GoHazardRule_Rank},
                                   {"ActionCount", &SDB_Database::DBUID_GoHazardRule_ActionCount}}) {
        SCL::cEventMask mask;
        OfRule(name)->GetEventMask(mask);
        EXPECT_TRUE(mask.Contains(id->id)) << name;
    }
    SCL::cEventMask mask;
    OfRule("Type")->GetEventMask(mask);
    EXPECT_FALSE(mask.Contains(SDB_Database::DBUID_GoHazardRule.id));
}

TEST_F(PropertyNodes, AreSearchedBy)
{
    // Counts by running the iterator to its end, so that what the property really offers is
    // compared with the number for its kind of value.
    const auto relations = [](const Property& property) {
        int count = 0;
        SCC_RelationsIter relations = property->GetRelationsIter();
        for (SCC_Relation relation; relations.GetNext(relation);)
            ++count;
        return count;
    };
    const std::pair<const char*, SCC_ValueKind> kinds[] = {
        {"Name", SCC_ValueKind::Text},   {"Rank", SCC_ValueKind::Number},     {"RuleParamCount", SCC_ValueKind::Number},
        {"Packed", SCC_ValueKind::Flag}, {"RuleType", SCC_ValueKind::Choice}, {"Type", SCC_ValueKind::Number}};
    for (const auto& [name, kind] : kinds)
        EXPECT_EQ(SCC_RelationCount(kind), relations(OfRule(name))) << name;

    SDB_BeoPin::Collection pins(&design, true);
    SCC_StdPropFilter* const longer = OfPin("PackageLength")->GetFilter();
    longer->SetCondition(SCC_Relation::Greater, 2);
    pins.SetFilter(longer);
    EXPECT_EQ(0, pins.GetSize());
    // 2.5e6 is shown as 25, which is greater than 2. The pin has to enter the view through the
    // setter alone, without the filter being set again.
    pin.SetPackageLength(2.5e6);
    EXPECT_EQ(1, pins.GetSize());
}

} // namespace
