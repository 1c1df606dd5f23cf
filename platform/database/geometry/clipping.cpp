#include "platform/database/geometry/clipping.h"

#include "platform/database/geometry/grouping.h"

#include <algorithm>
#include <map>

namespace qor_ns::SDBAIF {

using ClipperLib::IntPoint;

namespace {

Paths Execute(const Paths& lines, ClipperLib::PolyFillType rule)
{
    ClipperLib::Clipper clipper;
    clipper.AddPaths(lines, ClipperLib::ptSubject, true);
    Paths rings;
    clipper.Execute(ClipperLib::ctUnion, rings, rule, rule);
    return rings;
}

Extents ExtentsOfAll(const Paths& lines)
{
    Extents extents;
    for (const Path& line : lines)
        Add(extents, line);
    return extents;
}

// The closed line without the ways that lead somewhere and back. Where one crosses the rest, Clipper would lose copper.
Path WithoutWaysBack(const Path& ring)
{
    Path way = {ring[0]};
    const auto goTo = [&way](const IntPoint& corner) {
        if (way.size() > 1 && way.end()[-2] == corner)
            way.pop_back();
        else if (way.back() != corner)
            way.push_back(corner);
    };
    std::for_each(ring.begin() + 1, ring.end(), goTo);
    goTo(ring[0]);

    auto first = way.begin(), last = way.end() - 1; // the same corner
    for (; last - first > 1 && first[1] == last[-1]; --last)
        ++first;
    return {first, last};
}

// Unites what is united already on each side. A ring that lies apart from the whole other side stays as it is.
Paths Merge(Paths a, Paths b)
{
    const Extents boxA = ExtentsOfAll(a);
    const Extents boxB = ExtentsOfAll(b);
    Paths near, result;
    for (Path& ring : a)
        (Touch(ExtentsOf(ring), boxB) ? near : result).push_back(std::move(ring));
    for (Path& ring : b)
        (Touch(ExtentsOf(ring), boxA) ? near : result).push_back(std::move(ring));
    std::ranges::move(Fill(near, ClipperLib::pftNonZero), std::back_inserter(result));
    return result;
}

} // namespace

Extents ExtentsOf(const Path& line)
{
    Extents extents;
    Add(extents, line);
    return extents;
}

void Add(Extents& extents, const Path& line)
{
    for (const IntPoint& corner : line)
        extents.Add(double(corner.X), double(corner.Y), 0);
}

bool IsConvex(const Path& line)
{
    const auto goesRight = [](const IntPoint& a, const IntPoint& b) { return a.X < b.X || (a.X == b.X && a.Y < b.Y); };
    bool left = false;
    bool right = false;
    int changes = 0; // between going right and going left
    for (std::size_t i = 0, count = line.size(); i < count; ++i) {
        const IntPoint& a = line[i];
        const IntPoint& b = line[(i + 1) % count];
        const IntPoint& c = line[(i + 2) % count];
        const double turn = double(b.X - a.X) * double(c.Y - b.Y) - double(b.Y - a.Y) * double(c.X - b.X);
        left |= turn > 0;
        right |= turn < 0;
        changes += goesRight(a, b) != goesRight(b, c);
    }
    return left != right && changes == 2;
}

void AddApart(Path ring, Paths& rings)
{
    const auto key = [](const IntPoint& corner) { return std::pair(corner.X, corner.Y); };
    Path corners = ring;
    std::ranges::sort(corners, {}, key);
    if (std::ranges::adjacent_find(corners) == corners.end())
        return rings.push_back(std::move(ring));

    Path way;
    std::map<std::pair<ClipperLib::cInt, ClipperLib::cInt>, std::size_t> places; // of the corners in the way
    for (const IntPoint& corner : WithoutWaysBack(ring)) {
        const auto [place, isNew] = places.try_emplace(key(corner), way.size());
        if (!isNew) {
            const auto loop = way.begin() + place->second;
            std::for_each(loop + 1, way.end(), [&](const IntPoint& passed) { places.erase(key(passed)); });
            if (way.end() - loop > 2)
                rings.emplace_back(loop, way.end());
            way.erase(loop, way.end());
        }
        way.push_back(corner);
    }
    if (way.size() > 2)
        rings.push_back(std::move(way));
}

Paths Fill(const Paths& lines, ClipperLib::PolyFillType rule)
{
    Paths found = Execute(lines, rule);
    // Now and then Clipper leaves outlines apart that share a piece of an edge. A second round joins them.
    if (std::ranges::count_if(found, ClipperLib::Orientation) > 1)
        found = Execute(found, ClipperLib::pftNonZero);
    Paths rings;
    for (Path& ring : found)
        AddApart(std::move(ring), rings);
    return rings;
}

Paths Unite(std::span<LineSet> sets)
{
    // One call for all would take far too long, above all where many lie in one place.
    const std::size_t few = 40;
    if (sets.size() <= few) {
        Paths lines;
        for (const LineSet& set : sets)
            lines.insert(lines.end(), set.lines.begin(), set.lines.end());
        return Fill(lines, ClipperLib::pftNonZero);
    }
    Extents all;
    for (const auto& [lines, box] : sets) {
        all.Add(box.left, box.bottom, 0);
        all.Add(box.right, box.top, 0);
    }
    const bool wide = all.right - all.left > all.top - all.bottom;
    const auto middle = sets.begin() + sets.size() / 2;
    std::ranges::nth_element(sets, middle, {}, [wide](const LineSet& set) {
        return wide ? set.box.left + set.box.right : set.box.bottom + set.box.top;
    });
    return Merge(Unite({sets.begin(), middle}), Unite({middle, sets.end()}));
}

} // namespace qor_ns::SDBAIF
