/*
 * The index asks an object for its present name when it looks one up, so an entry whose object was
 * renamed counts as free.
 */
#include "platform/core/name_index.h"

#include <gtest/gtest.h>
#include <string>

using namespace qor_ns;

namespace {

std::string_view Itself(const std::string& thing)
{
    return thing;
}

} // namespace

TEST(NameIndex, KeepsOneEntryForANameWhoeverBoreIt)
{
    NameIndex<std::string, Itself> index;
    std::string first = "R1", second = "R1", third = "R1";
    index.Put("R1", first);
    index.PutUnlessBorne("R1", second);
    EXPECT_EQ(&first, index.Find("R1"));
    index.Put("R1", second);
    EXPECT_EQ(&second, index.Find("R1"));

    // The index isn't told of the new name: its entry for R1 is now stale and is taken over by
    // third.
    second = "R2";
    EXPECT_EQ(nullptr, index.Find("R1"));
    index.PutUnlessBorne("R1", third);
    EXPECT_EQ(&third, index.Find("R1"));
    EXPECT_EQ(1U, index.Count());
}
