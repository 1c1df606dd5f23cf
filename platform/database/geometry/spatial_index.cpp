/*
 * Keeps numbered boxes in an R-tree with whole coordinates and notes changes in a list beside it.
 * Insert only appends to the list, and Remove also condenses it once it has grown long. Find first
 * brings the tree up to date, entry by entry or by building it anew, and then queries it, so even
 * a search may modify the index. Boxes to insert, to remove and to search for are all rounded in
 * the same way, which is how a removal matches its entry.
 */
#include "platform/database/geometry/spatial_index.h"

#define BOOST_ALLOW_DEPRECATED_HEADERS // Boost.Geometry includes some itself.
#include <algorithm>
#include <boost/geometry.hpp>
#include <boost/geometry/index/rtree.hpp>
#include <boost/iterator/function_output_iterator.hpp>
#include <cmath>
#include <tuple>

namespace qor_ns::SDBAIF {

namespace {

using Point = boost::geometry::model::point<std::int32_t, 2, boost::geometry::cs::cartesian>;
using Box = boost::geometry::model::box<Point>;
using Entry = std::pair<Box, std::uint32_t>;
using Tree = boost::geometry::index::rtree<Entry, boost::geometry::index::quadratic<16>>;

// The tree subtracts coordinates, and the difference must fit into 32 bits, too.
std::int32_t Limited(double coordinate)
{
    // Two limits are at most 2^31 - 2 apart, which just fits. Entries and queries are limited
    // alike, so boxes that meet beyond the limit still do.
    const double limit = (1 << 30) - 1;
    return std::int32_t(std::fmax(-limit, std::fmin(coordinate, limit)));
}

Box Rounded(const Extents& box)
{
    return {{Limited(std::floor(box.left)), Limited(std::floor(box.bottom))},
            {Limited(std::ceil(box.right)), Limited(std::ceil(box.top))}};
}

struct Change {
    Entry entry;
    int count; // 1 for an entry that was inserted, -1 for one that was removed

    auto Key() const
    {
        const auto& [box, number] = entry;
        const Point& from = box.min_corner();
        const Point& to = box.max_corner();
        return std::tuple(number, from.get<0>(), from.get<1>(), to.get<0>(), to.get<1>());
    }
};

// Sums up the changes of each entry.
void Condense(std::vector<Change>& changes)
{
    // Equal entries become neighbours, and one pass can add up their counts. An object that was
    // inserted and removed again ends at 0 and disappears.
    std::ranges::sort(changes, {}, &Change::Key);
    std::size_t kept = 0;
    for (const Change& change : changes) {
        if (kept > 0 && changes[kept - 1].Key() == change.Key())
            changes[kept - 1].count += change.count;
        else
            changes[kept++] = change;
    }
    changes.resize(kept);
    std::erase_if(changes, [](const Change& change) { return change.count == 0; });
    changes.shrink_to_fit();
}

} // namespace

struct SpatialIndex::Content {
    Tree tree;
    std::vector<Change> changes; // since the last query
    std::size_t limit = 1000;    // number of changes at which it is time to condense them

    void Build()
    {
        // With the tree's own entries counted as insertions, a noted removal cancels the one it
        // belongs to: 1 - 1 = 0.
        for (const Entry& entry : tree)
            changes.push_back({entry, 1});
        Condense(changes);
        std::vector<Entry> entries;
        entries.reserve(changes.size());
        for (const Change& change : changes)
            if (change.count > 0)
                entries.push_back(change.entry);
        tree = Tree(entries);
    }

    // With 800 entries, up to 100 changes are made one by one, and 101 lead to a new tree. An
    // empty tree is built at the first change.
    void Update()
    {
        // To change a tree takes about eight times as long as to build it.
        if (changes.size() > tree.size() / 8)
            Build();
        else
            for (const Change& change : changes)
                change.count > 0 ? tree.insert(change.entry) : void(tree.remove(change.entry));
        changes = {};
    }
};

SpatialIndex::SpatialIndex() : m_content(std::make_unique<Content>()) {}
SpatialIndex::~SpatialIndex() = default;
SpatialIndex::SpatialIndex(SpatialIndex&&) noexcept = default;
SpatialIndex& SpatialIndex::operator=(SpatialIndex&&) noexcept = default;

void SpatialIndex::Insert(const Extents& box, std::uint32_t number)
{
    m_content->changes.push_back({{Rounded(box), number}, 1});
}

void SpatialIndex::Remove(const Extents& box, std::uint32_t number)
{
    // The names are bound by position and must follow the order of the members in Content.
    auto& [tree, changes, limit] = *m_content;
    changes.push_back({{Rounded(box), number}, -1});
    if (changes.size() < limit)
        return;
    Condense(changes);
    // If 300 changes remain, the next sorting waits until there are 1600, so a long list isn't
    // sorted at every removal.
    limit = 2 * changes.size() + 1000;
}

std::vector<std::uint32_t> SpatialIndex::Find(const Extents& box)
{
    if (!m_content->changes.empty())
        m_content->Update();
    std::vector<std::uint32_t> numbers;
    const auto add = [&numbers](const Entry& entry) { numbers.push_back(entry.second); };
    m_content->tree.query(boost::geometry::index::intersects(Rounded(box)), boost::make_function_output_iterator(add));
    // The tree promises no order of its own.
    std::ranges::sort(numbers);
    return numbers;
}

} // namespace qor_ns::SDBAIF
