/*
 * Times work with a steady clock and reads from /proc what it adds to the resident memory.
 * MeasureApart does this in a forked child, which sends its Cost back through a pipe and ends, so
 * the memory it took is gone before the next measurement. Print reduces the collected samples to
 * medians.
 */
#include "benchmarks/measure.h"

#include <algorithm>
#include <chrono>
#include <fstream>
#include <iostream>
#include <malloc.h>
#include <stdexcept>
#include <sys/wait.h>
#include <unistd.h>

namespace {

double ResidentMegabytes()
{
    // Hands free heap pages back to the system first, so that memory already freed isn't taken for
    // memory in use.
    malloc_trim(0);
    long total = 0;
    long resident = 0;
    std::ifstream("/proc/self/statm") >> total >> resident;
    return double(resident) * double(sysconf(_SC_PAGESIZE)) / 1e6;
}

double PeakMegabytes()
{
    std::ifstream status("/proc/self/status");
    double kibibytes = 0;
    for (std::string word; status >> word;)
        if (word == "VmHWM:")
            status >> kibibytes;
    // The kernel counts in units of 1024 bytes: 2000 there makes 2.048 MB.
    return kibibytes * 1024 / 1e6;
}

} // namespace

double Seconds(const std::function<void()>& work)
{
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

double Median(std::vector<double> samples)
{
    // With an even number of samples this is the upper of the middle two: 3 out of 1, 2, 3, 4.
    // There must be at least one sample.
    const auto middle = samples.begin() + std::ptrdiff_t(samples.size() / 2);
    std::nth_element(samples.begin(), middle, samples.end());
    return *middle;
}

Cost Measure(const std::function<void()>& make)
{
    const double before = ResidentMegabytes();
    const double seconds = Seconds(make);
    return {seconds, ResidentMegabytes() - before, PeakMegabytes() - before};
}

Cost MeasureApart(const std::function<void()>& make, const std::function<void()>& prepare)
{
    int ends[2];
    if (pipe(ends) != 0)
        throw std::runtime_error("no pipe for the measured process");

    const pid_t child = fork();
    if (child == 0) {
        prepare();
        const Cost cost = Measure(make);
        // _exit skips destructors and the flushing of streams, so output that the parent had
        // buffered before the fork isn't written twice.
        _exit(write(ends[1], &cost, sizeof cost) == sizeof cost ? 0 : 1);
    }

    // While the parent held this end open, read would wait forever for a child that died without
    // writing.
    close(ends[1]);
    Cost cost{};
    const bool measured = read(ends[0], &cost, sizeof cost) == sizeof cost;
    close(ends[0]);
    if (child < 0 || waitpid(child, nullptr, 0) != child || !measured)
        throw std::runtime_error("the measured process failed");
    return cost;
}

void Print(const char* name, const char* unit, const Samples& measured, const Samples& baseline)
{
    std::cout << name << ": " << Median(measured) << ' ' << unit << " against " << Median(baseline) << ' ' << unit
              << "\nratio " << name << ' ' << Median(measured) / Median(baseline) << std::endl;
}
