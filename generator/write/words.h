#pragma once

#include "generator/model.h"

// How the generated code names what the model has.
namespace generator {

std::string valueType(const Property& property);
std::string kindName(const Property& property);

std::string schemaId(const Type& type);
std::string schemaId(const Type& type, const Property& property);
std::string schemaId(const Relation& relation);

// The constant that holds the ids of a link between objects.
std::string linksName(const Relation& end);

std::string generatedClass(const Type& type);
std::string concreteClass(const Type& type);

} // namespace generator
