// What chassis and modules describe in the same terms: driver, limits, ports, timebases and the bus.
#pragma once

#include "kvmiorlp/tShortList.h"

#include <optional>
#include <span>

namespace nKVMRX100
{

// Registered class names; null where the product has none.
struct tDriverCaps
{
    const char* kernelDriver = nullptr;
    const char* initializer = nullptr;
    const char* client = nullptr;
    const char* finalizer = nullptr;
};

struct tLimits
{
    double low = 0;
    double high = 0;
};

struct tCountLimits
{
    uint32_t least = 0;
    uint32_t most = 0;
};

struct tConvertTicks
{
    uint32_t oneChannel = 0;
    uint32_t severalChannels = 0;
};

template <typename T> struct tInputAndOutput
{
    T input{};
    T output{};
};

enum class tPortDirection : uint8_t
{
    input,
    output,
    both,
    bothWithoutTristate // no line can be switched off by itself
};

struct tPort
{
    uint8_t lines = 0;
    tPortDirection direction = tPortDirection::input;
};

using tPortList = tShortList<tPort, 4>;

struct tTimebaseCaps
{
    double baseRate = 0;   // undivided; a module's conversion clock
    double secondRate = 0; // the highest timebase that a delta-sigma module takes

    // A chassis offers baseRate / divisor under the name at the same position.
    std::span<const uint32_t> divisors{};
    std::span<const char16_t* const> names{};

    bool deltaSigma = false;      // samples with an oversample clock
    bool singleReference = false; // converts from a reference clock
    std::optional<double> referenceClockRate{};
    std::span<const char16_t* const> referenceClockNames{};
};

// Of a module only the kind is known.
struct tBusCaps
{
    uint32_t kind = 0; // busKind
    bool flag = false; // output by DMA is offered
    uint32_t value = 0;
    uint32_t linkVariant = 0; // this and linkWord are for the DMA experts
    uint16_t linkWord = 0;
    uint32_t batchSize = 0;
    bool streamEntry = false;              // input goes by bulk DMA
    std::optional<uint32_t> networkKind{}; // for the connection library
};

}
