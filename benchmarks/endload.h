#pragma once

#include "benchmarks/board_plan.h"

// Completes the board with its copper, unites and cuts the same shapes with the polygon library alone, and prints the
// ratio.
void CompareEndOfLoad(const BoardPlan& plan);
