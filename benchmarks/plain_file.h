#pragma once

#include "benchmarks/plain_board.h"

#include <filesystem>

// The plain board with its attributes, kept in a file of the library's format by the XML library alone.
struct PlainFileBoard : PlainBoard {
    PlainFileBoard() = default;
    explicit PlainFileBoard(const BoardPlan& plan);

    // The items that the structs have nothing for are those of the objects in a sample file.
    void Save(const std::filesystem::path& path, const std::filesystem::path& sample) const;
    // Takes only what the structs have room for.
    void Load(const std::filesystem::path& path);

    struct Attribute {
        std::int64_t uid = 0;
        std::string name;
        std::string value;
        Component* owner = nullptr;
    };
    Table<Attribute> attributes;
};
