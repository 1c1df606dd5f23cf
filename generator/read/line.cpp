#include "generator/read/line.h"

#include <algorithm>
#include <filesystem>
#include <limits>
#include <sstream>
#include <stdexcept>
#include <utility>

namespace generator {

namespace {

constexpr std::size_t Any = std::numeric_limits<std::size_t>::max();

struct Keyword {
    std::string_view name;
    std::size_t words;
    std::vector<std::string_view> attributes; // one that ends with "=" takes any value
};

// In the order in which the lines of a file stand.
const Keyword Keywords[] = {
    {"order", Any, {}},
    {"enum", Any, {}},
    {"type", 1, {"schema=", "code=", "section=", "uid", "lasting", "shape", "composite=", "attachments"}},
    {"property",
     2,
     {"default=", "code=", "own", "unit=", "computed", "setter=ignored", "virtual", "getter=", "qualified=", "within=",
      "node=none", "item=none", "range=", "empty=0", "implies=", "reaches=", "else="}},
    {"child", 1, {"of=", "single", "indexed", "link=", "reverse=", "shared", "owned", "telling", "then="}},
    {"parent", 1, {"of=", "relation=", "anytype=", "apart", "link=", "item="}},
    {"loader", Any, {}},
    {"rule", Any, {}},
};

bool allows(const Keyword& keyword, std::string_view word)
{
    return std::ranges::any_of(keyword.attributes, [&](std::string_view attribute) {
        return attribute.ends_with('=') ? word.starts_with(attribute) && word != attribute : word == attribute;
    });
}

// A rule declares its operation, and then tells in a sentence what it does.
void readRule(Line& line, std::istream& words)
{
    std::string text;
    std::getline(words >> std::ws, text);
    const auto colon = text.find(": ");
    if (colon == std::string::npos)
        line.refuse("a rule needs a colon and a text after its operation");
    line.words = {text.substr(0, colon), text.substr(colon + 2)};
}

void readWords(Line& line, const Keyword& keyword, std::istream& words)
{
    for (std::string word; words >> word;) {
        if (line.words.size() < keyword.words)
            line.words.push_back(word == "\"\"" ? "" : word);
        else if (!allows(keyword, word))
            line.refuse("unknown attribute '" + word + "'");
        else if (line.has(word) || !line.value(word.substr(0, word.find('='))).empty())
            line.refuse("'" + word + "' is one attribute too many");
        else
            line.attributes.push_back(word);
    }
    if (keyword.words != Any && line.words.size() < keyword.words)
        line.refuse("'" + line.keyword + "' needs " + (keyword.words == 1 ? "a name" : "a name and a kind"));
}

} // namespace

bool Line::has(std::string_view attribute) const
{
    return std::ranges::count(attributes, attribute) > 0;
}

std::string Line::value(std::string_view key, const std::string& otherwise) const
{
    for (const std::string& attribute : attributes)
        if (attribute.starts_with(key) && attribute[key.size()] == '=')
            return attribute.substr(key.size() + 1);
    return otherwise;
}

void Line::refuse(const std::string& reason) const
{
    generator::refuse(place, reason);
}

std::vector<Line> lines(const Source& source)
{
    const std::filesystem::path path = source.path;
    std::vector<Line> result;
    const Keyword* last = Keywords;
    std::istringstream file(source.text);
    std::string comment;
    int number = 0;
    for (std::string text; std::getline(file, text);) {
        ++number;
        if (text.starts_with('#')) {
            comment += (comment.empty() ? "" : " ") + text.substr(std::min(text.find_first_not_of("# "), text.size()));
            continue;
        }
        Line line{.place = source.path + ":" + std::to_string(number),
                  .family = path.parent_path().filename(),
                  .type = path.stem(),
                  .comment = std::exchange(comment, {})};
        std::istringstream words(text);
        if (!(words >> line.keyword))
            continue;
        const Keyword* keyword = std::ranges::find(Keywords, line.keyword, &Keyword::name);
        if (keyword == std::end(Keywords))
            line.refuse("unknown keyword '" + line.keyword + "'");
        if (keyword < last)
            line.refuse("'" + line.keyword + "' stands after '" + std::string(last->name) + "'");
        last = keyword;
        if (line.keyword == "rule")
            readRule(line, words);
        else
            readWords(line, *keyword, words);
        result.push_back(std::move(line));
    }
    return result;
}

void refuse(const std::string& place, const std::string& reason)
{
    throw std::runtime_error(place + ": " + reason);
}

std::vector<std::string> split(const std::string& text, char separator)
{
    std::vector<std::string> parts;
    std::istringstream stream(text);
    for (std::string part; std::getline(stream, part, separator);)
        parts.push_back(part);
    return parts;
}

} // namespace generator
