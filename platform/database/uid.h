#pragma once

#include <cstdint>

namespace qor_ns::SDBAIF {

// The UIDs that the database gives begin here. Clients give smaller ones.
inline constexpr std::int64_t FirstOwnUID = std::int64_t(1) << 62;

} // namespace qor_ns::SDBAIF
