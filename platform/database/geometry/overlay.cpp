#include "platform/database/geometry/overlay.h"

#include "platform/database/geometry/grouping.h"
#include "platform/database/geometry/nesting.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace qor_ns::SDBAIF {

namespace {

double SizeOf(const Extents& box)
{
    return std::max(box.right - box.left, box.top - box.bottom);
}

double SizeOf(const Ring& ring)
{
    return SizeOf(ExtentsOf(ring.path));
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

struct LoosePart : Part {
    // Others may lie inside without touching it: it meets them with its edges, not with its whole box.
    bool hollow = false;
    // Other parts have the rest of its shape.
    bool partial = false;
};

// Makes large parts hollow, and cuts them up into their rings: a plane and its many holes have little to do with each
// other.
std::vector<LoosePart> Loosen(std::vector<Part> parts, double meanSize)
{
    std::size_t corners = 0;
    for (const Part& part : parts)
        for (const Ring& ring : part.rings)
            corners += ring.path.size();
    // Where there are few edges, it costs nothing to look at them all, and more rings stay exact.
    const double limit = corners < 10000 ? 0 : 20 * meanSize;
    const auto isLarge = [limit](const Ring& ring) { return SizeOf(ring) > limit; };

    std::vector<LoosePart> loose;
    for (Part& part : parts) {
        const bool hollow = std::ranges::any_of(part.rings, isLarge);
        if (!hollow || part.rings.size() == 1) {
            loose.push_back({std::move(part), hollow});
            continue;
        }
        for (Ring& ring : part.rings) {
            LoosePart& single = loose.emplace_back();
            single.taken = ring.IsHole();
            single.hollow = isLarge(ring);
            single.partial = true;
            single.rings.push_back(std::move(ring));
        }
    }
    return loose;
}

// Adds boxes along the edges of a line. Long sloping edges are cut, since their boxes would hold half the board. The
// short edges of a curve share a box while it stays small.
void AddEdges(const Path& line, double size, std::uint32_t part, std::vector<Contact>& contacts)
{
    const double small = std::min(size / 3, SizeOf(ExtentsOf(line)) / 5);
    const auto add = [&](const Extents& box) {
        if (!contacts.empty() && contacts.back().part == part) {
            Extents both = contacts.back().box;
            both.Add(box.left, box.bottom, 0);
            both.Add(box.right, box.top, 0);
            if (SizeOf(both) < small) {
                contacts.back().box = both;
                return;
            }
        }
        contacts.push_back({box, part});
    };
    for (std::size_t i = 0; i < line.size(); ++i) {
        const ClipperLib::IntPoint& from = line[i];
        const ClipperLib::IntPoint& to = line[(i + 1) % line.size()];
        const double thickness = std::min(std::abs(to.X - from.X), std::abs(to.Y - from.Y));
        const double pieces = std::clamp(std::ceil(thickness / size), 1.0, 1000.0);
        for (double piece = 0; piece < pieces; ++piece) {
            Extents box;
            for (const double way : {piece / pieces, (piece + 1) / pieces})
                box.Add(std::lerp(from.X, to.X, way), std::lerp(from.Y, to.Y, way), 1);
            add(box);
        }
    }
}

// The boxes with which the parts meet others.
std::vector<Contact> ContactsOf(const std::vector<LoosePart>& parts, double meanSize)
{
    std::vector<Contact> contacts;
    for (std::uint32_t number = 0; number < parts.size(); ++number) {
        const std::vector<Ring>& rings = parts[number].rings;
        if (parts[number].hollow) {
            AddEdges(rings[0].path, meanSize, number, contacts);
            continue;
        }
        Extents box;
        for (const Ring& ring : rings)
            Add(box, ring.path);
        contacts.push_back({box, number});
    }
    return contacts;
}

using Groups = std::vector<std::vector<std::uint32_t>>;

// How often the other groups enclose each group. None of their lines comes between its parts, so one point tells.
std::vector<int> CountAround(const Groups& groups, const std::vector<LoosePart>& parts,
                             const std::vector<Contact>& contacts)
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
bool Condense(std::vector<LoosePart>& parts, bool taken)
{
    const auto complete = std::partition(
        parts.begin(), parts.end(), [taken](const LoosePart& part) { return part.partial || part.taken != taken; });
    if (parts.end() - complete < 2)
        return false;
    std::vector<LineSet> sets;
    for (auto part = complete; part != parts.end(); ++part) {
        LineSet& set = sets.emplace_back();
        for (Ring& ring : part->rings) {
            Add(set.box, ring.path);
            set.lines.push_back(std::move(ring.path));
        }
    }
    parts.erase(complete, parts.end());

    LoosePart united = {{{}, taken}};
    for (Path& path : Unite(sets)) {
        if (taken)
            ClipperLib::ReversePath(path);
        united.rings.push_back({std::move(path), {}});
    }
    parts.push_back(std::move(united));
    return true;
}

// The borders of the copper in a group, where the other groups count so much.
std::vector<Ring> Resolve(std::vector<LoosePart> parts, int around)
{
    const int taken = int(std::ranges::count(parts, true, &LoosePart::taken));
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
    for (LoosePart& part : parts)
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
    // Where the edge of a cutter lies on that of the copper, the first round may leave a bridge without a width.
    const Paths left = Fill(lines, ClipperLib::pftPositive);
    std::vector<Ring> borders;
    for (Path& path : Fill(left, ClipperLib::pftNonZero))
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

// Sorts borders that don't cross each other into pieces. Returns the holes that lie in none of them.
std::vector<Ring> Assemble(std::vector<Ring> borders, std::vector<Piece>& pieces)
{
    std::vector<Ring> holes;
    for (Ring& border : borders)
        (border.IsHole() ? holes : pieces.emplace_back()).push_back(std::move(border));
    return GiveHoles(std::move(holes), pieces);
}

} // namespace

std::vector<Piece> Overlay(std::vector<Part> parts)
{
    std::erase_if(parts, [](const Part& part) { return part.rings.empty(); });
    std::vector<Piece> pieces;
    if (parts.size() == 1 && !parts[0].taken)
        Assemble(std::move(parts[0].rings), pieces);
    if (parts.size() <= 1)
        return pieces;

    const double meanSize = MeanSize(parts);
    std::vector<LoosePart> loose = Loosen(std::move(parts), meanSize);
    const std::vector<Contact> contacts = ContactsOf(loose, meanSize);
    const Groups groups = GroupByContact(contacts, loose.size());
    const std::vector<int> around = CountAround(groups, loose, contacts);

    std::vector<Piece> wide;      // they can have holes that belong to other groups
    std::vector<Ring> otherHoles; // these
    for (std::size_t i = 0; i < groups.size(); ++i) {
        std::vector<LoosePart> group;
        for (const std::uint32_t part : groups[i])
            group.push_back(std::move(loose[part]));
        // In the midst of copper, small parts that are taken off can leave an island, and others can lie in it.
        const bool isWide = around[i] > 0 || std::ranges::any_of(group, &LoosePart::hollow);

        std::vector<Piece> found;
        std::ranges::move(Assemble(Resolve(std::move(group), around[i]), found), std::back_inserter(otherHoles));
        std::ranges::move(found, std::back_inserter(isWide ? wide : pieces));
    }
    GiveHoles(std::move(otherHoles), wide);
    std::ranges::move(pieces, std::back_inserter(wide));
    return wide;
}

} // namespace qor_ns::SDBAIF
