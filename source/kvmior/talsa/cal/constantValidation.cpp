/*
 * Brings calibration constants into their storage form and checks them against the limits of a
 * product. A derived class's initialize takes exponents and storage types from the product's
 * capabilities, and its getLimits picks a table entry by the range or maximum in the context; the
 * base class does the rest with these. A computed value goes through toCheckedConstant, which
 * scales it, to validateConstant, so the limits are those of scaled constants. Without a
 * successful initialize, getLimits has no tables and reports an error.
 */
#include "kvmior/talsa/cal/constantValidation.h"

#include "kvkiwano/numbers.h"
#include "kvmiorlp/moduleCaps.h"
#include "numbers/attributes.h"
#include "numbers/values.h"

using nKVMEX100::clampedCast;
using nKVMEX100::tTolerantDouble;
using nKVMRXLP100::tCalLimits;
using nKVMRXLP100::tCalRanges;
using nKVVLU100::iValue;

namespace nKVMRX100
{
namespace
{

// These are storage types.
constexpr uint32_t singlePrecision = 1, lastSigned = 4, lastUnsigned = 7;

// Limits of outputs are known by a mode, which follows from the output's maximum in volts or amperes.
constexpr std::pair<double, int32_t> outputModes[] = {{10, 0}, {0.02, 12}, {4.24264068712, 13}};

bool isGain(const tCalibrationContext& context, tStatus2& status)
{
    namespace kinds = values::calibrationConstantKind;
    const auto kind = context.getValue<int32_t>(attributes::calibrationConstantKind, status);
    // Another kind, such as offsetInOutputCodes, is refused and answered with false. Callers then
    // go on with the offset's format, so they have to look at the status before they use a result.
    if (kind != kinds::gain && kind != kinds::offset) report(status, statuses::unknownValue);
    return kind == kinds::gain;
}

// The answer is empty for a key that the context doesn't have.
std::optional<tTolerantDouble> optionalNumber(const tCalibrationContext& context, uint32_t key)
{
    tStatus2 absent;
    const auto number = context.getValue<double>(key, absent);
    return absent.isError() ? std::nullopt : std::optional(tTolerantDouble{number});
}

}

tCalibrationContext constantContext(const tCalibrationContext& base, int32_t kind, tWideView channel, tStatus2& status)
{
    tCalibrationContext context;
    // The base is copied and stays as it is, so one base serves for many constants. A kind or
    // channel that it already has is replaced in the copy.
    context.assign(base, status);
    context.setValue(attributes::calibrationConstantKind, kind, status);
    context.setValue(attributes::physicalChannelName, tCaseInsensitiveWString(channel), status);
    return context;
}

void tBaseCalConstantValidationStrategy::storeConstantAsType(double value, iValue& target, uint32_t storageType,
                                                             tStatus2& status)
{
    if (storageType < singlePrecision || storageType > lastUnsigned) report(status, statuses::unknownValue);
    if (status.isError()) return;
    // Narrowing to float first makes the target hold what single precision can hold: 0.1 becomes
    // about 0.1000000015. Of the other types, 2 to 4 are signed and 5 to 7 unsigned.
    if (storageType == singlePrecision)
        target = double{static_cast<float>(value)};
    else if (storageType <= lastSigned)
        target = clampedCast<int32_t>(value);
    else
        target = static_cast<uint32_t>(clampedCast<int64_t>(value));
}

double tBaseCalConstantValidationStrategy::valueAsDouble(const iValue& value, uint32_t storageType, tStatus2& status)
{
    if (storageType < singlePrecision || storageType > lastUnsigned) report(status, statuses::unknownValue);
    if (storageType == singlePrecision) return static_cast<float>(value.convertTo<double>(status));
    if (storageType <= lastSigned) return value.convertTo<int32_t>(status);
    return value.convertTo<uint32_t>(status);
}

void tBaseCalConstantValidationStrategy::validateConstant(const tCalibrationContext& context, const iValue& value,
                                                          tStatus2& status) const
{
    const tCalLimits* limits = getLimits(context, status);
    const bool gain = isGain(context, status);
    const tTolerantDouble constant{valueAsDouble(value, (gain ? _gain : _offset).storageType, status)};
    // The limits are null after a failure, so they may only be read after this.
    if (status.isError()) return;
    const auto& allowed = gain ? limits->gain : limits->offset;
    if (!(constant >= allowed.lower && constant <= allowed.upper))
        report(status, statuses::calibrationConstantOutOfRange);
}

void tBaseCalConstantValidationStrategy::storeNominalConstant(const tCalibrationContext& context, iValue& target,
                                                              tStatus2& status) const
{
    const tCalLimits* limits = getLimits(context, status);
    const bool gain = isGain(context, status);
    if (status.isError()) return;
    // The nominal value is in the same scaled unit as the limits, so no exponent is applied.
    storeConstantAsType((gain ? limits->gain : limits->offset).nominal, target, (gain ? _gain : _offset).storageType,
                        status);
}

iValue tBaseCalConstantValidationStrategy::toCheckedConstant(const tCalibrationContext& context, double value,
                                                             tStatus2& status) const
{
    const bool gain = isGain(context, status);
    // With an exponent of -9, a gain of 0.000305 becomes 305000. The constant is returned even
    // when its check fails, so only the status tells whether it can be used.
    const double scaled = value * std::pow(10.0, -(gain ? _gain : _offset).exponent);
    iValue constant = gain ? iValue(toConstant<uint32_t>(scaled, status)) : iValue(toConstant<int32_t>(scaled, status));
    validateConstant(context, constant, status);
    return constant;
}

void tAICalConstantValidationStrategy::initialize(const tProductDescriptor& product, tStatus2& status)
{
    const tModuleAICaps* ai = product.aiCaps.module;
    // Where the caller names no range, the product's first one decides the scaling, so the list
    // can't be empty.
    if (!ai || ai->ranges.empty()) report(status, statuses::internalFault);
    if (!status.isError()) initialize(product, ai->ranges[0], status);
}

void tAICalConstantValidationStrategy::initialize(const tProductDescriptor& product, const tKFPXScaledRange& range,
                                                  tStatus2& status)
{
    if (!product.calibrationCaps) report(status, statuses::missingObject);
    if (status.isError()) return;
    _ranges = product.calibrationCaps->ranges;
    // The range itself is the first key. If it has no entry, its limits and unit are used to find
    // one. The exponents of that entry then stay, whatever range a later context names.
    const tCalRanges::tScalingEntry* entry = tCalRanges::findRangeByKey(_ranges, &range, status);
    if (!entry)
        entry = tCalRanges::findBestRange(_ranges, valueToDouble(range.low), valueToDouble(range.high), range.high.unit,
                                          status);
    if (!entry) report(status, statuses::internalFault);
    if (status.isError()) return;
    _gain = {entry->gainExponent, product.calibrationCaps->inputFormat.gainStorageType};
    _offset = {entry->offsetExponent, product.calibrationCaps->inputFormat.offsetStorageType};
}

const tCalLimits* tAICalConstantValidationStrategy::getLimits(const tCalibrationContext& context,
                                                              tStatus2& status) const
{
    if (!_ranges || _ranges->inputLimits.empty()) report(status, statuses::missingObject);
    if (status.isError()) return nullptr;
    const auto high = optionalNumber(context, attributes::aiRangeHigh);
    const auto low = optionalNumber(context, attributes::aiRangeLow);
    // Unless the context has both ends of a range, the first entry is taken. With both, an entry
    // has to match at each end, and a range without such an entry is an error.
    for (const tCalRanges::tInputEntry& entry : _ranges->inputLimits)
        if (!high || !low || (*high == valueToDouble(entry.range.high) && *low == valueToDouble(entry.range.low)))
            return &entry.limits;
    report(status, statuses::unknownValue);
    return nullptr;
}

void tAOCalConstantValidationStrategy::initialize(const tProductDescriptor& product, tStatus2& status)
{
    if (!product.calibrationCaps || !product.calibrationCaps->outputFormat) report(status, statuses::missingObject);
    if (status.isError()) return;
    // The tables may still be null here; getLimits is what reports that.
    _ranges = product.calibrationCaps->ranges;
    const tOutputConstantsFormat& format = *product.calibrationCaps->outputFormat;
    _gain = {format.gainExponent, format.gainStorageType};
    _offset = {format.offsetExponent, format.offsetStorageType};
}

const tCalLimits* tAOCalConstantValidationStrategy::getLimits(const tCalibrationContext& context,
                                                              tStatus2& status) const
{
    if (!_ranges) report(status, statuses::missingObject);
    if (status.isError()) return nullptr;
    const tCalRanges::tOutputEntry* entry = _ranges->outputLimits.empty() ? nullptr : &_ranges->outputLimits[0];
    // Without a maximum the first entry counts, if there is one. A maximum of 0.02 is looked up as
    // mode 12, and one that isn't in outputModes leaves the mode at -1.
    if (const auto maximum = optionalNumber(context, attributes::aoMaximum))
    {
        int32_t mode = -1;
        for (const auto& [itsMaximum, itsMode] : outputModes)
            if (*maximum == itsMaximum) mode = itsMode;
        entry = tCalRanges::findByMode(_ranges, mode, status);
    }
    if (!entry) report(status, statuses::unknownValue);
    return status.isError() ? nullptr : &entry->limits;
}

}
