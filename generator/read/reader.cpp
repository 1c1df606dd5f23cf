#include "generator/read/reader.h"

#include "generator/read/checks.h"
#include "generator/read/draft.h"

#include <algorithm>
#include <fstream>
#include <iterator>
#include <sstream>
#include <stdexcept>

namespace generator {

Model read(const std::vector<Source>& sources)
{
    Draft draft(sources);
    readTypes(draft);
    readRelations(draft);
    readRules(draft);
    check(draft.model);
    return std::move(draft.model);
}

std::vector<Source> load(const std::filesystem::path& folder)
{
    std::vector<Source> sources;
    for (const auto& file : std::filesystem::recursive_directory_iterator(folder)) {
        if (file.path().extension() != ".schema")
            continue;
        std::ifstream stream(file.path());
        sources.push_back({file.path().string(), std::string(std::istreambuf_iterator(stream), {})});
    }
    if (sources.empty())
        throw std::runtime_error(folder.string() + ": there are no schema files");
    std::ranges::sort(sources, {}, &Source::path);
    return sources;
}

Draft::Draft(const std::vector<Source>& sources)
{
    for (const Source& source : sources)
        std::ranges::move(lines(source), std::back_inserter(m_lines));
}

void Draft::each(std::string_view keyword, void (*read)(Draft&, const Line&))
{
    for (const Line& line : m_lines)
        if (line.keyword == keyword)
            read(*this, line);
}

Type& Draft::type(const Line& line, std::string_view name)
{
    const auto type = std::ranges::find(model.types, name, &Type::name);
    if (type == model.types.end())
        line.refuse("there is no type '" + std::string(name) + "'");
    return *type;
}

void Draft::claim(const Line& line, const std::string& scope, const std::string& name)
{
    const auto [known, isNew] = m_places.emplace(scope + " " + name, line.place);
    if (!isNew)
        line.refuse("'" + name + "' is used twice, first in " + known->second);
}

} // namespace generator
