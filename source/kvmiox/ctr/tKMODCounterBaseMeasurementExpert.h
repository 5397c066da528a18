// What a module's counter measures: the attributes of one kind of measurement, the words that set the counter up, and
// the way from its sample to the user's value. The kinds are in measurements.cpp and encoderMeasurements.cpp.
#pragma once

#include "kvmiox/ctr/counterStatusExpressions.h"
#include "kvmiox/ctr/tCounterInputAttributes.h"
#include "numbers/attributes.h"

namespace nKVMEX100
{

// The attributes that all kinds of measurement share are the channel's.
struct tCounterChannelAttributes
{
    tDoubleAttribute lowerLimit{attributes::measurementLowerLimit};
    tDoubleAttribute upperLimit{attributes::measurementUpperLimit};
    tDoubleAttribute timeout{attributes::measurementTimeout};
    nKVEXL200::tAttributeObservable<int32_t> statusReporting{attributes::counterStatusReporting};
    tEnumAttribute statusMask{attributes::counterStatusMask};
};

struct tCounterClock
{
    bool isOnDemand = true;
    double rate = 0;
};

class tKMODCounterBaseMeasurementExpert : public tPlatformAllocated
{
public:
    // By values::usageTypeCI. Context and attributes outlive it.
    static std::unique_ptr<tKMODCounterBaseMeasurementExpert> create(int32_t usage, const tExpertContext&,
                                                                     uint32_t counter, tCounterChannelAttributes&,
                                                                     tStatus2&);
    virtual ~tKMODCounterBaseMeasurementExpert() = default;

    virtual iAttribute* getAttributePtr(uint32_t id, tStatus2& status)
    {
        return _attributes.getAttributePtr(id, status);
    }
    void exportUserDesiredValues(iObjectWriter& out, tStatus2& status) const
    {
        _attributes.exportUserDesiredValues(out, status);
    }
    // Of the kinds that have just one input to wire.
    virtual tTextAttribute* getInputTerminalAttributePtr() { return nullptr; }

    void compile(tCounterSettingsBlock&, const tCounterClock&, tStatus2&);
    // After a compile. Both stay the expert's.
    virtual const nKVEXS200::iInputExpression& getScaledInputExpression(const nKVEXS200::tInputDataSpecification&) = 0;
    // Null unless the user wants to hear of time-outs.
    const nKVEXS200::iInputExpression* getMaskedInputExpression(const nKVEXS200::iInputExpression&,
                                                                const nKVEXS200::tInputDataSpecification* statusSample,
                                                                tStatus2&);

protected:
    // Events each second.
    struct tLimits
    {
        double low, high;
    };

    // A counter times so many periods, but for no longer than this.
    struct tAveraging
    {
        tU32Attribute divisor;
        tDoubleAttribute time;
    };

    virtual void _setUpAttributes(tStatus2&) = 0;
    virtual void _fillCounterSettings(tCounterSettingsBlock&, const tCounterClock&, tStatus2&) = 0;

    // Runs the installer, and gives the inputs the counter's default terminals.
    void _install(tAttributeHash, uint32_t column, std::initializer_list<tCounterInputAttributes*>,
                  tAttributeList others, tStatus2&);
    const nKVMRX100::tModuleCounterCaps& _caps() const;
    // False, with the error, on a module whose inputs share one threshold.
    bool _checkOwnThreshold(uint32_t id, tStatus2&) const;
    // Conflicts if the two are used, and on one line.
    void _refuseSameLine(const tCounterSettingsBlock&, tCounterInputRole, tCounterInputRole, const char* sourceFile,
                         uint32_t line, tStatus2&) const;

    tLimits _limitsIn(int32_t unit, tStatus2&) const;
    void _fillAveraging(nKVMRX100::tCounterConfiguration&, tAveraging&, tLimits, const tCounterClock&, tStatus2&) const;
    // Also whether the counter reports that it has timed out.
    void _fillTimeout(nKVMRX100::tCounterConfiguration&, const tAveraging*, tLimits, const tCounterClock&,
                      tStatus2&) const;

    const tExpertContext* _context = nullptr;
    tCounterChannelAttributes* _channel = nullptr;
    uint32_t _counter = 0;
    tMIOAttributeMap _attributes;

    // The pieces of which the kinds make their expressions.
    nKVEXS200::tInputDataSpecification _firstWord, _secondWord;
    nKVEXS200::tInputDividingExpression _quotient;
    nKVEXS200::tInputLinearScaleExpression _scaled;

private:
    tInputMaskingScaleExpression _masking;
};

// Null for any other usage, and for lack of memory, which is reported.
std::unique_ptr<tKMODCounterBaseMeasurementExpert> newSingleInputMeasurement(int32_t usage, tStatus2&);
std::unique_ptr<tKMODCounterBaseMeasurementExpert> newEncoderMeasurement(int32_t usage, tStatus2&);

}
