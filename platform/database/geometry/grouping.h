#pragma once

#include "platform/database/geometry/extents.h"

#include <cstdint>
#include <vector>

namespace qor_ns::SDBAIF {

// One of the boxes that a part of a drawing fills.
struct Contact {
    Extents box;
    std::uint32_t part;
};

bool Touch(const Extents& a, const Extents& b);

// The parts whose boxes touch, directly or by way of others. Every part is in one group; the groups and the parts in
// them stand in the order of their numbers.
std::vector<std::vector<std::uint32_t>> GroupByContact(const std::vector<Contact>& contacts, std::size_t parts);

} // namespace qor_ns::SDBAIF
