/*
 * Hands out blocks by number from size classes, each with a free list of its own. A new small
 * block is cut from the current chunk, a freed one goes to the list of its class, and a block
 * above Largest gets whole pages. No block stores its size, so callers must pass one that has the
 * same room.
 */
#include "platform/database/store/blocks.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <sanitizer/asan_interface.h>

namespace qor_ns::SDBAIF {

// Steps of 8 bytes up to 128, then eight steps for each doubling.
Blocks::Class Blocks::ClassOf(std::size_t size)
{
    const std::size_t words = std::max<std::size_t>((size + 7) / 8, 1);
    if (words <= 16)
        return {words, words * 8};
    // For 200 bytes, 25 words give shift 1 and 13 steps: index 21, and a room of 26 words or 208
    // bytes. Counting from words - 1 keeps a full power of two in the lower doubling.
    const int shift = int(std::bit_width(words - 1)) - 4;
    const std::size_t steps = ((words - 1) >> shift) + 1;
    return {std::size_t(shift) * 8 + steps, (steps << shift) * 8};
}

std::size_t Blocks::Room(std::size_t size)
{
    const std::size_t room = ClassOf(size).room;
    return size <= Largest ? room : (room + Space::PageSize - 1) / Space::PageSize * Space::PageSize;
}

Blocks::Number Blocks::Allocate(std::size_t size)
{
    if (size > Largest) {
        Space::Pages pages(Room(size) / Space::PageSize);
        const Number block = Space::NumberOf(pages.Start());
        m_large.emplace(block, std::move(pages));
        return block;
    }
    const Class which = ClassOf(size);
    if (const Number free = m_free[which.index]) {
        // The number of the next free block lies in the poisoned memory, so this comes before
        // reading it.
        ASAN_UNPOISON_MEMORY_REGION(Space::At<char>(free), which.room);
        m_free[which.index] = *Space::At<Number>(free);
        return free;
    }
    if (std::size_t(m_end - m_next) < which.room) {
        m_next = m_chunks.emplace_back(ChunkPages).Start();
        m_end = m_next + ChunkPages * Space::PageSize;
    }
    m_next += which.room;
    return Space::NumberOf(m_next - which.room);
}

void Blocks::Free(Number block, std::size_t size)
{
    if (size > Largest) {
        m_large.erase(block);
        return;
    }
    const Class which = ClassOf(size);
    *Space::At<Number>(block) = m_free[which.index];
    m_free[which.index] = block;
    ASAN_POISON_MEMORY_REGION(Space::At<char>(block), which.room);
}

Blocks::Number Blocks::Resize(Number block, std::size_t oldSize, std::size_t size)
{
    if (block && size && Room(oldSize) == Room(size))
        return block;
    Number resized = 0;
    try {
        resized = size ? Allocate(size) : 0;
    } catch (const std::bad_alloc&) {
        if (block && size < oldSize)
            return block;
        throw;
    }
    // The bytes are copied before Free writes its link over the first of them.
    if (block && size)
        std::memcpy(Space::At<char>(resized), Space::At<char>(block), std::min(oldSize, size));
    if (block)
        Free(block, oldSize);
    return resized;
}

} // namespace qor_ns::SDBAIF
