// Chooses the range of an output's converter, with its reference and offset, for the values that the user wants to put
// out. Whatever of these the user has set stands, and the rest follows.
#pragma once

#include "kvdiagu/tReport.h"
#include "kvkiwano/f64k.h"
#include "kvmiox/talsa/ao/tAODACSource.h"
#include "numbers/attributes.h"

#include <optional>

namespace nKVMEX100
{

class tScalingChannelExpert;

class tAOOutputRange
{
public:
    using tLimits = nKVMRX100::tLimits;

    tAOOutputRange();
    void initialize(const nKVMRX100::tModuleAOCaps&);

    auto attributeList()
    {
        return listOf(&reference.terminal, &reference.source, &reference.value, &offset.terminal, &offset.source,
                      &offset.value, &_dacHigh, &_dacLow, &_maximum, &_minimum);
    }
    // The channel refuses limits that the module can't reach, in the user's terms.
    void choose(const tExpertContext&, tScalingChannelExpert& channel, uint32_t channelIndex, tStatus2&);

    bool isChosen() const { return _dacSpan.high.isSet(); }
    // Until then these two are an error.
    tLimits dacSpan(tStatus2&) const;
    tLimits outputLimits(tStatus2&) const;
    bool isBipolar() const { return _isBipolar; }

    tAODACSource reference;
    tAODACSource offset;

private:
    // These three answer whether the user's settings fix the converter's range.
    bool resolveExplicitRange(tStatus2&);
    bool fitRangeToReference(tStatus2&);
    bool fitReferenceToRange(tStatus2&);
    void fitCurrentRange(tStatus2&);

    // Each answers what the converter can then put out.
    std::optional<tLimits> chooseAroundOffset(double offsetValue, tStatus2&);
    tLimits chooseNarrowest(tStatus2&);
    tLimits choosePolarity(double offsetValue, tStatus2&);
    tLimits chooseOffset(tStatus2&);
    void checkOffsetIsZero(tStatus2&);

    tLimits reachableLimits() const;
    void coerceLimits(const tLimits& expected, tStatus2&);
    void checkAgainstUsersSettings(tStatus2&);
    nKVDIAG100::tReport refuseLimits(int32_t code, tStatus2&) const;
    void refuseDACRange(int32_t code, tStatus2&) const;

    void setRange(double referenceValue, double low, double high, tStatus2&);
    tLimits requested() const { return {_minimum.userDesiredValue, _maximum.userDesiredValue}; }
    tLimits coercedSpan() const;
    // A current output has one range, whatever its reference.
    bool isCurrent() const { return _caps->currentOutput && _caps->currentOutput->flag; }
    double lowOr(double volts) const { return isCurrent() ? _caps->currentOutput->low : volts; }
    double highOr(double volts) const { return isCurrent() ? _caps->currentOutput->high : volts; }

    const nKVMRX100::tModuleAOCaps* _caps = nullptr;
    tDoubleAttribute _dacHigh{attributes::dacRangeHigh};
    tDoubleAttribute _dacLow{attributes::dacRangeLow};
    tDoubleAttribute _maximum{attributes::aoMaximum};
    tDoubleAttribute _minimum{attributes::aoMinimum};

    bool _isBipolar = true;
    tF64kRange _dacSpan;
    tF64kRange _outputLimits;
};

}
