#pragma once

#include "benchmarks/board_plan.h"

// Sends the board through the exchange callbacks, to the library and to plain structs, and prints the ratios.
void CompareIntake(const BoardPlan& plan);
