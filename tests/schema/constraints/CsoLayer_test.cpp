/*
 * Checks that a received layer height is divided by ten, 254 becoming 25.4, while the gap is
 * stored as sent.
 */
#include "schema/constraints/CsoLayer.h"
#include "tests/schema/client.h"

using namespace client;

TEST(ConstraintLayer, ScalesItsHeightAndNothingElse)
{
    Design design;
    design.OnAddObject(Uid<DVQ_CsoLayer>(1));
    EXPECT_EQ(0, design.OnSetAttributeDouble(3082, 254));
    EXPECT_EQ(0, design.OnSetAttributeDouble(3081, 254));
    design.OnEndObjectUpdate();
    // Refused after the end of the update, so the height stays.
    EXPECT_EQ(2, design.OnSetAttributeDouble(3082, 1));

    EXPECT_EQ(25.4, design.Get<DVQ_CsoLayer>(1).GetHeight());
    EXPECT_EQ(254, design.Get<DVQ_CsoLayer>(1).GetGap());
}
