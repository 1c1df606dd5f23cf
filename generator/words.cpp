/*
 * Spells the C++ types, default values, class names and schema ids that the writers put into
 * generated code.
 */
#include "generator/words.h"

#include "generator/records.h"

namespace generator {

std::string valueType(const Property& property)
{
    // A flag is an int in the generated code, and Points and Ints yield the type of a single
    // element.
    switch (property.kind) {
    case Kind::Bool:
        return "bool";
    case Kind::Flag:
    case Kind::Int:
    case Kind::Ints:
        return "int";
    case Kind::Short:
        return "short";
    case Kind::Double:
        return "double";
    case Kind::Text:
        return "SYS_String";
    case Kind::Enum:
        return property.enumeration->name;
    case Kind::Int64:
        return "std::int64_t";
    case Kind::Measure:
        return "DVQ_Measure";
    case Kind::DMeasure:
        return "DVQ_DMeasure";
    case Kind::Angle:
        return "DVQ_Angle";
    case Kind::Point:
        return "DVQ_Point";
    case Kind::IPoint:
    case Kind::Points:
        return "SYS_Point";
    case Kind::Uid:
        return "DVQ_UID";
    }
    return {};
}

std::string initialValue(const Property& property)
{
    // With the values Red and Green of Color, 1 becomes Color::Green, while 7 has no name and
    // becomes Color(7). The default of another kind stays as it was read.
    if (property.kind != Kind::Enum || property.initial.empty())
        return property.initial;
    const std::vector<std::string>& names = property.enumeration->values;
    const int value = std::stoi(property.initial);
    return value >= 0 && value < int(names.size()) ? property.enumeration->name + "::" + names[value]
                                                   : property.enumeration->name + "(" + property.initial + ")";
}

std::string schemaId(const Type& type)
{
    return "SchemaIds::DBUID_" + type.name;
}

std::string schemaId(const Type& type, const Property& property)
{
    return schemaId(type) + "_" + property.name;
}

std::string schemaId(const Relation& relation)
{
    // Built on recordName, so that it matches the names in the table of records; a relation Pins
    // of Net gives SchemaIds::DBUID_Net_Pins.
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
