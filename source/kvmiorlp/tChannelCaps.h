// The physical channels of a product, and what each of them can do.
#pragma once

#include "kvaqxfu/tCaseInsensitiveWString.h"
#include "kvdiagu/tStatus2.h"
#include "kvmiorlp/channelLists.h"

#include <array>
#include <span>

namespace nKVMRX100
{

namespace cjcKind
{
inline constexpr uint32_t none = 0;
inline constexpr uint32_t coldJunctionSensor = 2;
inline constexpr uint32_t boardSensor = 3;
}

// A channel either is a temperature sensor, or names the channel that measures its cold junction, or neither.
struct tCJCSource
{
    uint32_t kind = cjcKind::none;
    const char16_t* suffix = u"";
};

namespace couplings
{
inline constexpr uint8_t dc = 1;
inline constexpr uint8_t ac = 2;
inline constexpr uint8_t ground = 4;
}

struct tChannelCaps
{
    const char16_t* name = u"";           // those of a chassis begin with an underscore
    const char16_t* parentName = nullptr; // the chassis channel that carries a module's channel
    // Each segment of a chassis has counters of its own to lend.
    const char16_t* secondSegmentParentName = nullptr;
    uint32_t kind = 0; // channelCapsKind
    int32_t index = 0;
    const tTerminalConfigList* terminalConfigList = nullptr;
    const tUsageTypeList* usageTypeList = nullptr;
    const char* deviceExpert = "";
    const tCJCSource* cjcSource = nullptr;
    const char* sensorARIClassName = "";
    std::array<uint16_t, 2> excitationSelectors{}; // for the range rules
    uint8_t couplingSet = couplings::dc;

    // The negative terminal of an analog input, as a key of its connector.
    int16_t fixedTerminalCode = -1; // -1: the terminal configuration decides
    int16_t nrseTerminalCode = -1;  // when it is non-referenced; -1: it has none

    // Digital channels only.
    uint8_t port = 0;
    uint8_t line = 0;
    bool isPort = false;
};

// The index of "_cjtemp0", which belongs to input 0.
inline constexpr int32_t firstColdJunctionIndex = 274;

// Whether a current is measured through the module's own shunt, and not as the voltage across the user's.
constexpr bool hasOwnShunt(const tChannelCaps& channel)
{
    return channel.usageTypeList == &usageTypeLists::current || channel.usageTypeList == &usageTypeLists::universal;
}

using tChannelList = std::span<const tChannelCaps>;

// A digital port, as the driver reaches it.
struct tSubdeviceCaps
{
    uint32_t kind = 0;           // portKind
    const char* supervisor = ""; // of its immediate record
    bool hardwareTimed = false;
    bool memoryMapped = false;
};

struct tChannelCapsBlock
{
    tChannelList analogInput{};
    tChannelList internalInput{};
    tChannelList analogOutput{};
    tChannelList digital{}; // each port, then its lines
    tChannelList counter{};
    std::span<const tSubdeviceCaps> subdevices{}; // by the port of a digital channel
};

// Case doesn't count. No such channel is no error: the answer is null.
const tChannelCaps* findAIChannelCaps(const tChannelCapsBlock&, tWideView name, const tStatus2&);
const tChannelCaps* findAIChannelCapsInSecondList(const tChannelCapsBlock&, tWideView name, const tStatus2&);
const tChannelCaps* findAOChannelCaps(const tChannelCapsBlock&, tWideView name, const tStatus2&);
const tChannelCaps* findOtherChannelCaps(const tChannelCapsBlock&, tWideView name, const tStatus2&);
const tChannelCaps* findCIChannelCaps(const tChannelCapsBlock&, tWideView name, const tStatus2&);

}
