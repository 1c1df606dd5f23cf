#pragma once

#include "platform/database/geometry/clipping.h"
#include "platform/database/geometry/figure.h"

namespace qor_ns::SDBAIF {

// Closed lines, called rings, are laid over each other and counted: one that runs counter-clockwise adds one to all
// that it encloses, a clockwise one takes one off. Copper is where the count is one or more. So a hole is taken out of
// its outline, and a shape with all its rings reversed is taken out of others.

struct Ring {
    Path path;
    // The figure that the ring was made of, with its arcs. Empty once anything was cut from it or united with it.
    Figure exact;

    bool IsHole() const { return !ClipperLib::Orientation(path); }
};

// Rings that belong together: they add one or nothing to the count of a point, or take one or nothing off.
struct Part {
    std::vector<Ring> rings;
    bool taken = false; // off the count
};

// An outline, followed by its holes.
using Piece = std::vector<Ring>;

// The separate pieces of the copper. Rings that meet no others stay exact. The time grows close to linearly with the
// number of parts where these are spread out.
std::vector<Piece> Overlay(std::vector<Part> parts);

} // namespace qor_ns::SDBAIF
