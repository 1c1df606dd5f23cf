/*
 * Makes the names that the generated headers, sources and lists have in common, so that a
 * declaration and its uses agree. What follows DBUID_ must be the name of a record, because the
 * ids are declared from those.
 */
#include "generator/write/words.h"

#include "generator/records.h"

namespace generator {

// By kind: the type of a value, and the kind in the tables.
static constexpr struct {
    const char* type;
    const char* kind;
} Words[] = {
    {"bool", "Bool"},
    {"int", "Flag"},
    {"int", "Int"},
    {"short", "Short"},
    {"double", "Double"},
    {"SYS_String", "Text"},
    {nullptr, "Enum"},
    {"std::int64_t", "Int64"},
    {"DVQ_Measure", "Measure"},
    {"DVQ_DMeasure", "DMeasure"},
    {"DVQ_Angle", "Angle"},
    {"DVQ_Point", "Point"},
    {"SYS_Point", "IPoint"},
    {"DVQ_UID", "Uid"},
    {"SYS_Point", "IPoint"},
    {"int", "Int"},
};

std::string valueType(const Property& property)
{
    // The kind is the index of the row, so the rows must keep the order of the enumerators,
    // repeated ones included. The row without a type is for enumerations, whose own name is taken
    // first.
    return property.enumeration ? property.enumeration->name : Words[int(property.kind)].type;
}

std::string kindName(const Property& property)
{
    return Words[int(property.kind)].kind;
}

std::string schemaId(const Type& type)
{
    return "SchemaIds::DBUID_" + type.name;
}

std::string schemaId(const Type& type, const Property& property)
{
    // The type Wall with the property Height gives SchemaIds::DBUID_Wall_Height.
    return schemaId(type) + "_" + property.name;
}

std::string schemaId(const Relation& relation)
{
    return "SchemaIds::DBUID_" + recordName(relation);
}

std::string linksName(const Relation& end)
{
    return end.name + "Links";
}

std::string generatedClass(const Type& type)
{
    return "SDB_" + type.name;
}

std::string concreteClass(const Type& type)
{
    return "DVQ_" + type.name;
}

} // namespace generator
