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
#include "schema/constraints/CsoElecNet.h"
#include "schema/constraints/CsoPhyNet.h"
#include "schema/general/GoAttribute.h"
#include "schema/models/CompGeometryGroup.h"
#include "schema/verification/GoHazardData.h"
#include "schema/verification/GoHazardType.h"
#include "tests/core/sessions.h"

#include <ctime>

using namespace client;

namespace {

template <class T> std::vector<T> All(const Design& design)
{
    std::vector<T> all;
    for (T object; object.GetNext(&design);)
        all.push_back(object);
    return all;
}

template <class T> void DeleteAll(const Design& design)
{
    for (T& object : All<T>(design))
        object.Delete();
}

// Prepares so many objects, and answers what is to be done with them.
using Prepare = std::function<void()> (*)(Design& design, int count);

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
         return [&design, variant]() mutable {
             DVQ_AssemblyVariantCompLink link;
             std::vector<DVQ_BeoComponent> components = All<DVQ_BeoComponent>(design);
             for (const DVQ_BeoComponent& component : components)
                 EXPECT_TRUE(variant.GetBeoComponentLink(component, &link));
             for (auto component = components.rbegin(); component != components.rend(); ++component)
                 variant.ExcludeBeoComponent(*component);
             EXPECT_EQ(0, variant.GetBeoComponentCount());
         };
     }},
    {"findings that come again after their attributes were renamed",
     [](Design& design, int count) -> std::function<void()> {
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
};

std::clock_t TimeOf(const Prepare prepare, int designs, int objectsInEach)
{
    std::clock_t time = 0;
    for (int i = 0; i < designs; ++i) {
        Design design;
        const std::function<void()> work = prepare(design, objectsInEach);
        const std::clock_t start = std::clock();
        work();
        time += std::clock() - start;
    }
    return time;
}

} // namespace

TEST(Costs, GrowInProportion)
{
    constexpr int designs = 256, objects = 64;
    for (const auto& [what, prepare] : Cases)
        EXPECT_LT(TimeOf(prepare, 1, designs * objects), 10 * TimeOf(prepare, designs, objects)) << what;
}
