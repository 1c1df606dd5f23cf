#pragma once

#include "platform/core/storage/memory.h"

#include <cstdint>
#include <cstring>
#include <optional>
#include <string_view>
#include <vector>

namespace qor_ns::SCL {

// Takes in only the length and both ends of a text. It is for where a clash costs only a little time or memory.
inline std::uint32_t RoughHash(std::string_view text)
{
    std::uint32_t first = 0, last = 0;
    if (text.size() >= 4) {
        std::memcpy(&first, text.data(), 4);
        std::memcpy(&last, text.data() + text.size() - 4, 4);
    } else {
        for (const char character : text)
            first = first << 8 | std::uint8_t(character);
    }
    const std::uint64_t mixed = ((std::uint64_t(last) << 32 | first) + text.size()) * 0x9E3779B97F4A7C15;
    return std::uint32_t(mixed >> 32 ^ mixed >> 54);
}

// The documents that hold an item, and those that make it final.
struct StorageMarks {
    std::uint32_t own : 1 = 0;
    std::uint32_t final : 1 = 0;      // in the document itself
    std::uint32_t sealed : 1 = 0;     // final in one that is inherited
    std::uint32_t inherited : 29 = 0; // the lowest level above 0 at which it occurs

    int Level() const { return own ? 0 : int(inherited); }
    bool operator==(const StorageMarks&) const = default;
};

// The content of an item, without its place in the tree: a StorageLabel or a StorageBody.
struct StorageContent {
    StorageMarks marks;
    bool isLabel = false;
};

// All there is to most items: a name, and a short attribute "value" of the item's own level. A label never changes, so
// that equal items can share one. The name and the value follow in memory, each with a terminating zero.
class StorageLabel : public StorageContent {
public:
    static constexpr std::size_t Short = 255;

    std::string_view Name() const { return {reinterpret_cast<const char*>(this + 1), m_nameLength}; }
    std::optional<std::string_view> Value() const
    {
        if (!m_hasValue)
            return std::nullopt;
        return std::string_view(Name().data() + m_nameLength + 1, m_valueLength);
    }

private:
    friend class StorageLabels;

    StorageLabel(std::string_view name, std::optional<std::string_view> value, StorageMarks marks);

    bool m_hasValue;
    std::uint8_t m_valueLength;
    std::uint32_t m_nameLength;
    std::uint32_t m_uses = 1;
};

// The labels of one tree. It remembers only a fixed number of recent ones for sharing: the names and values that come
// again and again stay among them, and those that come once cost no search and leave nothing behind.
class StorageLabels {
public:
    explicit StorageLabels(StorageMemory& memory) : m_memory(memory) {}

    // The value must be short.
    StorageLabel* Use(std::string_view name, std::optional<std::string_view> value, StorageMarks marks);
    void Release(StorageLabel* label);
    // For when the memory is cleared.
    void Forget();

private:
    StorageLabel* Make(std::string_view name, std::optional<std::string_view> value, StorageMarks marks);

    StorageMemory& m_memory;
    std::size_t m_taken = 0;
    std::vector<StorageLabel*> m_recent; // by hash; a place here counts as a use
};

} // namespace qor_ns::SCL
