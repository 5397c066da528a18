// Lines for whoever debugs the library, each headed by the place that wrote it. Nothing here allocates.
//
//     tTrace::instance().writeLine(__FILE__, __LINE__, "slot %u answers %d", slot, code);
#pragma once

#include <cstdint>
#include <mutex>
#include <span>
#include <string_view>

namespace nKVMEX100::nKVAPLT000
{

// To the debugger's output, cut to 511 characters.
[[gnu::format(printf, 1, 2)]] void kvsdbg_printf(const char* format, ...);

class iTraceDestination
{
public:
    virtual ~iTraceDestination() = default;
    virtual void write(std::string_view text) = 0;
    virtual bool isReady() const = 0;
    // The option that selects this destination, cut to the buffer. Answers the position of its terminator, and tells
    // the size that the whole option needs, if asked.
    virtual char* getCommandLineOption(std::span<char> buffer, size_t* neededSize) const = 0;
    virtual const char* getPrintFunctionName() const = 0;
};

class tConsoleTraceDestination final : public iTraceDestination
{
public:
    void write(std::string_view text) override;
    bool isReady() const override { return true; }
    char* getCommandLineOption(std::span<char> buffer, size_t* neededSize) const override;
    const char* getPrintFunctionName() const override { return "kvsdbg_printf"; }
};

class tTrace
{
public:
    explicit constexpr tTrace(iTraceDestination& destination) : _destination(destination) {}
    // The library's own, to the console destination.
    static tTrace& instance();

    // One line at a time, from any thread. A message that is cut still ends its line.
    [[gnu::format(printf, 4, 5)]] void writeLine(std::string_view path, uint32_t line, const char* format, ...);

private:
    iTraceDestination& _destination;
    std::mutex _lock;
};

}
