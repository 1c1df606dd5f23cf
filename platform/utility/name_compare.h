#pragma once

#include <string_view>

namespace qor_ns {

// Orders names as people do: runs of digits count by their value, whatever their length, so "U2" comes before "U10".
// Below 0 when a comes first, and 0 only for equal names: "U01" comes after "U1".
int _tcsnumcmp(std::string_view a, std::string_view b);

} // namespace qor_ns
