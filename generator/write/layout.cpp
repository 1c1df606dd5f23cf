/*
 * Lays out generated text within LineWidth: lists of items go through fill(), finished
 * declarations through fit(). Comments use fill() with their words as items, and texts with words
 * in braces get their names from filledIn() before they are laid out.
 */
#include "generator/write/layout.h"

#include "generator/read/line.h"

#include <cctype>

namespace generator {

std::string filledIn(std::string text, const Words& words)
{
    for (const auto& [word, meaning] : words) {
        const std::string place = "{" + word + "}";
        for (auto found = text.find(place); found != std::string::npos; found = text.find(place, found))
            text.replace(found, place.size(), meaning);
    }
    return text;
}

std::string fill(const std::string& beginning, const std::vector<std::string>& items, const std::string& separator,
                 const std::string& end, const std::string& indent)
{
    std::string text = beginning;
    // Without a line break rfind() gives npos, and npos + 1 is 0, so the whole beginning counts.
    std::size_t width = beginning.size() - (beginning.rfind('\n') + 1);
    for (std::size_t i = 0; i < items.size(); ++i) {
        const std::string item = items[i] + (i + 1 < items.size() ? separator : end);
        if (i > 0 && width + 1 + item.size() > LineWidth) {
            text += "\n" + indent;
            width = indent.size();
        } else if (i > 0) {
            text += " ";
            ++width;
        }
        text += item;
        width += item.size();
    }
    return text;
}

std::string fit(std::string line)
{
    if (line.size() <= LineWidth)
        return line;
    // A comma at index 119 is the last that fits, as the part kept then has 120 characters.
    const auto comma = line.rfind(", ", LineWidth - 1);
    if (comma == std::string::npos)
        return line;
    const auto bracket = line.find_last_of("(<", comma);
    const auto indent = bracket == std::string::npos ? line.find_first_not_of(' ') : bracket + 1;
    // The indent reaches no further than the comma, so the rest gets shorter in each round and the
    // recursion ends.
    return line.substr(0, comma + 1) + "\n" + fit(std::string(indent, ' ') + line.substr(comma + 2));
}

std::string comment(const std::string& text, const std::string& indent)
{
    if (text.empty())
        return {};
    std::string sentence = text;
    sentence.front() = char(std::toupper(static_cast<unsigned char>(sentence.front())));
    if (sentence.back() != '.')
        sentence += '.';
    return fill(indent + "// ", split(sentence, ' '), "", "", indent + "// ") + "\n";
}

} // namespace generator
