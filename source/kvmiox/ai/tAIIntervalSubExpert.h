// Turns a channel's minimum and maximum into the narrowest range of the front end that holds them. The channel speaks
// in volts, but the front end perhaps in amperes, ohms or volts per volt. So the interval is converted to the unit of
// the front end, a range is chosen there, and what it holds is converted back for the user.
#pragma once

#include "kvmiorlp/tAIFrontEndIntervalConstraintAlgorithm.h"
#include "kvmiox/ai/tAIExcitationSubExpert.h"
#include "kvmiox/tChannelExpert.h"

namespace nKVMEX100
{

struct tExpertContext;

// All that decides the range besides the attributes of the interval itself. Other parts of the channel find these out
// first.
struct tIntervalInputs
{
    tMeasurement measurement{};
    const nKVMRX100::tExcitationCapsEntry* excitation = nKVMRX100::excitations::empty;
    tExcitationScale scale{};
    uint32_t terminalPosition = listEnd::terminalConfigurations;
    uint32_t bridgeCode = 0;
    uint32_t shuntCode = 0;
    // Set only for a quarter bridge that is completed in software: the resistance that completes it.
    std::optional<double> completionResistance{};
};

class tAIIntervalSubExpert final : nKVEXL200::iAttributeCommittalStrategy
{
public:
    // The attribute of the input source belongs to another part of the channel.
    void initialize(const tExpertContext&, tMIOAttributeMap&, tScalingChannelExpert&, const tTextAttribute& inputSource,
                    tStatus2&);

    // Chooses the range, and sets minimum and maximum to the part of it that the channel can really use.
    void coerceInterval(const tIntervalInputs&, tStatus2&);

    // The answer is null before the first coercion.
    const nKVMRX100::tKFPXScaledRange* chosenRange() const { return _chosen; }
    double codeWidth() const { return _codeWidth; }
    // Whether the channel's values fall as the front end's rise.
    bool isInverted() const { return _inverted; }

    tDoubleAttribute minimum{attributes::aiMinimum};
    tDoubleAttribute maximum{attributes::aiMaximum};
    tEnumAttribute units{attributes::aiVoltageUnits};
    tDoubleAttribute lowerLimit{attributes::aiLowerLimit};
    tDoubleAttribute upperLimit{attributes::aiUpperLimit};
    // The ends of the front end's range, in its own unit. A user who sets one of these has it count in place of minimum
    // or maximum.
    tDoubleAttribute rangeLow{attributes::aiRangeLow};
    tDoubleAttribute rangeHigh{attributes::aiRangeHigh};
    tEnumAttribute resolutionType{attributes::aiResolutionType};
    tDoubleAttribute resolution{attributes::aiResolution};

private:
    using tLimits = nKVMRX100::tLimits;
    using tConstraints = nKVMRXLP100::tAIFrontEndIntervalConstraintAlgorithm;

    // What the front end measures for this channel: its widest interval, and the unit.
    struct tFrontEnd
    {
        tLimits limits;
        int16_t unit;
    };

    auto attributeList()
    {
        return listOf(&minimum, &maximum, &units, &lowerLimit, &upperLimit, &rangeLow, &rangeHigh, &resolutionType,
                      &resolution);
    }

    void commit(iAttribute&, tStatus2&) override;
    bool areOthersVerified(const iAttribute& changed, tStatus2&) const;

    double toFrontEndUnits(double) const;
    tLimits fromFrontEndUnits(const tLimits&, double excitation) const;
    tFrontEnd frontEnd() const;
    // The settings that count as the ends of what is asked for.
    const tDoubleAttribute& lowEnd() const { return isSet(rangeLow) ? rangeLow : minimum; }
    const tDoubleAttribute& highEnd() const { return isSet(rangeHigh) ? rangeHigh : maximum; }
    tLimits request(const tLimits& limits) const;

    tConstraints constraints() const;
    void findCandidates(tConstraints&, tStatus2&) const;
    const nKVMRX100::tKFPXScaledRange* selectRange(tLimits& limits, tStatus2&) const;
    const nKVMRX100::tKFPXScaledRange* chooseAmong(const nKVMRXLP100::tRangeList&, const tLimits& request,
                                                   tStatus2&) const;
    void diagnoseNoRange(const tLimits& request, tStatus2&) const;
    void checkLimits(const tLimits&, tStatus2&);
    void takeRange(const nKVMRX100::tKFPXScaledRange&, tStatus2&);

    const tExpertContext* _context = nullptr;
    const nKVMRX100::tModuleAICaps* _ai = nullptr;
    tMIOAttributeMap* _map = nullptr;
    tScalingChannelExpert* _channel = nullptr;
    const tTextAttribute* _inputSource = nullptr;

    tIntervalInputs _inputs;
    const nKVMRX100::tKFPXScaledRange* _chosen = nullptr;
    double _codeWidth = 0;
    bool _inverted = false;
};

// Answers the signal between two neighbouring codes, for a converter that covers the span. A simulated device never
// gives the lowest and the highest code, so it has two codes less.
double codeWidthOf(double span, uint32_t bits, bool isSimulated);

}
