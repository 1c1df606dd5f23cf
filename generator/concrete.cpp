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
    const std::string parent = schemaId(*name->qualifier->relation);
    return {
        {"int", "SetName(const SYS_String& name)",
         "return SetQualifiedName(" + schemaId(type, *name) + ", " + parent + ", name);"},
        {"void", "SetNameDirect(const SYS_String& name)", generatedClass(type) + "::SetName(name);"},
        {"SYS_String", "GetShortName() const", "return UnqualifiedName(" + parent + ");"},
    };
}

std::string writeConcreteClass(const Type& type)
{
    std::string members;
    for (const Operation& operation : qualifiedName(type))
        members += "    " + operation.result + " " + operation.signature + ";\n";
    if (!members.empty())
        members = comment("the name begins with that of the " + type.property("Name")->qualifier->type->name +
                              " and a point, which SetName puts there; it stores nothing and answers 0 when another " +
                              type.name + " bears the name",
                          "    ") +
                  members;

    std::string functions;
    for (const Rule& rule : type.rules)
        if (rule.isFunction())
            functions += "\n" + comment(rule.text, "") + rule.declaration.substr(Rule::Function.size()) + ";\n";
        else if (rule.isMember())
            members += declaration(rule);

    const std::string head = "class " + concreteClass(type) + " : public " + generatedClass(type) + " {";
    return head + (members.empty() ? "};\n" : "\npublic:\n" + members + "};\n") + functions;
}

} // namespace generator
