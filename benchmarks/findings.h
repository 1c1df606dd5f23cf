#pragma once

// Receives a verification run of 1,000 rules with 100,000 findings and with twice as many, and prints the ratio.
void CompareFindings();
