/*
 * Reads whole numbers from texts, and fills printf formats in two passes, the first of which only
 * measures.
 */
#include "platform/core/string.h"

#include "platform/core/number.h"

#include <cstdarg>
#include <cstdio>

namespace qor_ns {

std::int64_t SYS_String::Value() const
{
    return NumberIn<std::int64_t>(*this);
}

SYS_String FormattedString(const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    // Measuring uses up the first list, so writing needs its own. A failed measurement gives an
    // empty text.
    va_list again;
    va_copy(again, arguments);
    const int length = std::vsnprintf(nullptr, 0, format, arguments);
    va_end(arguments);
    std::string text(length > 0 ? length : 0, '\0');
    std::vsnprintf(text.data(), text.size() + 1, format, again);
    va_end(again);
    return text;
}

} // namespace qor_ns
