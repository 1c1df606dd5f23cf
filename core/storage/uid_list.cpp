#include "core/storage/uid_list.h"

#include <algorithm>
#include <charconv>

using qor_ns::SYS_String;

namespace sdb {

static constexpr int Base = 36;

// Of long UIDs, the last digits will do to tell one from another.
static std::uint64_t Shortened(std::int64_t uid)
{
    return std::uint64_t(uid) & 0xFFFFFFFFFF;
}

UIDList::UIDList(std::vector<std::int64_t> uids)
{
    std::ranges::sort(uids, {}, Shortened);
    for (const std::int64_t each : uids)
        if (const std::uint64_t uid = Shortened(each); m_ranges.empty() || uid > m_ranges.back().last + 1)
            m_ranges.push_back({uid, uid});
        else
            m_ranges.back().last = uid;
}

UIDList::UIDList(const SYS_String& text)
{
    const char* next = text.c_str();
    const char* const end = next + text.size();
    const auto read = [&] {
        std::uint64_t number = 0;
        next = std::from_chars(next, end, number, Base).ptr;
        return number;
    };
    for (std::uint64_t last = 0; next != end; next += next != end) {
        const std::uint64_t first = last + read();
        last = first;
        if (next != end && *next == '-') {
            ++next;
            last += read();
        }
        m_ranges.push_back({first, last});
    }
}

bool UIDList::Holds(std::int64_t uid) const
{
    const auto range = std::ranges::lower_bound(m_ranges, Shortened(uid), {}, &Range::last);
    return range != m_ranges.end() && range->first <= Shortened(uid);
}

SYS_String UIDList::Text() const
{
    std::string text;
    char digits[16];
    const auto write = [&](std::uint64_t number) {
        text.append(digits, std::to_chars(digits, std::end(digits), number, Base).ptr);
    };
    for (std::uint64_t last = 0; const Range& range : m_ranges) {
        if (!text.empty())
            text += ' ';
        write(range.first - last);
        if (range.last > range.first) {
            text += '-';
            write(range.last - range.first);
        }
        last = range.last;
    }
    return text;
}

} // namespace sdb
