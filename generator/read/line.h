#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace generator {

// A file of the schema; its path ends with the folder of the family and the name of the type.
struct Source {
    std::string path;
    std::string text;
};

// A line of a schema file: a keyword, the words that it asks for, and attributes.
struct Line {
    std::string place; // file:line
    std::string family;
    std::string type;
    std::string comment; // the comment lines directly above
    std::string keyword = {};
    std::vector<std::string> words = {};
    std::vector<std::string> attributes = {};

    bool has(std::string_view attribute) const;
    std::string value(std::string_view key, const std::string& otherwise = {}) const;
    [[noreturn]] void refuse(const std::string& reason) const;
};

// Refuses what is no keyword, or no attribute of its keyword, and lines that are out of order.
std::vector<Line> lines(const Source& source);

[[noreturn]] void refuse(const std::string& place, const std::string& reason);
std::vector<std::string> split(const std::string& text, char separator);

} // namespace generator
