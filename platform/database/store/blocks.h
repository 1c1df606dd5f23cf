#pragma once

#include "platform/database/store/space.h"

#include <array>
#include <unordered_map>
#include <vector>

namespace qor_ns::SDBAIF {

// The texts, lists and outgrown bodies of one database: blocks of any size, freed with the size that they were
// allocated with, and reused by blocks of about that size.
class Blocks {
public:
    using Number = Space::Number;

    Blocks() = default;
    Blocks(const Blocks&) = delete;

    Number Allocate(std::size_t size);
    void Free(Number block, std::size_t size);
    // Keeps what fits, and moves it only when the room changes. 0 stands for no block, and has no size. To make a block
    // smaller never fails: without memory it stays larger than its size, which does no harm.
    Number Resize(Number block, std::size_t oldSize, std::size_t size);

    // The number of bytes that fit into a block of this size. It has the same room as all sizes down to the next
    // smaller room.
    static std::size_t Room(std::size_t size);

private:
    struct Class {
        std::size_t index;
        std::size_t room;
    };
    static Class ClassOf(std::size_t size);

    static constexpr std::size_t Largest = Space::PageSize / 2; // larger blocks have pages of their own
    static constexpr std::size_t ChunkPages = 16;

    std::array<Number, 128> m_free{};   // by class; each free block begins with the number of the next one
    std::vector<Space::Pages> m_chunks; // where the small blocks lie
    std::unordered_map<Number, Space::Pages> m_large; // by block
    char* m_next = nullptr;
    char* m_end = nullptr;
};

} // namespace qor_ns::SDBAIF
