/*
 * Checks that a hole takes its drill size from the diagonal of the extents of its latest shape, in
 * tenths and rounded.
 */
#include "schema/board/BeoHole.h"
#include "tests/schema/client.h"

#include <climits>

using namespace client;

TEST(BeoHole, HasTheDiagonalOfItsLastGeometryAsDrillSize)
{
    const auto line = DVQ_Polyline::Line({{0, 0}, {1000, 0}});
    // The first box measures 3 by 4 after scaling, which gives 5. A width counts as well: 1000
    // with a pen of 500 makes 150 by 50, so 158. In the last case the sides round to 429,496,730,
    // whose squares don't fit into 32 bits.
    const std::pair<DVQ_Geometry, int> cases[] = {
        {DVQ_Geometry().Add(DVQ_Polyline::Box({-10, 20}, {20, 60})), 5},
        {DVQ_Geometry().Add(DVQ_Polyline::Line({{70, 70}})), 0},
        {DVQ_Geometry().Add(line), 100},
        {DVQ_Geometry().SetWidth(500).Add(line), 158},
        {DVQ_Geometry().Add(DVQ_Polyline::Box({0, 0}, {20, 20})), 3}, // 2.83
        {DVQ_Geometry().Add(DVQ_Polyline::Circle({9000, 0}, 500)), 141},
        {DVQ_Geometry(), 141}, // no extents
        {DVQ_Geometry().Add(DVQ_Polyline::Box({INT_MIN, INT_MIN}, {INT_MAX, INT_MAX})), 607'400'101},
    };
    Design design;
    design.OnAddObject(Uid<DVQ_BeoHole>(1));
    const auto hole = design.Get<DVQ_BeoHole>(1);
    for (const auto& [geometry, size] : cases) {
        const Call send = Shape(geometry);
        EXPECT_EQ("  OnAddGeometry...\n", LogOf([&] { EXPECT_EQ(0, send(design)); }));
        EXPECT_EQ(0, design.OnAddGeometry(nullptr));
        EXPECT_EQ(size, hole.GetDrillSize());
        // A geometry without an outline removes the shape, yet the size of 141 stays.
        EXPECT_EQ(geometry.GetOutline() != nullptr, hole.GetGeometry(nullptr)) << size;
    }
    design.OnEndObjectUpdate();
    // Accepted with 0 but without effect, or the size would be 5 again.
    EXPECT_EQ(0, Shape(cases[0].first)(design));
    EXPECT_EQ(607'400'101, hole.GetDrillSize());
}
