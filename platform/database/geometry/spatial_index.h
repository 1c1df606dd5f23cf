#pragma once

#include "platform/database/geometry/extents.h"

#include <cstdint>
#include <memory>
#include <vector>

namespace qor_ns::SDBAIF {

// Finds the objects whose boxes meet a given one. Boxes are rounded outwards to whole units.
//
// Changes are only noted, and take effect with the next query. So it costs little to fill an index or to move an object
// to another one, and the first query builds the tree in one go.
class SpatialIndex {
public:
    SpatialIndex();
    ~SpatialIndex();
    SpatialIndex(SpatialIndex&&) noexcept;
    SpatialIndex& operator=(SpatialIndex&&) noexcept;

    void Insert(const Extents& box, std::uint32_t number);
    // Only what was inserted may be removed: the number with the same box.
    void Remove(const Extents& box, std::uint32_t number);

    // The numbers in ascending order.
    std::vector<std::uint32_t> Find(const Extents& box);

private:
    struct Content;
    std::unique_ptr<Content> m_content;
};

} // namespace qor_ns::SDBAIF
