#pragma once

#include "platform/core/string.h"

#include <cstdint>

namespace qor_ns::SDBAIF {

class iDBObject;

// Replaces the values of one property: a getter answers, and a setter writes, what the hook answers.
class iValueHook {
public:
    virtual ~iValueHook() = default;
    virtual double OnValue(double value, iDBObject*, bool /*reading*/) { return value; }
    virtual std::int64_t OnValue(std::int64_t value, iDBObject*, bool) { return value; }
    virtual std::int32_t OnValue(std::int32_t value, iDBObject*, bool) { return value; }
    virtual std::int16_t OnValue(std::int16_t value, iDBObject*, bool) { return value; }
    virtual bool OnValue(bool value, iDBObject*, bool) { return value; }
    virtual SYS_String OnValue(const SYS_String& value, iDBObject*, bool) { return value; }
};

// The schema id of a type ("BeoPin"), a property ("BeoPin\nName") or a relation ("BeoComponent\nBeoPin").
struct DBUID {
    const char* key = "";
    int id = -1; // not numbered yet
    iValueHook* hook = nullptr;
};

// Gives schema ids their numbers.
class iIDSet {
public:
    virtual ~iIDSet() = default;
    // Numbers the key, a new one too. False for a null id and when the numbers have run out.
    virtual bool AssignID(DBUID* id, bool reserved = false) = 0;
};

} // namespace qor_ns::SDBAIF
