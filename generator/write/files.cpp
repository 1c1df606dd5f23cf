/*
 * Puts the generated texts on disk; a file is opened for writing only after a comparison has found
 * its present content different or missing.
 */
#include "generator/write/files.h"

#include <fstream>
#include <iterator>
#include <stdexcept>

namespace generator {

static bool holds(const std::filesystem::path& path, const std::string& text)
{
    std::ifstream file(path);
    return file && std::string(std::istreambuf_iterator(file), {}) == text;
}

void write(const Files& files, const std::filesystem::path& folder)
{
    for (const auto& [name, text] : files) {
        const std::filesystem::path path = folder / name;
        if (holds(path, text))
            continue;
        create_directories(path.parent_path());
        std::ofstream file(path);
        // The flush brings a failed write to light while the stream is still asked; its destructor
        // would say nothing.
        if (!(file << text << std::flush))
            throw std::runtime_error(path.string() + ": can't be written");
    }
}

} // namespace generator
