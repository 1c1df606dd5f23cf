#pragma once

#include "platform/database/store/object.h"

#include <algorithm>

namespace qor_ns::SDBAIF {

// The children of one parent in one relation: a list of object numbers in which the places of removed children stay
// free until others move up. A stretch of free places holds its length at both ends, so that it is crossed in one step.
// An only child at place 0 needs no list.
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
    // Moves children up until the first ones, so many, stand side by side, and tells each its new place. The free
    // places wander on behind them, so that a loop over the positions moves each child once, whatever it removes on its
    // way.
    template <class Move> void CloseUp(Blocks& blocks, std::uint32_t count, Move move)
    {
        while (HasGaps() && GetHead().closed < count) {
            Space::Number* const entries = Entries();
            const std::uint32_t to = GetHead().closed++;
            const std::uint32_t from = FromPlace(to);
            if (from == to)
                continue;
            move(*Object::At(entries[from]), to);
            entries[to] = std::exchange(entries[from], Gap);
            if (from + 1 == m_list.used)
                Cut(blocks, to + 1);
            else
                SetGapLength(to + 1, EndOfGap(from + 1));
        }
    }

private:
    static constexpr Space::Number Gap = 1u << 31;

    // The block of a list begins with this.
    struct Head {
        std::uint32_t capacity;
        std::uint32_t closed; // so many first places have no free one among them; where there are gaps
    };
    static constexpr std::size_t SizeFor(std::uint32_t count) { return sizeof(Head) + count * sizeof(Space::Number); }

    bool IsOnlyChild() const { return m_list.used == 1; }
    Head& GetHead() const { return *Space::At<Head>(m_list.list); }
    Space::Number* Block() const { return reinterpret_cast<Space::Number*>(&GetHead() + 1); }
    Space::Number* Entries() const { return IsOnlyChild() ? &m_list.list : Block(); }
    std::uint32_t FromPlace(std::uint32_t place) const
    {
        return place >= m_list.used ? None : EndOfGap(place); // no gap reaches the end
    }
    // The place itself if it isn't free.
    std::uint32_t EndOfGap(std::uint32_t place) const
    {
        const Space::Number entry = Entries()[place];
        return entry & Gap ? place + (entry & ~Gap) : place;
    }
    void SetGapLength(std::uint32_t first, std::uint32_t end);
    void SetCapacity(Blocks& blocks, std::uint32_t old, std::uint32_t count);
    void Reserve(Blocks& blocks, std::uint32_t count);
    void Cut(Blocks& blocks, std::uint32_t used);

    ChildList& m_list;
};

} // namespace qor_ns::SDBAIF
