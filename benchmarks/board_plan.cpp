/*
 * Lays out the benchmark board from a pin count alone: components of eight pins, nets of four, and
 * a shuffled table that deals the pins to the nets. One counter numbers the objects, so the UIDs
 * within each kind are consecutive, and the sender relies on that for the nets.
 */
#include "benchmarks/board_plan.h"

#include <algorithm>
#include <random>

using qor_ns::FormattedString;

BoardPlan::BoardPlan(std::size_t pinCount)
{
    std::int64_t uid = 0;

    components.reserve(pinCount / pinsPerComponent + 1);
    // Rounds up: 20 pins give three components, the last with four pins.
    for (std::size_t i = 0; i * pinsPerComponent < pinCount; ++i)
        components.push_back({++uid, FormattedString("U%zu", i + 1)});

    nets.reserve(pinCount / pinsPerNet + 1);
    for (std::size_t i = 0; i * pinsPerNet < pinCount; ++i)
        nets.push_back({++uid, FormattedString("NET%06zu", i + 1)});

    pins.reserve(pinCount);
    pinNets.reserve(pinCount);
    for (std::size_t i = 0; i < pinCount; ++i) {
        const char* const component = components[ComponentOf(i)].name.c_str();
        pins.push_back({++uid, FormattedString("%s-%zu", component, i % pinsPerComponent + 1)});
        pinNets.push_back(i / pinsPerNet);
    }
    // The fixed seed repeats the same deal in every run. Shuffling moves entries but adds none, so
    // a net keeps its number of pins.
    std::shuffle(pinNets.begin(), pinNets.end(), std::mt19937(1));

    attributes.reserve(components.size());
    for (std::size_t i = 0; i < components.size(); ++i)
        attributes.push_back({++uid, "Value"});
}
