#pragma once

#include <filesystem>
#include <string_view>

namespace qor_ns::SCL {

// A file that takes the place of the old one of its name once it is complete. If it never is, nothing has happened.
// It keeps the old one's rights, and its group and owner where it can. Every failure throws std::runtime_error, and so
// does an old file that the caller may not write.
class NewFile {
public:
    explicit NewFile(const std::filesystem::path& path);
    NewFile(const NewFile&) = delete;
    ~NewFile();

    void Write(std::string_view text);
    void ReplaceOld();

private:
    std::filesystem::path m_path;
    std::filesystem::path m_unfinished; // empty once it has taken its place
    int m_file = -1;
};

} // namespace qor_ns::SCL
