#pragma once

#include <array>
#include <cstddef>
#include <memory>
#include <memory_resource>
#include <string_view>
#include <vector>

namespace qor_ns::SCL {

// Memory for millions of small blocks, which all go at once with it. A block that is freed before, with the size that
// it was allocated with, is used again for one of about that size.
class StorageMemory {
public:
    StorageMemory();

    void* Allocate(std::size_t size);
    void Free(void* block, std::size_t size);
    void Clear();

    // From Hold to Release, all blocks stay as they are, even if they are freed or cleared.
    void Hold() { m_isHeld = true; }
    void Release();

private:
    struct Class {
        std::size_t index;
        std::size_t room;
    };
    static Class ClassOf(std::size_t size);

    using Resource = std::pmr::monotonic_buffer_resource;
    struct Block {
        void* place;
        std::size_t size;
    };

    std::unique_ptr<Resource> m_fresh;
    std::array<void*, 128> m_free{}; // by class; each free block begins with the address of the next one
    bool m_isHeld = false;
    std::vector<Block> m_freed; // meanwhile
    std::vector<std::unique_ptr<Resource>> m_cleared;
};

// Writes the text and a terminating zero. Answers the place behind them.
inline void* WriteText(std::string_view text, void* place)
{
    char* const characters = static_cast<char*>(place);
    characters[text.copy(characters, text.size())] = '\0';
    return characters + text.size() + 1;
}

} // namespace qor_ns::SCL
