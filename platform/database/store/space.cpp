/*
 * Reserves one stretch of addresses and hands out pages of 64 KB from it. Freed pages give their
 * memory back to the system, but their addresses are kept for reuse: runs of pages in a map by
 * position, object pages in lists by object size. Only when nothing there fits does the count of
 * used pages grow, and it never falls. One mutex guards all of this for all threads.
 */
#include "platform/database/store/space.h"

#include "platform/core/lasting.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <new>
#include <sanitizer/asan_interface.h>
#include <sys/mman.h>
#include <sys/resource.h>
#include <unordered_map>
#include <vector>

namespace qor_ns::SDBAIF::Space {

namespace {

// Indexes, storage trees and the host need addresses too, so they keep most of what a limit allows.
std::size_t WantedPages()
{
    // 16 GB in steps of 8 bytes are 2^31 numbers, which leaves the highest bit of a 32-bit number
    // clear.
    std::size_t size = std::size_t(16) << 30;
    for (const auto resource : {RLIMIT_AS, RLIMIT_DATA})
        if (rlimit limit; getrlimit(resource, &limit) == 0)
            size = std::min<std::size_t>(size, limit.rlim_cur / 3);
    return size / PageSize;
}

Stretch Reserve()
{
    // Tries half as much after each failure. If nothing can be had the size is 0, and the first
    // allocation throws.
    for (std::size_t pages = WantedPages(); pages; pages /= 2) {
        void* const space = mmap(nullptr, (pages + 1) * PageSize, PROT_READ | PROT_WRITE,
                                 MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
        if (space == MAP_FAILED)
            continue;
        // mmap aligns only to the system's pages, so the start is rounded up, for example from
        // 0x12345000 to 0x12350000. The one extra page asked for makes up for what is lost in
        // front.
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

State& TheState()
{
    static State& state = Lasting([] { return State(); });
    return state;
}

std::size_t AllocateNewPages(State& state, std::size_t count)
{
    // Tested before the count changes, so a failed request takes nothing.
    if (state.used + count > reserved.size / PageSize)
        throw std::bad_alloc();
    state.used += count;
    return state.used - count;
}

std::size_t PageOf(const char* address)
{
    return std::size_t(address - reserved.start) / PageSize;
}

// Pages go also when there is no memory left to note it. Then only their addresses are lost.
template <class Note> void GiveBack(void* pages, std::size_t count, Note note)
{
    // Has to come before the pages are noted as free. Afterwards another thread could have taken
    // them, and its data would be dropped.
    madvise(pages, count * PageSize, MADV_DONTNEED);
    State& state = TheState();
    const std::lock_guard lock(state.mutex);
    try {
        note(state);
    } catch (const std::bad_alloc&) {
    }
}

} // namespace

const Stretch reserved = Reserve();

Pages::Pages(std::size_t count) : m_count(count)
{
    State& state = TheState();
    const std::lock_guard lock(state.mutex);
    auto& free = state.free;
    const auto span = std::ranges::find_if(free, [&](const auto& each) { return each.second >= count; });
    if (span == free.end()) {
        m_start = reserved.start + AllocateNewPages(state, count) * PageSize;
        return;
    }
    m_start = reserved.start + span->first * PageSize;
    // Taking the node out and putting it back under a new key needs no memory. From a run of 5 at
    // page 10, a request for 2 gets 10 and 11 and leaves 3 at page 12.
    auto rest = free.extract(span);
    rest.key() += count;
    rest.mapped() -= count;
    if (rest.mapped())
        free.insert(std::move(rest));
}

Pages::~Pages()
{
    // A moved-from object owns nothing.
    if (!m_start)
        return;
    // Marks left inside the pages would otherwise be reported as errors for their next owner.
    ASAN_UNPOISON_MEMORY_REGION(m_start, m_count * PageSize);
    GiveBack(m_start, m_count, [&](State& state) {
        auto& free = state.free;
        auto span = free.emplace(PageOf(m_start), m_count).first;
        // Freeing 12 and 13 between free runs 10 to 11 and 14 makes one run of 5 at page 10. The
        // following run is merged first, since merging into the previous one erases this entry.
        if (const auto next = std::next(span); next != free.end() && span->first + span->second == next->first) {
            span->second += next->second;
            free.erase(next);
        }
        if (span != free.begin())
            if (const auto previous = std::prev(span); previous->first + previous->second == span->first) {
                previous->second += span->second;
                free.erase(span);
            }
    });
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
    // A fresh page starts with epoch 0, and each reuse adds one, which tells its new objects from
    // the dead ones.
    return {page.address, page.epoch + 1};
}

void FreeObjectPage(ObjectPage page, std::size_t objectSize)
{
    GiveBack(page.address, 1, [&](State& state) { state.freeObjectPages[objectSize].push_back(page); });
}

} // namespace qor_ns::SDBAIF::Space
