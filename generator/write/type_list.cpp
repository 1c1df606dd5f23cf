/*
 * Writes the source that joins the facts of all types in one table, in the order of model.types,
 * with the header of each included; the span over it is constant, as constinit demands.
 */
#include "generator/write/layout.h"
#include "generator/write/words.h"
#include "generator/write/writers.h"

namespace generator {

std::string writeTypeList(const Model& model)
{
    std::string text = "// From schema/common/order.schema.\n";
    std::vector<std::string> facts;
    for (const Type& type : model.types) {
        text += "#include \"schema/" + type.family + "/" + type.name + ".h\"\n";
        facts.push_back("&" + generatedClass(type) + "::Facts");
    }
    return text + "\n" + fill("static constexpr const sdb::TypeFacts* types[] = {", facts, ",", "};", "    ") +
           "\n\nconstinit const std::span<const sdb::TypeFacts* const> sdb::AllTypes = types;\n";
}

} // namespace generator
