#include "core/storage/uid_list.h"

#include <gtest/gtest.h>
#include <map>
#include <random>
#include <set>

using sdb::UIDList;

// Each was whole when it was the latest, and lists in between come and go.
TEST(UIDLists, TellWhatTheyHoldWhateverTheyLeanOn)
{
    std::mt19937 random(1 + GTEST_FLAG_GET(random_seed));
    std::set<std::int64_t> uids;
    std::map<std::shared_ptr<UIDList>, std::set<std::int64_t>> lists;
    for (std::shared_ptr<UIDList> latest; lists.size() < 12;) {
        for (int i = 0; i < 20; ++i)
            if (const std::int64_t uid = random() % 100; !uids.insert(uid).second)
                uids.erase(uid);
        const auto made = std::make_shared<UIDList>(std::vector(uids.begin(), uids.end()));
        if (latest)
            latest->LeanOn(made);
        latest = made;
        lists[made] = uids;
        if (random() % 3 == 0)
            lists.erase(std::next(lists.begin(), std::int64_t(random() % lists.size())));
        for (const auto& [list, held] : lists) {
            list->CloseUp();
            EXPECT_EQ(UIDList(std::vector(held.begin(), held.end())).Text(), list->Text());
            const UIDList again(list->Text());
            for (std::int64_t uid = 0; uid < 100; ++uid)
                ASSERT_TRUE(list->Holds(uid) == held.contains(uid) && again.Holds(uid) == held.contains(uid)) << uid;
        }
    }
}
