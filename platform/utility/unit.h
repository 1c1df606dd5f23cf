#pragma once

#include "platform/utility/convertor.h"

#include <ratio>

namespace qor_ns::SUM {

// A physical quantity, and the unit in which users see it. Objects hold the SI unit, but frequencies in megahertz, and
// lengths in the unit of the geometry, which is 10 nm.
class Unit {
public:
    // The size of the displayed unit in stored ones.
    template <std::intmax_t N, std::intmax_t D> constexpr explicit Unit(std::ratio<N, D>)
        : m_numerator(N), m_denominator(D)
    {
    }

    // Converts between the stored value and the displayed unit, which has the number 0. There are no other units.
    SCC_SharedPointer<SCC_Convertor> GetConvertor(int unit) const;

private:
    double m_numerator;
    double m_denominator;
};

inline constexpr Unit Capacitance{std::pico()};       // pF
inline constexpr Unit Current{std::milli()};          // mA
inline constexpr Unit Distance{std::ratio<100000>()}; // mm
inline constexpr Unit Frequency{std::ratio<1>()};     // MHz
inline constexpr Unit Inductance{std::nano()};        // nH
inline constexpr Unit Resistance{std::ratio<1>()};    // Ohm
inline constexpr Unit Time{std::nano()};              // ns
inline constexpr Unit Voltage{std::ratio<1>()};       // V

} // namespace qor_ns::SUM
