#include "kvkiwano/trace.h"

#include "os/debugOutput.h"

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <cstring>

namespace nKVMEX100::nKVAPLT000
{
namespace
{

constexpr size_t lineSize = 512;
// The component and the path fill columns of a fixed width, so that the messages of all lines stand under each other.
constexpr int componentColumns = 10;
constexpr int pathColumns = 32;
static_assert(sizeof KV_COMPONENT - 1 <= componentColumns);

// Constant initialisation, because loading the library runs registrations and nothing else.
constinit tConsoleTraceDestination console;
constinit tTrace trace{console};

// Writes the component, the end of the path and the last four digits of the line number. Answers how long that is.
size_t writePrefix(char (&text)[lineSize], std::string_view path, uint32_t line)
{
    path.remove_prefix(path.size() - std::min<size_t>(path.size(), pathColumns));
    return static_cast<size_t>(std::snprintf(text, sizeof text, "[%*s|%*.*s|%04u] ", componentColumns, KV_COMPONENT,
                                             pathColumns, static_cast<int>(path.size()), path.data(), line % 10000));
}

}

void kvsdbg_printf(const char* format, ...)
{
    char text[lineSize] = "";
    va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(text, sizeof text, format, arguments);
    va_end(arguments);
    outputDebugString(text);
}

void tConsoleTraceDestination::write(std::string_view text)
{
    kvsdbg_printf("%.*s", static_cast<int>(std::min(text.size(), lineSize)), text.data());
}

char* tConsoleTraceDestination::getCommandLineOption(std::span<char> buffer, size_t* neededSize) const
{
    constexpr std::string_view option = " --destination aplt";
    if (neededSize) *neededSize = option.size() + 1;
    if (buffer.empty()) return buffer.data();
    char* end = buffer.data() + option.copy(buffer.data(), buffer.size() - 1);
    *end = buffer.back() = '\0';
    return end;
}

tTrace& tTrace::instance()
{
    return trace;
}

void tTrace::writeLine(std::string_view path, uint32_t line, const char* format, ...)
{
    char text[lineSize] = "";
    const size_t prefixLength = writePrefix(text, path, line);
    va_list arguments;
    va_start(arguments, format);
    // One byte stays free for the end of the line.
    std::vsnprintf(text + prefixLength, sizeof text - prefixLength - 1, format, arguments);
    va_end(arguments);
    std::strcat(text, "\n");

    const std::scoped_lock lock(_lock);
    _destination.write(text);
}

}
