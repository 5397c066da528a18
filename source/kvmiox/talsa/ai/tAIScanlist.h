// The channels that a task has on one module, in the order in which they are scanned. They share one converter, and so
// one ADC timing mode.
#pragma once

#include "kvaqxfu/tAttribute.h"
#include "kvmiorlp/tModuleAICaps.h"

namespace nKVMEX100
{

class tKMODCartridgeAIChannelExpert;

// The ADC timing modes that the clocks treat in a way of their own, as tTimingMode::mode has them.
namespace adcModeCode
{
inline constexpr int32_t none = 0;
inline constexpr int32_t automatic = 1;
inline constexpr int32_t unfiltered = 4;
inline constexpr int32_t fastest = 5;
}

class tAIScanlist
{
public:
    using tChannel = tKMODCartridgeAIChannelExpert;

    enum class tValue
    {
        desired,
        current
    };

    tAIScanlist();
    ~tAIScanlist();

    size_t size() const { return channels.size(); }
    bool empty() const { return channels.empty(); }
    const std::unique_ptr<tChannel>* begin() const { return channels.begin(); }
    const std::unique_ptr<tChannel>* end() const { return channels.end(); }
    tChannel& front() const { return *channels.front(); }
    std::unique_ptr<tChannel> take(size_t place);
    // Does a step with each channel, and stops at an error. The step may add channels, as one does that needs a
    // companion.
    void forEach(tStatus2& status, auto step) const
    {
        for (size_t i = 0; i < size() && !status.isError(); ++i) step(*channels[i]);
    }

    // Answers the channel that speaks for all: the first that doesn't only serve another.
    tChannel* getReferenceChannel(tStatus2&) const;
    // Answers how many conversions a scan takes, which is at least 1. When the ground is read only once, channels that
    // only serve others don't count, except for the ground itself.
    uint32_t getConversionCount(tStatus2&) const;
    // Whether the ground is read only once, before the task.
    bool autoZeroesOnce(tStatus2&) const;

    // Answers the mode as tTimingMode::mode has it. This and the next three answer 0 or false for an empty list, and
    // for a module without modes.
    int32_t getADCTimingModeCode(const std::optional<nKVMRX100::tTimingModes>&, tValue, tStatus2&) const;
    // Answers the place of the mode among those of the module, from 1.
    uint32_t getADCTimingModeIndex(tStatus2&) const;
    // Whether anybody has set a mode.
    bool hasADCTimingMode(tStatus2&) const;
    // Whether the user has set a mode.
    bool isADCTimingModeSet(tStatus2&) const;
    void setADCTimingMode(int32_t code, uint32_t index, tStatus2&) const;

    tVector<std::unique_ptr<tChannel>> channels;

private:
    nKVEXL200::tAttribute<int32_t>* timingMode(tStatus2&) const;
};

}
