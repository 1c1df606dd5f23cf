#pragma once

#include "platform/core/string.h"

#include <atomic>
#include <functional>

namespace qor_ns::DBG {

extern std::atomic<bool> g_logging;

// Asked before a line whose text costs something, so that nothing is spent on a log that nobody reads.
inline bool LoggingStarted()
{
    return g_logging.load(std::memory_order_relaxed);
}

// Fills a printf format and writes the text as one line of the log.
void LogMessage(const char* format, ...) __attribute__((format(printf, 1, 2)));

// From here on every line goes to the sink, on the thread that logs it.
void StartLog(std::function<void(const char* line)> sink);
// This writes every line to the end of a file. False when it can't be opened; a running log then goes on.
bool StartLog(const SYS_String& path);
void StopLog();

} // namespace qor_ns::DBG
