#pragma once

#include "generator/model.h"

#include <iosfwd>

namespace generator {

// Writes the table that ends the README of the schema.
void writeTotals(const Model& model, std::ostream& out);

} // namespace generator
