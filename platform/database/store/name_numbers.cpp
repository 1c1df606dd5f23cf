#include "platform/database/store/name_numbers.h"

#include <charconv>

namespace qor_ns::SDBAIF {

namespace {

struct Numbered {
    std::string_view name;
    std::int64_t number = 0; // 0 where the text has none
};

Numbered Split(std::string_view text)
{
    const std::size_t bracket = text.rfind("_(");
    if (bracket == text.npos || !text.ends_with(')') || text[bracket + 2] < '1')
        return {};
    Numbered parts{text.substr(0, bracket)};
    const char* const end = &text.back();
    return std::from_chars(&text[bracket + 2], end, parts.number).ptr == end ? parts : Numbered();
}

} // namespace

std::int64_t NameNumbers::LowestFree(Index<ByName>& names, const std::string& name, const Object& object)
{
    const auto bearerOf = [&](std::int64_t number) { return names.Find(name + "_(" + std::to_string(number) + ")"); };
    Run fresh;
    const auto known = m_runs.find(name);
    Run& run = known == m_runs.end() ? fresh : known->second;

    while (!run.released.empty() && bearerOf(*run.released.begin()))
        run.released.erase(run.released.begin());
    while (run.released.empty() && bearerOf(run.end))
        ++run.end;
    const std::int64_t free = run.released.empty() ? run.end : *run.released.begin();
    if (fresh.end > Few)
        m_runs.emplace(name, fresh);

    const Numbered own = Split(object.Name());
    return own.number && own.number < free && own.name == name && bearerOf(own.number) == &object ? own.number : free;
}

void NameNumbers::Release(std::string_view numberedName)
{
    const auto [name, number] = Split(numberedName);
    const auto known = number ? m_runs.find(name) : m_runs.end();
    if (known == m_runs.end() || number >= known->second.end)
        return;
    Run& run = known->second;
    try {
        run.released.insert(number);
    } catch (const std::bad_alloc&) {
        m_runs.erase(known);
        return;
    }
    // Once half of the numbers have gone, trying them all again costs no more than their going did.
    if (std::ssize(run.released) * 2 > run.end)
        m_runs.erase(known);
}

} // namespace qor_ns::SDBAIF
