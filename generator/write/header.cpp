/*
 * Builds the text of a type's header from the model: includes, forward declarations, the generated
 * class and the concrete class behind it. The operations come as groups from operations(), which
 * the source is written from too, so declarations and definitions show the same signatures.
 * Included headers and class names go through sets, which drops duplicates and gives the same
 * order in each run.
 */
#include "generator/write/layout.h"
#include "generator/write/operations.h"
#include "generator/write/words.h"
#include "generator/write/writers.h"

#include <set>

namespace generator {

namespace {

std::string includes(const Type& type)
{
    std::set<std::string> headers = {"schema/common/object.h"};
    for (const Property& property : type.properties)
        if (property.enumeration)
            headers.insert("schema/" + property.enumeration->family + "/enums.h");
    // The alias of a child collection has a schema id among its template arguments, so the header
    // itself then needs the ids.
    for (const Relation& relation : type.children)
        if (relation.hasCollection())
            headers.insert("schema/ids.h");
    std::string text;
    for (const std::string& header : headers)
        text += "#include \"" + header + "\"\n";
    return text;
}

// The classes of other types are only named here.
std::string forwardDeclarations(const Type& type)
{
    std::set<std::string> classes;
    for (const Relation* relation : type.relations()) {
        for (const Type* child : relation->children) {
            classes.insert(concreteClass(*child));
            if (relation->hasCollection())
                classes.insert(generatedClass(*child));
        }
        if (relation->link)
            classes.insert(concreteClass(*relation->link));
    }
    // A parent without a type can be of any type, so there is no class to name.
    for (const Parent& parent : type.parents)
        if (parent.type)
            classes.insert(concreteClass(*parent.type));
    // The generated class is defined right behind these lines. The concrete class stays in even
    // for the type itself, since it is defined only after the generated class, which may name it.
    classes.erase(generatedClass(type));
    std::string text;
    for (const std::string& name : classes)
        text += "class " + name + ";\n";
    return text.empty() ? text : text + "\n";
}

// All types have these operations, but only some publish them.
std::string published(const Type& type)
{
    std::string text;
    const auto publish = [&](bool has, const std::vector<std::string>& names) {
        std::vector<std::string> items;
        for (const std::string& name : names)
            items.push_back("Handle::" + name);
        if (has)
            text += fill("    using ", items, ",", ";", "        ") + "\n";
    };
    publish(type.hasAttachments, {"AddAttachment", "GetAttachment", "RemoveAttachment"});
    publish(type.hasGeometry(), {"AddDrawingParameters", "GetDrawingParameters", "RemoveDrawingParameters"});
    publish(type.hasUid, {"GetByUID", "GetUID", "SetUID"});
    publish(type.hasGeometry(), {"GetFullGeometry"});
    publish(type.hasShape, {"GetGeometry", "RemoveGeometry", "SetGeometry"});
    if (type.code)
        text += "    using Object::DVQLoader, Object::GetDVQLoader;\n";
    return text.empty() ? text : "\n" + text;
}

std::string declaration(const Operation& operation, bool isVirtual)
{
    // The body is a whole statement with its own semicolon, so an inline operation gets braces and
    // nothing behind them.
    return comment(operation.comment, "    ") +
           fit(std::string("    ") + (isVirtual ? "virtual " : "") + operation.result + " " + operation.signature +
               (operation.isOverride ? " override" : "") + (operation.isInline ? " { " + operation.body + " }" : ";") +
               (operation.note.empty() ? "" : " // " + operation.note)) +
           "\n";
}

std::string alias(const std::string& name, const std::string& meaning)
{
    // A line of more than 120 characters first moves the whole meaning below the name; only then
    // does fit() break it at a comma.
    const std::string line = "    using " + name + " = " + meaning + ";";
    return (line.size() <= LineWidth ? line : "    using " + name + " =\n" + fit("        " + meaning + ";")) + "\n";
}

std::string declarations(const Group& group)
{
    std::string text = "\n    // " + group.title + "\n";
    for (const Operation& operation : group.operations)
        text += declaration(operation, group.isVirtual);
    return group.collection.empty() ? text : text + alias(group.collectionName, group.collection);
}

} // namespace

std::string writeHeader(const Type& type)
{
    std::string text = "// From schema/" + type.family + "/" + type.name + ".schema.\n#pragma once\n\n";
    text += includes(type) + "\n" + forwardDeclarations(type);
    text += "class " + generatedClass(type) + " : public sdb::Object<" + generatedClass(type) + "> {\npublic:\n";
    // Facts is only declared here. The list of all types takes its address, so each generated
    // class must have it.
    text += "    static const sdb::TypeFacts Facts;\n" + published(type);
    for (const Group& group : operations(type))
        text += declarations(group);
    return text + "};\n\n" + writeConcreteClass(type);
}

} // namespace generator
