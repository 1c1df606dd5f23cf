// What a host and its users do with thousands of objects that have something in common.

#include "schema/analysis/ElecNet.h"
#include "schema/board/AssemblyVariant.h"
#include "schema/board/AssemblyVariantCompLink.h"
#include "schema/board/BeoCell.h"
#include "schema/board/BeoCellPlacementOutline.h"
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoNet.h"
#include "schema/board/BeoPin.h"
#include "schema/board/BeoPlacementOutline.h"
#include "schema/commands/CoSelect.h"
#include "schema/constraints/CsoElecNet.h"
#include "schema/constraints/CsoPhyNet.h"
#include "schema/constraints/CsoPin.h"
#include "schema/constraints/CsoPinSet.h"
#include "schema/general/GoAttribute.h"
#include "schema/general/GoObjectReference.h"
#include "schema/models/CompGeometryGroup.h"
#include "schema/verification/GoHazardData.h"
#include "schema/verification/GoHazardType.h"
#include "tests/core/sessions.h"
#include "tests/processor_time.h"

#include <algorithm>
#include <malloc.h>

using namespace client;
using namespace qor_ns;

namespace {

// A default-constructed object lets GetNext begin at the first one, and each further call steps on
// from the current one. The whole list is collected before a caller sees it, so callers may delete
// or rename objects without disturbing the walk.
template <class T> std::vector<T> All(const Design& design)
{
    std::vector<T> all;
    for (T object; object.GetNext(&design);)
        all.push_back(object);
    return all;
}

// Works through the finished list of All, so no GetNext has to step on from an object that is
// already gone.
template <class T> void DeleteAll(const Design& design)
{
    for (T& object : All<T>(design))
        object.Delete();
}

void MakeFindings(Design& design, int count)
{
    for (int i = 0; i < count; ++i) {
        DVQ_GoHazardData finding;
        finding.Create(&design);
        finding.SetName("Too close");
        // The cases address finding i as Uid<DVQ_GoHazardData>(i) later on, and since the names
        // are all the same, this number is what tells the findings apart.
        finding.SetUID(i);
    }
}

// Each with a value and two pins of one name.
void SendComponents(Design& design, int count)
{
    for (int i = 0; i < count; ++i) {
        const DVQ_UID component = Uid<DVQ_BeoComponent>(i);
        design.Receive({component, {Name("C" + std::to_string(i))}});
        design.Receive({Uid<DVQ_GoAttribute>(i), {Name("Value"), Parent(component)}});
        // Pin numbers run on across the components, so none occurs twice: component 3 gets pins 6
        // and 7.
        for (const int pin : {2 * i, 2 * i + 1})
            design.Receive({Uid<DVQ_BeoPin>(pin), {Name("GND"), Parent(component)}});
    }
}

// Prepares so many objects, and answers what is to be done with them.
using Prepare = std::function<void()> (*)(Design& design, int count);

// Each prepare builds up its design untimed and returns the work to be timed. That work holds the
// design by reference, so the design has to live until the work has run. The text in what is
// printed if the costs grow too fast.
const struct {
    const char* what;
    Prepare prepare;
} Cases[] = {
    {"the link to each component of a variant",
     [](Design& design, int count) -> std::function<void()> {
         DVQ_AssemblyVariant variant;
         variant.Create(&design);
         for (int i = 0; i < count; ++i) {
             DVQ_BeoComponent component;
             component.Create(&design);
             variant.IncludeBeoComponent(component);
         }
         // The variant is captured as a copy, because the local one is gone when the work runs.
         // The lambda is mutable since a captured copy would otherwise be const, and
         // ExcludeBeoComponent changes the variant.
         return [&design, variant]() mutable {
             DVQ_AssemblyVariantCompLink link;
             std::vector<DVQ_BeoComponent> components = All<DVQ_BeoComponent>(design);
             for (const DVQ_BeoComponent& component : components)
                 EXPECT_TRUE(variant.GetBeoComponentLink(component, &link));
             // Goes backwards through the components. If links were searched from the front in
             // their order of creation, each step would pass all that remain, and the costs would
             // grow with the square of the count.
             for (auto component = components.rbegin(); component != components.rend(); ++component)
                 variant.ExcludeBeoComponent(*component);
             EXPECT_EQ(0, variant.GetBeoComponentCount());
         };
     }},
    {"objects of one name that the host has made, saved",
     [](Design& design, int count) -> std::function<void()> {
         MakeFindings(design, count);
         // Saves twice, first the changes alone and then everything. The temporary tree lives
         // until the end of its statement, so its root stays valid for the whole of a save.
         return [&design] {
             for (const bool areChanges : {true, false})
                 design.Save(SCL::cStorageTree().GetRoot(), areChanges);
         };
     }},
    {"objects of one name that the host has made, taken away by a client",
     [](Design& design, int count) -> std::function<void()> {
         MakeFindings(design, count);
         return [&design, count] {
             for (int i = 0; i < count; ++i)
                 EXPECT_EQ(0, design.OnDeleteObject(Uid<DVQ_GoHazardData>(i)));
             design.OnEndLoad();
         };
     }},
    {"findings that come again after their attributes were renamed",
     [](Design& design, int count) -> std::function<void()> {
         // Runs twice with the same UIDs: once here as preparation and once as the timed work. In
         // between, every attribute is renamed, so the second run meets findings whose attributes
         // no longer have the names they came with.
         const auto verify = [&design, count] {
             const Call gap = Calling(&DVQ_InputInterface::OnSetAttributeString,
                                      DVQ_GoHazardData::Facts.CodeOf("HazardFormatString"), "<V><Gap value='1'/></V>");
             for (int i = 0; i < count; ++i)
                 design.Receive({Uid<DVQ_GoHazardData>(i), {Parent(Uid<DVQ_GoHazardType>(1)), gap}});
         };
         verify();
         for (DVQ_GoAttribute& attribute : All<DVQ_GoAttribute>(design))
             attribute.SetName("Distance");
         return verify;
     }},
    {"deletions taken back",
     [](Design& design, int count) -> std::function<void()> {
         // Paths are kept as strings of their own, because the objects they were read from are
         // deleted before the work uses them.
         std::vector<std::pair<const char*, std::string>> paths;
         SendComponents(design, count);
         for (const DVQ_BeoPin& pin : All<DVQ_BeoPin>(design)) // another one of the name has a number behind it
             paths.emplace_back("BeoPin", pin.GetName());
         // The path of an attribute is its name, then the type and the name of its parent,
         // separated by line breaks. For component 3 that is Value, BeoComponent and C3.
         for (int i = 0; i < count; ++i)
             paths.emplace_back("GoAttribute", "Value\nBeoComponent\nC" + std::to_string(i));
         DeleteAll<DVQ_GoAttribute>(design);
         DeleteAll<DVQ_BeoPin>(design);
         // The last argument, false, takes a registered deletion back. After all paths are done,
         // neither type may have a deletion left, which shows that each path met the object it was
         // meant for.
         return [&design, paths] {
             for (const auto& [type, path] : paths)
                 design.RegisterDeletion(type, path.c_str(), false);
             EXPECT_FALSE(design.HasRegisteredDeletions("BeoPin") || design.HasRegisteredDeletions("GoAttribute"));
         };
     }},
    {"deletions taken back before their objects are there",
     [](Design& design, int count) -> std::function<void()> {
         // Carries the deletions from one design to the other. The former design ends with its
         // block, so what the second one knows of them comes from this tree.
         const SCL::cStorageTree decisions;
         {
             Design former;
             SendComponents(former, count);
             DeleteAll<DVQ_BeoComponent>(former);
             former.Save(decisions.GetRoot(), true);
         }
         // The design has no components yet, so the loaded deletions have to wait for them.
         design.Load(decisions.GetRoot());
         return [&design, count] {
             for (int i = 0; i < count; ++i)
                 design.RegisterDeletion("BeoComponent", ("C" + std::to_string(i)).c_str(), false);
             // The components arrive after their deletions were taken back. A single deletion left
             // over would make the count below fall short.
             SendComponents(design, count);
             design.OnEndLoad();
             EXPECT_EQ(count, design.GetCount(&Design::DBUID_BeoComponent));
         };
     }},
    {"sets of a client that hold a pin, taken away after a user has put it into another one",
     [](Design& design, int count) -> std::function<void()> {
         const DVQ_UID pin = Uid<DVQ_CsoPin>(1);
         design.Receive({pin, {Name("U1.5")}});
         // All the client's sets share the one pin, so anything done for every set of that pin at
         // each removal would show as quadratic costs.
         for (int i = 0; i < count; ++i)
             design.Receive({Uid<DVQ_CsoPinSet>(i), {Name("S" + std::to_string(i)), Child(pin)}});
         DVQ_CsoPinSet own;
         own.Create(&design);
         auto decided = design.Get<DVQ_CsoPin>(1);
         // The user's own set keeps the pin in use while the client's sets go one by one.
         own.IncludeCsoPin(decided);
         return [&design, count] {
             for (int i = 0; i < count; ++i)
                 design.OnDeleteObject(Uid<DVQ_CsoPinSet>(i));
         };
     }},
    {"the end of a load after many deletions",
     [](Design& design, int count) -> std::function<void()> {
         // Each board net has a physical net of the same name, which is the one member of an
         // electrical net. For i = 3 the names are N3, N3 and EN3.
         for (int i = 0; i < count; ++i) {
             const std::string name = "N" + std::to_string(i);
             design.Receive({Uid<DVQ_BeoNet>(i), {Name(name)}});
             design.Receive({Uid<DVQ_CsoPhyNet>(i), {Name(name)}});
             design.Receive({Uid<DVQ_CsoElecNet>(i), {Name("E" + name), Child(Uid<DVQ_CsoPhyNet>(i))}});
         }
         const DVQ_Geometry box = DVQ_Geometry().SetLayer(1).Add(DVQ_Polyline::Box({0, 0}, {1000000, 1000000}));
         design.ReceiveLayer(1, 1);
         design.Receive({{1, 2029}, {Name("Top")}});
         design.Receive({Uid<DVQ_BeoCell>(1), {Name("SO8")}});
         design.Receive({Uid<DVQ_BeoCellPlacementOutline>(1), {Parent(Uid<DVQ_BeoCell>(1)), Shape(box)}});
         SendComponents(design, count);
         // The components were sent without a cell. This second update adds the shared cell to
         // each, and an outline of its own.
         for (int i = 0; i < count; ++i) {
             design.Receive({Uid<DVQ_BeoComponent>(i), {Parent(Uid<DVQ_BeoCell>(1))}});
             design.Receive({Uid<DVQ_BeoPlacementOutline>(i), {Parent(Uid<DVQ_BeoComponent>(i)), Shape(box)}});
         }
         // This first end of a load makes one ElecNet and one CompGeometryGroup for each i. The
         // two counts are checked because the timed part would have no deletions to respect if
         // none had been made.
         design.OnEndLoad();
         EXPECT_EQ(count, design.GetCount(&Design::DBUID_ElecNet));
         EXPECT_EQ(count, design.GetCount(&Design::DBUID_CompGeometryGroup));
         DeleteAll<DVQ_ElecNet>(design);
         DeleteAll<DVQ_CompGeometryGroup>(design);
         return [&design] {
             // The work is the second end of the load. It must not bring the deleted objects back,
             // although the nets and outlines they came from are still there.
             design.OnEndLoad();
             EXPECT_EQ(0, design.GetCount(&Design::DBUID_ElecNet));
             EXPECT_EQ(0, design.GetCount(&Design::DBUID_CompGeometryGroup));
         };
     }},
};

// Adds two figures of glibc, because uordblks leaves out the large blocks that were mapped
// separately, and hblkhd counts just those.
std::size_t AllocatedBytes()
{
    const auto heap = mallinfo2();
    return heap.uordblks + heap.hblkhd;
}

} // namespace

TEST(Costs, GrowInProportion)
{
    for (const auto& [what, prepare] : Cases) {
        const auto timeOfEach = [prepare](int objects) {
            // Small counts are repeated to get a time worth measuring: 50 objects are timed in 40
            // designs, 2,000 objects in all. For 16,000 the integer division gives 0, and max
            // makes it one design.
            const int designs = std::max(1, 2'000 / objects);
            double time = 0;
            for (int i = 0; i < designs; ++i) {
                Design design;
                // The argument is evaluated before TimeOf is entered, so the preparation isn't
                // timed. The design outlives the returned work, which refers to it.
                time += TimeOf(prepare(design, objects));
            }
            return time / designs / objects;
        };
        // Compares times per object. Quadratic work would take about 320 times as long for each of
        // 16,000 objects as for each of 50.
        EXPECT_TRUE(IsAsFast(timeOfEach, 16'000, 50)) << what;
    }
}

// A decision that waits has to know which UIDs there were, and most of them stay.
TEST(Costs, OfDecisionsThatWaitDontGrowWithTheDesign)
{
    constexpr int nets = 20'000;
    Design design;
    design.SetLastingUIDs(true);
    for (int i = 0; i < nets; ++i)
        design.Receive({Uid<DVQ_BeoNet>(3 * i), {Name("N" + std::to_string(i))}});
    // The user's change makes a decision on a net that then goes away, so the decision has to wait
    // for it. Every round uses another net.
    const auto takeAwayDecided = [&](int first, int end) {
        for (int i = first; i < end; ++i) {
            design.Get<DVQ_BeoNet>(3 * i).SetSensitive(1);
            design.OnDeleteObject(Uid<DVQ_BeoNet>(3 * i));
            design.OnEndLoad();
        }
        return AllocatedBytes();
    };
    // The first five rounds let one-time allocations happen before the measurement.
    const std::size_t before = takeAwayDecided(0, 5);
    // Allows 400,000 bytes for 25 rounds. Even one byte per net and round would come to 500,000
    // and fail.
    EXPECT_LT(takeAwayDecided(5, 30), before + 20 * nets);
}

TEST(Costs, OfWhatGoesAgainDontAddUp)
{
    // Each round takes fresh UIDs, such as 300 to 399 for time 3, so leftovers of earlier rounds
    // can't be reused and would add up.
    constexpr int objects = 100; // each time
    const struct {
        const char* what;
        void (*play)(Design& design, int time);
    } cases[] = {
        {"commands that the host deletes",
         [](Design& design, int time) {
             const DVQ_UID command = Uid<DVQ_CoSelect>(time);
             for (int i = 0; i < objects; ++i)
                 design.Receive({Uid<DVQ_GoObjectReference>(objects * time + i), {Parent(command)}});
             DeleteAll<DVQ_GoObjectReference>(design);
             DeleteAll<DVQ_CoSelect>(design);
         }},
        {"findings that a client takes away after they were saved",
         [](Design& design, int time) {
             const int first = objects * time;
             for (int i = first; i < first + objects; ++i)
                 design.Receive({Uid<DVQ_GoHazardData>(i), {Name("Gap " + std::to_string(i))}});
             design.Save(SCL::cStorageTree().GetRoot(), false);
             for (int i = first; i < first + objects; ++i)
                 design.OnDeleteObject(Uid<DVQ_GoHazardData>(i));
             design.OnEndLoad();
         }},
    };
    for (const auto& [what, play] : cases) {
        Design design;
        const auto playUntil = [&, play = play](int first, int end) {
            for (int time = first; time < end; ++time)
                play(design, time);
            return AllocatedBytes();
        };
        // One design lives through all 250 rounds, and the first 50 let its memory settle. The
        // other 200 handle 20,000 objects and may add less than 60,000 bytes, so keeping a single
        // 8-byte pointer for each would already fail.
        const std::size_t before = playUntil(0, 50);
        EXPECT_LT(playUntil(50, 250), before + 200 * objects * 3) << what; // bytes, and what the heap keeps ready
    }
}
