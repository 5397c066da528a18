/*
 * Fits lines and filters to the pairs of reference and measured values of each channel, and writes
 * the results to the calibration storage as integers. Each fitAndStore checks that its data is
 * complete, then lets storeEachChannel walk the channels and call back for those that have pairs.
 * All steps share one status: once it holds an error, require answers false even for a sound
 * constant, and the walk ends before the next channel.
 */
#include "kvmior/talsa/cal/committalStrategies.h"

#include "kvkiwano/typeConversion.h"
#include "kvmiorlp/moduleCaps.h"
#include "numbers/attributes.h"
#include "numbers/values.h"

#include <cmath>
#include <numbers>

namespace nKVMRX100
{
namespace
{

namespace kinds = values::calibrationConstantKind;
namespace groups = values::calibrationConstantGroup;
using tPairs = tCalibrationData::tPairs;

// Reports calibrationConstantOutOfRange unless the constant is sound.
bool require(bool isSound, tStatus2& status)
{
    if (!isSound) report(status, statuses::calibrationConstantOutOfRange);
    return !status.isError();
}

// Calls store(index, name, pairs) for each channel that has pairs. It answers whether the channel got all of its
// constants.
template <class Store>
void storeEachChannel(const tProductDescriptor& product, tChannelList tChannelCapsBlock::*list, uint32_t channelCount,
                      const tCalibrationData& data, tStatus2& status, Store store)
{
    // A product without channel capabilities gives an empty list, so the first channel with pairs
    // is then out of range.
    const tChannelList channels = product.channelCaps ? product.channelCaps->*list : tChannelList();
    bool hasStored = false;
    for (uint32_t index = 0; index < channelCount && !status.isError(); ++index)
    {
        const tPairs* pairs = data.pairsOf(index);
        if (!pairs) continue;
        if (index >= channels.size()) report(status, statuses::calibrationChannelOutOfRange);
        if (!status.isError() && store(index, channels[index].name, *pairs)) hasStored = true;
    }
    if (!hasStored) report(status, statuses::internalFault);
}

struct tLine
{
    double gain = 0;
    double offset = 0;
};

// Fits a line to the points by least squares. Both lists have the same length.
tLine fitLine(std::span<const double> x, std::span<const double> y, tStatus2& status)
{
    double sumX = 0, sumY = 0, sumXX = 0, sumXY = 0;
    for (size_t i = 0; i < x.size(); ++i)
    {
        sumX += x[i];
        sumY += y[i];
        sumXX += x[i] * x[i];
        sumXY += x[i] * y[i];
    }
    const auto n = static_cast<double>(x.size());
    // Denominator and numerators both have the opposite sign of the usual formula, which cancels
    // out. The points (0, 1), (1, 3), (2, 5) give 3 * 3 - 3 * 5 = -6, a gain of (3 * 9 - 3 * 13) /
    // -6 = 2 and an offset of (13 * 3 - 9 * 5) / -6 = 1. An empty list gives 0 here, so the check
    // below doesn't get to x[0].
    const double denominator = sumX * sumX - n * sumXX;
    // Rounding can leave a denominator where all points share their abscissa, so that is looked at too.
    if (!require(denominator != 0 && std::ranges::count(x, x[0]) != std::ssize(x), status)) return {};
    const tLine line{(sumX * sumY - n * sumXY) / denominator, (sumXY * sumX - sumY * sumXX) / denominator};
    require(std::isfinite(line.gain) && std::isfinite(line.offset), status);
    return line;
}

tLine inverseOf(const tLine& line, tStatus2& status)
{
    if (!require(line.gain != 0 && std::isfinite(1 / line.gain), status)) return {};
    return {1 / line.gain, -line.offset};
}

// Power constants are fixed-point numbers, and have limits for these numbers.
void storePowerLine(iCalibrationStorage& storage, tCalibrationContext& base, int32_t group, tWideView channel,
                    const tLine& line, const tPowerConstantsFormat::tLine& format, tStatus2& status)
{
    base.setValue(attributes::calibrationConstantGroup, group, status);
    const auto store = [&](int32_t kind, double value, const tPowerConstantsFormat::tConstant& form) {
        // With 8 fraction bits a value of 1.5 is handed on as 256 * 1.5 + 0.5 = 384.5. The limits
        // apply to the number that comes out, not to the value.
        const int32_t raw = toConstant<int16_t>(std::exp2(form.fractionBits) * value + 0.5, status);
        if (require(raw >= form.lower && raw <= form.upper, status))
            storage.writeValue(constantContext(base, kind, channel, status), raw, status);
    };
    store(kinds::gain, line.gain, format.gain);
    store(kinds::offset, line.offset, format.offset);
}

// The module's reading of each amplitude against the reference. One that is far off is refused.
tVector<double> responseInDecibels(const tPairs& pairs, double measuredScale, tStatus2& status)
{
    constexpr double mostPercentOff = 10;
    tVector<double> decibels;
    for (size_t i = 0; i < pairs.measured.size(); ++i)
    {
        const double measured = pairs.measured[i] * measuredScale, reference = pairs.reference[i];
        // The limit also keeps the ratio between 0.9 and 1.1, so the logarithm below gets a
        // positive number. A reference of 2 and a scaled reading of 1900 are 5 percent apart, and
        // give 20 * log10(1900 / 2000), about -0.45 decibels.
        if (!require(reference != 0 && std::abs((reference - measured / 1000) / reference) * 100 <= mostPercentOff,
                     status))
            return {};
        decibels.append(20 * std::log10(measured / (reference * 1000)));
    }
    checkAllocation(decibels, status);
    return decibels;
}

// The frequency at which the response has gone half of its way. It lies between two points on a logarithmic axis.
double crossingFrequency(std::span<const double> decibels, std::span<const double> frequencies, tStatus2& status)
{
    const double span = decibels.back() - decibels.front();
    const double middle = decibels.front() + span * 0.5;
    // The loop leaves the last point that hasn't reached the middle; in a flat response there is
    // none, and the 1 stays. With 0, -0.1, -0.3 and -0.4 decibels the middle is -0.2, and the last
    // point before it is number 1. Half of the step to point 2 is done there, so between 100 and
    // 1000 hertz the answer is 10^2.5, about 316 hertz.
    size_t before = 1;
    for (size_t i = 0; i < decibels.size(); ++i)
        if (span > 0 ? decibels[i] < middle : decibels[i] > middle) before = i;
    if (!require(before + 2 <= std::min(decibels.size(), frequencies.size()), status)) return 0;

    const double step = decibels[before + 1] - decibels[before];
    const double share = std::abs(step) > 1e-5 ? (middle - decibels[before]) / step : 0.5;
    const double from = std::log10(frequencies[before]), to = std::log10(frequencies[before + 1]);
    const double frequency = std::pow(10, from + share * (to - from));
    require(frequency != 0, status);
    return frequency;
}

// The coefficients of y[n] = first x[n] + second x[n - 1] + third y[n - 1], with a gain of 1 at zero frequency.
std::array<double, 3> fitFilter(std::span<const double> decibels, std::span<const double> frequencies, double interval,
                                tStatus2& status)
{
    // Constants that were stored before have been fitted with this, in single precision.
    constexpr double twoPi = 2 * std::numbers::pi_v<float>;
    // After an error the list of decibels can be empty, and its first and last elements are read
    // below.
    if (status.isError()) return {};
    // Pole and zero lie on both sides of the crossing, each half of the step away.
    const double ratio = std::pow(10, (decibels.back() - decibels.front()) * 0.5 / 20);
    const double frequency = crossingFrequency(decibels, frequencies, status);
    const double pole = std::exp(-(frequency / ratio) * interval * twoPi);
    const double zero = std::exp(-(frequency * ratio) * interval * twoPi);
    if (!require(zero != 1, status)) return {};
    // This makes (first + second) / (1 - pole) equal to 1, which is the gain at zero frequency.
    const double first = (1 - pole) / (1 - zero), second = -(first * zero);
    require(first >= 0.94 && first <= 1.04 && second >= -1.04 && second <= -0.93 && pole >= 0.98 && pole <= 0.999,
            status);
    return {first, second, pole};
}

}

// The area isn't used. With an empty base, an address has only the keys that fitAndStore adds
// itself.
void tFittingCommittalStrategy::commit(uint32_t, iCalibrationStorage& storage, tStatus2& status)
{
    fitAndStore(storage, {}, status);
}

void tLinearFitCommittalStrategy::initialize(const tProductDescriptor& product, uint32_t channelCount,
                                             const tCalibrationData& data, tStatus2& status)
{
    // Only the checks for the strategy's own direction are set up. The members are set last, so
    // after a failure _data stays null and fitAndStore refuses to work. Product and data are kept
    // as pointers, and have to outlive this object.
    _rule.isInput ? _inputValidation.initialize(product, status) : _outputValidation.initialize(product, status);
    if (!_rule.isInput && !product.aoCaps.module) report(status, statuses::missingObject);
    if (status.isError()) return;
    _product = &product;
    _channelCount = channelCount;
    _data = &data;
}

void tLinearFitCommittalStrategy::fitAndStore(iCalibrationStorage& storage, const tCalibrationContext& base,
                                              tStatus2& status)
{
    if (!_data) report(status, statuses::missingObject);
    if (status.isError()) return;
    _data->verifyComplete(status);
    storeEachChannel(*_product, _rule.isInput ? &tChannelCapsBlock::analogInput : &tChannelCapsBlock::analogOutput,
                     _channelCount, *_data, status, [&](uint32_t, tWideView channel, const tPairs& pairs) {
                         _store(storage, base, channel, pairs, status);
                         return true;
                     });
}

void tLinearFitCommittalStrategy::_store(iCalibrationStorage& storage, const tCalibrationContext& base,
                                         tWideView channel, const tPairs& pairs, tStatus2& status) const
{
    const tVector<double>& codes = _rule.isInput ? pairs.measured : pairs.reference;
    const tVector<double>& signals = _rule.isInput ? pairs.reference : pairs.measured;
    // Both for inputs and outputs, the line leads from codes to signals.
    tLine line = fitLine(codes, signals, status);
    const size_t middle = codes.size() / 2;
    // Codes 0, 100, 200 with signals 1, 3.2, 5 give a gain of 0.02 and an intercept of about 1.07.
    // Moved through the middle point, the offset becomes 3.2 - 0.02 * 100 = 1.2, and an input
    // stores -1.2. With an even number of points, the upper one of the two in the middle counts.
    if (!_rule.usesIntercept) line.offset = signals[middle] - line.gain * codes[middle];
    if (_rule.isInput) line.offset = -line.offset;

    using tValidation = const tBaseCalConstantValidationStrategy&;
    tValidation validation = _rule.isInput ? static_cast<tValidation>(_inputValidation) : _outputValidation;
    for (const auto& [kind, value] : {std::pair(kinds::gain, line.gain), std::pair(kinds::offset, line.offset)})
    {
        const tCalibrationContext address = constantContext(base, kind, channel, status);
        storage.writeValue(address, validation.toCheckedConstant(address, value, status), status);
    }
    if (!_rule.hasZeroCode) return;

    const tModuleAOCaps& ao = *_product->aoCaps.module;
    // This is what one code adds to the output.
    const double weight = (ao.outputLimits.high - ao.outputLimits.low) / std::exp2(ao.resolution);
    // Limits of -10 and 10 at 16 bits make a weight of 20 / 65536, about 0.000305. An offset of
    // 0.01 then needs a code of about -32.8 to cancel it.
    const auto zeroCode = toConstant<int32_t>(-(line.offset / weight), status);
    storage.writeValue(constantContext(base, kinds::offsetInOutputCodes, channel, status), zeroCode, status);
}

void tAIPwrLinearFitGainScaleOffsetCommittalStrategy::fitAndStore(iCalibrationStorage& storage,
                                                                  const tCalibrationContext& base, tStatus2& status)
{
    const auto* formats = _product.calibrationCaps ? _product.calibrationCaps->powerFormat : nullptr;
    if (!formats) return void(report(status, statuses::missingObject));
    const tPowerConstantsFormat& format =
        powerChannelKind::isVoltage(_channelKind) ? formats->voltage : formats->current;
    _setpoints.verifyComplete(status);
    _readings.verifyComplete(status);
    tCalibrationContext context;
    context.assign(base, status);
    context.setValue(attributes::powerChannelKind, _channelKind, status);

    const auto store = [&](uint32_t index, tWideView channel, const tPairs& setpoints) {
        const tPairs* readings = _readings.pairsOf(index);
        // Both lines are fitted before the first constant is written, so a failed fit of either
        // leaves the channel's constants untouched. Readings are fitted from value to code too,
        // and then inverted. A channel without readings still gets its setpoint constants, but
        // doesn't count as complete, and if no channel is complete the whole call fails.
        const tLine toCode = fitLine(setpoints.measured, setpoints.reference, status);
        const tLine toValue =
            readings ? inverseOf(fitLine(readings->measured, readings->reference, status), status) : tLine();
        storePowerLine(storage, context, groups::powerSetpoint, channel, toCode, format.setpoint, status);
        if (readings) storePowerLine(storage, context, groups::powerReading, channel, toValue, format.reading, status);
        return readings != nullptr;
    };
    storeEachChannel(_product, &tChannelCapsBlock::analogInput, _channelCount, _setpoints, status, store);
}

void tAIFrequencyResponseCommittalStrategy::fitAndStore(iCalibrationStorage& storage, const tCalibrationContext& base,
                                                        tStatus2& status)
{
    namespace selectors = values::calibrationStepKind;
    // The order is that of the coefficients from fitFilter. The pole is below 1 and gets one more
    // fraction bit than the other two, whose magnitude can go beyond 1.
    constexpr std::pair<int32_t, uint32_t> selectorsAndFractionBits[] = {{selectors::frequencyResponseConstant1, 16},
                                                                         {selectors::frequencyResponseConstant2, 16},
                                                                         {selectors::frequencyResponseConstant3, 17}};
    constexpr uint32_t unusedLowBits = 6;

    tCalibrationContext context;
    context.assign(base, status);
    context.setValue(attributes::calibrationConstantGroup, groups::frequencyResponse, status);
    const auto rate = context.getValue<double>(attributes::sampleClockRate, status);
    require(rate != 0, status);
    _data.verifyComplete(status);

    const auto store = [&](uint32_t, tWideView channel, const tPairs& pairs) {
        const auto filter =
            fitFilter(responseInDecibels(pairs, _measuredScale, status), _frequencies, 1 / rate, status);
        context.setValue(attributes::physicalChannelName, tCaseInsensitiveWString(channel), status);
        for (size_t i = 0; i < filter.size(); ++i)
        {
            const auto [selector, fractionBits] = selectorsAndFractionBits[i];
            const uint32_t constant = nKVKIWANO_1_0::toFixedPoint32(filter[i], fractionBits, status) << unusedLowBits;
            context.setValue(attributes::calibrationStepKind, selector, status);
            storage.writeValue(context, static_cast<int32_t>(constant), status);
        }
        return true;
    };
    storeEachChannel(_product, &tChannelCapsBlock::analogInput, _channelCount, _data, status, store);
}

}
