/*
 * Hands out blocks from a growing resource and keeps freed ones in a list for each size class.
 * While memory is held, freed blocks and cleared resources are only set aside, and Release deals
 * with them.
 */
#include "platform/core/storage/memory.h"

#include "platform/core/large_pages.h"

#include <bit>
#include <sanitizer/asan_interface.h>
#include <utility>

namespace qor_ns::SCL {

StorageMemory::StorageMemory() : m_fresh(std::make_unique<Resource>(GetLargePages())) {}

// Steps of 8 bytes up to 512, then powers of two.
StorageMemory::Class StorageMemory::ClassOf(std::size_t size)
{
    // 20 bytes are class 3 with 24 bytes of room; 600 bytes are class 64 + 10 with 1024.
    if (size <= 512)
        return {(size + 7) / 8, (size + 7) / 8 * 8};
    const std::size_t room = std::bit_ceil(size);
    return {std::size_t(64 + std::countr_zero(room)), room};
}

void* StorageMemory::Allocate(std::size_t size)
{
    const auto [index, room] = ClassOf(size);
    void* const block = m_free[index];
    if (!block)
        return m_fresh->allocate(room, alignof(void*));
    // Before the next line reads the link that Free left in the block.
    ASAN_UNPOISON_MEMORY_REGION(block, room);
    m_free[index] = *static_cast<void**>(block);
    return block;
}

void StorageMemory::Free(void* block, std::size_t size)
{
    if (m_isHeld) {
        m_freed.push_back({block, size});
        return;
    }
    const auto [index, room] = ClassOf(size);
    *static_cast<void**>(block) = m_free[index];
    m_free[index] = block;
    ASAN_POISON_MEMORY_REGION(block, room);
}

void StorageMemory::Clear()
{
    m_free.fill(nullptr);
    if (!m_isHeld)
        return m_fresh->release();
    // These blocks lie in the resource that is set aside below, so they must not enter the new
    // free lists.
    m_freed.clear();
    m_cleared.push_back(std::exchange(m_fresh, std::make_unique<Resource>(GetLargePages())));
}

void StorageMemory::Release()
{
    // First of all, or Free would only set the blocks aside again.
    m_isHeld = false;
    for (const Block& block : std::exchange(m_freed, {}))
        Free(block.place, block.size);
    m_cleared.clear();
}

} // namespace qor_ns::SCL
