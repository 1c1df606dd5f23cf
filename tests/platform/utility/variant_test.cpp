/*
 * Checks how an SCC_Variant converts what it holds. A cast gives the value as another kind, while
 * Get also tells whether there is such a value and leaves its target alone if not. Further tests
 * cover the lock that a variant holds on the object of a handle, and the ranges that Validate
 * accepts.
 */
#include "platform/utility/convertor.h"

#include <gtest/gtest.h>
#include <limits>

using namespace qor_ns;

namespace {

enum class ESide { All, Top, Bottom };

TEST(Variant, IsReadAsAnyKindThatItStandsFor)
{
    // Reading as int rounds, so 2.5 gives 3 and 1e-12 gives 0, but 1e-12 is still true, as bool
    // isn't derived from the int. Spaces around a number don't matter for its value, yet stay in
    // the text.
    struct {
        SCC_Variant value;
        bool asBool;
        int asInt;
        double asDouble;
        const char* asText;
    } const cases[] = {
        {true, true, 1, 1, "true"},       {-7, true, -7, -7, "-7"},         {2.5, true, 3, 2.5, "2.5"},
        {1e-12, true, 0, 1e-12, "1e-12"}, {ESide::Bottom, true, 2, 2, "2"}, {" 2.5 ", true, 3, 2.5, " 2.5 "},
        {"0", false, 0, 0, "0"},
    };
    for (const auto& [value, asBool, asInt, asDouble, asText] : cases) {
        EXPECT_EQ(asBool, bool(value)) << asText;
        EXPECT_EQ(asInt, int(value)) << asText;
        EXPECT_EQ(asDouble, double(value)) << asText;
        EXPECT_EQ(asText, SYS_String(value));
    }
    EXPECT_EQ(ESide::Top, static_cast<ESide>(SCC_Variant("1")));
    EXPECT_TRUE(bool(SCC_Variant("true")));
}

TEST(Variant, LeavesTheTargetAloneWhenItStandsForNoSuchValue)
{
    int target = 0;
    // Text after the number, NaN, whatever lies beyond the range of int, such as 3e9, and pointers
    // all have no int value.
    const SCC_Variant cases[] = {
        {}, "", "12 mm", "nan", "1e999", 3e9, 1LL << 40, 0.0 / 0.0, static_cast<void*>(&target)};
    for (const SCC_Variant& value : cases) {
        int number = 17;
        EXPECT_FALSE(value.Get(number)) << SYS_String(value);
        EXPECT_EQ(17, number);
    }
    std::int16_t narrow = 17;
    // 70000 is beyond 32767 and is refused, not cut to 70000 - 65536 = 4464.
    EXPECT_FALSE(SCC_Variant(70000).Get(narrow));
    SYS_String text = "kept";
    EXPECT_FALSE(SCC_Variant(&target).Get(text));
    EXPECT_FALSE(SCC_Variant().Get(text));
    EXPECT_EQ("kept", text);
}

TEST(Variant, KeepsEveryBitOfAWholeNumber)
{
    const std::int64_t most = std::numeric_limits<std::int64_t>::max();
    EXPECT_EQ(most, std::int64_t(SCC_Variant(most)));
    // A double has only 53 bits for the 63 needed here, so neither the number nor its text may
    // pass through one.
    EXPECT_EQ(most, std::int64_t(SCC_Variant(SYS_String(SCC_Variant(most)))));
}

class Locker : public SCL::iHandleLocker {
public:
    // Counts up and down, so 0 at the end means that each lock was released.
    void Lock(void*, const SCL::iHandle*) override { ++locks; }
    void Unlock(void*, const SCL::iHandle*) override { --locks; }
    int locks = 0;
};

TEST(Variant, KeepsTheObjectOfAHandleLocked)
{
    Locker locker;
    int object = 0;
    SCC_Variant value;
    {
        SCL::tHandle<int> handle;
        handle.Attach(&object, &locker, nullptr);
        value = handle;
    }
    EXPECT_EQ(1, locker.locks);
    EXPECT_EQ(&object, static_cast<void*>(value));
    // Any new value has to let go of the object.
    value = 5;
    EXPECT_EQ(0, locker.locks);
}

TEST(Variant, IsEmptyOnlyWithoutAValue)
{
    EXPECT_TRUE(SCC_Variant().IsEmpty());
    // Zero and a null pointer are values too; only a variant that was given nothing is empty.
    for (const SCC_Variant& value : {SCC_Variant(""), SCC_Variant(0), SCC_Variant(static_cast<void*>(nullptr))})
        EXPECT_FALSE(value.IsEmpty());
}

TEST(Variant, IsValidWhenItLiesInTheRange)
{
    // Both bounds belong to the range and either may be left out. Text counts by its number, so
    // "3" fits and "any" doesn't, while an empty variant passes.
    struct {
        SCC_Variant value;
        const char* validation;
        int valid;
    } const cases[] = {
        {5, "", 1},     {"any", "", 1},   {5, "0..5", 1},     {5.1, "0..5", 0}, {-1, "0..", 0},
        {-1, "..0", 1}, {"3", "0..5", 1}, {"any", "0..5", 0}, {{}, "0..5", 1},
    };
    for (const auto& [value, validation, valid] : cases)
        EXPECT_EQ(valid, value.Validate(validation, nullptr, nullptr)) << SYS_String(value) << " in " << validation;
}

} // namespace
