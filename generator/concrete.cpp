/*
 * Writes the text of the class that stands on a type's generated class, from the rules written by
 * hand. qualifiedName fills in three operations for types whose name begins with that of a parent,
 * and writeConcreteClass declares them before the rules. Members go into the class, and functions
 * behind it.
 */
#include "generator/layout.h"
#include "generator/operations.h"
#include "generator/words.h"
#include "generator/writers.h"

namespace generator {

namespace {

std::string declaration(const Rule& rule)
{
    const std::string remark = rule.text == "the same" ? "" : comment(rule.text, "    ");
    return remark + "    " + rule.declaration + ";\n";
}

} // namespace

std::vector<Operation> qualifiedName(const Type& type)
{
    const Property* const name = type.property("Name");
    if (!name || !name->qualifier)
        return {};
    const Words words = {{"id", schemaId(type, *name)},
                         {"parent", schemaId(*name->qualifier->relation)},
                         {"Base", generatedClass(type)}};
    // Type::replaces answers for SetName and GetShortName under the same condition, so the two
    // places must change together.
    return {
        filledIn({"int", "SetName(const SYS_String& name)", "return SetQualifiedName({id}, {parent}, name);"}, words),
        filledIn({"void", "SetNameDirect(const SYS_String& name)", "{Base}::SetName(name);"}, words),
        filledIn({"SYS_String", "GetShortName() const", "return UnqualifiedName({parent});"}, words),
    };
}

std::string writeConcreteClass(const Type& type)
{
    std::string members;
    for (const Operation& operation : qualifiedName(type))
        members += "    " + operation.result + " " + operation.signature + ";\n";
    // There are operations just where the type has a Name with a qualifier, so neither pointer is
    // null here.
    if (!members.empty())
        members = comment(filledIn("the name begins with that of the {Parent} and a point, which SetName puts there; "
                                   "it stores nothing and answers 0 when another {Type} bears the name",
                                   {{"Parent", type.property("Name")->qualifier->type->name}, {"Type", type.name}}),
                          "    ") +
                  members;

    std::string functions;
    // The prefix of a function is cut off: "extern int F()" is written as "int F();". A rule for a
    // member of the loader passes neither test and is left out.
    for (const Rule& rule : type.rules)
        if (rule.isFunction())
            functions += "\n" + comment(rule.text, "") + rule.declaration.substr(Rule::Function.size()) + ";\n";
        else if (rule.isMember())
            members += declaration(rule);

    const std::string head = "class " + concreteClass(type) + " : public " + generatedClass(type) + " {";
    return head + (members.empty() ? "};\n" : "\npublic:\n" + members + "};\n") + functions;
}

} // namespace generator
