#include "platform/core/log.h"

#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <memory>
#include <mutex>

namespace qor_ns::DBG {

std::atomic<bool> g_logging{false};

namespace {

using Sink = std::function<void(const char*)>;

// Each call keeps the sink that it uses alive, so that a sink may stop the log or log a line itself.
struct Log {
    std::mutex guard;
    std::shared_ptr<const Sink> sink;

    // Objects that end later than the log must find it stopped.
    ~Log() { g_logging = false; }

    void Set(std::shared_ptr<const Sink> next)
    {
        const std::lock_guard lock(guard);
        sink.swap(next);
        g_logging = sink != nullptr;
    }
    std::shared_ptr<const Sink> Get()
    {
        const std::lock_guard lock(guard);
        return sink;
    }
} g_log;

} // namespace

void LogMessage(const char* format, ...)
{
    if (!LoggingStarted())
        return;
    char* line = nullptr;
    va_list arguments;
    va_start(arguments, format);
    const int length = vasprintf(&line, format, arguments);
    va_end(arguments);
    if (length < 0)
        return;
    const std::unique_ptr<char, decltype(&std::free)> owner(line, std::free);
    if (const auto sink = g_log.Get())
        (*sink)(line);
}

void StartLog(std::function<void(const char*)> sink)
{
    g_log.Set(sink ? std::make_shared<const Sink>(std::move(sink)) : nullptr);
}

bool StartLog(const SYS_String& path)
{
    const std::shared_ptr<std::FILE> file(std::fopen(path.c_str(), "ae"),
                                          [](std::FILE* f) { return f && std::fclose(f); });
    if (!file)
        return false;
    // After a crash the last line must be in the file.
    std::setvbuf(file.get(), nullptr, _IOLBF, BUFSIZ);
    StartLog([file](const char* line) { std::fprintf(file.get(), "%s\n", line); });
    return true;
}

void StopLog()
{
    g_log.Set(nullptr);
}

} // namespace qor_ns::DBG
