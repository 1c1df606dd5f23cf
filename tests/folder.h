#pragma once

#include <cstdlib>
#include <filesystem>
#include <gtest/gtest.h>

// An empty folder for the files of one test, which goes with them.
class Folder {
public:
    Folder() { EXPECT_TRUE(mkdtemp(m_path.data())); }
    Folder(const Folder&) = delete;
    ~Folder() { std::filesystem::remove_all(m_path); }

    std::string operator/(const std::string& name) const { return m_path + '/' + name; }

private:
    std::string m_path = testing::TempDir() + "design_XXXXXX";
};
