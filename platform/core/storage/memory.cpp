#include "platform/core/storage/memory.h"

#include <bit>
#include <cstdlib>
#include <new>
#include <sanitizer/asan_interface.h>
#include <sys/mman.h>

namespace qor_ns::SCL {

namespace {

constexpr std::size_t LargePage = std::size_t(2) << 20;

// Asks the system for large pages. With small ones, a big document would spend most of its loading time on page faults.
class LargePages final : public std::pmr::memory_resource {
    void* do_allocate(std::size_t size, std::size_t alignment) override
    {
        if (size < LargePage)
            return ::operator new(size, std::align_val_t(alignment));
        const std::size_t pages = (size + LargePage - 1) / LargePage;
        void* const block = std::aligned_alloc(LargePage, pages * LargePage);
        if (!block)
            throw std::bad_alloc();
        madvise(block, size, MADV_HUGEPAGE); // if it is refused, the block is slower, and no worse otherwise
        return block;
    }
    void do_deallocate(void* block, std::size_t size, std::size_t alignment) override
    {
        if (size < LargePage)
            ::operator delete(block, std::align_val_t(alignment));
        else
            std::free(block);
    }
    bool do_is_equal(const memory_resource& other) const noexcept override { return this == &other; }
};

std::pmr::memory_resource* GetLargePages()
{
    static LargePages pages;
    return &pages;
}

} // namespace

StorageMemory::StorageMemory() : m_fresh(GetLargePages()) {}

// Steps of 8 bytes up to 512, then powers of two.
StorageMemory::Class StorageMemory::ClassOf(std::size_t size)
{
    if (size <= 512)
        return {(size + 7) / 8, (size + 7) / 8 * 8};
    const std::size_t room = std::bit_ceil(size);
    return {std::size_t(64 + std::countr_zero(room)), room};
}

void* StorageMemory::Take(std::size_t size)
{
    const auto [index, room] = ClassOf(size);
    void* const block = m_free[index];
    if (!block)
        return m_fresh.allocate(room, alignof(void*));
    ASAN_UNPOISON_MEMORY_REGION(block, room);
    m_free[index] = *static_cast<void**>(block);
    return block;
}

void StorageMemory::Give(void* block, std::size_t size)
{
    const auto [index, room] = ClassOf(size);
    *static_cast<void**>(block) = m_free[index];
    m_free[index] = block;
    ASAN_POISON_MEMORY_REGION(block, room);
}

void StorageMemory::Clear()
{
    m_free.fill(nullptr);
    m_fresh.release();
}

} // namespace qor_ns::SCL
