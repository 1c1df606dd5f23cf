/*
 * Writes property values of six kinds to parts with SetProp and reads them back with GetProp.
 * Properties makes the ids, and Write and ExpectValue turn a variant into the typed call that its
 * current kind needs. A write answers 1 if the value changed, 0 if it was there already and a
 * negative number if it is refused. A read that finds nothing answers false and leaves its target
 * as it was. The last two tests compare random writes with a map and weigh the memory that set
 * values take.
 */
#include "tests/platform/database/design.h"

#include <fstream>
#include <map>
#include <numeric>
#include <random>
#include <unistd.h>
#include <variant>

namespace qor_ns::SDBAIF {

namespace {

using Value = std::variant<bool, std::int16_t, std::int32_t, std::int64_t, double, SYS_String>;

class Values : public DesignTest {
protected:
    // Many properties of the parts.
    std::vector<DBUID> Properties(int count)
    {
        std::vector<DBUID> ids;
        // The counter makes the names differ, so that no two ids of one call stand for the same
        // property.
        for (int i = 0; i < count; ++i)
            ids.push_back(Number(("Part\nValue" + std::to_string(i)).c_str()));
        return ids;
    }
};

// The visit calls the SetProp overload for the very type in the variant, so an int16_t isn't
// widened to an int32_t on its way.
int Write(iDBObject* object, const DBUID& id, const Value& value, int index = 0)
{
    return std::visit([&](const auto& plain) { return object->SetProp(&id, plain, index); }, value);
}

// Reads into a variable of exactly the expected type, so a value kept as another kind fails here.
// A failed ASSERT leaves only the lambda, and the calling test goes on.
void ExpectValue(const Value& expected, const iDBObject* object, const DBUID& id, int index = 0)
{
    std::visit(
        [&](const auto& plain) {
            std::decay_t<decltype(plain)> read{};
            ASSERT_TRUE(object->GetProp(&id, read, index)) << id.id << ' ' << index;
            ASSERT_EQ(plain, read) << id.id << ' ' << index;
        },
        expected);
}

} // namespace

TEST_F(Values, AnswerWhatWasWrittenAndWhetherItChanged)
{
    // The first values include false, -0.0 and an empty text, so writing such a value where none
    // was set must still count as a change.
    const Value ends[][2] = {
        {false, true},
        {std::int16_t(-32768), std::int16_t(32767)},
        {INT32_MIN, INT32_MAX},
        {INT64_MIN, INT64_MAX},
        {-0.0, 1e300},
        {SYS_String(), SYS_String("eleven char")},
        {SYS_String("twelve chars"), SYS_String(std::string(300, 'x'))},
    };
    const std::vector<DBUID> ids = Properties(int(std::size(ends)));
    iDBObject* const object = AddPart();
    for (const int index : {0, 1, 9}) {
        auto id = ids.begin();
        for (const auto& [first, second] : ends) {
            // Coming back to the first value shows that a change is judged against the current
            // value: each of the three writes answers 1, and each repetition 0.
            for (const Value& value : {first, second, first}) {
                EXPECT_EQ(1, Write(object, *id, value, index));
                EXPECT_EQ(0, Write(object, *id, value, index));
                ExpectValue(value, object, *id, index);
            }
            ++id;
        }
    }
}

TEST_F(Values, AreLeftAloneByWhoAsksForOthers)
{
    iDBObject* const object = AddPart();
    const DBUID number = Number("Part\nNumber"), unnumbered{"Part\nUnnumbered"};
    // This first write makes the property one of int32_t values, on which the refusals below rest.
    object->SetProp(&number, 5);

    double real = 1.5;
    SYS_String text = "as it was";
    std::int32_t whole = 7;
    EXPECT_FALSE(object->GetProp(&number, real));
    EXPECT_FALSE(object->GetProp(&number, text));
    EXPECT_GT(0, object->SetProp(&number, 2.5));
    EXPECT_GT(0, object->SetProp(&number, "text"));
    iDBObject* const other = AddPart();
    // The other part never had a value, yet it refuses a double too: the kind belongs to the
    // property, not to the object.
    EXPECT_GT(0, other->SetProp(&number, 2.5));
    EXPECT_FALSE(other->GetProp(&number, whole));
    // The cast gives the list its element type, which couldn't be deduced with a bare nullptr in
    // it.
    for (const DBUID* id : {static_cast<const DBUID*>(nullptr), &unnumbered, &DBUID_UID, &DBUID_Geometry}) {
        EXPECT_FALSE(object->GetProp(id, whole));
        EXPECT_GT(0, object->SetProp(id, 1));
        EXPECT_GT(0, object->SetProp(id, std::int64_t(1)));
        EXPECT_GT(0, object->SetProp(id, "text"));
    }
    for (const int index : {-1, 1, 1 << 20}) {
        EXPECT_FALSE(object->GetProp(&number, whole, index));
        // Index 1 is free and takes the value; the negative and the huge index don't.
        EXPECT_EQ(index == 1, object->SetProp(&number, 1, index) > 0);
    }
    EXPECT_EQ(1.5, real);
    EXPECT_EQ("as it was", text);
    EXPECT_EQ(7, whole);
    ExpectValue(5, object, number);
}

// Objects outgrow their places, and objects with ever new sets of values can't share what they know of them.
TEST_F(Values, CanBeManyAndComeInAnyOrder)
{
    const std::vector<DBUID> ids = Properties(300);
    // The same random_seed flag repeats the same writes, so a failure can be reproduced.
    std::mt19937 random(1 + GTEST_FLAG_GET(random_seed));
    for (int round = 0; round < 20; ++round) {
        std::map<std::pair<int, int>, Value> model;
        iDBObject* const object = AddPart();
        for (int step = 0; step < 1500; ++step) {
            const int id = int(random() % ids.size());
            // Three quarters of the writes go to index 0, the others are spread over 0 to 1999.
            const int index = random() % 4 ? 0 : int(random() % 2000);
            Value value = std::int32_t(random());
            // The id decides the kind, since a property takes only one: id 7 gives 7 % 3 = 1 and
            // so is a double in every round.
            if (id % 3 == 1)
                value = double(random());
            else if (id % 3 == 2)
                value = SYS_String(std::string(random() % 30, char('a' + step % 26)));
            // 0 is allowed, as chance may write the same value twice.
            ASSERT_LE(0, Write(object, ids[id], value, index));
            model[{id, index}] = value;
            // A new UID in the midst of the writes must not disturb the values set before.
            if (step % 300 == 0)
                object->SetUID(step);
        }
        for (const auto& [place, value] : model)
            ExpectValue(value, object, ids[place.first], place.second);
        if (round % 2)
            object->Delete();
    }
}

// In ever new combinations, which is the most costly case.
TEST_F(Values, CostOnlyWhereTheyAreSet)
{
    // The second number in statm counts resident pages, so it is multiplied by the page size to
    // get bytes.
    const auto resident = [] {
        double total = 0, pages = 0;
        std::ifstream("/proc/self/statm") >> total >> pages;
        return pages * double(sysconf(_SC_PAGESIZE));
    };
    const std::vector<DBUID> ids = Properties(60);
    std::mt19937 random(1 + GTEST_FLAG_GET(random_seed));
    const auto bytesWith = [&](int set) {
        constexpr int count = 10'000;
        std::vector<int> order(ids.size());
        std::iota(order.begin(), order.end(), 0);
        const double before = resident();
        for (int i = 0; i < count; ++i) {
            iDBObject* const object = AddPart();
            for (int place = 0; place < set; ++place) {
                // One step of a shuffle: the id for this place comes from those not yet used for
                // this object, so its ids are all different. At place 59 of 60 the divisor is 1,
                // never 0.
                std::swap(order[place], order[place + random() % (order.size() - place)]);
                object->SetProp(&ids[order[place]], 0.5);
            }
        }
        return (resident() - before) / count;
    };
    const double few = bytesWith(3);
    // Three values may cost at most a third of what sixty cost, so room kept for unset properties
    // would show.
    EXPECT_LT(few * 3, bytesWith(60)) << few;
}

} // namespace qor_ns::SDBAIF
