/*
 * Writes two texts for the enumerations of one family: the header with the enum classes, and the
 * source with the tables of their names. No numbers are written, so a value's place in the schema
 * is its number and also its index in the table. A value added in the middle therefore renumbers
 * those after it.
 */
#include "generator/write/layout.h"
#include "generator/write/writers.h"

namespace generator {

static std::string source(const std::string& family)
{
    return "// From schema/" + family + "/enums.schema.\n";
}

std::string writeEnumerations(const Model& model, const std::string& family)
{
    std::string text = source(family) +
                       "#pragma once\n\n"
                       "// The names of the values stand in a table for each enumeration, which ends with a null.\n";
    for (const Enumeration& enumeration : model.enumerations) {
        if (enumeration.family != family)
            continue;
        const std::string head = "enum class " + enumeration.name + " : int {";
        const std::string line = fill(head + " ", enumeration.values, ",", " };", "");
        text += "\n";
        // The short form is tried first; if it is too long or broken over lines, each value gets a
        // line of its own.
        if (line.size() <= LineWidth && line.find('\n') == std::string::npos) {
            text += line + "\n";
        } else {
            text += head + "\n";
            for (const std::string& value : enumeration.values)
                text += "    " + value + ",\n";
            text += "};\n";
        }
        text += "extern const char* const " + enumeration.name + "Strings[];\n";
    }
    return text;
}

std::string writeEnumerationNames(const Model& model, const std::string& family)
{
    // The extern declarations in this header give the tables external linkage, as a const array
    // would otherwise be local to its file.
    std::string text = source(family) + "#include \"schema/" + family + "/enums.h\"\n";
    for (const Enumeration& enumeration : model.enumerations) {
        if (enumeration.family != family)
            continue;
        std::vector<std::string> names;
        for (const std::string& value : enumeration.values)
            names.push_back("\"" + value + "\"");
        names.push_back("nullptr");
        text += "\n" + fill("const char* const " + enumeration.name + "Strings[] = {", names, ",", "};", "    ") + "\n";
    }
    return text;
}

} // namespace generator
