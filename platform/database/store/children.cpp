#include "platform/database/store/children.h"

#include <algorithm>

namespace qor_ns::SDBAIF {

std::uint32_t Children::Previous(std::uint32_t place) const
{
    if (!place)
        return None;
    const Space::Number entry = Entries()[--place];
    if (!(entry & Gap))
        return place;
    const std::uint32_t length = entry & ~Gap;
    return length > place ? None : place - length;
}

void Children::Put(Blocks& blocks, Space::Number child, std::uint32_t place)
{
    ++m_list.count;
    if (place >= m_list.used) {
        const std::uint32_t firstFree = m_list.used;
        Reserve(blocks, place + 1);
        m_list.used = place + 1;
        if (firstFree < place)
            MarkGap(firstFree, place - 1);
        Entries()[place] = child;
        return;
    }
    const Space::Number* const entries = Entries();
    std::uint32_t first = place;
    std::uint32_t last = place;
    while (first && entries[first - 1] & Gap)
        --first;
    while (entries[last + 1] & Gap)
        ++last;
    Entries()[place] = child;
    if (first < place)
        MarkGap(first, place - 1);
    if (place < last)
        MarkGap(place + 1, last);
}

void Children::Remove(Blocks& blocks, std::uint32_t place)
{
    --m_list.count;
    Space::Number* const entries = Entries();
    const std::uint32_t first = place && entries[place - 1] & Gap ? place - (entries[place - 1] & ~Gap) : place;
    if (place + 1 == m_list.used) {
        Cut(blocks, first);
        return;
    }
    const std::uint32_t last = entries[place + 1] & Gap ? place + (entries[place + 1] & ~Gap) : place;
    entries[place] = Gap;
    entries[first] = entries[last] = Gap | (last - first + 1);
}

// Every free place has the gap's mark; the length counts only at the ends.
void Children::MarkGap(std::uint32_t first, std::uint32_t last)
{
    Space::Number* const entries = Entries();
    std::fill(entries + first, entries + last + 1, Gap);
    entries[first] = entries[last] = Gap | (last - first + 1);
}

// Makes room for a list of at least two places, which lies in a block.
void Children::Reserve(Blocks& blocks, std::uint32_t count)
{
    if (count < 2)
        return;
    const std::uint32_t capacity = m_list.used < 2 ? 0 : *Space::At<Space::Number>(m_list.list);
    if (count <= capacity)
        return;
    const std::size_t size = (count + 1) * sizeof(Space::Number);
    const Space::Number block = blocks.Take(size);
    Space::Number* const entries = Space::At<Space::Number>(block);
    entries[0] = Space::Number(Blocks::Room(size) / sizeof(Space::Number) - 1);
    std::copy_n(Entries(), m_list.used, entries + 1);
    if (capacity)
        blocks.Give(m_list.list, (capacity + 1) * sizeof(Space::Number));
    m_list.list = block;
}

void Children::Cut(Blocks& blocks, std::uint32_t used)
{
    const std::uint32_t before = m_list.used;
    m_list.used = used;
    if (before < 2) {
        if (!used)
            m_list.list = 0;
        return;
    }
    const Space::Number block = m_list.list;
    const std::uint32_t capacity = *Space::At<Space::Number>(block);
    if (used > 1 && used * 4 > capacity)
        return;
    const Space::Number* const old = Space::At<Space::Number>(block) + 1;
    if (used > 1) {
        const std::size_t size = (used * 2 + 1) * sizeof(Space::Number);
        m_list.list = blocks.Take(size);
        Space::At<Space::Number>(m_list.list)[0] = Space::Number(Blocks::Room(size) / sizeof(Space::Number) - 1);
        std::copy_n(old, used, Entries());
    } else {
        m_list.list = used ? old[0] : 0;
    }
    blocks.Give(block, (capacity + 1) * sizeof(Space::Number));
}

} // namespace qor_ns::SDBAIF
