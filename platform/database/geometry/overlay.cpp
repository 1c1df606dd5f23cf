#include "platform/database/geometry/overlay.h"

#include "platform/database/geometry/grouping.h"
#include "platform/database/geometry/nesting.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace qor_ns::SDBAIF {

namespace {

double SizeOf(const Ring& ring)
{
    const Extents box = ExtentsOf(ring.path);
    return std::max(box.right - box.left, box.top - box.bottom);
}

double MeanSize(const std::vector<Part>& parts)
{
    double sum = 0;
    double count = 0;
    for (const Part& part : parts)
        for (const Ring& ring : part.rings) {
            sum += SizeOf(ring);
            ++count;
        }
    return sum / count;
}

// Makes large parts hollow, and cuts hollow ones up into their rings: a plane and its many holes have little to do with
// each other.
std::vector<Part> Loosen(std::vector<Part> parts, double large)
{
    std::vector<Part> loose;
    for (Part& part : parts) {
        part.hollow |= std::ranges::any_of(part.rings, [=](const Ring& ring) { return SizeOf(ring) > large; });
        if (!part.hollow || part.rings.size() == 1) {
            loose.push_back(std::move(part));
            continue;
        }
        for (Ring& ring : part.rings) {
            const bool taken = ring.IsHole();
            const bool outline = taken == part.taken;
            const bool hollow = outline || SizeOf(ring) > large;
            loose.push_back({.rings = {}, .taken = taken, .hollow = hollow, .partial = true});
            loose.back().rings.push_back(std::move(ring));
        }
    }
    return loose;
}

// The boxes with which the parts meet others. Sloping edges are cut to the given length, since the box of a long one
// would hold half the board.
std::vector<Contact> ContactsOf(const std::vector<Part>& parts, double length)
{
    std::vector<Contact> contacts;
    for (std::uint32_t number = 0; number < parts.size(); ++number) {
        if (!parts[number].hollow) {
            Extents box;
            for (const Ring& ring : parts[number].rings)
                Add(box, ring.path);
            contacts.push_back({box, number});
            continue;
        }
        const Path& line = parts[number].rings[0].path;
        for (std::size_t i = 0; i < line.size(); ++i) {
            const auto& from = line[i];
            const auto& to = line[(i + 1) % line.size()];
            const double slope = std::min(std::abs(to.X - from.X), std::abs(to.Y - from.Y));
            const double pieces = std::clamp(std::ceil(slope / length), 1.0, 1000.0);
            for (double piece = 0; piece < pieces; ++piece) {
                Extents box;
                for (const double way : {piece / pieces, (piece + 1) / pieces})
                    box.Add(std::lerp(from.X, to.X, way), std::lerp(from.Y, to.Y, way), 1);
                contacts.push_back({box, number});
            }
        }
    }
    return contacts;
}

using Groups = std::vector<std::vector<std::uint32_t>>;

// What the other groups count where a group lies. Since none of their lines comes between its parts, one point tells.
std::vector<int> CountAround(const Groups& groups, const std::vector<Part>& parts, const std::vector<Contact>& contacts)
{
    std::vector<const Extents*> boxes(parts.size());
    for (const Contact& contact : contacts)
        boxes[contact.part] = &contact.box;

    Nesting nesting;
    for (std::uint32_t group = 0; group < groups.size(); ++group) {
        const Extents& box = *boxes[groups[group][0]];
        nesting.AddPoint(box.left, ClipperLib::cInt(std::ceil(box.bottom)));
        for (const std::uint32_t part : groups[group])
            if (parts[part].hollow)
                nesting.AddLine(parts[part].rings[0].path, group);
    }
    std::vector<int> around(groups.size());
    nesting.Find([&](std::uint32_t group, std::uint32_t other, int turns) {
        if (group != other)
            around[group] += turns;
    });
    return around;
}

// Puts one part in the place of all complete ones that are added, or of all that are taken off.
bool Condense(std::vector<Part>& parts, bool taken)
{
    const auto complete =
        std::ranges::partition(parts, [taken](const Part& part) { return part.partial || part.taken != taken; });
    if (complete.size() < 2)
        return false;
    std::vector<LineSet> sets;
    for (Part& part : complete) {
        LineSet& set = sets.emplace_back();
        for (Ring& ring : part.rings) {
            Add(set.box, ring.path);
            set.lines.push_back(std::move(ring.path));
        }
    }
    parts.erase(complete.begin(), complete.end());

    Part united = {.rings = {}, .taken = taken};
    for (Path& path : Unite(sets)) {
        if (taken)
            ClipperLib::ReversePath(path);
        united.rings.push_back({std::move(path), {}});
    }
    parts.push_back(std::move(united));
    return true;
}

// The borders of the copper in a group, where the other groups count so much.
std::vector<Ring> Resolve(std::vector<Part> parts, int around)
{
    const int taken = int(std::ranges::count(parts, true, &Part::taken));
    const int added = int(parts.size()) - taken;
    const bool border = around - taken < 1 && around + added >= 1;
    if (!border)
        return {};
    if (parts.size() == 1)
        return std::move(parts[0].rings);
    const bool fewerAdded = Condense(parts, false);
    const bool fewerTaken = Condense(parts, true);
    if (fewerAdded || fewerTaken)
        return Resolve(std::move(parts), around);

    Paths lines;
    for (Part& part : parts)
        for (Ring& ring : part.rings)
            lines.push_back(std::move(ring.path));

    // Frames round the group stand for the others. Where these add, the outer frame comes back as an outline.
    Extents frame;
    for (const Path& line : lines)
        Add(frame, line);
    for (int i = 0; i < std::abs(around); ++i) {
        frame = {frame.left - 1, frame.bottom - 1, frame.right + 1, frame.top + 1};
        const ClipperLib::cInt left = frame.left, bottom = frame.bottom, right = frame.right, top = frame.top;
        lines.push_back({{left, bottom}, {right, bottom}, {right, top}, {left, top}});
        if (around < 0)
            ClipperLib::ReversePath(lines.back());
    }
    std::vector<Ring> borders;
    for (Path& path : Fill(lines, ClipperLib::pftPositive))
        if (around < 1 || ExtentsOf(path).left > frame.left)
            borders.push_back({std::move(path), {}});
    return borders;
}

// Gives each hole to the smallest outline round it. Returns those that lie in none.
std::vector<Ring> GiveHoles(std::vector<Ring> holes, std::vector<Piece>& pieces)
{
    if (holes.empty())
        return {};
    Nesting nesting;
    std::vector<double> areas;
    for (const Piece& piece : pieces) {
        nesting.AddLine(piece[0].path, std::uint32_t(areas.size()));
        areas.push_back(ClipperLib::Area(piece[0].path));
    }
    for (const Ring& hole : holes)
        nesting.AddPointOn(hole.path);

    std::vector<Piece*> owners(holes.size());
    nesting.Find([&](std::uint32_t hole, std::uint32_t piece, int) {
        if (!owners[hole] || areas[piece] < areas[owners[hole] - pieces.data()])
            owners[hole] = &pieces[piece];
    });
    std::vector<Ring> left;
    for (std::size_t i = 0; i < holes.size(); ++i)
        (owners[i] ? *owners[i] : left).push_back(std::move(holes[i]));
    return left;
}

} // namespace

std::vector<Piece> Overlay(std::vector<Part> parts)
{
    std::erase_if(parts, [](const Part& part) { return part.rings.empty(); });
    if (parts.empty())
        return {};
    const double size = MeanSize(parts);
    parts = Loosen(std::move(parts), 20 * size);
    const std::vector<Contact> contacts = ContactsOf(parts, size);
    const Groups groups = GroupByContact(contacts, parts.size());
    const std::vector<int> around = CountAround(groups, parts, contacts);

    std::vector<Piece> pieces;
    std::vector<Piece> hollow; // which can have holes from other groups
    std::vector<Ring> otherHoles;
    for (std::size_t i = 0; i < groups.size(); ++i) {
        std::vector<Part> group;
        for (const std::uint32_t part : groups[i])
            group.push_back(std::move(parts[part]));
        const bool isHollow = std::ranges::any_of(group, &Part::hollow);

        std::vector<Piece> found;
        std::vector<Ring> holes;
        for (Ring& border : Resolve(std::move(group), around[i]))
            (border.IsHole() ? holes : found.emplace_back()).push_back(std::move(border));
        std::ranges::move(GiveHoles(std::move(holes), found), std::back_inserter(otherHoles));
        std::ranges::move(found, std::back_inserter(isHollow ? hollow : pieces));
    }
    GiveHoles(std::move(otherHoles), hollow);
    std::ranges::move(pieces, std::back_inserter(hollow));
    return hollow;
}

} // namespace qor_ns::SDBAIF
