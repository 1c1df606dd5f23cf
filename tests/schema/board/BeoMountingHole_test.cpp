/*
 * Sends a mounting hole with two pads, a drill and a component, and checks that hole and component
 * both cover just what the pads cover.
 */
#include "schema/board/BeoComponent.h"
#include "schema/board/BeoMountingHole.h"
#include "tests/schema/board/outlines.h"

using namespace client;
using namespace outlines;

TEST(BeoMountingHole, CoversWhatItsPadsCover)
{
    constexpr DVQ_UID hole(1, 2031), top(1, 2036), bottom(2, 2036), drill(1, 2026);
    Design design;
    design.Receive({hole, {Name("H1"), LineOn(1, {-99, 0}, {0, 0}), Child(top), Child(drill), Parent({1, 2013})}});
    design.Receive({top, {LineOn(1, {0, 0}, {5, 1})}});
    design.Receive({bottom, {LineOn(2, {1, -2}, {2, 7}), Parent(hole)}});
    design.Receive({drill, {LineOn(1, {0, 0}, {99, 0})}});

    qor_ns::SYS_Box ofHole, ofComponent;
    design.Get<DVQ_BeoMountingHole>(1).GetExtents(&ofHole);
    design.Get<DVQ_BeoComponent>(1).GetExtents(&ofComponent);
    // The pads' lines reach from 0 to 5 in x and from -2 to 7 in y. The -99 of the hole's own line
    // and the 99 of the drill must not widen that.
    EXPECT_EQ((qor_ns::SYS_Box{0, -2, 5, 7}), ofHole);
    EXPECT_EQ(ofHole, ofComponent);
    EXPECT_EQ("", design.Get<DVQ_BeoMountingHole>(1).GetName());
}
