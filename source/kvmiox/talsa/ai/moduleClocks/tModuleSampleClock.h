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

// What the timing expert of a module shares with the module's clocks.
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
    // Makes the clock for the module's kind of converter, and initializes it.
    static std::unique_ptr<tModuleSampleClock> create(tModuleTiming&, tStatus2&);

    explicit tModuleSampleClock(tModuleTiming& module) : _module(module) {}
    tModuleSampleClock(const tModuleSampleClock&) = delete;
    tModuleSampleClock& operator=(const tModuleSampleClock&) = delete;
    virtual ~tModuleSampleClock() = default;

    virtual void initialize(tStatus2&);
    // Chooses the ADC timing mode. It is called at every round of the negotiation with the chassis, before the analog
    // trigger is analysed.
    virtual void chooseADCTimingMode(tStatus2&) {}
    // Coerces the rate that the chassis has proposed, and works out the limits and delays that go with it. It is called
    // at every round of that negotiation, after the analog trigger is analysed.
    virtual void coerce(tStatus2&) = 0;
    // The clock enters its deferred routes in these records, which the chassis has lent to the module.
    virtual void setCollectors(nKVMRX100::tDeferredRoutingSettings& clock,
                               nKVMRX100::tDeferredRoutingSettings& syncPulse);
    // Fills the timing record, and compiles the routes.
    virtual void commit(tStatus2&) = 0;
    // The factor by which the value of a code changes at the chosen rate.
    virtual double getInputGain() const { return 1; }
    // Called after commit, when the channels have their ranges and filters.
    virtual void completeCommit(tStatus2&) {}
    // Gives the routes back.
    virtual void release(tStatus2& status) { _routes.release(status); }

    virtual void addControlOperations(tStep, tControlList&, tStatus2&) const;

protected:
    using tChannel = tAIScanlist::tChannel;

    // The sample clock starts the timer of the slot.
    static constexpr tRouteRow clockToTimer{.deferred = true,
                                            .source = valueOf(attributes::sampleClockSource),
                                            .destination = inSlot(u"Timer"),
                                            .polarity = invertedIfFalling(attributes::sampleClockActiveEdge)};
    // The timer then interrupts the module.
    static constexpr tRouteRow timerToInterrupt{.source = inSlot(u"Timer"), .destination = inSlot(u"Interrupt")};
    // The timer counts 80 MHz.
    static constexpr tRouteRow timerTimebase{.defaultsToChassis = true,
                                             .source = onChassis(terminalNames::timebase80MHz),
                                             .destination = inSlot(u"TimerTimebase")};

    void _qualifySource(tStatus2&);
    // Tells the chassis how many seconds after the sample clock the channel is converted, unless the user has set the
    // offset.
    static void _setChannelOffset(tChannel&, double seconds, tStatus2&);
    // Answers when the channel is converted, in ticks of the module's timebase, if the module converts its channels one
    // after the other. It is 0 for any other module, and for an internal channel.
    uint32_t _ticksUntilConverted(tChannel&) const;

    tModuleTiming& _module;
    tRouteSet _routes;
    tEnumAttribute _activeEdge{attributes::sampleClockActiveEdge};
    tDoubleAttribute _highestRate{attributes::maximumSampleClockRate}; // hertz
    tDoubleAttribute _rate{attributes::sampleClockRate};               // hertz
    tEnumAttribute _timingType{attributes::sampleTimingType};
    tTextAttribute _source{attributes::sampleClockSource};
};

// The ADC timing modes of a module, and what its channels have asked for. A slower mode takes more ticks for a
// conversion. The functions that answer a mode answer null after an error.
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
    // Whether the choice is the module's, because nobody has named a mode, or has asked for "automatic".
    bool isLeftOpen(tStatus2&) const;

    const tMode* find(int32_t code, tStatus2&) const;
    const tMode* current(tStatus2& status) const { return find(currentCode(status), status); }
    const tMode* fastest(tStatus2&) const;
    // Answers the slowest mode that can keep up when `ticks` are left for a conversion, or the fastest if none can.
    // `leastTicks` is what the module needs anyway, and the mode rounds that up to its own ticks.
    const tMode* slowestWithin(uint32_t ticks, uint32_t leastTicks, tStatus2&) const;
    // Sets the mode of all channels, which have to share one.
    void select(const tMode*, tStatus2&) const;

private:
    const std::optional<nKVMRX100::tTimingModes>& _modes;
    const tAIScanlist& _scanlist;
};

// The clock of converters that wait for a signal to convert, whether the module has one for all channels or one for
// each. A slow module can instead convert at its own pace, which is called "single convert", and each sample clock then
// takes its latest results.
class tTriggeredConverterClock : public tModuleSampleClock
{
public:
    using tModuleSampleClock::tModuleSampleClock;
    void initialize(tStatus2&) override;

protected:
    bool _isOnDemand() const;
    bool _wantsSingleConvert() const;
    // Whether the module wants single convert, and the chassis lets it lag behind the clock.
    bool _runsAtOwnPace(tStatus2&) const;
    // Chooses the ADC timing mode of a module that has some. `ticks` are what the rate leaves for a conversion.
    void _selectADCTimingMode(uint32_t ticks, tStatus2&);
    void _warnOfRateAboveSingleConvert(const char* sourceFile, uint32_t line, tStatus2&) const;

    tU32Attribute _singleConvert{attributes::singleConvertMode};
    uint32_t _scanMilliseconds = 0; // how long a scan takes, rounded up
};

}
