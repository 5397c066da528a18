// The channels that a task has on one module, in the order in which they are scanned. They share one converter, and so
// one ADC timing mode.
#pragma once

#include "kvaqxfu/tAttribute.h"
#include "kvmiorlp/tModuleAICaps.h"

namespace nKVMEX100
{

class tKMODCartridgeAIChannelExpert;

// Of tTimingMode::mode, those that the clocks treat in a way of their own.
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
    // Stops at an error. The step may add channels, as one does that needs a companion.
    void forEach(tStatus2& status, auto step) const
    {
        for (size_t i = 0; i < size() && !status.isError(); ++i) step(*channels[i]);
    }

    // The channel that speaks for all: the first that isn't just another's companion.
    tChannel* getReferenceChannel(tStatus2&) const;
    // With auto-zeroing once, channels that only serve others don't count, but for the ground. At least 1.
    uint32_t getConversionCount(tStatus2&) const;
    bool autoZeroesOnce(tStatus2&) const;

    // These answer 0 or false for an empty list, and for a module without modes.
    int32_t getADCTimingModeCode(const std::optional<nKVMRX100::tTimingModes>&, tValue, tStatus2&) const;
    uint32_t getADCTimingModeIndex(tStatus2&) const; // the place among the module's modes, from 1
    bool hasADCTimingMode(tStatus2&) const;          // whether anybody has set it
    bool isADCTimingModeSet(tStatus2&) const;        // whether the user has
    void setADCTimingMode(int32_t code, uint32_t index, tStatus2&) const;

    tVector<std::unique_ptr<tChannel>> channels;

private:
    nKVEXL200::tAttribute<int32_t>* timingMode(tStatus2&) const;
};

}
