#pragma once

#include "generator/write/files.h"
#include "generator/write/operations.h"

// The texts of the generated files, and of their larger parts.
namespace generator {

// These write one type: its header, its operations, and last its tables.
std::string writeHeader(const Type& type);
std::string writeConcreteClass(const Type& type);
std::string writeSource(const Type& type);
std::string writeFacts(const Type& type);

// These write the enumerations of a family.
std::string writeEnumerations(const Model& model, const std::string& family);
std::string writeEnumerationNames(const Model& model, const std::string& family);

std::string writeSchemaIds(const Model& model);
std::string writeSchemaIdRecords(const Model& model);
std::string writeTypeList(const Model& model);

// All of them, by their path.
Files write(const Model& model);

} // namespace generator
