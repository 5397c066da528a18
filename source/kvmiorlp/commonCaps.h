// Small records that the caps of chassis and of modules share: driver classes, limits, ports, timebases and the bus.
#pragma once

#include "kvmiorlp/tShortList.h"

#include <optional>
#include <span>

namespace nKVMRX100
{

// The registered names of the classes that drive a device. A null name means that the product has no such class.
struct tDriverCaps
{
    const char* kernelDriver = nullptr;
    const char* initializer = nullptr;
    const char* client = nullptr;
    const char* finalizer = nullptr;
};

// A range of values, both ends included.
struct tLimits
{
    double low = 0;
    double high = 0;
};

// A range of counts, both ends included.
struct tCountLimits
{
    uint32_t least = 0;
    uint32_t most = 0;
};

// The fewest timebase ticks that a conversion takes, which differ with the number of channels in the scan.
struct tConvertTicks
{
    uint32_t oneChannel = 0;
    uint32_t severalChannels = 0;
};

// A fact that input and output each have their own value of.
template <typename T> struct tInputAndOutput
{
    T input{};
    T output{};
};

// Which way the lines of a digital port can go.
enum class tPortDirection : uint8_t
{
    input,
    output,
    both,
    // The lines go both ways, but none of them can be switched off by itself.
    bothWithoutTristate
};

// A digital port, which is a group of lines with a common name.
struct tPort
{
    uint8_t lines = 0;
    tPortDirection direction = tPortDirection::input;
};

using tPortList = tShortList<tPort, 4>;

// The clocks that a device divides to pace its tasks.
struct tTimebaseCaps
{
    // The undivided timebase, in hertz. In a module, it is the clock of its converters.
    double baseRate = 0;
    // The fastest timebase that a delta-sigma module takes, in hertz.
    double secondRate = 0;

    // The divisors of a chassis's timebases. Each is offered as baseRate / divisor, under the name at the same position
    // in `names`.
    std::span<const uint32_t> divisors{};
    std::span<const char16_t* const> names{};

    // A module with delta-sigma converters, which run on an oversample clock.
    bool deltaSigma = false;
    // A module whose converters run on a reference clock of one fixed rate.
    bool singleReference = false;
    // The rate of the reference clock, in hertz.
    std::optional<double> referenceClockRate{};
    // The terminals that can provide the reference clock.
    std::span<const char16_t* const> referenceClockNames{};
};

// How a device is connected to the host. For a module, which is reached through its chassis, only the kind is known.
struct tBusCaps
{
    // One of `busKind`.
    uint32_t kind = 0;
    // Outputs can take their samples by DMA.
    bool outputByDMA = false;
    // The answer to the attribute `deviceBusValue`.
    uint32_t value = 0;
    // Handed on to the record of a DMA stream.
    uint32_t linkVariant = 0;
    // The packet size to which a DMA stream is aligned, in bytes.
    uint16_t packetBytes = 0;
    // The size of a batch of messages to the chassis.
    uint32_t batchSize = 0;
    // Input goes by bulk transfers, and not by DMA proper.
    bool streamsByBulk = false;
    // Tells the framework's connection library what kind of network chassis this is.
    std::optional<uint32_t> networkKind{};
};

}
