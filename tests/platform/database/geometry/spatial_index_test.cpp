/*
 * Runs SpatialIndex against a plain list of boxes searched one by one, then pins its rounding and
 * its handling of repeated changes. Remove is given the same box and number as the Insert it
 * undoes. Find is expected to return the numbers in ascending order, including those of boxes that
 * merely touch the area.
 */
#include "platform/database/geometry/spatial_index.h"

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <random>

using namespace qor_ns::SDBAIF;

TEST(SpatialIndex, FindsWhatALinearSearchFinds)
{
    struct Entry {
        Extents box;
        std::uint32_t number;
    };
    std::mt19937 random(1 + GTEST_FLAG_GET(random_seed));
    const auto number = [&random](double from, double to) { return std::uniform_real_distribution(from, to)(random); };
    const auto box = [&number](double size) {
        // Whole corners keep the index's outward rounding from adding hits that the exact
        // comparison below doesn't have.
        const double x = std::round(number(0, 1000)), y = std::round(number(0, 1000));
        return Extents{x, y, x + std::round(number(0, size)), y + std::round(number(0, size))};
    };

    // The more changes between two queries, the likelier the tree is built anew.
    for (const int changes : {1, 10, 3000}) {
        SpatialIndex index;
        std::vector<Entry> entries;
        for (int query = 0; query < 300; ++query) {
            for (int i = 0; i < changes; ++i) {
                // Each change adds 0.55 - 0.45 = 0.1 entries on average, so 300 queries with 3000
                // changes each end near 90000 entries.
                if (entries.empty() || number(0, 1) < 0.55) {
                    entries.push_back({box(50), std::uint32_t(random())});
                    index.Insert(entries.back().box, entries.back().number);
                } else {
                    // Moves a random entry to the end, where its box and number can be handed to
                    // Remove before pop_back destroys them.
                    std::swap(entries[random() % entries.size()], entries.back());
                    index.Remove(entries.back().box, entries.back().number);
                    entries.pop_back();
                }
            }
            const Extents area = box(300);
            std::vector<std::uint32_t> found;
            for (const auto& [box, number] : entries)
                if (box.left <= area.right && area.left <= box.right && box.bottom <= area.top &&
                    area.bottom <= box.top)
                    found.push_back(number);
            std::ranges::sort(found);
            ASSERT_EQ(found, index.Find(area)) << changes << " changes, query " << query;
        }
    }
}

TEST(SpatialIndex, RoundsOutwardsAndReachesAsFarAsCoordinates)
{
    SpatialIndex index;
    index.Insert({0.2, 0.2, 0.4, 0.4}, 1);
    index.Insert({-1066800000, -1066800000, 1066800000, 1066800000}, 2);
    index.Insert({1066799999, 1066799999, 2e9, 2e9}, 3);
    // Box 1 ends at 0.4 and the area starts at 0.6, but both round outwards to 0 and 1 and meet,
    // so Find can return boxes that don't overlap the area.
    EXPECT_EQ(std::vector<std::uint32_t>({1, 2}), index.Find({0.6, 0.6, 0.8, 0.8}));
    EXPECT_EQ(std::vector<std::uint32_t>({2, 3}), index.Find({1066800000, 1066800000, INFINITY, INFINITY}));
    EXPECT_EQ(std::vector<std::uint32_t>({2}), index.Find({-3e9, -3e9, -1066800000, -1066800000}));
}

// A shape that changes its key stays in the same place.
TEST(SpatialIndex, KeepsANumberThatIsTakenOutAndPutBack)
{
    SpatialIndex index;
    const Extents box = {1, 2, 3, 4};
    for (int i = 0; i < 5000; ++i) {
        index.Insert(box, 7);
        index.Remove(box, 7);
    }
    EXPECT_TRUE(index.Find(box).empty());
    index.Insert(box, 7);
    EXPECT_EQ(1, index.Find(box).size());
    index.Remove(box, 7);
    index.Insert(box, 7);
    EXPECT_EQ(std::vector<std::uint32_t>({7}), index.Find(box));
}
