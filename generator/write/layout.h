#pragma once

#include <map>
#include <string>
#include <vector>

namespace generator {

constexpr std::size_t LineWidth = 120;

// The words that a text has in braces, and what they stand for.
using Words = std::map<std::string, std::string>;
std::string filledIn(std::string text, const Words& words);

// The items between a beginning and an end, with breaks where a line is full. The further lines are indented.
std::string fill(const std::string& beginning, const std::vector<std::string>& items, const std::string& separator,
                 const std::string& end, const std::string& indent);

// A declaration that a line doesn't hold goes on behind a comma, below the first argument.
std::string fit(std::string line);

// A sentence as a comment of as many lines as it needs; without one there is no line.
std::string comment(const std::string& text, const std::string& indent);

} // namespace generator
