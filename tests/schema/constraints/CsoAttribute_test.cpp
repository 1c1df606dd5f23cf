/*
 * Checks that the design and the standard loader store the same string code, 3000, in different
 * properties of a constraint attribute.
 */
#include "schema/constraints/CsoAttribute.h"
#include "tests/schema/client.h"

using namespace client;

TEST(ConstraintAttribute, TakesWhatIsSentAsLudNameForItsName)
{
    Design design;
    design.OnAddObject(Uid<DVQ_CsoAttribute>(1));
    EXPECT_EQ(3000, DVQ_CsoAttribute::Facts.CodeOf("Name"));
    EXPECT_EQ("  Name -> 'W'\n  Value -> '5'\n", LogOf([&] {
                  EXPECT_EQ(0, design.OnSetAttributeString(3000, "W"));
                  EXPECT_EQ(0, design.OnSetAttributeString(3223, "5"));
                  // An unknown code is accepted with 0 but changes and logs nothing.
                  EXPECT_EQ(0, design.OnSetAttributeString(53, "not its code"));
              }));
    design.OnEndObjectUpdate();
    // Once the update has ended no object is open, so the call returns 2 and the name stays W.
    EXPECT_EQ("", LogOf([&] { EXPECT_EQ(2, design.OnSetAttributeString(3000, "too late")); }));

    const auto attribute = design.Get<DVQ_CsoAttribute>(1);
    EXPECT_EQ("W", attribute.GetName());
    EXPECT_EQ("5", attribute.GetValue());
    EXPECT_EQ("", attribute.GetLudName());
}

TEST(ConstraintAttribute, IsReceivedOtherwiseByTheStandardLoader)
{
    Design design;
    // The test owns this loader, which is declared after the design and so destroyed before it.
    const std::unique_ptr<DVQ_InputInterface> standard(SDB_CsoAttribute::GetDVQLoader(&design));
    standard->OnAddObject(Uid<DVQ_CsoAttribute>(1));
    EXPECT_EQ("  LudName -> 'W'\n", LogOf([&] { standard->OnSetAttributeString(3000, "W"); }));
    EXPECT_EQ("", design.Get<DVQ_CsoAttribute>(1).GetName());
}
