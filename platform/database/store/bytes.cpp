/*
 * Writes a string into its block behind a length of one or five bytes, and takes the old block's
 * size from the length stored there.
 */
#include "platform/database/store/bytes.h"

namespace qor_ns::SDBAIF::Bytes {

namespace {

std::size_t SizeOf(std::string_view bytes)
{
    return bytes.size() + (bytes.size() < Long ? 1 : 5);
}

} // namespace

void Store(Blocks& blocks, Space::Number& slot, std::string_view bytes)
{
    // The bytes must not lie in the slot's old block, which may be freed here.
    slot = blocks.Resize(slot, slot ? SizeOf(At(slot)) : 0, bytes.empty() ? 0 : SizeOf(bytes));
    if (!slot)
        return;
    char* block = Space::At<char>(slot);
    const std::uint32_t length = std::uint32_t(bytes.size());
    *block++ = char(bytes.size() < Long ? length : Long);
    if (bytes.size() >= Long) {
        std::memcpy(block, &length, 4);
        block += 4;
    }
    std::memcpy(block, bytes.data(), bytes.size());
}

} // namespace qor_ns::SDBAIF::Bytes
