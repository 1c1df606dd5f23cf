#pragma once

#include "generator/model.h"
#include "generator/read/line.h"

#include <map>

namespace generator {

// A model in the making. All lines of one keyword are read before those of the next, so that a line finds what it
// names, wherever that is stated.
class Draft {
public:
    explicit Draft(const std::vector<Source>& sources);

    void each(std::string_view keyword, void (*read)(Draft&, const Line&));

    // Both refuse the line when there is no such type.
    Type& type(const Line& line, std::string_view name);
    Type& owner(const Line& line) { return type(line, line.type); }

    // Refuses a name that is taken in its scope.
    void claim(const Line& line, const std::string& scope, const std::string& name);

    Model model;

private:
    std::vector<Line> m_lines;
    std::map<std::string, std::string> m_places; // of the names, each behind its scope
};

void readTypes(Draft& draft);
void readRelations(Draft& draft);
void readRules(Draft& draft);

} // namespace generator
