#pragma once

#include "platform/database/store/blocks.h"

#include <cstring>
#include <string_view>

// Strings of bytes in blocks: the length, then the bytes. The empty one needs no block.
namespace qor_ns::SDBAIF::Bytes {

// Lengths from here on follow in four more bytes.
constexpr std::size_t Long = 0xFF;

inline std::string_view At(Space::Number block)
{
    if (!block)
        return {};
    const char* const bytes = Space::At<char>(block);
    const std::uint8_t length = std::uint8_t(*bytes);
    if (length < Long)
        return {bytes + 1, length};
    std::uint32_t longLength;
    std::memcpy(&longLength, bytes + 1, 4);
    return {bytes + 5, longLength};
}

// Makes the slot hold the bytes, in its old block where they fit.
void Store(Blocks& blocks, Space::Number& slot, std::string_view bytes);

} // namespace qor_ns::SDBAIF::Bytes
