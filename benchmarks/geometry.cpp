/*
 * Widens two demanding outlines by a round pen, once in the library and once with Clipper's own
 * offsetting, and compares the times. One outline has many small holes reached by cuts, the other
 * has very many short edges. Both are built in units of ten nanometres, which Clipper gets as they
 * are, while AsSent turns them into nanometres for the library. Each round also compares the
 * resulting copper, so a faster but different answer ends in an exception.
 */
#include "benchmarks/geometry.h"

#include "benchmarks/measure.h"
#include "benchmarks/polygons.h"
#include "core/input_geometry.h"

#include <algorithm>
#include <cmath>
#include <iostream>
#include <numbers>
#include <optional>
#include <random>
#include <stdexcept>

namespace {

using ClipperLib::IntPoint;
using ClipperLib::Path;
using std::numbers::pi;

constexpr double millimetre = 100'000;
// In the same unit, so 0.254 mm.
constexpr int penWidth = 25'400;

IntPoint OnCircle(IntPoint centre, double radius, double angle)
{
    return {centre.X + std::llround(radius * std::cos(angle)), centre.Y + std::llround(radius * std::sin(angle))};
}

// A rectangle with 700 round clearances. A cut leads from its left edge through each row of them, and back.
Path FillWithClearances()
{
    const int rows = 25, columns = 28, pitch = 300'000, halfCorners = 12;
    std::mt19937 random(1);
    // Moves a place by up to 40,000 from its grid point. Neighbouring centres stay at least
    // 220,001 apart, and two radii add up to less than 160,000, so no clearances touch.
    const auto near = [&](int place) { return (place + 1) * pitch + int(random() % 80'000) - 40'000; };

    const int right = (columns + 1) * pitch, top = (rows + 1) * pitch;
    Path outline = {{0, 0}, {right, 0}, {right, top}, {0, top}};
    // From the top row down, because the outline has just reached the upper left corner and closes
    // down the left edge.
    for (int row = rows - 1; row >= 0; --row) {
        // Both ways start from one point on the edge. The place is drawn once and copied, as a
        // second draw would give another height.
        Path there = {{0, near(row)}}, back = there;
        for (int column = 0; column < columns; ++column) {
            const IntPoint centre = {near(column), near(row)};
            const double radius = 40'000 + random() % 40'000;
            for (int corner = 0; corner <= halfCorners; ++corner) {
                // From the left of the circle over its upper half to the right. The other path
                // gathers the lower half, also from left to right, and is reversed when it is
                // added.
                there.push_back(OnCircle(centre, radius, pi - corner * pi / halfCorners));
                back.push_back(OnCircle(centre, radius, pi + corner * pi / halfCorners));
            }
        }
        outline.insert(outline.end(), there.begin(), there.end());
        // Skips the last corner of the way back, which is the one where the way there ended: the
        // angles 0 and 2 pi are the same point.
        outline.insert(outline.end(), back.rbegin() + 1, back.rend());
    }
    return outline;
}

Path WavyRing()
{
    const int corners = 100'000, waves = 60;
    Path outline;
    for (int corner = 0; corner < corners; ++corner) {
        const double angle = 2 * pi * corner / corners;
        // The radius swings between 48 and 52 mm, sixty times round the ring.
        outline.push_back(OnCircle({}, (50 + 2 * std::sin(waves * angle)) * millimetre, angle));
    }
    return outline;
}

DVQ_Geometry AsSent(const Path& outline)
{
    std::vector<DVQ_Point> points;
    // The largest coordinate, 8,700,000, becomes 87,000,000 and fits into 32 bits.
    for (const IntPoint& corner : outline)
        points.emplace_back(std::int32_t(10 * corner.X), std::int32_t(10 * corner.Y));
    return DVQ_Geometry().SetFilled().SetWidth(10 * penWidth).Add(DVQ_Polyline::Polygon(points));
}

ClipperLib::Paths Offset(const Path& outline)
{
    // The 2 is the miter limit, which round joins do not use.
    ClipperLib::ClipperOffset offset(2, arcTolerance);
    offset.AddPath(outline, ClipperLib::jtRound, ClipperLib::etClosedPolygon);
    ClipperLib::Paths widened;
    // Half the pen, because a pen drawn along the outline reaches half its width to either side.
    offset.Execute(widened, penWidth / 2.0);
    return widened;
}

// Answers the ratio.
double CompareWidening(const char* name, const Path& outline)
{
    const DVQ_Geometry sent = AsSent(outline);
    Samples library, plain;
    for (int round = 0; round < 7; ++round) {
        std::optional<DVQ_InputGeomIter> widened;
        ClipperLib::Paths offset;
        // The constructor does the widening. The optional keeps the result beyond the timed call
        // for the comparison.
        library.push_back(Seconds([&] { widened.emplace(&sent); }));
        plain.push_back(Seconds([&] { offset = Offset(outline); }));

        CopperSize found, expected;
        found.Add(*widened);
        expected.Add(offset);
        if (!found.Matches(expected))
            throw std::runtime_error("the widened outlines differ");
    }
    Print(name, "s", library, plain);
    return Median(library) / Median(plain);
}

} // namespace

void CompareGeometry()
{
    const double fill = CompareWidening("geometry.widen.fill", FillWithClearances());
    const double smooth = CompareWidening("geometry.widen.smooth", WavyRing());
    // The worse of the two ratios stands for both.
    std::cout << "ratio geometry.widen " << std::max(fill, smooth) << std::endl;
}
