#pragma once

#include <cstdint>

// The exchange identity of an object. The default stands for no object.
struct DVQ_UID {
    std::int64_t id = -1;
    std::int16_t type = -1; // the type code, which selects the type of the object

    constexpr DVQ_UID() = default;
    constexpr DVQ_UID(std::int64_t id, std::int16_t type) : id(id), type(type) {}
    bool operator==(const DVQ_UID&) const = default;
};

// Lengths arrive in nanometres. The database counts tens of them: in a property or a shape, 100,000 is a millimetre.

struct DVQ_Point {
    std::int32_t x = 0;
    std::int32_t y = 0;

    constexpr DVQ_Point() = default;
    constexpr DVQ_Point(std::int32_t x, std::int32_t y) : x(x), y(y) {}
    bool operator==(const DVQ_Point&) const = default;
};

struct DVQ_Measure {
    std::int32_t value;

    constexpr DVQ_Measure(std::int32_t length = 0) : value(length) {}
    constexpr operator std::int32_t() const { return value; }
};

struct DVQ_DMeasure {
    double value;

    constexpr DVQ_DMeasure(double length = 0) : value(length) {}
    constexpr operator double() const { return value; }
};

// In 1/10000 degree: a full turn is 3600000.
struct DVQ_Angle {
    std::int32_t value;

    constexpr DVQ_Angle(std::int32_t angle = 0) : value(angle) {}
    constexpr operator std::int32_t() const { return value; }
};
