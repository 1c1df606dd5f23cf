#pragma once

namespace sdb {

// The geometry layers of a design whose host has chosen none.
constexpr const char* DefaultStackupName = "DEFAULT_STACKUP";
constexpr int DefaultLayerCount = 400;

} // namespace sdb
