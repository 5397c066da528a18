// An analog-input module in a task, as its records have set it up: which channels it converts, on which ranges, into
// samples of which width. The catalogue tells only what the hardware is.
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

struct tInputChannel
{
    // Little-endian, and sign-extended to the whole place.
    void sample(tTime, std::span<uint8_t> place) const;

    const tAnalogInput* input = nullptr;
    int32_t index = 0;
    double weight = 1; // of one code
    double lowestCode = 0;
    double highestCode = 0;
    // A power channel has the current in the lower half of its sample, and the voltage in the upper.
    const tAnalogInput* current = nullptr;
    double currentWeight = 1;
    double leadOffset = 0;
};

// Fills the module's part of a scan.
struct tModuleSampler
{
    void sample(tTime tick, std::span<uint8_t> place) const;
    size_t bytes() const { return channels.size() * sampleBytes; }

    std::vector<tInputChannel> channels;
    uint32_t sampleBytes = 0;
    // Of a converter that runs freely: a tick gets its latest conversion.
    tDigitalSignal conversions;
};

class tInputModule
{
public:
    // The module is the one that the front end's record names. An error when there is none in the chassis.
    tInputModule(tDevice& chassis, nKVRTL100::iDriverProxyProvider&, uint32_t frontEndID, tStatus2&);
    // Takes no notice of another module's.
    void takeTiming(const nKVMRX100::tInputTimingControllerSettings&);

    const tDevice& device() const { return *_device; }
    const tSlotPlace& place() const { return _place; }

    // Set when a cartridge timer paces it instead of the engine's clock: then it counts its samples itself.
    std::optional<tRunPlan> ownPlan() const { return _timing ? _timing->ownPlan : std::nullopt; }
    const tSimulatedTerminal& ownSampleClock() const { return terminalOf(*_device, "ai/SampleClock"); }

    // Null when it will convert for that engine.
    const char* whySilent(const tEngineTerminals&, uint32_t widestSampleBytes) const;

    // Its own sample clock and its trigger circuit run as long as the holds are kept.
    tModuleSampler start(std::vector<tTerminalHold>&) const;

private:
    struct tTiming
    {
        uint32_t convertDivisor; // 0 while disabled
        uint64_t oversampleDivisor;
        uint32_t delayTicks; // of the chassis
        std::vector<nKVMRX100::tTriggerChannelEntry> triggerChannels;
        std::optional<tRunPlan> ownPlan{};
    };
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

    std::vector<const tSimulatedPrimitive*> _blocks; // null for one that has no record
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
