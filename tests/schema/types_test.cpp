/*
 * Walks the type tables and tries on real objects what they say of properties, relations and
 * lists. New makes an object of any type through its table entry, and Other gives a value to set
 * that should differ from the present one. Properties are set through their nodes or through the
 * handle and read back, children are moved between two parents, and lists and selectors are
 * counted. A type that is added to AllTypes is tested without a change here, unless it has a
 * property that isn't kept.
 */
#include "core/exchange_database.h"
#include "schema/common/collection.h"
#include "schema/common/handle.h"
#include "schema/common/property_node.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <memory>
#include <set>

using namespace qor_ns;
using namespace sdb;

namespace {

// Whatever the tables say of a type is tried on objects of it.
class EveryType : public testing::Test {
protected:
    std::unique_ptr<Handle> New(const TypeFacts& type)
    {
        std::unique_ptr<Handle> object(type.makeHandle());
        object->Create(&design);
        return object;
    }

    DVQ_Database design{SDBAIF::CreateDatabase().get()};
};

// Another value of the same kind.
Value Other(const Value& value)
{
    // The return type is written out because the branches give different types. The fixed values
    // are different only while no fresh object already holds them: a number that starts as 2 would
    // get 2 again, and the tests that use it would prove nothing.
    return std::visit(
        [](const auto& known) -> Value {
            using V = std::decay_t<decltype(known)>;
            if constexpr (std::same_as<V, bool>)
                return !known;
            else if constexpr (std::same_as<V, SYS_String>)
                return SYS_String("other");
            else if constexpr (std::same_as<V, DVQ_Point> || std::same_as<V, SYS_Point>)
                return V{3, 4};
            else if constexpr (std::same_as<V, DVQ_UID>)
                return V(5, 6);
            else
                return V(2);
        },
        value);
}

// Sets a property through its node, which for an enumeration has the number at 4. Answers whether it reads back.
bool KeepsByNode(const TypeFacts& type, const PropertyFacts& property, iDBObject* object)
{
    const auto& nodes = PropertyNodes(type)->GetChildren();
    // The result is used without a look at the end of the list, so a property with hasNode must
    // have a node of exactly its name.
    SCC_PropNode* const node = *std::ranges::find(nodes, property.name, &SCC_PropNode::GetName);
    const SCC_SharedPointer<SCC_StdProperty> value(
        node->GetProperty(property.kind == Kind::Enum ? 4 : 0, nullptr, true, nullptr));
    SCC_Variant read;
    value->GetValue(object, read);
    // Picks a text that changes the value: a present 1 gives "0", anything else gives "1". Setting
    // what is already there would read back even if nothing were stored.
    const SYS_String given = property.kind == Kind::Text ? "other" : int(read) == 1 ? "0" : "1";
    // A property without a setter must refuse the value, not just ignore it.
    EXPECT_EQ(property.hasSetter, value->SetValue(object, given));
    value->GetValue(object, read);
    return property.kind == Kind::Text ? SYS_String(read) == given : int(read) == int(SCC_Variant(given));
}

bool KeepsByAccessors(const PropertyFacts& property, Handle& object)
{
    bool keeps = true;
    // An indexed property is tried at 0 and 1, any other at 0 alone.
    for (int index = 0; index <= int(property.isIndexed); ++index) {
        const Value other = Other(object.GetValue(property, index));
        EXPECT_EQ(property.hasSetter, object.SetValue(property, other, index));
        keeps &= object.GetValue(property, index) == other;
    }
    return keeps;
}

} // namespace

TEST_F(EveryType, KeepsItsProperties)
{
    std::set<std::string> lost;
    for (const TypeFacts* type : AllTypes)
        for (const PropertyFacts& property : type->properties) {
            const std::string name = std::string(type->name) + "." + property.name;
            SCOPED_TRACE(name);
            // Each property gets a fresh object, so that what was set before can't change its
            // result.
            const auto object = New(*type);
            const bool keeps = property.hasNode ? KeepsByNode(*type, property, object->GetHandle())
                                                : KeepsByAccessors(property, *object);
            // A property without a setter can't lose anything. Its refusal was checked on the way.
            if (!keeps && property.hasSetter)
                lost.insert(name);
        }
    // The short name is read out of the name; the others have nowhere to be kept.
    const std::set<std::string> expected = {"BeoPin.ShortName",
                                            "CompPinDeviceBiDir.Analog",
                                            "CompPinDeviceBiDir.FallTime",
                                            "CompPinDeviceBiDir.InputCapacitance",
                                            "CompPinDeviceBiDir.InputResistance",
                                            "CompPinDeviceBiDir.MaxFrequency",
                                            "CompPinDeviceBiDir.MaxVoltage",
                                            "CompPinDeviceBiDir.MinFrequency",
                                            "CompPinDeviceBiDir.MinVoltage",
                                            "CompPinDeviceBiDir.NoiseVoltage",
                                            "CompPinDeviceBiDir.Oscillator",
                                            "CompPinDeviceBiDir.OutputCapacitance",
                                            "CompPinDeviceBiDir.RiseTime",
                                            "CompPinDeviceBiDir.ShortCircuitCurrent",
                                            "GoHazardRule.Title"};
    // The sets must be equal, so a property that begins to be kept fails the test as well and has
    // to leave the list.
    EXPECT_EQ(expected, lost);
}

// A point has two parts, and a list that is told between them would find it half set.
TEST_F(EveryType, TellsListsOnceOfAValueThatIsSet)
{
    struct Throwing : SCL::tListener<SCL::iListener> {
        void OnEvent(int, void*, void*) override
        {
            ++heard;
            // Ends SetValue at the first event. Whatever is stored by then is all that the object
            // will have.
            throw 1;
        }
        int heard = 0;
    };
    for (const TypeFacts* type : AllTypes)
        for (const PropertyFacts& property : type->properties) {
            if (!property.hasSetter || !property.isStored)
                continue;
            SCOPED_TRACE(std::string(type->name) + "." + property.name);
            const auto object = New(*type);
            const Value other = Other(object->GetValue(property));
            OwnCollection all(&design, *type->id, true);
            // The listener is added after the object is made, so the making isn't heard.
            Throwing window;
            all.AddListener(&window);
            // For a point that becomes (3, 4), an event after the first part would leave the old
            // second part behind, and the value read below would differ. A complete value
            // therefore shows that both parts were stored before the list was told.
            EXPECT_THROW(object->SetValue(property, other), int);
            EXPECT_EQ(1, window.heard);
            PropertyFacts stored = property;
            stored.get = nullptr; // a getter of the type's own may answer something else
            EXPECT_EQ(other, object->GetValue(stored));
        }
}

TEST_F(EveryType, HoldsChildrenInItsRelations)
{
    for (const TypeFacts* type : AllTypes)
        for (const ChildFacts& relation : type->children)
            for (const TypeFacts* childType : relation.types) {
                SCOPED_TRACE(std::string(type->name) + "." + relation.name + " " + childType->name);
                const auto parent = New(*type), other = New(*type);
                // In a relation with a link, the object held is the link, not the object at its
                // far end. The parents below are then those of the link.
                const auto child = New(relation.link ? *relation.link : *childType);
                iDBObject* const held = child->GetHandle();
                EXPECT_EQ(1, parent->GetHandle()->Include(relation.id, held));
                EXPECT_EQ(parent->GetHandle(), held->GetParent(relation.id));
                for (const ParentFacts& getter : child->GetFacts().parents) {
                    // A getter must find the parent if it reads this relation, or if it has no
                    // type and reads the one joined with it. Others are left unchecked.
                    const bool reads =
                        getter.relation == relation.id || (!getter.type && getter.relation == relation.joinedWith);
                    EXPECT_TRUE(!reads || parent->GetHandle() == held->GetParent(getter.relation)) << getter.getter;
                }

                EXPECT_EQ(1, other->GetHandle()->Include(relation.id, held));
                // Only a shared relation keeps the child under the first parent too; in any other,
                // including it elsewhere moves it.
                EXPECT_EQ(relation.isShared, parent->GetHandle()->IsIncluded(relation.id, held));
                OwnCollection children(other->GetHandle(), *relation.id, true);
                EXPECT_EQ(1, children.GetSize());
                other->Delete();
                // Deleting the parent takes an owned child with it, and a link in any case. Other
                // children stay valid.
                EXPECT_EQ(relation.isOwned || relation.link, !child->IsValid());
            }
}

TEST_F(EveryType, ListsItsObjects)
{
    for (const TypeFacts* type : AllTypes) {
        SCOPED_TRACE(type->name);
        // Objects of the types before would still be in the design, and the counts below need
        // exactly two.
        design.Clear();
        const auto first = New(*type), second = New(*type);
        if (const PropertyFacts* name = type->Property("Name"); name && name->hasSetter) {
            first->SetValue(*name, SYS_String("A10"));
            second->SetValue(*name, SYS_String("A9"));
            // Numbers in names compare as numbers, so A10 comes after A9. By characters it would
            // come before.
            EXPECT_LT(0, CompareNames(first->GetHandle(), second->GetHandle()));
            // This turns the first handle to the object of the second. From here on no handle
            // refers to A10.
            EXPECT_TRUE(first->GetByName(&design, "A9"));
            EXPECT_EQ(second->GetHandle(), first->GetHandle());
        }
        EXPECT_EQ(2, CountOf(*type, &design));
        int walked = 0;
        for (const std::unique_ptr<Handle> each(type->makeHandle()); each->GetNext(&design);)
            ++walked;
        EXPECT_EQ(2, walked);

        // The result is used unchecked, so every type needs a property named Selected.
        const PropertyFacts& selected = *type->Property("Selected");
        second->SetValue(selected, true);
        EXPECT_EQ(1, design.GetSelector(type->id)->GetSize());
        // Selecting is not a change of the design's data.
        EXPECT_FALSE(second->IsModified(selected.id));
        second->Delete();
        // A deleted object must leave the selector by itself, without being deselected first.
        EXPECT_EQ(0, design.GetSelector(type->id)->GetSize());
        EXPECT_EQ(1, CountOf(*type, &design));
    }
}
