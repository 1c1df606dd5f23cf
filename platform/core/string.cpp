#include "platform/core/string.h"

#include <cerrno>
#include <cstdarg>
#include <cstdio>
#include <cstdlib>

namespace qor_ns {

std::int64_t SYS_String::Value() const
{
    errno = 0;
    const long long value = std::strtoll(c_str(), nullptr, 10);
    return errno == ERANGE ? 0 : value;
}

SYS_String FormattedString(const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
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
