#pragma once

#include <optional>
#include <string_view>

// The names of an enumeration's values stand in a table that ends with a null.
namespace sdb {

inline int NameCount(const char* const* names)
{
    int count = 0;
    while (names[count])
        ++count;
    return count;
}

template <class Enum> std::optional<Enum> ValueNamed(std::string_view name, const char* const* names)
{
    for (int value = 0; names[value]; ++value)
        if (name == names[value])
            return Enum(value);
    return std::nullopt;
}

} // namespace sdb
