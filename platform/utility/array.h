/*
 * Gives std::vector a second name; both are the same type.
 */
#pragma once

#include <vector>

namespace qor_ns {

template <class T> using SCC_Array = std::vector<T>;

} // namespace qor_ns
