/*
 * Checks the order that _tcsnumcmp gives to names, first against a list written in the expected
 * order, then for consistency over all pairs of many short names.
 */
#include "platform/utility/name_compare.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <iterator>
#include <sstream>
#include <string>
#include <vector>

using namespace qor_ns;

namespace {

TEST(NameCompare, CountsRunsOfDigitsByTheirValue)
{
    // Equal values are told apart by their leading zeros, but only after the rest: 2A01 comes
    // before 02A1. The two long numbers exceed 64 bits and differ in the last digit alone.
    std::istringstream text("- 0 00 1 01 2 2A1 2A01 02A1 10 99999999999999999999999998 99999999999999999999999999 "
                            "A A1B2 A1B10 A2 A10 A\xE9 a");
    const std::vector<std::string> ordered(std::istream_iterator<std::string>(text), {});
    for (const std::string& a : ordered)
        for (const std::string& b : ordered)
            EXPECT_EQ(&a < &b, _tcsnumcmp(a, b) < 0) << a << " and " << b;
}

// A sort relies on this. It is tried with all short names over a few characters.
TEST(NameCompare, IsATotalOrder)
{
    std::vector<std::string> names = {""};
    // The list grows while it is read, so names come in order of length and the loop ends at the
    // first with four characters.
    for (std::size_t i = 0; names[i].size() < 4; ++i)
        for (const char c : {'0', '1', '2', '!', 'A'})
            names.push_back(names[i] + c);
    std::sort(names.begin(), names.end(), [](const auto& a, const auto& b) { return _tcsnumcmp(a, b) < 0; });
    for (std::size_t i = 0; i < names.size(); ++i)
        for (std::size_t j = 0; j < names.size(); ++j) {
            const int order = _tcsnumcmp(names[i], names[j]);
            // Sorting alone wouldn't reveal a contradiction; comparing every pair with its places
            // does.
            ASSERT_EQ(i < j, order < 0) << names[i] << " and " << names[j];
            ASSERT_EQ(i == j, order == 0) << names[i] << " and " << names[j];
        }
}

} // namespace
