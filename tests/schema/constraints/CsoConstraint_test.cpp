/*
 * Checks which constraints are deleted along with the net that owns them.
 */
#include "schema/constraints/CsoAttribute.h"
#include "schema/constraints/CsoConstraint.h"
#include "schema/constraints/CsoElecNet.h"
#include "tests/schema/client.h"

using namespace client;

TEST(Constraint, GoesWithItsOwnerUnlessAClientHasSentIt)
{
    Design design;
    design.Receive({Uid<DVQ_CsoConstraint>(1), {Name("MinLength"), Parent(Uid<DVQ_CsoElecNet>(1))}});
    DVQ_CsoConstraint own;
    own.Create(&design);
    own.SetName("MaxLength");
    design.Get<DVQ_CsoElecNet>(1).IncludeCsoConstraint(own);
    DVQ_CsoAttribute remark;
    remark.Create(&design);
    // Hangs below the local constraint, so its deletion shows that the removal goes down more than
    // one level.
    own.IncludeCsoAttribute(remark);

    EXPECT_EQ(0, design.OnDeleteObject(Uid<DVQ_CsoElecNet>(1)));
    EXPECT_FALSE(own.IsValid() || remark.IsValid());
    // It has the same owner, but it was received and not created here.
    EXPECT_TRUE(design.Get<DVQ_CsoConstraint>(1).IsValid());
}
