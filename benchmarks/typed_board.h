#pragma once

#include "benchmarks/board_plan.h"
#include "core/exchange_database.h"

// The board in the object database again, built through the typed handles.
class TypedBoard {
public:
    explicit TypedBoard(const BoardPlan& plan);

    DVQ_Database& Design() { return m_design; }

private:
    DVQ_Database m_design;
};
