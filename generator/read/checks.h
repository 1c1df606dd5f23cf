#pragma once

#include "generator/model.h"

namespace generator {

// Refuses mistakes that no single line shows.
void check(const Model& model);

} // namespace generator
