// Chooses the range of an output's converter, with its reference and offset, for the values that the user wants to put
// out. Whatever of these the user has set stands, and the rest follows.
//
// A bipolar converter reaches from the reference below its offset to the reference above it. A unipolar one begins at
// the module's base value instead. A smaller reference gives finer steps, so the narrowest range that holds the user's
// limits is the best.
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
    // Chooses range, reference and offset. The channel refuses limits that the module can't reach, and tells them in
    // the user's terms.
    void choose(const tExpertContext&, tScalingChannelExpert& channel, uint32_t channelIndex, tStatus2&);

    // What the converter can reach. Before a range is chosen, this is an error.
    tLimits dacSpan(tStatus2&) const;
    // What the user may ask for. Before a range is chosen, this is an error.
    tLimits outputLimits(tStatus2&) const;
    bool isBipolar() const { return _isBipolar; }

    tAODACSource reference;
    tAODACSource offset;

private:
    // Settles what the user has fixed of the reference and the converter's range. Answers whether only the offset is
    // left open.
    bool resolveExplicitRange(tStatus2&);
    // Fits the converter's range to the reference that the user has set. Answers whether only the offset is left open.
    bool fitRangeToReference(tStatus2&);
    // Fits the reference to the range that the user has set. Answers whether only the offset is left open.
    bool fitReferenceToRange(tStatus2&);
    void fitCurrentRange(tStatus2&);

    // Chooses a range for a user who has fixed only the offset. Answers what the converter can then put out.
    std::optional<tLimits> chooseAroundOffset(double offsetValue, tStatus2&);
    // Chooses a range for a user who has fixed nothing. Answers what the converter can then put out.
    tLimits chooseNarrowest(tStatus2&);
    // Chooses where the range begins, for a user who has fixed reference and offset. Answers what the converter can
    // then put out.
    tLimits choosePolarity(double offsetValue, tStatus2&);
    // Chooses an offset for a user who has fixed only the range. Answers what the converter can then put out.
    tLimits chooseOffset(tStatus2&);
    void checkOffsetIsZero(tStatus2&);

    // The widest limits that any range of the module allows.
    tLimits reachableLimits() const;
    // Cuts the user's limits to what can be had.
    void coerceLimits(const tLimits& expected, tStatus2&);
    void checkAgainstUsersSettings(tStatus2&);
    nKVDIAG100::tReport refuseLimits(int32_t code, tStatus2&) const;
    void refuseDACRange(int32_t code, tStatus2&) const;

    void setRange(double referenceValue, double low, double high, tStatus2&);
    tLimits requested() const { return {_minimum.userDesiredValue, _maximum.userDesiredValue}; }
    // The converter's range with the offset added.
    tLimits coercedSpan() const;
    // Whether the module puts out a current. Then it has one range, whatever its reference.
    bool isCurrent() const { return _caps->currentOutput.has_value(); }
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
