#pragma once

#include <functional>
#include <vector>

double Seconds(const std::function<void()>& work);

double Median(std::vector<double> samples);

struct Cost {
    double seconds;
    double megabytes; // of resident memory: counters of malloc would miss what a store takes from the system itself
    double peakMegabytes;
};

// The cost of making something that is then kept.
Cost Measure(const std::function<void()>& make);
// Here it is made in a process of its own, where it finds no free memory that something else has left. Preparing there
// doesn't count.
Cost MeasureApart(
    const std::function<void()>& make, const std::function<void()>& prepare = [] {});

using Samples = std::vector<double>;

struct Costs {
    Samples time;
    Samples memory;
    Samples peak;

    void Add(const Cost& cost)
    {
        time.push_back(cost.seconds);
        memory.push_back(cost.megabytes);
        peak.push_back(cost.peakMegabytes);
    }
};

// The two medians, and their ratio on a line of its own.
void Print(const char* name, const char* unit, const Samples& measured, const Samples& baseline);
