#pragma once

#include <cstdint>

// The exchange counts nanometres, and the database tens of them.

// Halves are rounded away from zero.
inline std::int32_t FromExchangeUnits(std::int32_t value)
{
    return std::int32_t((std::int64_t(value) + (value < 0 ? -5 : 5)) / 10);
}

inline double FromExchangeUnits(double value)
{
    return value / 10;
}
