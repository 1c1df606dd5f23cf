#pragma once

#include "platform/core/string.h"

#include <cstdint>
#include <vector>

namespace sdb {

// A set of UIDs that takes a few letters each as a text.
class UIDList {
public:
    UIDList() = default;
    explicit UIDList(std::vector<std::int64_t> uids);
    explicit UIDList(const qor_ns::SYS_String& text);

    bool IsEmpty() const { return m_bounds.empty(); }
    bool Holds(std::int64_t uid) const;
    // Of each range the way from the last one, and how many follow if any do: "1-3 5" for 1 to 4 and 9.
    qor_ns::SYS_String Text() const;

private:
    void Add(std::uint64_t first, std::uint64_t last);

    std::vector<std::uint64_t> m_bounds; // where each range begins, and behind its end
};

} // namespace sdb
