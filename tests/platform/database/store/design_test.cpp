/*
 * Checks the design as the root that numbers keys and holds all objects. The tests cover the
 * numbers shared by all designs, the order in which objects are kept and walked, and the search by
 * UID, at its limits and with long rows. The last one builds designs in several threads at once,
 * where each thread has a design of its own but uses the same keys as the others.
 */
#include "platform/core/event_source.h"
#include "tests/platform/database/design.h"

#include <set>
#include <thread>

namespace qor_ns::SDBAIF {

class Designs : public DesignTest {};

TEST_F(Designs, NumberEachKeyOnceForAll)
{
    const auto other = CreateDatabase();
    // These hold only a key at first. FindID looks for its number, whereas AssignID gives one if
    // there is none yet. Upper and lower case make different keys.
    DBUID same{"Part"}, differs{"part"}, unknown{"Nobody numbers this"};
    EXPECT_TRUE(other->FindID(&same));
    EXPECT_EQ(part.id, same.id);
    EXPECT_TRUE(other->AssignID(&differs));
    EXPECT_NE(part.id, differs.id);
    EXPECT_FALSE(other->FindID(&unknown));
    // A search that fails leaves the id without a number.
    EXPECT_EQ(-1, unknown.id);
    EXPECT_FALSE(other->AssignID(nullptr));

    // Numbers must differ even when cut to 16 bits, also from the two that the set starts with. A
    // failed insert shows a clash.
    std::set<std::int16_t> indexes{WholeObject, std::int16_t(DBUID_Geometry.id)};
    for (int i = 0; i < 3000; ++i)
        EXPECT_TRUE(indexes.insert(std::int16_t(Number(("Key" + std::to_string(i)).c_str()).id)).second);
}

TEST_F(Designs, CreateObjectsOfTypesOnly)
{
    const DBUID unnumbered{"Type"};
    // None of these is a type: no id at all, one without a number, a property, and a built-in one.
    // Each call has to refuse them instead of making a row for them.
    for (const DBUID* id : {static_cast<const DBUID*>(nullptr), &unnumbered, &partName, &DBUID_UID}) {
        std::int64_t uid;
        EXPECT_EQ(nullptr, design->Create(id));
        EXPECT_EQ(nullptr, design->GetChild(id, 0));
        EXPECT_EQ(nullptr, design->EventsOf(id));
        EXPECT_FALSE(design->GetNextUID(id, uid));
        EXPECT_EQ(0, design->GetCount(id));
    }
    iDBObject* const object = AddPart();
    design->Delete();
    EXPECT_EQ(object, design->GetChild(&part, 0)) << "the root itself is no such object";
}

TEST_F(Designs, HoldTheirObjectsInTheOrderOfCreation)
{
    Objects parts;
    for (int i = 0; i < 20'000; ++i)
        parts.push_back(AddPart());
    // Whole pages go, single ones, and all but single ones.
    Objects left;
    // In blocks of 4000, the first and last stay whole, the second goes entirely, the third loses
    // every index divisible by 7, and the fourth keeps just those divisible by 700, five in all
    // from 12600 to 15400.
    for (std::size_t i = 0; i < parts.size(); ++i)
        if (i / 4000 == 1 || (i / 4000 == 2 && i % 7 == 0) || (i / 4000 == 3 && i % 700 != 0))
            parts[i]->Delete();
        else
            left.push_back(parts[i]);
    // Must come last, although there are gaps before it that it could fill.
    left.push_back(AddPart());

    EXPECT_EQ(std::int64_t(left.size()), design->GetCount(&part));
    iDBObject* previous = nullptr;
    // Access by index, steps to both neighbours and IsBefore have to agree on one order. At the
    // first object previous is null, which also checks that nothing comes before it.
    for (std::size_t i = 0; i < left.size(); ++i) {
        iDBObject* const object = design->GetChild(&part, std::int64_t(i));
        ASSERT_EQ(left[i], object);
        ASSERT_EQ(previous, object->GetPrevPeer(&part));
        ASSERT_TRUE(!previous || previous->GetNextPeer(&part) == object);
        ASSERT_TRUE(!previous || previous->IsBefore(&part, object));
        ASSERT_FALSE(previous && object->IsBefore(&part, previous));
        previous = object;
    }
    EXPECT_EQ(nullptr, previous->GetNextPeer(&part));
    EXPECT_EQ(nullptr, design->GetChild(&part, std::int64_t(left.size())));
    EXPECT_EQ(nullptr, design->GetChild(&part, -1));
}

TEST_F(Designs, FindObjectsByUID)
{
    iDBObject* const none = AddPart();
    // Zero, -1 and both limits are UIDs like any other, so none of them may stand for an object
    // without one.
    std::vector<std::int64_t> uids{0, -1, INT64_MIN, INT64_MAX};
    // Odd numbers differ only in their high bits, even ones give 1, 8193, 16385 and so on. Many
    // thus share their low bits, which is hard on a search that goes by these.
    for (int i = 0; i < 1000; ++i)
        uids.push_back(i % 2 ? std::int64_t(i) << 40 : i * 4096 + 1);
    for (const std::int64_t uid : uids)
        EXPECT_TRUE(AddPart()->SetUID(uid));
    // Steps along the parts in the order of creation, which is that of uids. The one without a UID
    // was made first.
    iDBObject* object = none;
    for (const std::int64_t uid : uids) {
        object = object->GetNextPeer(&part);
        ASSERT_EQ(object, design->GetByUID(&part, uid)) << uid;
        ASSERT_EQ(nullptr, design->GetByUID(&pin, uid));
        // Flipping this bit gives a number that isn't in the list, such as 8195 for 8193.
        ASSERT_EQ(nullptr, design->GetByUID(&part, uid ^ 2));
    }
    std::int64_t uid = 7;
    EXPECT_FALSE(none->GetUID(uid));
    // A failed GetUID leaves the variable as it was.
    EXPECT_EQ(7, uid);
    // This is the part with UID 0. The old number must be forgotten along with finding the new
    // one.
    none->GetNextPeer(&part)->SetUID(5);
    EXPECT_EQ(nullptr, design->GetByUID(&part, 0));
    EXPECT_EQ(none->GetNextPeer(&part), design->GetByUID(&part, 5));
}

// A search that walks along the row of UIDs makes this take minutes.
TEST_F(Designs, ExchangeALongRowOfUIDsForAnother)
{
    constexpr std::int64_t count = 400000, other = std::int64_t(1) << 40;
    for (std::int64_t uid = 0; uid < count; ++uid)
        AddPart()->SetUID(uid);
    // Each step first searches in vain just behind the new row, then moves the lowest number of
    // the old row there. One row shrinks from its front while the other grows at its end.
    for (std::int64_t uid = 0; uid < count; ++uid) {
        ASSERT_EQ(nullptr, design->GetByUID(&part, other + uid));
        design->GetByUID(&part, uid)->SetUID(other + uid);
    }
    // A new UID doesn't change the place in the order of creation.
    EXPECT_EQ(design->GetChild(&part, 0), design->GetByUID(&part, other));
}

TEST_F(Designs, GiveFreeUIDs)
{
    // The first number that a design gives by itself, unless an object has it.
    const std::int64_t first = std::int64_t(1) << 62;
    for (const std::int64_t taken : {first + 1, first + 2, first + 5})
        AddPart()->SetUID(taken);
    // Taken numbers are skipped, and a number given once isn't given again, even though no object
    // has taken it here.
    for (const std::int64_t expected : {first, first + 3, first + 4, first + 6}) {
        std::int64_t uid;
        EXPECT_TRUE(design->GetNextUID(&part, uid));
        EXPECT_EQ(expected, uid);
    }
}

TEST_F(Designs, CanBeUsedInSeveralThreadsOneEach)
{
    // All threads number the same keys at the same time, and these numbers are common to all
    // designs.
    const auto build = [] {
        const auto own = CreateDatabase();
        DBUID board{"Board"}, boardName{"Board\nName"}, track{"Track"}, tracks{"Board\nTrack"};
        std::vector<DBUID> values;
        for (DBUID* id : {&board, &boardName, &track, &tracks})
            own->AssignID(id);
        own->DeclareRelation(&tracks, {.parentType = &board, .owned = true});
        for (int i = 0; i < 20; ++i) {
            const std::string key = "Track\nValue" + std::to_string(i);
            own->AssignID(&values.emplace_back(DBUID{key.c_str()}));
        }
        for (int round = 0; round < 3; ++round) {
            iDBObject* const parent = own->Create(&board);
            parent->SetProp(&boardName, "a name that lies in a block of its own");
            for (int i = 0; i < 3000; ++i) {
                iDBObject* const child = own->Create(&track);
                parent->Include(&tracks, child);
                // Spreads up to six of the 20 values over each child. For 2999 the first index is
                // 2999 % 20 = 19, the value that is read back below.
                for (int set = 0; set < 6; ++set)
                    child->SetProp(&values[(i >> set) * (set + 1) % 20], i);
            }
            EXPECT_EQ(parent, own->GetByName(&board, "a name that lies in a block of its own"));
            EXPECT_EQ(3000, own->GetCount(&track));
            int value = 0;
            EXPECT_TRUE(parent->GetChild(&tracks, 2999)->GetProp(&values[2999 % 20], value));
            EXPECT_EQ(2999, value);
            // Takes its 3000 tracks along, as the relation owns them, and leaves the next round an
            // empty design.
            parent->Delete();
            EXPECT_EQ(0, own->GetCount(&track));
        }
    };
    // These threads join when the vector goes, so the test doesn't end before they do.
    std::vector<std::jthread> threads;
    for (int i = 0; i < 4; ++i)
        threads.emplace_back(build);
}

} // namespace qor_ns::SDBAIF
