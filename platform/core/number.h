#pragma once

#include <algorithm>
#include <charconv>
#include <cmath>
#include <string_view>

namespace qor_ns {

// The number that the text begins with, after blanks. 0 when there is none or the type can't hold it.
// Not by the C library: its decimal point depends on the host's locale.
template <class Number> Number NumberIn(std::string_view text)
{
    text.remove_prefix(std::min(text.find_first_not_of(" \t\n\v\f\r"), text.size()));
    if (text.starts_with('+') && !text.starts_with("+-"))
        text.remove_prefix(1);
    const char* const end = text.data() + text.size();
    Number number = 0;
    const auto [rest, error] = std::from_chars(text.data(), end, number);
    if (error != std::errc())
        return 0;
    // "Infineon" begins with an infinite number only by accident.
    return std::isfinite(double(number)) || rest == end ? number : 0;
}

} // namespace qor_ns
