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
    const std::size_t size = SizeOf(bytes);
    const std::size_t oldSize = slot ? SizeOf(At(slot)) : 0;
    if (slot && (bytes.empty() || Blocks::Room(size) != Blocks::Room(oldSize))) {
        blocks.Give(slot, oldSize);
        slot = 0;
    }
    if (bytes.empty())
        return;
    if (!slot)
        slot = blocks.Take(size);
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
