/*
 * Compares the small value types with plain numbers, and object ids with each other; two ids are
 * equal only if both id and type agree.
 */
#include "platform/exchange/input.h"

#include <gtest/gtest.h>

namespace {

TEST(ExchangeValues, ActLikeTheNumbersThatTheyHold)
{
    const DVQ_Measure length(15);
    EXPECT_EQ(15, length);
    EXPECT_EQ(DVQ_Measure(15), length);
    EXPECT_LT(length, DVQ_Measure(16));
    EXPECT_EQ(30, 2 * length);
    EXPECT_EQ(2.5, DVQ_DMeasure(25) / 10);
    EXPECT_EQ(0, DVQ_Angle());
}

TEST(ExchangeValues, StandForNoObjectByDefault)
{
    const DVQ_UID none;
    EXPECT_EQ(-1, none.id);
    // A type of -1 reads as 0xFFFF in 16 bits without a sign.
    EXPECT_EQ(0xFFFF, std::uint16_t(none.type));
    EXPECT_EQ(none, DVQ_UID(-1, -1));
    EXPECT_NE(DVQ_UID(5, 2039), DVQ_UID(5, 2032));
    EXPECT_NE(DVQ_UID(5, 2039), DVQ_UID(6, 2039));
}

} // namespace
