#pragma once

// Widens copper fills by their pen, in the library and with the polygon library's own offsetting, and prints the
// ratios.
void CompareGeometry();
