#pragma once

#include <functional>
#include <vector>

double Seconds(const std::function<void()>& work);

double Median(std::vector<double> samples);

struct Cost {
    double seconds;
    double megabytes; // of resident memory: counters of malloc would miss what a store takes from the system itself
};

// What it takes to make something that is then kept. It is made in a process of its own, where it finds no free memory
// that something else has left.
Cost MeasureApart(const std::function<void()>& make);

using Samples = std::vector<double>;

struct Costs {
    Samples time;
    Samples memory;

    void Add(const Cost& cost)
    {
        time.push_back(cost.seconds);
        memory.push_back(cost.megabytes);
    }
};

// The two medians, and their ratio on a line of its own.
void Print(const char* name, const char* unit, const Samples& measured, const Samples& baseline);
