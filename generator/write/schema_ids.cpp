/*
 * Writes the header and the source that declare and define a schema id for each record of the
 * model. Both go through records() and make the names in the same way, so an id that is declared
 * also has its definition and its place in the table.
 */
#include "generator/records.h"
#include "generator/write/layout.h"
#include "generator/write/writers.h"

namespace generator {

static std::string escaped(std::string key)
{
    // The replacement has no line break in it, so each round leaves one fewer.
    for (auto end = key.find('\n'); end != std::string::npos; end = key.find('\n'))
        key.replace(end, 1, "\\n");
    return key;
}

// One declaration for each type.
std::string writeSchemaIds(const Model& model)
{
    std::string text = "// From the files in schema.\n"
                       "#pragma once\n\n"
                       "#include \"platform/database/schema_id.h\"\n\n"
                       "// The schema ids of all types, with their properties and relations. The database numbers them "
                       "when it is attached.\n"
                       "struct SchemaIds {\n"
                       "    // All of them, up to a null.\n"
                       "    static qor_ns::SDBAIF::DBUID* const s_DBUID[];\n";
    std::vector<std::string> names;
    const auto declare = [&] {
        if (!names.empty())
            text += "\n" + fill("    static qor_ns::SDBAIF::DBUID ", names, ",", ";", "        ") + "\n";
        names.clear();
    };
    for (const Record& record : records(model)) {
        // The names gathered so far are written before a type's record begins the next
        // declaration. _UID begins one too, so it doesn't join the type before it.
        if (record.subject == Record::Subject::Type || record.name == "_UID")
            declare();
        names.push_back("DBUID_" + record.name);
    }
    declare();
    return text + "};\n";
}

std::string writeSchemaIdRecords(const Model& model)
{
    std::string text = "// From the files in schema.\n#include \"schema/ids.h\"\n\nusing qor_ns::SDBAIF::DBUID;\n\n";
    std::vector<std::string> addresses;
    for (const Record& record : records(model)) {
        text += "DBUID SchemaIds::DBUID_" + record.name + "{\"" + escaped(record.key) + "\"};\n";
        // The names need no SchemaIds:: here, since the initializer of a static member is looked
        // up in the scope of its class.
        addresses.push_back("&DBUID_" + record.name);
    }
    addresses.push_back("nullptr");
    return text + "\n" + fill("DBUID* const SchemaIds::s_DBUID[] = {", addresses, ",", "};", "    ") + "\n";
}

} // namespace generator
