#pragma once

#include "platform/core/large_pages.h"

#include <algorithm>
#include <bit>
#include <cassert>
#include <cstdint>
#include <functional>
#include <random>
#include <string_view>
#include <utility>
#include <vector>

namespace qor_ns {

// Finds one among millions of things by the name that `NameOf` answers for it. It keeps only hashes, side by side: a
// standard map would copy the names, and follow several pointers in each search.
template <class T, auto NameOf> class NameIndex {
public:
    std::size_t Count() const { return m_count; }

    // The element that was last put under the name, if it still bears it.
    T* Find(std::string_view name) const
    {
        if (m_count == 0)
            return nullptr;
        const std::uint64_t hash = HashOf(name);
        for (std::size_t i = Home(hash); m_entries[i].thing; i = After(i))
            if (m_entries[i].hash == hash && NameOf(*m_entries[i].thing) == name)
                return m_entries[i].thing;
        return nullptr;
    }

    void Put(std::string_view name, T& thing)
    {
        if (4 * (m_count + 1) > 3 * m_entries.size())
            Grow();
        const std::uint64_t hash = HashOf(name);
        std::size_t i = Home(hash);
        while (m_entries[i].thing && !GivesWay(m_entries[i], hash, name))
            i = After(i);
        m_count += !m_entries[i].thing;
        m_entries[i] = {hash, &thing};
    }

    void PutUnlessBorne(std::string_view name, T& thing)
    {
        if (!Find(name))
            Put(name, thing);
    }

    // The thing must be in the index, and under no other name than its present one.
    void Remove(const T& thing)
    {
        assert(m_count);
        std::size_t i = Home(HashOf(NameOf(thing)));
        while (m_entries[i].thing != &thing) {
            assert(m_entries[i].thing);
            i = After(i);
        }
        m_entries[i] = {};
        --m_count;
        // The gap would end the search for those behind it.
        for (i = After(i); m_entries[i].thing; i = After(i))
            Insert(std::exchange(m_entries[i], {}));
    }

private:
    struct Entry {
        std::uint64_t hash = 0;
        T* thing = nullptr;
    };

    // By a factor that no file can know, or its names could be chosen to crowd one place.
    static std::uint64_t HashOf(std::string_view name)
    {
        static const std::uint64_t factor = [] {
            std::random_device device;
            return std::uniform_int_distribution<std::uint64_t>()(device) | 1;
        }();
        return std::hash<std::string_view>()(name) * factor;
    }
    // An entry of the same hash stays only for a thing that bears another name with that hash.
    static bool GivesWay(const Entry& entry, std::uint64_t hash, std::string_view name)
    {
        return entry.hash == hash && (NameOf(*entry.thing) == name || HashOf(NameOf(*entry.thing)) != hash);
    }

    std::size_t Home(std::uint64_t hash) const { return hash >> (64 - std::countr_zero(m_entries.size())); }
    std::size_t After(std::size_t i) const { return (i + 1) & (m_entries.size() - 1); }

    void Insert(Entry entry)
    {
        std::size_t i = Home(entry.hash);
        while (m_entries[i].thing)
            i = After(i);
        m_entries[i] = entry;
    }
    void Grow()
    {
        const std::size_t size = std::max<std::size_t>(2 * m_entries.size(), 16);
        for (const Entry& entry : std::exchange(m_entries, std::pmr::vector<Entry>(size, GetLargePages())))
            if (entry.thing)
                Insert(entry);
    }

    std::pmr::vector<Entry> m_entries{GetLargePages()}; // a power of two of them, and never all taken
    std::size_t m_count = 0;
};

} // namespace qor_ns
