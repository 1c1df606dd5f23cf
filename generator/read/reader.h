#pragma once

#include "generator/model.h"
#include "generator/read/line.h"

#include <filesystem>

namespace generator {

// Throws std::runtime_error with "file:line: reason" for the first line that is wrong.
Model read(const std::vector<Source>& sources);

std::vector<Source> load(const std::filesystem::path& folder);

} // namespace generator
