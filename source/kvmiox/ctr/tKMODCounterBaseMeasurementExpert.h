// What a module's counter measures. There is a class for each kind of measurement, in measurements.cpp and
// encoderMeasurements.cpp. It has the attributes of that kind, fills the settings of the counter, and knows the way
// from its sample to the user's value. The channel expert makes one when it knows its usage type.
#pragma once

#include "kvmiox/ctr/counterStatusExpressions.h"
#include "kvmiox/ctr/tCounterInputAttributes.h"
#include "numbers/attributes.h"

namespace nKVMEX100
{

// The attributes that all kinds of measurement share. They belong to the channel, and outlive a change of its usage
// type.
struct tCounterChannelAttributes
{
    tDoubleAttribute lowerLimit{attributes::measurementLowerLimit};
    tDoubleAttribute upperLimit{attributes::measurementUpperLimit};
    tDoubleAttribute timeout{attributes::measurementTimeout};
    nKVEXL200::tAttributeObservable<int32_t> statusReporting{attributes::counterStatusReporting};
    tEnumAttribute statusMask{attributes::counterStatusMask};
};

// How often the counter is read.
struct tCounterClock
{
    bool isOnDemand = true;
    double rate = 0; // In hertz.
};

class tKMODCounterBaseMeasurementExpert : public tPlatformAllocated
{
public:
    // Makes the expert for a usage type, one of values::usageTypeCI. It refers to context and attributes, which have to
    // outlive it.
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
    // Answers the attribute that names the input. It is null for a measurement with several inputs to wire.
    virtual tTextAttribute* getInputTerminalAttributePtr() { return nullptr; }

    // Fills the settings of the counter.
    void compile(tCounterSettingsBlock&, const tCounterClock&, tStatus2&);
    // Answers how a sample becomes the user's value. Ask after a compile. The expression belongs to this expert.
    virtual const nKVEXS200::iInputExpression& getScaledInputExpression(const nKVEXS200::tInputDataSpecification&) = 0;
    // Puts the masking of time-outs behind that expression. The answer is null unless the user has turned their
    // reporting on.
    const nKVEXS200::iInputExpression* getMaskedInputExpression(const nKVEXS200::iInputExpression&,
                                                                const nKVEXS200::tInputDataSpecification* statusSample,
                                                                tStatus2&);

protected:
    // The slowest and the fastest signal that the user expects, in events each second.
    struct tLimits
    {
        double low, high;
    };

    // A counter times several periods at once, to measure them more exactly: as many as the divisor says, but for no
    // longer than the time.
    struct tAveraging
    {
        tU32Attribute divisor;
        tDoubleAttribute time;
    };

    // Each kind calls _install here, with what it has.
    virtual void _setUpAttributes(tStatus2&) = 0;
    virtual void _fillCounterSettings(tCounterSettingsBlock&, const tCounterClock&, tStatus2&) = 0;

    // Puts the attributes into the map, and gives them the defaults and ranges of the product's sheet in the column.
    // The inputs get the default terminals of their counter.
    void _install(tAttributeHash, uint32_t column, std::initializer_list<tCounterInputAttributes*>,
                  tAttributeList others, tStatus2&);
    const nKVMRX100::tModuleCounterCaps& _caps() const;
    // Refuses the threshold of an input on a module whose inputs all share one, and answers whether the input has its
    // own.
    bool _checkOwnThreshold(uint32_t id, tStatus2&) const;
    // Refuses two inputs that are both used, and are on the same line.
    void _refuseSameLine(const tCounterSettingsBlock&, tCounterInputRole, tCounterInputRole, const char* sourceFile,
                         uint32_t line, tStatus2&) const;

    // Answers the user's limits, which are in the given unit, in events each second.
    tLimits _limitsIn(int32_t unit, tStatus2&) const;
    // Chooses how many periods are timed at once, and for how long at most, unless the user has said so.
    void _fillAveraging(nKVMRX100::tCounterConfiguration&, tAveraging&, tLimits, const tCounterClock&, tStatus2&) const;
    // Chooses how long the counter waits for its signal, unless the user has said so, and sets whether it reports that
    // it has waited in vain. The averaging is null for a measurement that has none.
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

// Each serves the usage types of one file, and answers null for any other. It also does when there is no memory, and
// then reports that.
std::unique_ptr<tKMODCounterBaseMeasurementExpert> newSingleInputMeasurement(int32_t usage, tStatus2&);
std::unique_ptr<tKMODCounterBaseMeasurementExpert> newEncoderMeasurement(int32_t usage, tStatus2&);

}
