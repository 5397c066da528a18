// These strategies make a module's constants from the pairs of a calibration. Channels without pairs are passed over,
// but one channel has to have them. An error stops at its constant: those before it stay written.
#pragma once

#include "kvmior/talsa/cal/constantValidation.h"

namespace nKVMRX100
{

// Has what all of these strategies share.
class tFittingCommittalStrategy : public iCalConstantCommittalStrategy
{
public:
    void commit(uint32_t area, iCalibrationStorage&, tStatus2&) final;
    // The address of each constant begins with the keys of the base.
    virtual void fitAndStore(iCalibrationStorage&, const tCalibrationContext& base, tStatus2&) = 0;
};

// Fits a straight line for each channel by least squares, and stores it as an unsigned gain and a signed offset.
class tLinearFitCommittalStrategy : public tFittingCommittalStrategy
{
public:
    // Called once, before all else.
    void initialize(const tProductDescriptor&, uint32_t channelCount, const tCalibrationData&, tStatus2&);
    void fitAndStore(iCalibrationStorage&, const tCalibrationContext& base, tStatus2&) final;

protected:
    // How the strategies below differ.
    struct tRule
    {
        bool isInput = false;       // An input has signal = gain * code - offset, an output + offset.
        bool usesIntercept = false; // With false the line is moved through the middle point.
        bool hasZeroCode = false;   // The code at which the output is zero is stored too.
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

// Fits the constants of inputs.
struct tAILinearFitGainMidScaleOffsetCommittalStrategy final : tLinearFitCommittalStrategy
{
    tAILinearFitGainMidScaleOffsetCommittalStrategy() : tLinearFitCommittalStrategy({.isInput = true}) {}
};

// Fits the constants of outputs, with a line that is moved through the middle point.
struct tAOLinearFitGainMidScaleOffsetCommittalStrategy final : tLinearFitCommittalStrategy
{
    tAOLinearFitGainMidScaleOffsetCommittalStrategy() : tLinearFitCommittalStrategy(tRule{}) {}
};

// Fits the constants of outputs, with the line as it comes out.
struct tAOLinearFitGainYInterceptOffsetCommittalStrategy final : tLinearFitCommittalStrategy
{
    tAOLinearFitGainYInterceptOffsetCommittalStrategy() : tLinearFitCommittalStrategy({.usesIntercept = true}) {}
};

// Fits the constants of delta-sigma outputs, whose modules also need the code of zero.
struct tAO_DSALinearFitGainMidScaleOffsetCommittalStrategy final : tLinearFitCommittalStrategy
{
    tAO_DSALinearFitGainMidScaleOffsetCommittalStrategy() : tLinearFitCommittalStrategy({.hasZeroCode = true}) {}
};

// Fits two lines for a power supply: one from a wanted value to the code that is set, and one from a code that was read
// to its value.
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

// Fits a filter of one pole and one zero that evens out an input's response to sinusoids. The base has to give the
// sample rate, so commit alone doesn't do.
class tAIFrequencyResponseCommittalStrategy final : public tFittingCommittalStrategy
{
public:
    // The data has a pair of amplitudes for each of the frequencies, in hertz, which have to outlive this. A measured
    // amplitude, times the scale, is in thousandths of the reference's unit.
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
