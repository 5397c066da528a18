// Writes lines for whoever debugs the library, each headed by the place that wrote it. The library itself writes none;
// put your own where you need them. Nothing here allocates, so it can be used anywhere.
//
//     tTrace::instance().writeLine(__FILE__, __LINE__, "slot %u answers %d", slot, code);
#pragma once

#include <cstdint>
#include <mutex>
#include <span>
#include <string_view>

namespace nKVMEX100::nKVAPLT000
{

// Writes to the debugger's output, which `os/debugOutput.h` stands in for. A text is cut to 511 characters.
[[gnu::format(printf, 1, 2)]] void kvsdbg_printf(const char* format, ...);

// Where the lines of a trace go.
class iTraceDestination
{
public:
    virtual ~iTraceDestination() = default;
    virtual void write(std::string_view text) = 0;
    virtual bool isReady() const = 0;
    // Writes the command-line option that selects this destination, cut to the buffer. Answers the position of its
    // terminator, and tells the size that the whole option needs, if asked.
    virtual char* getCommandLineOption(std::span<char> buffer, size_t* neededSize) const = 0;
    virtual const char* getPrintFunctionName() const = 0;
};

// The only destination there is: the debugger's output.
class tConsoleTraceDestination final : public iTraceDestination
{
public:
    void write(std::string_view text) override;
    bool isReady() const override { return true; }
    char* getCommandLineOption(std::span<char> buffer, size_t* neededSize) const override;
    const char* getPrintFunctionName() const override { return "kvsdbg_printf"; }
};

// Puts the lines together and hands them to its destination one at a time, from any thread.
class tTrace
{
public:
    explicit constexpr tTrace(iTraceDestination& destination) : _destination(destination) {}
    // The library's own trace, which writes to the console destination.
    static tTrace& instance();

    // A message that is too long is cut, but still ends its line.
    [[gnu::format(printf, 4, 5)]] void writeLine(std::string_view path, uint32_t line, const char* format, ...);

private:
    iTraceDestination& _destination;
    std::mutex _lock;
};

}
