#pragma once

#include "platform/database/store/bytes.h"

#include <cstdint>

namespace qor_ns::SDBAIF {

// The text of a property, as it lies in the object: a short one itself, since most names are short and names are looked
// at more often than all else; of a long one the block. All bits clear is the empty text.
class StoredText {
public:
    static constexpr std::size_t MaxShort = 11;

    std::string_view Get() const
    {
        return m_length == InBlock ? Bytes::At(Block()) : std::string_view(m_short, m_length);
    }

    void Set(Blocks& blocks, std::string_view text)
    {
        Space::Number block = m_length == InBlock ? Block() : 0;
        if (block || text.size() > MaxShort)
            Bytes::Store(blocks, block, text.size() <= MaxShort ? std::string_view() : text);
        std::memset(m_short, 0, sizeof m_short);
        if (block)
            std::memcpy(m_short, &block, sizeof block);
        else
            text.copy(m_short, text.size());
        m_length = block ? InBlock : std::uint8_t(text.size());
    }

private:
    static constexpr std::uint8_t InBlock = 0xFF;

    Space::Number Block() const
    {
        Space::Number block;
        std::memcpy(&block, m_short, sizeof block);
        return block;
    }

    std::uint8_t m_length;
    char m_short[MaxShort]; // the rest is clear
};

// A text that is sought among stored ones. A short one is kept as the two words that it takes when stored, so that a
// search takes a few steps for the whole text instead of some for each character.
class TextKey {
public:
    explicit TextKey(std::string_view text) : m_text(text)
    {
        if (text.size() > StoredText::MaxShort) {
            m_hash = std::hash<std::string_view>()(text);
            return;
        }
        const std::uint64_t start = FirstEight(text);
        const std::uint64_t end =
            text.size() > 8 ? Word(text.data() + text.size() - 4, 4) >> (12 - text.size()) * 8 : 0;
        m_first = start << 8 | text.size();
        m_second = std::uint32_t(start >> 56 | end << 8);
        // Names that count up differ in few bits, which have to reach all others.
        m_hash = m_first * 0x9E3779B97F4A7C15;
        m_hash = (m_hash ^ m_hash >> 32 ^ m_second) * 0xE7037ED1A0B428DB;
        m_hash ^= m_hash >> 32;
    }

    std::uint64_t Hash() const { return m_hash; }
    bool Is(const StoredText& stored) const
    {
        if (m_text.size() > StoredText::MaxShort)
            return stored.Get() == m_text;
        const char* const bytes = reinterpret_cast<const char*>(&stored);
        return Word(bytes, 8) == m_first && Word(bytes + 8, 4) == m_second;
    }

private:
    static std::uint64_t Word(const char* from, std::size_t size)
    {
        std::uint64_t word = 0;
        std::memcpy(&word, from, size);
        return word;
    }
    static std::uint64_t FirstEight(std::string_view text)
    {
        const char* const from = text.data();
        const std::size_t size = text.size();
        if (size >= 8)
            return Word(from, 8);
        if (size >= 4) // two words that may overlap
            return Word(from, 4) | Word(from + size - 4, 4) << (size - 4) * 8;
        std::uint64_t word = 0;
        for (std::size_t i = 0; i < size; ++i)
            word |= std::uint64_t(std::uint8_t(from[i])) << i * 8;
        return word;
    }

    std::string_view m_text;
    std::uint64_t m_first = 0;
    std::uint32_t m_second = 0;
    std::uint64_t m_hash;
};

} // namespace qor_ns::SDBAIF
