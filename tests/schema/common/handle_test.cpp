/*
 * Checks the typed handles through which code reaches the objects of a database: walking,
 * defaults, change events, locks, names, relations and geometry. A handle refers to an object and
 * doesn't contain it, so copies share the object and dropping a handle leaves the object in the
 * design. Empty handles matter throughout: a walk starts from one and ends with one, and lookups
 * that find nothing mostly empty the handle they were given. Relations are set from one end and
 * read from the other, directly or through link objects that have handles of their own.
 */
#include "core/exchange_database.h"
#include "schema/analysis/CoupledElecNet.h"
#include "schema/analysis/ElecNet.h"
#include "schema/analysis/NetDiffPair.h"
#include "schema/analysis/Path.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoDiffPair.h"
#include "schema/board/BeoDiffPairLink.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoPadInstance.h"
#include "schema/board/BeoPin.h"
#include "schema/board/BeoTeardrop.h"
#include "schema/general/AttributeName.h"
#include "schema/general/GoAttribute.h"
#include "schema/models/CompPinDevice.h"
#include "schema/models/CompPinDeviceBiDir.h"
#include "schema/models/CompPinDeviceConnector.h"
#include "schema/models/CompPinDeviceDriver.h"
#include "schema/models/CompPinDeviceReceiver.h"
#include "schema/models/CompPinDeviceSeries.h"
#include "schema/verification/Sketch.h"

#include <gtest/gtest.h>

using namespace qor_ns;

namespace {

class Handles : public testing::Test {
protected:
    // Creates an object in the fixture's design and returns a handle to it. A name given for a
    // type without SetName is silently dropped, as the call is compiled only where it exists.
    template <class Type> Type New(const char* name = nullptr)
    {
        Type object;
        object.Create(&design);
        if constexpr (requires { object.SetName(name); })
            if (name)
                object.SetName(name);
        return object;
    }

    DVQ_Database design{SDBAIF::CreateDatabase().get()};
};

// Counts the events about the properties of a type's objects.
class Changes : public SCL::tListener<SCL::iListener> {
public:
    // Listens to one type, so changes to objects of other types aren't counted.
    Changes(SDB_Database& design, const SDBAIF::DBUID& type) { design.AddListener(this, &type); }
    void OnEvent(int event, void*, void*) override { m_count += event == SDBAIF::PropertyChanged; }
    // Resets the count, so each check covers the changes since the one before.
    int Take() { return std::exchange(m_count, 0); }

private:
    int m_count = 0;
};

// Joins the names of the children in the order of the walk, which lets one string check membership
// and order together. The child starts empty, so the walk begins at the first.
template <class Type> std::string Names(const Type& parent, auto next)
{
    std::string names;
    DVQ_BeoNet child;
    while ((parent.*next)(&child))
        names += child.GetName();
    return names;
}

} // namespace

TEST_F(Handles, WalkTheObjectsOfTheirTypeFromEmptyToEmpty)
{
    New<DVQ_BeoNet>("A");
    New<DVQ_BeoNet>("B");
    New<DVQ_BeoPin>();

    DVQ_BeoNet net;
    // Without a design there is nothing to walk, and the handle stays empty for the loop below.
    EXPECT_FALSE(net.GetNext(nullptr));
    std::string walked;
    while (net.GetNext(&design))
        walked += net.GetName();
    EXPECT_EQ("AB", walked);
    // The failed last step has emptied the handle, so using it again starts a new walk.
    EXPECT_FALSE(net.IsValid());
    // Backwards, too, an empty handle starts at the first object.
    EXPECT_TRUE(net.GetPrev(&design));
    EXPECT_EQ("A", net.GetName());
    EXPECT_FALSE(net.GetPrev(&design));
    // The pin isn't counted, since the count is of one type.
    EXPECT_EQ(2, SDB_BeoNet::GetCount(&design));
}

TEST_F(Handles, AnswerDefaultsAndTakeAnythingWhileEmpty)
{
    DVQ_BeoPin pin;
    // Defaults belong to the property and needn't be zero or false: an index is -1 and a component
    // counts as placed.
    EXPECT_EQ(-1, pin.GetNodeIndex());
    EXPECT_EQ(-1, pin.GetBdbotDepth());
    EXPECT_EQ("", pin.GetName());
    EXPECT_TRUE(DVQ_BeoComponent().IsPlaced());
    EXPECT_EQ(EBeeComponentType::ComponentTypeGeneral, DVQ_BeoComponent().GetComponentType());
    // A setter reports success on an empty handle although there is no object to change, but
    // SetUID reports failure.
    EXPECT_TRUE(pin.SetNodeIndex(3));
    EXPECT_FALSE(pin.SetUID(3));

    // They are told apart from objects that were deleted behind their back.
    DVQ_BeoPin other = pin = New<DVQ_BeoPin>();
    // Both handles refer to one object. Once it is deleted through the other, this one answers the
    // default -1 again and not the 3 stored here.
    pin.SetNodeIndex(3);
    other.Delete();
    EXPECT_EQ(-1, pin.GetNodeIndex());
}

TEST_F(Handles, SendTheChangesOfPlacesAndLengthsOnly)
{
    Changes changes(design, SDB_Database::DBUID_BeoPin);
    DVQ_BeoPin pin = New<DVQ_BeoPin>();

    pin.SetPosition({1, 2});
    EXPECT_EQ(1, changes.Take());
    // Setting the value already held sends no event.
    pin.SetPosition({1, 2});
    EXPECT_EQ(0, changes.Take());
    pin.SetPosition({1, 3});
    pin.SetOrientation(900000);
    pin.SetBdtopDepth(7);
    // One event each for the position, the orientation and the depth. The three setters that
    // follow send none.
    EXPECT_EQ(3, changes.Take());
    pin.SetNodeIndex(4);
    pin.SetPackageLength(0.5);
    pin.SetNameDirect("A1");
    EXPECT_EQ(0, changes.Take());
    EXPECT_EQ(DVQ_Point(1, 3), pin.GetPosition());
}

TEST_F(Handles, TakeWhatIsLockedForTheirOwn)
{
    DVQ_BeoPin pin = New<DVQ_BeoPin>();
    const auto* const name = &SDB_Database::DBUID_BeoPin_Name;
    EXPECT_FALSE(pin.IsModified());

    // Locking an inherited property for the first time makes it the object's own: the inherited
    // mark goes, and both the property and the object count as modified.
    pin.SetInherited(1, name);
    pin.SetLocked(1, name);
    EXPECT_TRUE(pin.IsLocked(name));
    EXPECT_FALSE(pin.IsInherited(name));
    EXPECT_TRUE(pin.IsModified(name) && pin.IsModified());

    // This time the property is already locked, so SetLocked changes nothing and the inherited
    // mark survives. That sets up the refused unlocking below.
    pin.SetInherited(1, name);
    pin.SetLocked(1, name);
    EXPECT_TRUE(pin.IsInherited(name));
    pin.SetLocked(0, name);
    EXPECT_TRUE(pin.IsLocked(name)) << "an inherited lock stays";

    // With the inherited mark gone the lock can be lifted. Clearing the modified mark first shows
    // that unlocking sets it again.
    pin.SetInherited(0, name);
    pin.SetModified(0, name);
    pin.SetLocked(0, name);
    EXPECT_FALSE(pin.IsLocked(name));
    EXPECT_TRUE(pin.IsModified(name));
    EXPECT_FALSE(pin.IsLocked());
}

TEST_F(Handles, NameTheirObjectInTheLog)
{
    EXPECT_EQ("PhysicalNet [0x00000000]", DVQ_BeoNet().GetLogString());
    DVQ_BeoNet net = New<DVQ_BeoNet>();
    const std::string start = net.GetLogString();
    // The object's address has the same width as the zeros of an empty handle, and neither a UID
    // nor a name is written while they are unset.
    EXPECT_EQ(std::string("PhysicalNet [0x00000000]").size(), start.size());
    net.SetUID(17);
    net.SetName("GND");
    EXPECT_EQ(start + " UID 17 GND", net.GetLogString());
}

TEST_F(Handles, HoldChildrenThatHaveOneParent)
{
    DVQ_ElecNet first = New<DVQ_ElecNet>("first"), second = New<DVQ_ElecNet>("second");
    DVQ_BeoNet a = New<DVQ_BeoNet>("a"), b = New<DVQ_BeoNet>("b");
    first.IncludeBeoNet(a);
    first.IncludeBeoNet(b);
    EXPECT_EQ("ab", Names(first, &SDB_ElecNet::GetNextBeoNet));
    // Including a net that already has a parent moves it, so it disappears from the first without
    // being excluded there.
    second.IncludeBeoNet(a);
    EXPECT_EQ("b", Names(first, &SDB_ElecNet::GetNextBeoNet));
    EXPECT_EQ(1, second.GetBeoNetCount());

    DVQ_ElecNet parent;
    EXPECT_TRUE(a.GetElecNet(&parent));
    EXPECT_EQ("second", parent.GetName());
    EXPECT_TRUE(second.IsBeoNetIncluded(a));
    second.ExcludeBeoNet(a);
    EXPECT_FALSE(a.GetElecNet(&parent));
    // The failed lookup has emptied the parent, which the check of the empty parent below relies
    // on.
    EXPECT_FALSE(parent.IsValid());

    DVQ_BeoNet found = a;
    EXPECT_FALSE(parent.GetBeoNetByName(&found, "b")); // an empty parent leaves the handle as it was
    EXPECT_EQ("a", found.GetName());
    EXPECT_TRUE(first.GetBeoNetByName(&found, "b"));
    // The net still exists but no longer belongs to this parent. Unlike the empty parent above, a
    // valid one empties the handle when it finds nothing.
    EXPECT_FALSE(first.GetBeoNetByName(&found, "a"));
    EXPECT_FALSE(found.IsValid());
}

TEST_F(Handles, HoldChildrenByPosition)
{
    DVQ_NetDiffPair pair = New<DVQ_NetDiffPair>();
    DVQ_BeoNet plus = New<DVQ_BeoNet>("+"), minus = New<DVQ_BeoNet>("-");
    // Position 1 can be filled while 0 is free, and the walk skips the gap. The order follows the
    // positions, so the net included last comes first.
    EXPECT_TRUE(pair.IncludeNet(minus, 1));
    EXPECT_EQ("-", Names(pair, &SDB_NetDiffPair::GetNextNet));
    EXPECT_TRUE(pair.IncludeNet(plus, 0));
    EXPECT_EQ("+-", Names(pair, &SDB_NetDiffPair::GetNextNet));

    DVQ_BeoNet net;
    EXPECT_TRUE(pair.GetChildNet(&net, 1));
    EXPECT_EQ("-", net.GetName());
    // Leaves the pair from the child's end, without naming the pair or the position.
    net.ExcludeFromDiffPair();
    EXPECT_EQ("+", Names(pair, &SDB_NetDiffPair::GetNextNet));
    EXPECT_TRUE(pair.ExcludeNet(0));
    EXPECT_EQ(0, pair.GetNetCount());
}

TEST_F(Handles, FindASingleChildAsItsOwnType)
{
    DVQ_CompPinDevice device = New<DVQ_CompPinDevice>();
    DVQ_CompPinDeviceDriver driver = New<DVQ_CompPinDeviceDriver>("driver");
    DVQ_CompPinDeviceReceiver receiver;
    EXPECT_EQ(-1, device.GetImplType());
    // An empty handle is refused and the device stays without a child.
    EXPECT_FALSE(device.SetImpl(receiver));
    EXPECT_TRUE(device.SetImpl(driver));
    EXPECT_EQ(driver.GetType(), device.GetImplType());
    // The child is a driver, so a handle of another type can't receive it.
    EXPECT_FALSE(device.GetImpl(&receiver));
    EXPECT_TRUE(device.GetImpl(&driver));
}

TEST_F(Handles, FindParentsOfAnyType)
{
    DVQ_BeoNet net = New<DVQ_BeoNet>("net");
    DVQ_GoAttribute attribute = New<DVQ_GoAttribute>("Voltage");
    SYSDB::External::cInterface owner;
    EXPECT_EQ(-1, attribute.GetParentType()); // the entry of its name is no owner
    net.IncludeGoAttribute(attribute);
    EXPECT_EQ(net.GetType(), attribute.GetParentType());
    // The owner's type isn't known beforehand, so it is received in a handle that takes objects of
    // different types.
    EXPECT_TRUE(attribute.GetParent(&owner));
    EXPECT_EQ("net", owner.GetName());
    // The net holds the attribute as its parent, which doesn't make it the attribute's reference.
    // The failed call empties the owner.
    EXPECT_FALSE(attribute.GetReference(&owner));
    EXPECT_FALSE(owner.IsValid());
}

TEST_F(Handles, LinkObjectsThroughObjects)
{
    DVQ_BeoDiffPair pair = New<DVQ_BeoDiffPair>("pair"), other = New<DVQ_BeoDiffPair>("other");
    DVQ_BeoNet a = New<DVQ_BeoNet>("a"), b = New<DVQ_BeoNet>("b"), net;
    DVQ_BeoDiffPairLink link;
    // Each of these calls creates a link object between the two ends. It makes no difference which
    // end makes the call: the pair counts both nets, one included by itself and one by the net.
    pair.IncludeBeoNet(a, &link);
    b.IncludeBeoDiffPair(pair);
    a.IncludeBeoDiffPair(other);
    EXPECT_EQ(2, pair.GetBeoNetCount());
    EXPECT_EQ(2, a.GetBeoDiffPairCount());

    EXPECT_TRUE(link.GetBeoNet(&net));
    EXPECT_EQ("a", net.GetName());
    EXPECT_TRUE(pair.GetBeoNetLink(b, &link));
    EXPECT_FALSE(other.GetBeoNetLink(b, &link));
    EXPECT_FALSE(link.IsValid());

    std::string names;
    // The net still holds "a" from above while the link is empty. Getting "ab" and not "b" shows
    // that the walk takes its place from the link.
    while (pair.GetNextBeoNet(&net, &link))
        names += net.GetName();
    EXPECT_EQ("ab", names);

    pair.ExcludeBeoNet(a);
    EXPECT_EQ(1, a.GetBeoDiffPairCount());
    pair.ExcludeAllBeoNets();
    EXPECT_EQ(0, b.GetBeoDiffPairCount());
    // Excluding has deleted the link objects too. The one left joins net a with the other pair.
    EXPECT_EQ(1, SDB_BeoDiffPairLink::GetCount(&design));
    other.Delete(); // and with an end goes the link
    EXPECT_EQ(0, SDB_BeoDiffPairLink::GetCount(&design));

    const DVQ_Database foreign(qor_ns::SDBAIF::CreateDatabase().get());
    net.Create(&foreign);
    // Objects of different databases can't be linked: no link is made and the handle passed for it
    // comes back empty.
    pair.IncludeBeoNet(net, &link);
    EXPECT_FALSE(link.IsValid());
    EXPECT_EQ(0, pair.GetBeoNetCount());
}

TEST_F(Handles, AnswerTheFirstOfSeveralLinksAsTheyHoldThem)
{
    DVQ_BeoDiffPair pair = New<DVQ_BeoDiffPair>();
    DVQ_BeoNet net = New<DVQ_BeoNet>(), other = New<DVQ_BeoNet>();
    DVQ_BeoDiffPairLink first, second, found;
    pair.IncludeBeoNet(net, &first);
    pair.IncludeBeoNet(net, &second);
    pair.IncludeBeoNet(other);
    const SDBAIF::DBUID& ofPair = SchemaIds::DBUID_BeoDiffPair_BeoNet;
    // Taking the first link out and putting it back moves it to the end of the pair's list, while
    // the net's list keeps its order. The pair now holds second before first and the net first
    // before second, so each end must answer from its own list.
    pair.GetHandle()->Exclude(&ofPair, first.GetHandle());
    pair.GetHandle()->Include(&ofPair, first.GetHandle());
    EXPECT_TRUE(pair.GetBeoNetLink(net, &found));
    EXPECT_EQ(second.GetHandle(), found.GetHandle());
    EXPECT_TRUE(net.GetBeoDiffPairLink(pair, &found));
    EXPECT_EQ(first.GetHandle(), found.GetHandle());
}

TEST_F(Handles, LinkObjectsOfOneTypeInOneDirection)
{
    DVQ_ElecNet victim = New<DVQ_ElecNet>("victim"), aggressor = New<DVQ_ElecNet>("aggressor"), end;
    DVQ_CoupledElecNet link;
    victim.IncludeCoupledNet(aggressor, &link);
    EXPECT_EQ(1, victim.GetCoupledNetCount());
    // Both ends have the same type, so the direction matters: the including net counts the other
    // one, but not the reverse.
    EXPECT_EQ(0, aggressor.GetCoupledNetCount());
    EXPECT_TRUE(link.GetParentCoupledNet(&end));
    EXPECT_EQ("victim", end.GetName());
    EXPECT_TRUE(link.GetCoupledNet(&end));
    EXPECT_EQ("aggressor", end.GetName());
}

TEST_F(Handles, KeepQualifiedNamesUnique)
{
    DVQ_BeoComponent component = New<DVQ_BeoComponent>("U1");
    // The other pin isn't put into the component, yet its name blocks "5" below, so names are
    // unique beyond the pins of one component.
    DVQ_BeoPin pin = New<DVQ_BeoPin>(), other = New<DVQ_BeoPin>("U1.5");
    component.IncludeBeoPin(pin);
    const struct {
        // The component's name and a dot are put in front unless the name starts with both. "U1.2"
        // is kept, but "U10.3" only shares the letters "U1" and becomes "U1.U10.3". The empty name
        // comes twice to show that a pin's own name doesn't count as taken.
        const char *name, *stored, *shortName;
    } cases[] = {{"1", "U1.1", "1"},    {"U1.2", "U1.2", "2"}, {"U10.3", "U1.U10.3", "U10.3"},
                 {"U1", "U1.U1", "U1"}, {"", "U1.", ""},       {"", "U1.", ""}};
    for (const auto& [name, stored, shortName] : cases) {
        EXPECT_EQ(1, pin.SetName(name));
        EXPECT_EQ(stored, pin.GetName());
        EXPECT_EQ(shortName, pin.GetShortName());
    }
    // Would become "U1.5", which is taken, so the call answers 0 and the old name stays.
    EXPECT_EQ(0, pin.SetName("5"));
    EXPECT_EQ("U1.", pin.GetName());
    // Sets the name as it is, without the check for duplicates that has just refused it.
    pin.SetNameDirect("U1.5");
    EXPECT_EQ("U1.5", pin.GetName());

    component.SetName("");
    EXPECT_EQ(1, pin.SetName("1"));
    EXPECT_EQ(".1", pin.GetName());
    // With an empty component name the prefix is a lone dot, and the short name keeps it.
    EXPECT_EQ(".1", pin.GetShortName());
    EXPECT_EQ(1, DVQ_BeoPin().SetName("1"));
}

TEST_F(Handles, HaveTheExtentsOfWhatBelongsToThem)
{
    const auto draw = [](auto& object, double x, double y, SDBAIF::iGeomLayer* layer) {
        SCL::cSharedPtr<SDBAIF::iInputGeomIter> stroke;
        SDBAIF::GetGeomEngine()->CreateStroke(stroke.Receive(), 0, 0, x, y, 5, true, false);
        object.SetGeometry(stroke.get(), layer, nullptr);
    };
    design.SetGeomStackup("stackup", 2);
    SDBAIF::iGeomLayer *top = design.GetGeomLayer(0), *bottom = design.GetGeomLayer(1);

    // The pin gets no geometry of its own here, so its extents come from the pad and the teardrop.
    DVQ_BeoPin pin = New<DVQ_BeoPin>();
    SYS_Box box;
    EXPECT_FALSE(pin.GetExtents(&box));
    EXPECT_EQ(SYS_Box(), box);

    DVQ_BeoPadInstance pad = New<DVQ_BeoPadInstance>();
    DVQ_BeoTeardrop teardrop = New<DVQ_BeoTeardrop>();
    pin.IncludeBeoPadInstance(pad);
    pin.IncludeBeoTeardrop(teardrop);
    draw(pad, 10, 0, top);
    draw(teardrop, 0, -20, bottom);
    // Without a box to fill the answer is false, even though there are extents.
    EXPECT_FALSE(pin.GetExtents(nullptr));
    EXPECT_TRUE(pin.GetExtents(&box));
    // The strokes are 5 wide and reach 2.5 past their ends. The pad spans -2.5 to 12.5 across and
    // the teardrop -22.5 to 2.5 in height, so together they give -3, -23, 13 and 3.
    EXPECT_EQ((SYS_Box{-3, -23, 13, 3}), box); // halves are rounded away from zero

    DVQ_BeoNet net = New<DVQ_BeoNet>();
    net.IncludeBeoPin(pin);
    const auto figures = [&](SDBAIF::iGeomLayer** layer) {
        SCL::cSharedPtr<SDBAIF::iGeomConvertor> convertor;
        SDBAIF::GetGeomEngine()->CreateConvertor(convertor.Receive());
        // Gathers from the net through its pin down to the pad and the teardrop, two levels below.
        // Without a layer both figures are returned, with the top layer just the pad's.
        net.GetFullGeometry(convertor.get(), layer);
        int count = 0;
        for (bool more = convertor->GetFirstGeom(); more; more = convertor->GetNextGeom())
            ++count;
        return count;
    };
    EXPECT_EQ(2, figures(nullptr));
    EXPECT_EQ(1, figures(&top));
    pad.RemoveGeometry();
    EXPECT_EQ(0, figures(&top));
}

TEST_F(Handles, GatherSketchesInTheirOrderAtAnyDepth)
{
    // Deep enough that a walk with one nested call per level could exhaust the stack.
    constexpr int depth = 100'000;
    const auto add = [&](DVQ_Sketch& parent, int x) {
        // Draws an upright line of no width at x, so the x of a gathered figure tells which sketch
        // it came from.
        DVQ_Sketch sketch = New<DVQ_Sketch>();
        SCL::cSharedPtr<SDBAIF::iInputGeomIter> stroke;
        SDBAIF::GetGeomEngine()->CreateStroke(stroke.Receive(), x, 0, x, 1, 0, true, false);
        sketch.SetGeometry(stroke.get(), nullptr, nullptr);
        parent.IncludeSketch(sketch);
        return sketch;
    };
    DVQ_Sketch top = New<DVQ_Sketch>(), deepest = top;
    for (int x = 0; x < depth; ++x)
        deepest = add(deepest, x);
    // Makes a second child of the top sketch, next to the long chain. Its number is the highest,
    // so it must come after the whole chain. A walk level by level would return it second and
    // fail.
    add(top, depth);

    SYS_Box box;
    EXPECT_TRUE(top.GetExtents(&box));
    EXPECT_EQ((SYS_Box{0, 0, depth, 1}), box);

    SCL::cSharedPtr<SDBAIF::iGeomConvertor> all;
    SDBAIF::GetGeomEngine()->CreateConvertor(all.Receive());
    top.GetFullGeometry(all.get());
    int count = 0;
    // The first call of GetNextGeom yields the first figure. The assertion ends the test at the
    // first wrong x, so one misplaced sketch doesn't lead to thousands of failures.
    for (double x, y; all->GetNextGeom() && all->GetFirstVertex(x, y);)
        ASSERT_EQ(count++, x);
    EXPECT_EQ(depth + 1, count);
}
