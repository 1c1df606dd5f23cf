#pragma once

#include <cstddef>
#include <deque>
#include <functional>
#include <map>
#include <unordered_map>
#include <utility>

namespace qor_ns {

template <class Key, class Value> using SCC_SortedMap = std::map<Key, Value>;

// A map that is walked in the order in which its keys were first asked for. References to its values stay valid.
template <class Key, class Value, class Hash = std::hash<Key>> class SCC_Map {
public:
    // A key that isn't there yet gets an empty value.
    Value& operator[](const Key& key)
    {
        const auto [found, isNew] = m_positions.try_emplace(key, m_entries.size());
        if (isNew)
            m_entries.emplace_back(key, Value());
        return m_entries[found->second].second;
    }

    std::size_t size() const { return m_entries.size(); }
    auto begin() { return m_entries.begin(); }
    auto end() { return m_entries.end(); }

private:
    std::deque<std::pair<const Key, Value>> m_entries;
    std::unordered_map<Key, std::size_t, Hash> m_positions;
};

} // namespace qor_ns
