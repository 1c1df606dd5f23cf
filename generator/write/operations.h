#pragma once

#include "generator/model.h"
#include "generator/write/layout.h"

namespace generator {

// An operation of a generated handle: how its class declares it, and what it does.
struct Operation {
    std::string result;
    std::string signature;    // the name with its arguments, and const
    std::string body;         // a single statement
    std::string note = {};    // what the declaration can't say
    std::string comment = {}; // what the name doesn't tell
    bool isOverride = false;
    bool isInline = false; // the declaration has the body
};

Operation filledIn(Operation operation, const Words& words);

// Operations that stand together in the class.
struct Group {
    std::string title;
    std::vector<Operation> operations;
    bool isVirtual = false;
    std::string collectionName = {};
    std::string collection = {}; // the class behind that name
};

// The operations that the generated handle of a type adds to the common ones. The virtual ones come last.
std::vector<Group> operations(const Type& type);

// The getters and setters among them.
Group accessors(const Type& type, bool areVirtual);

// The concrete handle has these instead when the name is kept unique by that of a parent.
std::vector<Operation> qualifiedName(const Type& type);

// The static operation of a concrete handle with an exchange loader of its own.
extern const Operation GetOwnLoader;

} // namespace generator
