#pragma once

#include "generator/model.h"

namespace generator {

// Refuses what no single line can show to be wrong.
void check(const Model& model);

} // namespace generator
