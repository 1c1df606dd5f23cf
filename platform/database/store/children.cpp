/*
 * Changes the list of children as places are filled and freed. A lone child at place 0 lies in
 * m_list.list itself, where longer lists have the number of their block, and m_list.used tells
 * which it is, so the order of steps around a change of used matters. The last entry is a child,
 * which lets the search for the end of a gap stop without a check.
 */
#include "platform/database/store/children.h"

namespace qor_ns::SDBAIF {

std::uint32_t Children::Previous(std::uint32_t place) const
{
    if (!place)
        return None;
    const Space::Number entry = Entries()[--place];
    if (!(entry & Gap))
        return place;
    // With places 2 to 4 free, Previous(5) reads length 3 at place 4 and returns 1. If the gap
    // begins at place 0, no child precedes it.
    const std::uint32_t length = entry & ~Gap;
    return length > place ? None : place - length;
}

void Children::Put(Blocks& blocks, Space::Number child, std::uint32_t place)
{
    if (place >= m_list.used) {
        const std::uint32_t end = m_list.used;
        // Reserving comes first: it may throw, and it still needs the old value of used.
        Reserve(blocks, place + 1);
        ++m_list.count;
        m_list.used = place + 1;
        std::fill(Entries() + end, Entries() + place, Gap);
        SetGapLength(end, place);
        Entries()[place] = child;
        return;
    }
    ++m_list.count;
    Space::Number* const entries = Entries();
    std::uint32_t first = place;
    std::uint32_t end = place + 1;
    while (first && entries[first - 1] & Gap)
        --first;
    while (entries[end] & Gap)
        ++end;
    entries[place] = child;
    SetGapLength(first, place);
    SetGapLength(place + 1, end);
}

void Children::Remove(Blocks& blocks, std::uint32_t place)
{
    const bool hadGaps = HasGaps();
    --m_list.count;
    Space::Number* const entries = Entries();
    // If 2, 3 and 5 are free, removing 4 leaves one gap from 2 to 5 with length 4.
    const std::uint32_t first = place && entries[place - 1] & Gap ? place - (entries[place - 1] & ~Gap) : place;
    if (place + 1 == m_list.used) {
        Cut(blocks, first);
        return;
    }
    entries[place] = Gap;
    SetGapLength(first, EndOfGap(place + 1));
    GetHead().closed = hadGaps ? std::min(GetHead().closed, place) : place;
}

// Every free place has the gap's mark; the length counts only at the ends.
void Children::SetGapLength(std::uint32_t first, std::uint32_t end)
{
    if (first < end)
        Entries()[first] = Entries()[end - 1] = Gap | (end - first);
}

void Children::SetCapacity(Blocks& blocks, std::uint32_t old, std::uint32_t count)
{
    m_list.list = blocks.Resize(old ? m_list.list : 0, SizeFor(old), SizeFor(count));
    GetHead().capacity = std::uint32_t((Blocks::Room(SizeFor(count)) - sizeof(Head)) / sizeof(Space::Number));
}

void Children::Reserve(Blocks& blocks, std::uint32_t count)
{
    const std::uint32_t capacity = m_list.used > 1 ? GetHead().capacity : 1;
    if (count <= capacity)
        return;
    // SetCapacity overwrites the field that holds the only child.
    const Space::Number onlyChild = m_list.list;
    SetCapacity(blocks, m_list.used > 1 ? capacity : 0, count);
    if (m_list.used == 1)
        *Block() = onlyChild;
}

void Children::Cut(Blocks& blocks, std::uint32_t used)
{
    const std::uint32_t capacity = m_list.used > 1 ? GetHead().capacity : 1;
    m_list.used = used;
    if (capacity == 1) {
        m_list.list = 0;
    } else if (used < 2) {
        const Space::Number first = used ? *Block() : 0;
        blocks.Free(m_list.list, SizeFor(capacity));
        m_list.list = first;
    } else if (used * 4 <= capacity) {
        // Room for twice the children stays, so that a few more don't make the list grow again at
        // once: capacity 40 with 10 used shrinks to about 20.
        SetCapacity(blocks, capacity, used * 2);
    }
}

} // namespace qor_ns::SDBAIF
