/*
 * Writes the source of a type in the order in which the compiler needs it: includes, the constants
 * for links, the operations that use them, and last the tables. The operations are the same that
 * the header declares, less those whose body already stands there.
 */
#include "generator/write/layout.h"
#include "generator/write/operations.h"
#include "generator/write/words.h"
#include "generator/write/writers.h"

#include <set>

namespace generator {

namespace {

// The types that the operations and the tables name.
std::set<const Type*> relatedTypes(const Type& type)
{
    std::set<const Type*> related;
    for (const Relation* relation : type.relations()) {
        related.insert(relation->children.begin(), relation->children.end());
        related.insert(relation->link);
    }
    for (const Parent& parent : type.parents)
        related.insert(parent.type);
    // Relations without a link and parents of any type have put in a null, which goes out once for
    // all of them.
    related.erase(nullptr);
    related.erase(&type);
    return related;
}

std::string includes(const Type& type)
{
    const auto line = [](const Type& included) {
        return "#include \"schema/" + included.family + "/" + included.name + ".h\"\n";
    };
    // The set of types is ordered by address, which can differ from run to run; sorted as text,
    // the lines come out the same.
    std::set<std::string> lines;
    for (const Type* related : relatedTypes(type))
        lines.insert(line(*related));
    lines.insert("#include \"schema/common/tables.h\"\n");
    lines.insert("#include \"schema/ids.h\"\n");
    // The type's own header comes first, so it has to compile with nothing included before it.
    std::string text = line(type) + "\n";
    for (const std::string& include : lines)
        text += include;
    return text;
}

std::string definition(const std::string& owner, const Operation& operation)
{
    std::string signature = operation.signature;
    const std::string usual = " = nullptr"; // only the declaration says so
    // C++ doesn't let a definition repeat a default argument: "DVQ_A* link = nullptr)" becomes
    // "DVQ_A* link)". Only the first is taken out, so a signature may have just one.
    if (const auto place = signature.find(usual); place != std::string::npos)
        signature.erase(place, usual.size());
    return operation.result + " " + owner + "::" + signature + "\n{\n    " + operation.body + "\n}\n";
}

// The ids of a link between objects, as its operations need them.
std::string links(const Relation& end)
{
    // Each end puts its own id first, so the constants for the two directions of a link have the
    // first two ids swapped.
    const Relation& other = end.form == Relation::Form::FirstEnd ? *end.link->secondEnd : *end.link->firstEnd;
    return "static constexpr sdb::Links " + linksName(end) + "{" + schemaId(end) + ", " + schemaId(other) + ", " +
           schemaId(*end.link) + "};\n";
}

} // namespace

std::string writeSource(const Type& type)
{
    std::string text = "// From schema/" + type.family + "/" + type.name + ".schema.\n";
    text += includes(type) + "\nusing namespace qor_ns;\nusing namespace sdb;\n\n";

    for (const Relation* relation : type.relations())
        if (relation->link && relation->hasOperations())
            text += links(*relation);

    for (const Group& group : operations(type))
        for (const Operation& operation : group.operations)
            if (!operation.isInline)
                text += definition(generatedClass(type), operation);
    for (const Operation& operation : qualifiedName(type))
        text += definition(concreteClass(type), operation);
    if (type.hasOwnLoader)
        text += definition(concreteClass(type), GetOwnLoader);
    return text + "\n" + writeFacts(type);
}

} // namespace generator
