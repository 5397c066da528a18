// Turns a channel's minimum and maximum into the narrowest range of the front end that holds them. The channel speaks
// in volts, the front end perhaps in amperes, ohms or volts per volt.
#pragma once

#include "kvmiorlp/tAIFrontEndIntervalConstraintAlgorithm.h"
#include "kvmiox/ai/tAIExcitationSubExpert.h"
#include "kvmiox/tChannelExpert.h"

namespace nKVMEX100
{

struct tExpertContext;

// All that decides the range besides the attributes of the interval itself.
struct tIntervalInputs
{
    tMeasurement measurement{};
    const nKVMRX100::tExcitationCapsEntry* excitation = nKVMRX100::excitations::empty;
    tExcitationScale scale{};
    uint32_t terminalPosition = listEnd::terminalConfigurations;
    uint32_t bridgeCode = 0;
    uint32_t shuntCode = 0;
    std::optional<double> completionResistance{}; // of a quarter bridge that is completed in software
};

class tAIIntervalSubExpert final : nKVEXL200::iAttributeCommittalStrategy
{
public:
    // The input source is another sub-expert's.
    void initialize(const tExpertContext&, tMIOAttributeMap&, tScalingChannelExpert&, const tTextAttribute& inputSource,
                    tStatus2&);

    void coerceInterval(const tIntervalInputs&, tStatus2&);

    // Null before the first coercion.
    const nKVMRX100::tKFPXScaledRange* chosenRange() const { return _chosen; }
    double codeWidth() const { return _codeWidth; }
    // Whether the channel's values fall as the front end's rise.
    bool isInverted() const { return _inverted; }

    tDoubleAttribute minimum{attributes::aiMinimum};
    tDoubleAttribute maximum{attributes::aiMaximum};
    tEnumAttribute units{attributes::aiVoltageUnits};
    tDoubleAttribute lowerLimit{attributes::aiLowerLimit};
    tDoubleAttribute upperLimit{attributes::aiUpperLimit};
    // In the unit of the range. Each takes the place of minimum or maximum once it is set.
    tDoubleAttribute rangeLow{attributes::aiRangeLow};
    tDoubleAttribute rangeHigh{attributes::aiRangeHigh};
    tEnumAttribute resolutionType{attributes::aiResolutionType};
    tDoubleAttribute resolution{attributes::aiResolution};

private:
    using tLimits = nKVMRX100::tLimits;
    using tConstraints = nKVMRXLP100::tAIFrontEndIntervalConstraintAlgorithm;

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

    double toFrontEndUnits(double) const;
    tLimits fromFrontEndUnits(const tLimits&, double excitation) const;
    tFrontEnd frontEnd() const;
    tLimits request(tStatus2&) const;

    tConstraints constraints() const;
    void findCandidates(tConstraints&, tStatus2&) const;
    const nKVMRX100::tKFPXScaledRange* selectRange(const tLimits& request, tLimits& limits, tStatus2&) const;
    const nKVMRX100::tKFPXScaledRange* chooseAmong(const nKVMRXLP100::tRangeList&, const tLimits& request,
                                                   tStatus2&) const;
    void diagnoseNoRange(const tLimits& request, tStatus2&) const;
    void checkLimits(const tLimits&, tStatus2&);
    void takeRange(const nKVMRX100::tKFPXScaledRange&, tStatus2&);

    const tExpertContext* _context = nullptr;
    const nKVMRX100::tModuleAICaps* _ai = nullptr;
    tScalingChannelExpert* _channel = nullptr;
    const tTextAttribute* _inputSource = nullptr;

    tIntervalInputs _inputs;
    const nKVMRX100::tKFPXScaledRange* _chosen = nullptr;
    double _codeWidth = 0;
    bool _inverted = false;
};

// The weight of one code. A device that only pretends to be there keeps its codes off both ends.
double codeWidthOf(double span, uint32_t bits, bool isSimulated);

}
