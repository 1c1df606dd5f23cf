#pragma once

#include "benchmarks/board_plan.h"

// Receives and completes the board with its copper, pads, placement outlines and traces, and one that is twice as
// large.
void CompareWholeBoards(const BoardPlan& plan);
