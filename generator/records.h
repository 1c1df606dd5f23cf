#pragma once

#include "generator/model.h"

namespace generator {

// A schema id of the library. Its exported name is DBUID_ and the name.
struct Record {
    enum class Subject { Type, Property, Flag, Count, Parent, Relation, Other };

    Subject subject;
    std::string name;
    std::string key;
    const Relation* relation = nullptr; // of a relation
};

// In the order of their table.
std::vector<Record> records(const Model& model);

std::string recordName(const Relation& relation);

} // namespace generator
