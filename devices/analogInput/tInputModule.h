// Plays an analog-input module in a task: its front end, its converters and its trigger circuit.
//
// The records of the task's primitives tell how it is set up. The front end's has the channels and their ranges; that
// of the timing controller has the divisors of the converters' clock; those of the slot's blocks tell the resolution
// and the size of a sample. The catalogue only tells what the hardware is.
#pragma once

#include "analogSignals.h"
#include "engines/tTimingEngine.h"
#include "kvmior/records/analogInputRecords.h"
#include "kvmior/records/timingRecords.h"
#include "records.h"
#include "sim/terminals.h"
#include "simulatedProducts.h"

namespace nSimulation
{

// One channel of the scan, and how its signal becomes a code.
struct tInputChannel
{
    // Writes the code of a time, little-endian and sign-extended to the whole place.
    void sample(tTime, std::span<uint8_t> place) const;

    const tAnalogInput* input = nullptr;
    // The channel's number in the module.
    int32_t index = 0;
    // The step of the input for one code.
    double weight = 1;
    double lowestCode = 0;
    double highestCode = 0;
    // Only a power channel has this. Such a channel has the current in the lower half of its sample, and the voltage in
    // the upper.
    const tAnalogInput* current = nullptr;
    double currentWeight = 1;
    // The offset by the current that detects an open thermocouple, while the task has that current switched on.
    double leadOffset = 0;
};

// Fills the module's part of a scan.
struct tModuleSampler
{
    void sample(tTime tick, std::span<uint8_t> place) const;
    size_t bytes() const { return channels.size() * sampleBytes; }

    std::vector<tInputChannel> channels;
    uint32_t sampleBytes = 0;
    // The clock of a converter that runs freely: a tick of the task gets its latest conversion. Null for all others,
    // which convert at the tick.
    tDigitalSignal conversions;
};

// A module from the time its task is configured on.
class tInputModule
{
public:
    // The module is the one that the front end's record names. It is an error when the chassis has none there.
    tInputModule(tDevice& chassis, nKVRTL100::iDriverProxyProvider&, uint32_t frontEndID, tStatus2&);
    // Takes the record of a timing controller, unless it is that of another module.
    void takeTiming(const nKVMRX100::tInputTimingControllerSettings&);

    const tDevice& device() const { return *_device; }
    const tSlotPlace& place() const { return _place; }

    // Empty unless the module is paced by a timer of its own instead of the engine's clock. It then counts its samples
    // itself.
    std::optional<tRunPlan> ownPlan() const { return _timing ? _timing->ownPlan : std::nullopt; }
    const tSimulatedTerminal& ownSampleClock() const { return terminalOf(*_device, "ai/SampleClock"); }

    // Answers what keeps the module from converting for that engine, or null. It looks at what a real module needs:
    // committed blocks, a started FIFO, the right sizes, and clocks that reach it.
    const char* whySilent(const tEngineTerminals&, uint32_t widestSampleBytes) const;

    // How long converters that begin anew with each sync pulse hold it back, in ticks of the chassis. All others don't.
    uint32_t syncDelayTicks() const;

    // Starts the module, which holds back sync pulses for that long. Its own sample clock and its trigger circuit run
    // as long as the holds are kept.
    tModuleSampler start(uint32_t syncDelayTicks, std::vector<tTerminalHold>&) const;

private:
    // What the record of the timing controller says.
    struct tTiming
    {
        // The divisor of the convert clock; 0 while that is disabled.
        uint32_t convertDivisor;
        uint64_t oversampleDivisor;
        // How long the module holds back a sync pulse, in ticks of the chassis.
        uint32_t delayTicks;
        std::vector<nKVMRX100::tTriggerChannelEntry> triggerChannels;
        std::optional<tRunPlan> ownPlan{};
    };
    // What the record of the trigger circuit says. Its codes are those of the circuit.
    struct tComparatorSetting
    {
        const tSimulatedPrimitive* primitive;
        int32_t mode;
        uint32_t upperCode, lowerCode;
    };

    void _readBlocks(nKVRTL100::iDriverProxyProvider&, const nKVMRX100::tModulePartAddress&, tStatus2&);
    void _sortChannels();
    void _addChannel(const nKVMRX100::tAIScanningFrontEndSettings::tFrontEndChannel&);
    const char* _whyNotClocked(const tEngineTerminals&) const;
    bool _hearsTriggerThroughTimer(const tEngineTerminals&) const;
    tSimulatedTerminal& _slotTerminal(const char* name) const;
    tDigitalSignal _comparatorOutput() const;
    tDigitalSignal _sampleComparison() const;

    tDevice* _chassis;
    tDevice* _device = nullptr;
    const nKVMRX100::tProductDescriptor* _product = nullptr;
    tSlotPlace _place{};

    // The blocks of the module's slot. One without a record is null.
    std::vector<const tSimulatedPrimitive*> _blocks;
    const tSimulatedPrimitive* _fifo = nullptr;
    uint32_t _resolution = 0;
    uint32_t _frameBytes = 0;
    std::vector<tInputChannel> _channels;
    bool _hasItsRanges = true;
    bool _hasSubsystem = false;
    std::optional<tTiming> _timing;
    std::optional<tComparatorSetting> _comparator;
};

}
