#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <utility>

namespace qor_ns {

// The text of all signatures: a std::string that takes a null pointer as the empty text.
class SYS_String : public std::string {
public:
    SYS_String() = default;
    SYS_String(const char* text) : std::string(text ? text : "") {}
    SYS_String(std::string text) : std::string(std::move(text)) {}

    // The whole number that the text begins with. 0 when there is none or it needs more than 64 bits.
    std::int64_t Value() const;
};

// Fills a printf format.
SYS_String FormattedString(const char* format, ...) __attribute__((format(printf, 1, 2)));

} // namespace qor_ns

template <> struct std::hash<qor_ns::SYS_String> : std::hash<std::string> {
};
