#include "platform/database/store/space.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <new>
#include <sys/mman.h>
#include <sys/resource.h>
#include <unordered_map>
#include <vector>

namespace qor_ns::SDBAIF::Space {

namespace {

// Indexes, storage trees and the host need addresses too, so they keep most of what a limit allows.
std::size_t WantedPages()
{
    std::size_t size = std::size_t(16) << 30;
    for (const auto resource : {RLIMIT_AS, RLIMIT_DATA})
        if (rlimit limit; getrlimit(resource, &limit) == 0)
            size = std::min<std::size_t>(size, limit.rlim_cur / 3);
    return size / PageSize;
}

Stretch Reserve()
{
    for (std::size_t pages = WantedPages(); pages; pages /= 2) {
        void* const space = mmap(nullptr, (pages + 1) * PageSize, PROT_READ | PROT_WRITE,
                                 MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
        if (space == MAP_FAILED)
            continue;
        const std::size_t aligned = (reinterpret_cast<std::size_t>(space) + PageSize - 1) / PageSize * PageSize;
        return {reinterpret_cast<char*>(aligned), pages * PageSize};
    }
    return {};
}

// Databases may be used in several threads, one each.
struct State {
    std::mutex mutex;
    std::size_t used = 1;                    // pages; the first one stays empty, so that no number is 0
    std::map<std::size_t, std::size_t> free; // first page and count, neighbours merged
    std::unordered_map<std::size_t, std::vector<ObjectPage>> freeObjectPages; // by object size
};

// Never destroyed: databases of static storage may still return their pages.
State& TheState()
{
    static State* const state = new State;
    return *state;
}

std::size_t AllocateNewPages(State& state, std::size_t count)
{
    if (state.used + count > reserved.size / PageSize)
        throw std::bad_alloc();
    state.used += count;
    return state.used - count;
}

std::size_t PageOf(void* address)
{
    return std::size_t(static_cast<char*>(address) - reserved.start) / PageSize;
}

} // namespace

const Stretch reserved = Reserve();

void* AllocatePages(std::size_t count)
{
    State& state = TheState();
    const std::lock_guard lock(state.mutex);
    auto& free = state.free;
    for (auto span = free.begin(); span != free.end(); ++span) {
        const auto [first, length] = *span;
        if (length < count)
            continue;
        free.erase(span);
        if (length > count)
            free.emplace(first + count, length - count);
        return reserved.start + first * PageSize;
    }
    return reserved.start + AllocateNewPages(state, count) * PageSize;
}

void FreePages(void* pages, std::size_t count)
{
    madvise(pages, count * PageSize, MADV_DONTNEED);
    State& state = TheState();
    const std::lock_guard lock(state.mutex);
    auto& free = state.free;
    auto span = free.emplace(PageOf(pages), count).first;
    if (const auto next = std::next(span); next != free.end() && span->first + span->second == next->first) {
        span->second += next->second;
        free.erase(next);
    }
    if (span != free.begin())
        if (const auto previous = std::prev(span); previous->first + previous->second == span->first) {
            previous->second += span->second;
            free.erase(span);
        }
}

ObjectPage AllocateObjectPage(std::size_t objectSize)
{
    State& state = TheState();
    const std::lock_guard lock(state.mutex);
    auto& free = state.freeObjectPages[objectSize];
    if (free.empty())
        return {reserved.start + AllocateNewPages(state, 1) * PageSize, 0};
    const ObjectPage page = free.back();
    free.pop_back();
    return {page.address, page.epoch + 1};
}

void FreeObjectPage(ObjectPage page, std::size_t objectSize)
{
    madvise(page.address, PageSize, MADV_DONTNEED);
    State& state = TheState();
    const std::lock_guard lock(state.mutex);
    state.freeObjectPages[objectSize].push_back(page);
}

} // namespace qor_ns::SDBAIF::Space
