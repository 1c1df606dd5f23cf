#pragma once

#include "benchmarks/board_plan.h"
#include "platform/database/object.h"

#include <cstdint>
#include <vector>

// The benchmark board in the object database, built and read through its interface.
class DatabaseBoard {
public:
    explicit DatabaseBoard(const BoardPlan& plan);

    std::int64_t Walk() const;
    std::int64_t Find(const std::vector<qor_ns::SYS_String>& componentNames) const;

private:
    qor_ns::SCL::cSharedPtr<qor_ns::SDBAIF::iDatabase> m_database;
};
