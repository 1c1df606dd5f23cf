#pragma once

#include <cstddef>
#include <cstdint>
#include <utility>

// All objects of all databases lie in one reserved stretch of addresses, so that 32 bits can refer to any of them.
namespace qor_ns::SDBAIF::Space {

// An address in steps of 8 bytes from the start. 0 refers to nothing. The highest bit is never set.
using Number = std::uint32_t;

constexpr std::size_t PageSize = 64 * 1024;

// 16 GB, or less where the process may not have so many addresses.
struct Stretch {
    char* start;
    std::size_t size;
};
// Each operation asks for it: hidden data is read without a detour.
[[gnu::visibility("hidden")]] extern const Stretch reserved;

inline bool Contains(const void* address)
{
    return std::size_t(static_cast<const char*>(address) - reserved.start) < reserved.size;
}
inline Number NumberOf(const void* address)
{
    return Number((static_cast<const char*>(address) - reserved.start) >> 3);
}
template <class T> T* At(Number number)
{
    return reinterpret_cast<T*>(reserved.start + (std::size_t(number) << 3));
}

// Pages for texts and lists. Their memory goes back to the system with them.
class Pages {
public:
    explicit Pages(std::size_t count);
    Pages(Pages&& other) noexcept : m_start(std::exchange(other.m_start, nullptr)), m_count(other.m_count) {}
    Pages& operator=(Pages&&) = delete;
    ~Pages();

    char* Start() const { return m_start; }

private:
    char* m_start;
    std::size_t m_count;
};

// A page for objects of one size. It is only ever used again for objects of that size, and then with another epoch:
// handles of dead objects may still look at it. Once it is freed, they find no living object there.
struct ObjectPage {
    void* address;
    std::uint32_t epoch;
};
ObjectPage AllocateObjectPage(std::size_t objectSize);
void FreeObjectPage(ObjectPage page, std::size_t objectSize);

} // namespace qor_ns::SDBAIF::Space
