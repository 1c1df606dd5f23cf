/*
 * A log kept outside the object shows in which order AssignRef, cSharedPtr and cKeptPtr take and
 * give back references, and when the object dies. Counted writes each call there before it hands
 * it on to tRefCounted. The tests compare the whole log or look at its last entry.
 */
#include "platform/core/counted.h"

#include <gtest/gtest.h>
#include <vector>

using namespace qor_ns::SCL;

namespace {

struct Call {
    char what;
    const void* holder;
    bool operator==(const Call&) const = default;
};

// Notes who takes and gives back its references, and when it dies.
struct Counted : tRefCounted<iRefCounted> {
    explicit Counted(std::vector<Call>& theCalls) : calls(theCalls) {}
    ~Counted() override { calls.push_back({'~', nullptr}); }

    unsigned AddRef(const void* holder) override
    {
        calls.push_back({'+', holder});
        return tRefCounted::AddRef(holder);
    }
    unsigned Release(const void* holder) override
    {
        calls.push_back({'-', holder});
        return tRefCounted::Release(holder);
    }

    std::vector<Call>& calls;
};

} // namespace

TEST(AssignRef, TakesTheNewReferenceBeforeItGivesBackTheOld)
{
    std::vector<Call> calls;
    Counted* slot = nullptr;
    EXPECT_TRUE(AssignRef(&slot, new Counted(calls)));
    EXPECT_TRUE(AssignRef(&slot, slot));
    EXPECT_TRUE(AssignRef<Counted>(&slot, nullptr));
    EXPECT_EQ(nullptr, slot);
    // The second assignment puts the object into the slot that already holds it, so the count goes
    // 1, 2, 1. Were the old reference given back first, the count would reach 0 and the object
    // would be deleted while still wanted.
    EXPECT_EQ((std::vector<Call>{{'+', &slot}, {'+', &slot}, {'-', &slot}, {'-', &slot}, {'~', nullptr}}), calls);
}

TEST(AssignRef, RefusesAMissingSlot)
{
    std::vector<Call> calls;
    Counted object(calls);
    EXPECT_FALSE(AssignRef<Counted>(nullptr, &object));
    EXPECT_TRUE(calls.empty());
}

TEST(SharedPtr, KeepsTheObjectUntilTheLastHolderGoes)
{
    std::vector<Call> calls;
    {
        cSharedPtr<Counted> last;
        {
            cSharedPtr<Counted> first(new Counted(calls));
            const cSharedPtr<Counted> copy(first);
            last = copy;
            first = nullptr;
        }
        EXPECT_EQ('-', calls.back().what);
    }
    EXPECT_EQ('~', calls.back().what);
}

TEST(RefCounted, ACopyHasNoReferencesYet)
{
    std::vector<Call> calls;
    Counted original(calls);
    original.AddRef(&calls);
    // The copy is a temporary with a count of its own; had it taken over the original's count of
    // 1, this AddRef would answer 2.
    EXPECT_EQ(1U, Counted(original).AddRef(&calls));
}

TEST(RefCounted, IsNotDeletedWhileTheCountIsDisabled)
{
    std::vector<Call> calls;
    Counted object(calls);
    object.DisableRefCount();
    Counted* slot = nullptr;
    AssignRef<Counted>(&slot, &object);
    AssignRef<Counted>(&slot, nullptr);
    EXPECT_EQ('-', calls.back().what);
}

TEST(RefCounted, IsDeletedOnceThoughItsDestructorRefersToIt)
{
    struct SaysGoodbye : tRefCounted<iRefCounted> {
        explicit SaysGoodbye(int& theDeaths) : deaths(theDeaths) {}
        ~SaysGoodbye() override
        {
            ++deaths;
            // The limit ends the recursion if releasing self deletes the object again, so that a
            // failure shows as a wrong number and not as a stack overflow.
            if (deaths < 5)
                const cSharedPtr<SaysGoodbye> self(this);
        }
        int& deaths;
    };
    int deaths = 0;
    cSharedPtr<SaysGoodbye>(new SaysGoodbye(deaths)) = nullptr;
    EXPECT_EQ(1, deaths);
}

TEST(KeptPtr, HoldsOnlyWhatCanBeCounted)
{
    struct iShape {
        virtual ~iShape() = default;
    };
    struct CountedShape : iShape, Counted {
        using Counted::Counted;
    };
    std::vector<Call> calls;
    iShape plain;
    {
        cKeptPtr<iShape> kept(new CountedShape(calls));
        const cKeptPtr<iShape> copy(kept);
        // kept gives back its reference here while copy still holds one; plain has no count and
        // outlives both pointers.
        kept = &plain;
        EXPECT_EQ('-', calls.back().what);
    }
    EXPECT_EQ('~', calls.back().what);
}
