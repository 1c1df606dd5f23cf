#pragma once

#include <ctime>
#include <gtest/gtest.h>

// The processor time that this thread takes for the work, in seconds.
template <class Work> double TimeOf(Work work)
{
    const auto now = [] {
        timespec time;
        clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
        return time.tv_sec + time.tv_nsec / 1e9;
    };
    const double start = now();
    work();
    return now() - start;
}

// Whether the first case takes less than ten times as long as the second one. A busy machine lengthens now the one and
// now the other, so a single good try is enough: what is really slow never has one.
template <class Time, class Case> testing::AssertionResult IsAsFast(Time timeOf, const Case& first, const Case& second)
{
    double ratio = 0;
    for (int tries = 0; tries < 5; ++tries) {
        ratio = timeOf(first);
        ratio /= timeOf(second);
        if (ratio < 10)
            return testing::AssertionSuccess();
    }
    return testing::AssertionFailure() << "It takes " << ratio << " times as long.";
}
