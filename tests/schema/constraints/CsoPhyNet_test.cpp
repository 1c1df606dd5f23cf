/*
 * Checks that a net tells a supply voltage of 0 that was sent from one that never came.
 */
#include "schema/constraints/CsoPhyNet.h"
#include "tests/schema/client.h"

#include <tuple>

using namespace client;

TEST(ConstraintNet, KnowsWhetherASupplyVoltageWasSent)
{
    const auto number = [](std::int16_t code, double value) {
        return Calling(&DVQ_InputInterface::OnSetAttributeDouble, code, value);
    };
    // Both the code and the call must fit: 3297 is another code, and 3296 sent as a long does not
    // count.
    const std::tuple<Call, bool, double> cases[] = {{number(3296, 3.3), true, 3.3},
                                                    {number(3296, 0), true, 0},
                                                    {number(3297, 1), false, 0},
                                                    {Long(3296, 5), false, 0}};
    Design design;
    for (std::int64_t id = 0; const auto& [call, isProvided, voltage] : cases) {
        // A new net for each case, so that no earlier voltage carries over.
        design.Receive({Uid<DVQ_CsoPhyNet>(++id), {call}});
        EXPECT_EQ(isProvided, design.Get<DVQ_CsoPhyNet>(id).IsSupplyVoltageProvided()) << id;
        EXPECT_EQ(voltage, design.Get<DVQ_CsoPhyNet>(id).GetSupplyVoltage()) << id;
    }
    EXPECT_EQ(2, design.OnSetAttributeDouble(3296, 1));
}
