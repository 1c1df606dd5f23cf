/*
 * Lists the schema ids of a model as rows of a name and a key, type after type, with two general
 * rows at the end. The names are made of class names, the keys mostly of schema names. Rows of
 * relations point into the model, so it must outlive the table.
 */
#include "generator/records.h"

namespace generator {

using Subject = Record::Subject;

// A relation that is named after a type bears its schema name. The second end of a link keeps to the class names.
static std::string key(const Relation& relation)
{
    if (relation.form == Relation::Form::SecondEnd)
        return relation.parent->name + "\n" + relation.name + (relation.hasOperations() ? "" : "\nR");
    const Type& child = *relation.children.front();
    return relation.parent->schemaName + "\n" + (relation.name == child.name ? child.schemaName : relation.name);
}

static void addRecords(std::vector<Record>& table, const Type& type)
{
    const auto add = [&](Subject subject, const std::string& member, const std::string& key) {
        // Property Width of a type Pad with the schema name PAD gives the name Pad_Width and the
        // key PAD, a line feed and Width.
        table.push_back({subject, type.name + "_" + member, type.schemaName + "\n" + key});
    };
    table.push_back({Subject::Type, type.name, type.schemaName});
    for (const Property& property : type.properties) {
        const bool isFlag = property.name == "Selected" || property.name == "Highlighted";
        add(isFlag ? Subject::Flag : Subject::Property, property.name, property.name);
    }
    // childRow in facts.cpp appends Count to the relation's id, so this name has to keep the same
    // form.
    for (const Relation& relation : type.children)
        if (relation.isCounted())
            add(Subject::Count, relation.name + "Count", relation.children.front()->schemaName + "Count");
    for (const Parent& parent : type.parents)
        if (!parent.type)
            add(Subject::Parent, parent.getter, parent.getter);
    for (const Relation& relation : type.children)
        table.push_back({Subject::Relation, recordName(relation), key(relation), &relation});
    // The second end is held apart from the children, so it needs a row of its own.
    if (type.secondEnd)
        table.push_back({Subject::Relation, recordName(*type.secondEnd), key(*type.secondEnd), &*type.secondEnd});
}

std::vector<Record> records(const Model& model)
{
    std::vector<Record> table;
    for (const Type& type : model.types)
        addRecords(table, type);
    table.push_back({Subject::Other, "_UID", "?UID"});
    table.push_back({Subject::Other, "_Geometry", "?Geometry"});
    return table;
}

std::string recordName(const Relation& relation)
{
    return relation.parent->name + "_" + relation.name;
}

} // namespace generator
