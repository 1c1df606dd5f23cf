/*
 * Serves blocks of 2 MiB or more on large-page boundaries and smaller ones from operator new,
 * through one resource that lasts until the program ends.
 */
#include "platform/core/large_pages.h"

#include "platform/core/lasting.h"

#include <cstdlib>
#include <new>
#include <sys/mman.h>

namespace qor_ns {

namespace {

constexpr std::size_t LargePage = std::size_t(2) << 20;

class LargePages final : public std::pmr::memory_resource {
    void* do_allocate(std::size_t size, std::size_t alignment) override
    {
        if (size < LargePage)
            return ::operator new(size, std::align_val_t(alignment));
        // Rounds up, so that aligned_alloc gets a multiple of its alignment: 3 MiB makes 2 pages,
        // or 4 MiB.
        const std::size_t pages = (size + LargePage - 1) / LargePage;
        void* const block = std::aligned_alloc(LargePage, pages * LargePage);
        if (!block)
            throw std::bad_alloc();
        madvise(block, size, MADV_HUGEPAGE); // if it is refused, the block is slower, and no worse otherwise
        return block;
    }
    void do_deallocate(void* block, std::size_t size, std::size_t alignment) override
    {
        // Has to match the test in do_allocate, so the caller must pass the size it asked for.
        if (size < LargePage)
            ::operator delete(block, std::align_val_t(alignment));
        else
            std::free(block);
    }
    bool do_is_equal(const memory_resource& other) const noexcept override { return this == &other; }
};

} // namespace

std::pmr::memory_resource* GetLargePages()
{
    static LargePages& pages = Lasting([] { return LargePages(); });
    return &pages;
}

} // namespace qor_ns
