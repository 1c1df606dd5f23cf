#include "core/exchange_database.h"
#include "schema/verification/GoHazardData.h"
#include "schema/verification/ViolationID.h"

#include <gtest/gtest.h>

TEST(GoHazardData, KeepsWhatReviewersSayWithItsIdentity)
{
    DVQ_Database design(qor_ns::SDBAIF::CreateDatabase().get());
    DVQ_GoHazardData violation;
    DVQ_ViolationID identity;
    EXPECT_EQ(EErrorSeverityType::Error, violation.GetSeverity());
    violation.Create(&design);
    identity.Create(&design);

    violation.SetNotes("own");
    violation.SetStatus(EErrorStatus::Ignored);
    violation.SetSeverity(EErrorSeverityType::Warning);
    identity.IncludeGoHazardData(violation);
    EXPECT_EQ("", violation.GetNotes());
    EXPECT_EQ(EErrorStatus::Unknown, violation.GetStatus());
    EXPECT_EQ(EErrorSeverityType::Error, violation.GetSeverity());

    violation.SetNotes("shared");
    violation.SetStatus(EErrorStatus::Approved);
    violation.SetSeverity(EErrorSeverityType::Information);
    EXPECT_EQ("shared", identity.GetNotes());
    EXPECT_EQ(EErrorStatus::Approved, identity.GetStatus());
    EXPECT_EQ(EErrorSeverityType::Information, identity.GetSeverity());

    identity.ExcludeGoHazardData(violation);
    EXPECT_EQ("own", violation.GetNotes());
    EXPECT_EQ(EErrorStatus::Ignored, violation.GetStatus());
    EXPECT_EQ(EErrorSeverityType::Warning, violation.GetSeverity());
}
