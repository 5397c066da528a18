// The sample clock of an analog-input module. The chassis chooses the rate; the module's clock tells which rates it can
// do and when in a scan each channel is sampled, fills the module's timing record, and routes the clock to its slot.
// There is one class for each kind of converter.
#pragma once

#include "kvmior/records/timingRecords.h"
#include "kvmiox/tMIOAttributeMap.h"
#include "kvmiox/tRoute.h"
#include "kvmiox/talsa/ai/tAIScanlist.h"
#include "numbers/attributes.h"

namespace nKVMEX100
{

class iKMODCartridgeAITimingParent;

// What the module's timing expert shares with its clocks.
struct tModuleTiming
{
    const nKVMRX100::tModuleAICaps& caps() const { return *context->product->aiCaps.module; }
    const nKVMRX100::tTimebaseCaps& timebase() const { return *context->product->timebaseCaps; }
    // Null, with an error, until the module has a chassis for its parent.
    iKMODCartridgeAITimingParent* chassis(tStatus2&) const;

    const tExpertContext* context = nullptr;
    tAIScanlist* scanlist = nullptr;
    nKVMRX100::tTimingEngineRecord* record = nullptr;
    nKVEXL200::iTimingExpert* parent = nullptr;
    tMIOAttributeMap attributes;
};

class tModuleSampleClock : public tPlatformAllocated
{
public:
    // The one that suits the module, initialized.
    static std::unique_ptr<tModuleSampleClock> create(tModuleTiming&, tStatus2&);

    explicit tModuleSampleClock(tModuleTiming& module) : _module(module) {}
    tModuleSampleClock(const tModuleSampleClock&) = delete;
    tModuleSampleClock& operator=(const tModuleSampleClock&) = delete;
    virtual ~tModuleSampleClock() = default;

    virtual void initialize(tStatus2&);
    // Comes before the analog trigger is analysed, and coerce after it. Both may come many times in a verification.
    virtual void chooseADCTimingMode(tStatus2&) {}
    virtual void coerce(tStatus2&) = 0;
    virtual void setCollectors(nKVMRX100::tDeferredRoutingSettings& clock,
                               nKVMRX100::tDeferredRoutingSettings& syncPulse);
    virtual void commit(tStatus2&) = 0;
    // By which the converter scales its input at the chosen rate.
    virtual double getInputGain() const { return 1; }
    // When the channels have their ranges and filters.
    virtual void completeCommit(tStatus2&) {}

    virtual void addControlOperations(tStep, tControlList&, tStatus2&) const;

protected:
    using tChannel = tAIScanlist::tChannel;

    // The rows that most clocks have: the sample clock starts the slot's timer, which interrupts the module.
    static constexpr tRouteRow clockToTimer{.deferred = true,
                                            .source = valueOf(attributes::sampleClockSource),
                                            .destination = inSlot(u"Timer"),
                                            .polarity = invertedIfFalling(attributes::sampleClockActiveEdge)};
    static constexpr tRouteRow timerToInterrupt{.source = inSlot(u"Timer"), .destination = inSlot(u"Interrupt")};
    static constexpr tRouteRow timerTimebase{.defaultsToChassis = true,
                                             .source = onChassis(terminalNames::timebase80MHz),
                                             .destination = inSlot(u"TimerTimebase")};

    void _qualifySource(tStatus2&);
    // Seconds from the sample clock to the channel's sample, unless the user has set them.
    static void _setChannelOffset(tChannel&, double seconds, tStatus2&);
    // For a module that sends its channels' results one after the other; else, and for an internal channel, 0.
    uint32_t _ticksUntilConverted(tChannel&) const;

    tModuleTiming& _module;
    tRouteSet _routes;
    tEnumAttribute _activeEdge{attributes::sampleClockActiveEdge};
    tDoubleAttribute _highestRate{attributes::maximumSampleClockRate};
    tDoubleAttribute _rate{attributes::sampleClockRate};
    tEnumAttribute _timingType{attributes::sampleTimingType};
    tTextAttribute _source{attributes::sampleClockSource};
};

// The ADC timing modes of a module, and what its channels have asked for. Entries are null after an error.
class tADCTimingModes
{
public:
    using tMode = nKVMRX100::tTimingMode;

    explicit tADCTimingModes(const tModuleTiming& module)
        : _modes(module.caps().timingModes), _scanlist(*module.scanlist)
    {}

    explicit operator bool() const { return _modes.has_value(); }
    std::span<const tMode> entries() const { return _modes ? _modes->entries : std::span<const tMode>(); }
    int32_t desiredCode(tStatus2&) const;
    int32_t currentCode(tStatus2&) const;
    // Nobody has named a mode, or "automatic" is asked for.
    bool isLeftOpen(tStatus2&) const;

    const tMode* find(int32_t code, tStatus2&) const;
    const tMode* current(tStatus2& status) const { return find(currentCode(status), status); }
    const tMode* fastest(tStatus2&) const;
    // The slowest that converts within so many ticks when that is rounded up to `leastTicks`, or else the fastest.
    const tMode* slowestWithin(uint32_t ticks, uint32_t leastTicks, tStatus2&) const;
    // For all channels.
    void select(const tMode*, tStatus2&) const;

private:
    const std::optional<nKVMRX100::tTimingModes>& _modes;
    const tAIScanlist& _scanlist;
};

// A converter that converts when it is told to: one for all channels, or one for each. A slow one can instead convert
// at its own pace ("single convert"), and each sample clock then takes its latest results.
class tTriggeredConverterClock : public tModuleSampleClock
{
public:
    using tModuleSampleClock::tModuleSampleClock;
    void initialize(tStatus2&) override;

protected:
    bool _isOnDemand() const;
    bool _wantsSingleConvert() const;
    // When the chassis allows it too.
    bool _runsAtOwnPace(tStatus2&) const;
    // For a module that has modes; a conversion may take so many ticks at the rate that is asked for.
    void _selectADCTimingMode(uint32_t ticks, tStatus2&);
    void _warnOfRateAboveSingleConvert(const char* sourceFile, uint32_t line, tStatus2&) const;

    tU32Attribute _singleConvert{attributes::singleConvertMode};
    uint32_t _scanMilliseconds = 0;
};

}
