/*
 * Sorts parts into groups whose boxes touch, directly or through others. The boxes are entered
 * into the cells of a grid, so that only those sharing a cell are compared. Each contact found
 * joins two parts in Sets, from which the groups are read at the end.
 */
#include "platform/database/geometry/grouping.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace qor_ns::SDBAIF {

namespace {

// The columns and rows of a grid that a box lies in.
struct Cells {
    std::int32_t left, bottom, right, top;

    // Rounding down rather than towards zero keeps the cells equal in size on both sides of zero:
    // -0.5 lies in cell -1.
    Cells(const Extents& box, double size)
        : left(std::floor(box.left / size)), bottom(std::floor(box.bottom / size)), right(std::floor(box.right / size)),
          top(std::floor(box.top / size))
    {
    }
    double Count() const { return (right - left + 1.0) * (top - bottom + 1.0); }
};

// About the mean size of the boxes, unless large ones would then lie in too many cells.
double CellSize(const std::vector<Contact>& contacts)
{
    double size = 0;
    for (const auto& [box, part] : contacts)
        size += std::max(box.right - box.left, box.top - box.bottom);
    // Without contacts the quotient is no number, and std::max then keeps its first argument, 1.
    size = std::max(1.0, size / contacts.size());

    const auto cells = [&](double sum, const Contact& contact) { return sum + Cells(contact.box, size).Count(); };
    // Take 99 boxes of size 1, each in one cell, and one of 901 from the origin. The mean is 10,
    // and the large box alone fills 91 * 91 cells. At 40 it fills 23 * 23, in all 628, which is
    // within 800. The loop ends, as a box smaller than a cell lies in 4 cells at most.
    while (std::accumulate(contacts.begin(), contacts.end(), 0.0, cells) > 8.0 * contacts.size())
        size *= 2;
    return size;
}

// Sets of parts, each known by its smallest number.
class Sets {
public:
    explicit Sets(std::size_t parts) : m_parents(parts) { std::iota(m_parents.begin(), m_parents.end(), 0); }

    std::uint32_t Find(std::uint32_t part)
    {
        while (m_parents[part] != part)
            part = m_parents[part] = m_parents[m_parents[part]];
        return part;
    }
    void Join(std::uint32_t a, std::uint32_t b)
    {
        // The smaller number stays on top, which GroupByContact relies on. The inner braces make
        // std::minmax return values, not references to temporaries.
        const auto [first, last] = std::minmax({Find(a), Find(b)});
        m_parents[last] = first;
    }

private:
    std::vector<std::uint32_t> m_parents;
};

} // namespace

bool Touch(const Extents& a, const Extents& b)
{
    // Boxes that share only an edge or a corner touch, too. An invalid box touches nothing.
    return a.left <= b.right && b.left <= a.right && a.bottom <= b.top && b.bottom <= a.top;
}

// The part of each contact must be less than the number of parts. A part without contacts forms
// its own group.
std::vector<std::vector<std::uint32_t>> GroupByContact(const std::vector<Contact>& contacts, std::size_t parts)
{
    struct Entry {
        std::int32_t column, row;
        std::uint32_t contact;
        auto operator<=>(const Entry&) const = default;
    };
    std::vector<Entry> entries;
    const double size = CellSize(contacts);
    for (std::uint32_t i = 0; i < contacts.size(); ++i) {
        // Boxes that touch have a point in common, and its cell holds both, so no contact is
        // missed.
        const Cells cells(contacts[i].box, size);
        for (std::int32_t column = cells.left; column <= cells.right; ++column)
            for (std::int32_t row = cells.bottom; row <= cells.top; ++row)
                entries.push_back({column, row, i});
    }
    // This brings the entries of each cell together, as the loop below needs.
    std::ranges::sort(entries);

    Sets sets(parts);
    for (auto cell = entries.begin(); cell != entries.end();) {
        const auto end = std::find_if(cell, entries.end(), [&](const Entry& entry) {
            return entry.column != cell->column || entry.row != cell->row;
        });
        // A box that touches a reached one is reached, too, and isn't looked at again: a pile takes one round.
        for (auto reached = cell; cell != end; ++cell) {
            // Entries before this mark are reached. When none of them is left to look at, the next
            // entry begins a new pile.
            reached = std::max(reached, cell + 1);
            const Contact& contact = contacts[cell->contact];
            reached = std::partition(reached, end, [&](const Entry& entry) {
                const Contact& other = contacts[entry.contact];
                if (!Touch(contact.box, other.box))
                    return false;
                sets.Join(contact.part, other.part);
                return true;
            });
        }
    }

    std::vector<std::vector<std::uint32_t>> groups;
    std::vector<std::uint32_t> numbers(parts);
    for (std::uint32_t part = 0; part < parts; ++part) {
        const std::uint32_t first = sets.Find(part);
        if (first == part) {
            numbers[part] = std::uint32_t(groups.size());
            groups.emplace_back();
        }
        // The smallest part of a set comes first, so its group exists by now. If 1 and 3 of four
        // parts touch, the groups are {0}, {1, 3} and {2}.
        groups[numbers[first]].push_back(part);
    }
    return groups;
}

} // namespace qor_ns::SDBAIF
