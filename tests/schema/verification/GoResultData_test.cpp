/*
 * Checks that a result goes over to the client that added it last, and that its text becomes
 * attributes.
 */
#include "tests/schema/verification/findings.h"

using namespace findings;

TEST(GoResultData, BelongsToTheClientThatAddedItLast)
{
    Design design;
    // Adding the object for the first time answers 0, adding it again 2. The client changes all
    // the same, even back to 0.
    for (const auto& [client, answer] : {std::pair{7, 0}, {8, 2}, {0, 2}}) {
        design.OnStartTransaction(std::uint16_t(client));
        EXPECT_EQ(answer, design.OnAddObject(Uid<DVQ_GoResultData>(1)));
        EXPECT_EQ(client, design.Get<DVQ_GoResultData>(1).GetSdvqClientId());
    }
}

TEST(GoResultData, MakesAttributesAlsoOfTheItemsThatAViolationKnows)
{
    Design design;
    design.Receive({Uid<DVQ_GoResultData>(1),
                    {Parent(Uid<DVQ_GoResultType>(1)),
                     Items(Results::TextCode, "<Description value='d'/><Severity value='Warning'/>")}});
    EXPECT_EQ("Description=d Severity=Warning", AttributesOf(design.Get<DVQ_GoResultData>(1)));
}
