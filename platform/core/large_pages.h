#pragma once

#include <memory_resource>

namespace qor_ns {

// Memory whose large blocks lie in large pages, where the system grants them. With small ones, a big document would
// spend most of its loading time on page faults.
std::pmr::memory_resource* GetLargePages();

} // namespace qor_ns
