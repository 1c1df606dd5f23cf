/*
 * Each lock and unlock goes into a log, from which the tests read the order in which tHandle acts
 * when it is attached, copied, invalidated and destroyed. They also check which locker and cloner
 * a handle keeps and when it counts as valid.
 */
#include "platform/core/handle.h"

#include <gtest/gtest.h>
#include <memory>
#include <string>

using namespace qor_ns::SCL;

namespace {

// Notes "+a" for a lock and "-a" for an unlock of the target 'a'; no target is written as 0.
struct Locker : iHandleLocker {
    void Lock(void* target, const iHandle*) override { Note('+', target); }
    void Unlock(void* target, const iHandle*) override { Note('-', target); }
    void Note(char what, void* target) { (log += what) += target ? *static_cast<char*>(target) : '0'; }

    std::string log;
};

struct Handle : testing::Test {
    // Declared before handle, so it is still there when the handle's destructor unlocks.
    Locker locker;
    iHandleCloner cloner;
    char a = 'a', b = 'b';
    tHandle<char> handle;
};

} // namespace

TEST_F(Handle, LocksTheNewTargetBeforeItUnlocksTheOld)
{
    handle.Attach(&a, &locker, nullptr);
    handle.Attach(&a, &locker, nullptr);
    handle.Attach(&b, &locker, nullptr);
    handle.Invalidate();
    // The second Attach to a gives +a-a, so a is not left unlocked between the two; the change to
    // b gives +b-a.
    EXPECT_EQ("+a+a-a+b-a-b", locker.log);
    EXPECT_EQ(nullptr, handle.GetHandleLocker());
}

TEST_F(Handle, UnlocksThroughTheLockerThatLocked)
{
    Locker other;
    handle.Attach(&a, &locker, nullptr);
    handle.Attach(&b, &other, nullptr);
    handle.Attach(&a, nullptr, nullptr);
    EXPECT_EQ("+a-a", locker.log);
    EXPECT_EQ("+b-b", other.log);
}

TEST_F(Handle, ACopyLocksForItselfAndHasNoCloner)
{
    handle.Attach(&a, &locker, &cloner);
    {
        const tHandle<char> copy(handle);
        tHandle<char> assigned;
        assigned = copy;
        EXPECT_EQ(&a, static_cast<void*>(assigned));
        EXPECT_EQ(&cloner, handle.GetHandleCloner());
        EXPECT_EQ(nullptr, copy.GetHandleCloner());
        EXPECT_EQ(nullptr, assigned.GetHandleCloner());
    }
    // handle itself is still attached here, so only two of the three locks are undone.
    EXPECT_EQ("+a+a+a-a-a", locker.log);
}

TEST_F(Handle, LocksAndUnlocksNothingToo)
{
    std::make_unique<tHandle<char>>()->Attach(nullptr, &locker, nullptr);
    EXPECT_EQ("+0-0", locker.log);
}

TEST_F(Handle, IsValidWithATargetThatIsNotMarkedInvalid)
{
    EXPECT_FALSE(handle.IsValid());
    handle.Attach(&a, nullptr, nullptr);
    EXPECT_TRUE(handle.IsValid());
    // A pointer with all bits set marks the target as invalid, just as null does.
    handle.Attach(reinterpret_cast<void*>(UINTPTR_MAX), nullptr, nullptr);
    EXPECT_FALSE(handle.IsValid());
}
