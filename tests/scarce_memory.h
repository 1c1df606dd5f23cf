#pragma once

#include <cstdlib>
#include <new>
#include <utility>

// Replaces the allocation of the whole test program, so only one of its files includes it.

struct FailingAllocations {
    long first = 0; // counted from 1 since the work began; 0 for none
    long last = 0;
    long made = 0;
};
inline thread_local FailingAllocations failingAllocations;

// Runs the work without memory for its allocations from `first` to `last`. Answers whether it came to the first one.
template <class Do> bool FailsAllocations(long first, long last, Do work)
{
    failingAllocations = {first, last};
    try {
        work();
    } catch (const std::bad_alloc&) {
    }
    return std::exchange(failingAllocations, {}).made >= first;
}

inline void* AllocateOrFail(std::size_t size, std::size_t alignment = alignof(std::max_align_t))
{
    auto& [first, last, made] = failingAllocations;
    ++made;
    const bool fails = first && made >= first && made <= last;
    void* const block = fails ? nullptr : std::aligned_alloc(alignment, (size / alignment + 1) * alignment);
    if (!block)
        throw std::bad_alloc();
    return block;
}

void* operator new(std::size_t size)
{
    return AllocateOrFail(size);
}
void* operator new[](std::size_t size)
{
    return AllocateOrFail(size);
}
void* operator new(std::size_t size, std::align_val_t alignment)
{
    return AllocateOrFail(size, std::size_t(alignment));
}
void* operator new(std::size_t size, const std::nothrow_t&) noexcept
{
    return std::malloc(size);
}
void* operator new[](std::size_t size, const std::nothrow_t&) noexcept
{
    return std::malloc(size);
}
void operator delete(void* block) noexcept
{
    std::free(block);
}
void operator delete[](void* block) noexcept
{
    std::free(block);
}
void operator delete(void* block, std::size_t) noexcept
{
    std::free(block);
}
void operator delete[](void* block, std::size_t) noexcept
{
    std::free(block);
}
void operator delete(void* block, std::align_val_t) noexcept
{
    std::free(block);
}
void operator delete(void* block, std::size_t, std::align_val_t) noexcept
{
    std::free(block);
}
