/*
 * Keeps a set of UIDs as ascending bounds: the first number of a range, then the one after its
 * last. UIDs 5, 6, 7 and 10 become the bounds 5, 8, 10, 11 and the text "5-2 3", in base 36, where
 * each number is the distance from the one before. Add looks only at the last range, so numbers
 * have to come in ascending order.
 */
#include "core/storage/uid_list.h"

#include <algorithm>
#include <charconv>

using qor_ns::SYS_String;

namespace sdb {

static constexpr int Base = 36;

// Of long UIDs, the last digits will do to tell one from another.
static std::uint64_t Shortened(std::int64_t uid)
{
    // Only the lowest 40 bits stay, so UIDs that differ just above them count as the same.
    return std::uint64_t(uid) & 0xFFFFFFFFFF;
}

UIDList::UIDList(std::vector<std::int64_t> uids)
{
    // The order of shortened UIDs can differ from that of the full ones.
    std::ranges::sort(uids, {}, Shortened);
    for (const std::int64_t uid : uids)
        Add(Shortened(uid), Shortened(uid));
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
        Add(first, last);
    }
}

void UIDList::Add(std::uint64_t first, std::uint64_t last)
{
    // A number equal to the last bound follows directly: 8 after 5 to 7 makes one range, 5 to 8.
    if (m_bounds.empty() || first > m_bounds.back())
        m_bounds.insert(m_bounds.end(), {first, last + 1});
    else
        m_bounds.back() = last + 1;
}

bool UIDList::Holds(std::int64_t uid) const
{
    // An odd count of bounds up to the UID puts it inside a range. With 5, 8, 10, 11, the count is
    // 1 for 7, which is held, and 2 for 8, which isn't.
    return (std::ranges::upper_bound(m_bounds, Shortened(uid)) - m_bounds.begin()) % 2;
}

SYS_String UIDList::Text() const
{
    std::string text;
    char digits[16];
    const auto write = [&](std::uint64_t number) {
        text.append(digits, std::to_chars(digits, std::end(digits), number, Base).ptr);
    };
    std::uint64_t last = 0;
    for (auto bound = m_bounds.begin(); bound != m_bounds.end(); ++bound) {
        const std::uint64_t first = *bound++;
        if (!text.empty())
            text += ' ';
        write(first - last);
        last = *bound - 1;
        if (last > first) {
            text += '-';
            write(last - first);
        }
    }
    return text;
}

} // namespace sdb
