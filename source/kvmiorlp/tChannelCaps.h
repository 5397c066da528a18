// The physical channels of a product, and what each of them can do.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"
#include "kvdiagu/tStatus2.h"
#include "kvmiorlp/channelLists.h"

#include <array>
#include <span>

namespace nKVMRX100
{

// What a channel has to do with cold junctions, whose temperature corrects the reading of thermocouples.
namespace cjcKind
{
inline constexpr uint32_t none = 0;
inline constexpr uint32_t coldJunctionSensor = 2;
inline constexpr uint32_t boardSensor = 3;
}

// A channel may be a temperature sensor itself, or name the channel that measures its cold junction, or neither.
struct tCJCSource
{
    uint32_t kind = cjcKind::none;
    // The name of the channel that measures the cold junction.
    const char16_t* suffix = u"";
};

// The ways to couple an input, as bits of a set.
namespace couplings
{
inline constexpr uint8_t dc = 1;
inline constexpr uint8_t ac = 2;
inline constexpr uint8_t ground = 4;
}

// What one channel can do. The record of a module's channel also tells which channel of the chassis carries it.
struct tChannelCaps
{
    // The name that users know, such as "ai0". Names of a chassis's own channels begin with an underscore.
    const char16_t* name = u"";
    // The chassis channel that carries this channel of a module.
    const char16_t* parentName = nullptr;
    // The counter of the chassis that a module in the second segment borrows. Each segment has counters of its own to
    // lend.
    const char16_t* secondSegmentParentName = nullptr;
    // One of `channelCapsKind`.
    uint32_t kind = 0;
    // The number by which records and the hardware know the channel.
    int32_t index = 0;
    const tTerminalConfigList* terminalConfigList = nullptr;
    const tUsageTypeList* usageTypeList = nullptr;
    // The class of the device's expert for tasks on such channels.
    const char* deviceExpert = "";
    const tCJCSource* cjcSource = nullptr;
    // The class that installs the ranges of a channel with a sensor of its own.
    const char* sensorARIClassName = "";
    // Two keys of the channel that the rules for ranges and excitations refer to.
    std::array<uint16_t, 2> excitationSelectors{};
    uint8_t couplingSet = couplings::dc;

    // The key of the connector's terminal against which the input is always measured. -1 means that this depends on the
    // terminal configuration.
    int16_t fixedTerminalCode = -1;
    // The key of the terminal against which a non-referenced input is measured. -1 means that it can't be
    // non-referenced.
    int16_t nrseTerminalCode = -1;

    // The number of the port. This and the following members are only for digital channels.
    uint8_t port = 0;
    // The number of the line within its port.
    uint8_t line = 0;
    // A channel that stands for a whole port.
    bool isPort = false;
};

// The index of the channel "_cjtemp0", which measures the cold junction of input 0. Those of the other inputs follow.
inline constexpr int32_t firstColdJunctionIndex = 274;

// Tells whether a current flows through a shunt inside the module. Otherwise the user connects a shunt, and the module
// measures the voltage across it.
constexpr bool hasOwnShunt(const tChannelCaps& channel)
{
    return channel.usageTypeList == &usageTypeLists::current || channel.usageTypeList == &usageTypeLists::universal;
}

using tChannelList = std::span<const tChannelCaps>;

// A digital port, as the driver reaches it.
struct tSubdeviceCaps
{
    // One of `portKind`.
    uint32_t kind = 0;
    // The class of the record by which the port is read and written on demand.
    const char* supervisor = "";
    bool hardwareTimed = false;
    bool memoryMapped = false;
};

// All channels of a product, by function.
struct tChannelCapsBlock
{
    tChannelList analogInput{};
    // Inputs without a terminal, such as temperature sensors and the module's own reference.
    tChannelList internalInput{};
    tChannelList analogOutput{};
    // Each port is followed by its lines.
    tChannelList digital{};
    tChannelList counter{};
    // The ports, by the `port` of a digital channel.
    std::span<const tSubdeviceCaps> subdevices{};
};

// Finds an analog input, internal ones included. The case of the name doesn't count. Answers null, without an error,
// when the product has no such channel.
const tChannelCaps* findAIChannelCaps(const tChannelCapsBlock&, tWideView name, const tStatus2&);
// Finds an internal analog input, in the same way as `findAIChannelCaps`.
const tChannelCaps* findAIChannelCapsInSecondList(const tChannelCapsBlock&, tWideView name, const tStatus2&);
// Finds an analog output, in the same way as `findAIChannelCaps`.
const tChannelCaps* findAOChannelCaps(const tChannelCapsBlock&, tWideView name, const tStatus2&);
// Finds a digital port or line, in the same way as `findAIChannelCaps`.
const tChannelCaps* findOtherChannelCaps(const tChannelCapsBlock&, tWideView name, const tStatus2&);
// Finds a counter, in the same way as `findAIChannelCaps`.
const tChannelCaps* findCIChannelCaps(const tChannelCapsBlock&, tWideView name, const tStatus2&);

}
