/*
 * Checks that SCC_Map keeps the order of its entries and the addresses of their values while it
 * grows.
 */
#include "platform/utility/map.h"

#include <gtest/gtest.h>
#include <string>

using namespace qor_ns;

namespace {

TEST(Map, IsWalkedInTheOrderOfFirstInsertion)
{
    SCC_Map<std::string, int> map;
    // Held across 1002 further insertions, which mustn't move the value.
    int& first = map["b"];
    for (const char* key : {"c", "a", "b", "a"})
        ++map[key];
    for (int i = 0; i < 1000; ++i)
        map[std::to_string(i)] = i;
    EXPECT_EQ(1, first);
    std::string walked;
    for (const auto& [key, count] : map)
        if (key > "9999")
            walked += key + std::to_string(count);
    EXPECT_EQ("b1c1a2", walked);
    EXPECT_EQ(1003u, map.size());
}

} // namespace
