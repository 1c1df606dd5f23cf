/*
 * Gathers the texts of all generated files under their paths without touching the disk; the other
 * write() takes the result and puts it there.
 */
#include "generator/write/writers.h"

namespace generator {

Files write(const Model& model)
{
    Files files = {{"schema/ids.h", writeSchemaIds(model)},
                   {"schema/ids.cpp", writeSchemaIdRecords(model)},
                   {"schema/types.cpp", writeTypeList(model)}};
    for (const Enumeration& enumeration : model.enumerations) {
        const std::string folder = "schema/" + enumeration.family;
        // The first enumeration of a family has brought the files for the whole family, so later
        // ones add nothing.
        if (files.contains(folder + "/enums.h"))
            continue;
        files[folder + "/enums.h"] = writeEnumerations(model, enumeration.family);
        files[folder + "/enums.cpp"] = writeEnumerationNames(model, enumeration.family);
    }
    // A type's own source has the name that is left free here.
    for (const Type& type : model.types) {
        const std::string path = "schema/" + type.family + "/" + type.name;
        files[path + ".h"] = writeHeader(type);
        files[path + ".schema.cpp"] = writeSource(type);
    }
    return files;
}

} // namespace generator
