#pragma once

#include "platform/core/string.h"

#include <cstddef>
#include <cstdint>
#include <vector>

// The content of the benchmark board. It is made before any clock runs, and every board is built from it.
struct BoardPlan {
    struct Object {
        std::int64_t uid;
        qor_ns::SYS_String name;
    };

    explicit BoardPlan(std::size_t pinCount);

    std::vector<Object> components;
    std::vector<Object> nets;
    std::vector<Object> pins;         // component by component
    std::vector<Object> attributes;   // one for each component, all of one name; only where the board is saved
    std::vector<std::size_t> pinNets; // for each pin, the place of its net; a net's pins lie anywhere on the board

    std::size_t ComponentOf(std::size_t pin) const { return pin / pinsPerComponent; }

    static constexpr const char* attributeValue = "10k";
    static constexpr std::size_t pinsPerComponent = 8;
    static constexpr std::size_t pinsPerNet = 4;
};
