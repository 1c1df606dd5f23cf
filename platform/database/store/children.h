#pragma once

#include "platform/database/store/object.h"

namespace qor_ns::SDBAIF {

// The children of one parent in one relation: a list of object numbers in which the places of removed children stay
// free until they are closed up. A stretch of free places holds its length at both ends, so that it is crossed in one
// step. An only child at place 0 needs no list.
class Children {
public:
    static constexpr std::uint32_t None = ~std::uint32_t(0);

    explicit Children(ChildList& list) : m_list(list) {}

    std::uint32_t First() const { return FromPlace(0); }
    std::uint32_t Next(std::uint32_t place) const { return FromPlace(place + 1); }
    std::uint32_t Previous(std::uint32_t place) const;
    // Null at a free place and beyond the last one.
    Object* At(std::uint32_t place) const
    {
        if (place >= m_list.used)
            return nullptr;
        const Space::Number entry = Entries()[place];
        return entry & Gap ? nullptr : Object::At(entry);
    }

    // Behind the last child.
    std::uint32_t End() const { return m_list.used; }
    // At a place that is free, also beyond the end.
    void Put(Blocks& blocks, Space::Number child, std::uint32_t place);
    void Remove(Blocks& blocks, std::uint32_t place);

    bool HasGaps() const { return m_list.count != m_list.used; }
    bool IsSparse() const { return m_list.used > 16 && m_list.count * 2 < m_list.used; }
    // Closes the gaps and tells each moved child its new place.
    template <class Move> void CloseUp(Blocks& blocks, Move move)
    {
        Space::Number* const entries = Entries();
        std::uint32_t to = 0;
        for (std::uint32_t from = First(); from != None; from = Next(from), ++to)
            if (from != to) {
                move(*Object::At(entries[from]), to);
                entries[to] = entries[from];
            }
        Cut(blocks, to);
    }

private:
    static constexpr Space::Number Gap = 1u << 31;

    // The block begins with the number of entries that it can hold.
    bool IsOnlyChild() const { return m_list.used == 1; }
    Space::Number* Entries() const { return IsOnlyChild() ? &m_list.list : Space::At<Space::Number>(m_list.list) + 1; }
    std::uint32_t FromPlace(std::uint32_t place) const
    {
        if (place >= m_list.used)
            return None;
        const Space::Number entry = Entries()[place];
        return entry & Gap ? place + (entry & ~Gap) : place; // no gap reaches the end
    }
    void Reserve(Blocks& blocks, std::uint32_t count);
    void MarkGap(std::uint32_t first, std::uint32_t last);
    void Cut(Blocks& blocks, std::uint32_t used);

    ChildList& m_list;
};

} // namespace qor_ns::SDBAIF
