// From the pairs of a calibration to the constants of a module. Channels without pairs are passed over, but one has to
// have them. An error stops at its constant: those before it stay written.
#pragma once

#include "kvmior/talsa/cal/constantValidation.h"

namespace nKVMRX100
{

// What all of them share.
class tFittingCommittalStrategy : public iCalConstantCommittalStrategy
{
public:
    void commit(uint32_t area, iCalibrationStorage&, tStatus2&) final;
    // The address of each constant begins with the keys of the base.
    virtual void fitAndStore(iCalibrationStorage&, const tCalibrationContext& base, tStatus2&) = 0;
};

// A straight line for each channel, by least squares: an unsigned gain and a signed offset.
class tLinearFitCommittalStrategy : public tFittingCommittalStrategy
{
public:
    // Once, before all else.
    void initialize(const tProductDescriptor&, uint32_t channelCount, const tCalibrationData&, tStatus2&);
    void fitAndStore(iCalibrationStorage&, const tCalibrationContext& base, tStatus2&) final;

protected:
    struct tRule
    {
        bool isInput = false;       // signal = gain x code - offset; of an output it is + offset
        bool usesIntercept = false; // otherwise the line is moved through the middle point
        bool hasZeroCode = false;
    };
    explicit tLinearFitCommittalStrategy(const tRule& rule) : _rule(rule) {}

private:
    void _store(iCalibrationStorage&, const tCalibrationContext& base, tWideView channel,
                const tCalibrationData::tPairs&, tStatus2&) const;

    const tRule _rule;
    const tProductDescriptor* _product = nullptr;
    uint32_t _channelCount = 0;
    const tCalibrationData* _data = nullptr;
    tAICalConstantValidationStrategy _inputValidation;
    tAOCalConstantValidationStrategy _outputValidation;
};

struct tAILinearFitGainMidScaleOffsetCommittalStrategy final : tLinearFitCommittalStrategy
{
    tAILinearFitGainMidScaleOffsetCommittalStrategy() : tLinearFitCommittalStrategy({.isInput = true}) {}
};

struct tAOLinearFitGainMidScaleOffsetCommittalStrategy final : tLinearFitCommittalStrategy
{
    tAOLinearFitGainMidScaleOffsetCommittalStrategy() : tLinearFitCommittalStrategy(tRule{}) {}
};

struct tAOLinearFitGainYInterceptOffsetCommittalStrategy final : tLinearFitCommittalStrategy
{
    tAOLinearFitGainYInterceptOffsetCommittalStrategy() : tLinearFitCommittalStrategy({.usesIntercept = true}) {}
};

struct tAO_DSALinearFitGainMidScaleOffsetCommittalStrategy final : tLinearFitCommittalStrategy
{
    tAO_DSALinearFitGainMidScaleOffsetCommittalStrategy() : tLinearFitCommittalStrategy({.hasZeroCode = true}) {}
};

class tAIPwrLinearFitGainScaleOffsetCommittalStrategy final : public tFittingCommittalStrategy
{
public:
    tAIPwrLinearFitGainScaleOffsetCommittalStrategy(const tProductDescriptor& product, uint32_t channelCount,
                                                    const tCalibrationData& setpoints, const tCalibrationData& readings,
                                                    int32_t channelKind)
        : _product(product), _channelCount(channelCount), _setpoints(setpoints), _readings(readings),
          _channelKind(channelKind)
    {}
    void fitAndStore(iCalibrationStorage&, const tCalibrationContext& base, tStatus2&) override;

private:
    const tProductDescriptor& _product;
    const uint32_t _channelCount;
    const tCalibrationData& _setpoints;
    const tCalibrationData& _readings;
    const int32_t _channelKind;
};

// A filter of one pole and one zero that evens out an input's response to sinusoids. The base has to give the sample
// rate, so commit alone doesn't do.
class tAIFrequencyResponseCommittalStrategy final : public tFittingCommittalStrategy
{
public:
    // The data has a pair of amplitudes for each of the frequencies, in hertz, which have to outlive this. A measured
    // one, times the scale, is in thousandths of the reference's unit.
    tAIFrequencyResponseCommittalStrategy(const tProductDescriptor& product, uint32_t channelCount,
                                          double measuredScale, const tCalibrationData& data,
                                          std::span<const double> frequencies)
        : _product(product), _channelCount(channelCount), _measuredScale(measuredScale), _data(data),
          _frequencies(frequencies)
    {}
    void fitAndStore(iCalibrationStorage&, const tCalibrationContext& base, tStatus2&) override;

private:
    const tProductDescriptor& _product;
    const uint32_t _channelCount;
    const double _measuredScale;
    const tCalibrationData& _data;
    const std::span<const double> _frequencies;
};

}
