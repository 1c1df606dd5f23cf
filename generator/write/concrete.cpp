/*
 * Writes the declaration of a type's concrete class, which derives from the generated class and
 * carries what the rules add. writeConcreteClass sorts the rules into public members, protected
 * members and free functions, while loaderClass picks those of the loader. The loader is a nested
 * class defined outside its owner, so its text has to follow the class; the free functions come
 * last.
 */
#include "generator/write/layout.h"
#include "generator/write/operations.h"
#include "generator/write/words.h"
#include "generator/write/writers.h"

namespace generator {

namespace {

std::string declaration(const Rule& rule, const std::string& member)
{
    // A rule with the text 'the same' gets no remark and so reads on from the declaration before
    // it.
    const std::string remark = rule.text == "the same" ? "" : comment(rule.text, "    ");
    return remark + fit("    " + member + ";") + "\n";
}

std::string loaderBase(const Type& type)
{
    return "sdb::OwnLoader<" + concreteClass(type) + ">";
}

// Empty where the loader has no rules. Everything but the callbacks is private.
std::string loaderClass(const Type& type)
{
    std::string callbacks, others;
    for (const Rule& rule : type.rules) {
        if (!rule.isLoaderMember())
            continue;
        std::string member = rule.declaration;
        // The prefix must be in the declaration: erase throws std::out_of_range when find returns
        // npos.
        member.erase(member.find(Rule::ExchangeLoader), Rule::ExchangeLoader.size());
        if (rule.isCallback())
            callbacks += declaration(rule, member + " override");
        else
            others += declaration(rule, member);
    }
    if (callbacks.empty() && others.empty())
        return {};
    return "\nclass " + concreteClass(type) + "::DVQLoader : public " + loaderBase(type) +
           " {\npublic:\n    using OwnLoader::OwnLoader;\n\n" + callbacks +
           (others.empty() ? "" : "\nprivate:\n" + others) + "};\n";
}

} // namespace

const Operation GetOwnLoader = {"DVQ_InputInterface_DB*", "GetDVQLoader(SDB_Database* database)",
                                "return new DVQLoader(database);"};

std::vector<Operation> qualifiedName(const Type& type)
{
    const Property* const name = type.property("Name");
    if (!name || !name->qualifier)
        return {};
    const Words words = {{"id", schemaId(type, *name)},
                         {"parent", schemaId(*name->qualifier->relation)},
                         {"Base", generatedClass(type)}};
    // SetName here hides the one of the base class. SetNameDirect therefore names the base
    // explicitly, or it would come back to the qualifying SetName instead of setting the name as
    // given.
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
    if (!members.empty())
        members = comment(filledIn("the name begins with that of the {Parent} and a point, which SetName puts there; "
                                   "it stores nothing and answers 0 when another {Type} bears the name",
                                   {{"Parent", type.property("Name")->qualifier->type->name}, {"Type", type.name}}),
                          "    ") +
                  members;

    std::string functions, protectedMembers;
    // Function and Protected are prefixes of the declaration and are cut off before it is written.
    for (const Rule& rule : type.rules)
        if (rule.isFunction())
            functions += "\n" + comment(rule.text, "") + rule.declaration.substr(Rule::Function.size()) + ";\n";
        else if (rule.isProtected())
            protectedMembers += declaration(rule, rule.declaration.substr(Rule::Protected.size()));
        else if (rule.isMember())
            members += declaration(rule, rule.declaration);

    const std::string loader = loaderClass(type);
    // A property with its own code is enough to set hasOwnLoader. If no rule gives the loader
    // members, DVQLoader is a mere alias of its base; otherwise it is announced here and defined
    // after the class.
    if (type.hasOwnLoader)
        members += std::string(members.empty() ? "" : "\n") +
                   (loader.empty() ? "    using DVQLoader = " + loaderBase(type) : "    class DVQLoader") +
                   ";\n    static " + GetOwnLoader.result + " " + GetOwnLoader.signature + ";\n";
    // Has to follow DVQLoader, which it names.
    if (!type.loaderAlias.empty())
        members += "    using " + type.loaderAlias + " = DVQLoader;\n";

    const std::string head =
        comment(type.comment, "") + "class " + concreteClass(type) + " : public " + generatedClass(type) + " {";
    // Goes last, since whatever followed the label would be protected too.
    if (!protectedMembers.empty())
        members += "\nprotected:\n" + protectedMembers;
    return head + (members.empty() ? "};\n" : "\npublic:\n" + members + "};\n") + loader + functions;
}

} // namespace generator
