#pragma once

#include <filesystem>
#include <map>
#include <string>

namespace generator {

// Texts by their path below the output folder.
using Files = std::map<std::filesystem::path, std::string>;

// Leaves a file that has its text already as it is, so that nothing is compiled again for it.
void write(const Files& files, const std::filesystem::path& folder);

} // namespace generator
