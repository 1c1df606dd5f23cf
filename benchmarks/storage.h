#pragma once

#include "benchmarks/board_plan.h"

// Saves the board to a file and loads it, with the library and with the XML library alone, and prints the ratios.
void CompareStorage(const BoardPlan& plan);
