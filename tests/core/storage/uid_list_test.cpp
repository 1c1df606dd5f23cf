/*
 * Checks a UIDList, and another made from its text, against a std::set which random insertions and
 * removals change over twelve rounds, asking both lists for every number from 0 to 99.
 */
#include "core/storage/uid_list.h"

#include <gtest/gtest.h>
#include <random>
#include <set>

using sdb::UIDList;

TEST(UIDLists, TellWhatTheyHoldAlsoOnceWritten)
{
    std::mt19937 random(1 + GTEST_FLAG_GET(random_seed));
    std::set<std::int64_t> uids;
    for (int time = 0; time < 12; ++time) {
        for (int i = 0; i < 20; ++i)
            if (const std::int64_t uid = random() % 100; !uids.insert(uid).second)
                uids.erase(uid);
        const UIDList list(std::vector(uids.begin(), uids.end())), again(list.Text());
        for (std::int64_t uid = 0; uid < 100; ++uid)
            ASSERT_TRUE(list.Holds(uid) == uids.contains(uid) && again.Holds(uid) == uids.contains(uid)) << uid;
    }
}
