#pragma once

#include "platform/core/string.h"

#include <ostream>

// So that a failed test shows a text, and not its letters. Each source of the tests includes this.
namespace qor_ns {

inline void PrintTo(const SYS_String& text, std::ostream* out)
{
    *out << '"' << text.c_str() << '"';
}

} // namespace qor_ns
