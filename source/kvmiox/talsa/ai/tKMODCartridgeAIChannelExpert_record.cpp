// The channel's entry in the front-end record, and its checks against the other channels of the module.

#include "kvkiwano/numbers.h"
#include "kvkiwano/statusGuards.h"
#include "kvmiop/tKFPXQ158Enums.h"
#include "kvmiorlp/moduleCaps.h"
#include "kvmiox/expertInterfaces.h"
#include "kvmiox/expertToolbox.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/talsa/ai/tKMODCartridgeAIChannelExpert.h"

using namespace nKVMRX100;

namespace nKVMEX100
{
namespace
{

// Fills in one channel's front-end record and, on the way, checks the channel against the others
// of its module. fillFrontEndRecord is the way in: it settles excitation, terminal and sensor
// settings, then range, filter and thresholds, and copies the outcome into the record. What the
// channels must share is gathered in the tScanlistContext, which each checked channel updates, so
// verifyAgainstScanlist has to run before that context is read for the record. Problems are told
// through the status, and a record may be only partly filled when the status holds an error.
constexpr uint32_t anyBound = 1;
// Passed as it is to have a value limited to the range, and negated, which gives 0, to have a
// value outside it reported instead.
constexpr uint32_t clamped = 1;

// The first channel that comes fixes the value.
template <class T> void agree(std::optional<T>& common, tAttribute<T>& attribute, uint32_t line, tStatus2& status)
{
    // An empty common value falls back to the channel's own, so the first channel can't differ
    // from itself.
    if (common.value_or(attribute.userDesiredValue) != attribute.userDesiredValue)
        reportChannelsDiffer(attribute, tKMODCartridgeAIChannelExpert::sourceFile, line, status);
    common = attribute.userDesiredValue;
}

// The converters are read as two chains, and a short scan can't reach from the start of one to the end of the other.
void verifyChainedConverters(const tScanlistContext& module, tStatus2& status)
{
    // Scans of fewer than three or more than five channels pass unchecked.
    if (module.scanlist.size() < 3 || module.scanlist.size() > 5) return;
    int32_t lowCount = 0, highestLow = 0;
    std::optional<int32_t> lowestOther;
    tVector<tCaseInsensitiveWString> names;
    for (const auto& channel : module.scanlist)
    {
        const tAITerminalSubExpert& terminal = channel->getTerminalSubExpert();
        const int32_t index = terminal.getChannelCaps().index;
        // Indices from 8 up move down by 8, so 16 becomes 8 and 21 becomes 13, while 0 to 7 stay
        // as they are.
        const int32_t number = index > 7 ? index - 8 : index;
        names.append(terminal.getChannelName());
        if (number < 4)
        {
            ++lowCount;
            highestLow = std::max(highestLow, number);
        }
        else
            lowestOther = std::min(lowestOther.value_or(number), number);
    }
    // The names are appended without a check on each, so a failed allocation is picked up here,
    // before they go into a report.
    checkAllocation(names, status);
    // Takes at least two low channels and one other. Indices 0, 1 and 21 give the numbers 0, 1 and
    // 13, and since 1 + 12 <= 13 the scan is reported. With 20 in place of 21 the last number is
    // 12, and the scan passes.
    if (lowCount > 1 && lowestOther && highestLow + 12 <= *lowestOther)
        report(status, statuses::scanListNotPossible, tKMODCartridgeAIChannelExpert::sourceFile, 1087)
            .items(reportItem::physicalChannelNames, names)
            .item(reportItem::explanation, u"Q160scanlist");
}

}

// Later steps read what earlier ones settle, so their order is part of the method. A new step that
// depends on the coerced excitation or the shared values belongs after the calls that settle them.
void tKMODCartridgeAIChannelExpert::fillFrontEndRecord(tScanlistContext& module, tFrontEndChannel& record,
                                                       tPowerOutput& power, double sampleRate, tStatus2& status)
{
    if (status.isError()) return;
    const tChannelNameStatusAppender named(_name, status);
    const tMeasurement measured = measurement(status);
    // Excitation, wiring and sensor decide which ranges are left, so they are settled before the range.
    if (_ai->excitation) _excitation.coerceExcitation(measured, status);
    // Has to come before fillSensorSettings and the module-wide fields below, which read the
    // excitation, the switch and the option from the context.
    verifyAgainstScanlist(module, status);
    _terminal.coerceTerminalConfiguration(status);
    if (_context->product->powerCaps) _power.computePowerSettings(power, status);
    fillSensorSettings(measured, module, record, status);

    // The range is null when the computation failed, and the record then keeps the one it had.
    if (const tKFPXScaledRange* range = computeRangeAndScaling(status).range) record.range = *range;
    const tScanlistCodes codes = _terminal.getScanlistChannelCodes(status);
    record.physicalChannel = codes.physicalChannel;
    record.terminalCode = codes.terminalCode;
    // The channel's copy and the record's come from the same call, so the two can't differ.
    record.filter = _filterSettings = _filter.coerceFilter(sampleRate, status);
    record.filterEnabled = _filter.enable.getValue(status);
    // Set before fillThresholds, which reads this field to decide whether the two codes must be in
    // order.
    record.thresholdErrorsReported = _thresholdErrorsReported.userDesiredValue;
    // Without comparator bits there is no step to coerce a threshold to, so the threshold codes
    // and the channel option stay untouched.
    if (_ai->thresholdBits != 0) fillThresholds(record, status);

    record.measurementType = static_cast<int32_t>(measured.typeIndex);
    fillCalibrationWords(record, status);
    if (_ai->accessoryPerChannel) checkAccessoryRules(measured, status);
    // Still empty when only internal channels have been checked, since those skip the agreement on
    // this switch. The record then gets 0.
    record.leadOffsetSwitch = module.leadOffsetSwitch.value_or(0);
    record.moduleOption = module.moduleOption.value_or(0);
    record.excitationKind = static_cast<int32_t>(module.excitation->kind);
    record.excitation = module.excitation->value;
    record.excitationIdleBehavior = _excitation.idleBehavior.getValue(status);

    offerColdJunctionConstants(status);
    _map.markAllAttributes(status);
}

// Has the channel agree with those before it. One that only serves others needn't.
void tKMODCartridgeAIChannelExpert::verifyAgainstScanlist(tScanlistContext& module, tStatus2& status)
{
    // A channel that leaves here doesn't clear isFirst, so the flag stands for the first channel
    // that is checked, not the first in the list.
    if (_takesPartInChecks->getValue(status) == 0 || status.isError()) return;
    _filter.verifyModuleFilter(module.isFirst, module.filter, status);
    _autoZero.verifyModuleAutoZeroMode(module.isFirst, module.autoZeroMode, status);
    agree(module.timingMode, _timingMode, 952, status);
    agree(module.timingModeIndex, _timingModeIndex, 957, status);
    // setADCDataWidthAttribute sets the switch of an internal channel to 0, so comparing it with
    // what the user chose for the others could raise a false conflict.
    if (!_terminal.isInternal()) agree(module.leadOffsetSwitch, _leadOffsetSwitch, 974, status);
    agree(module.moduleOption, _moduleOption, 985, status);
    _excitation.verifyModuleExcitation(module.isFirst, module.excitation, status);

    if (_ai->universal && _terminal.measuresColdJunction()) verifyColdJunctionUse(module, status);
    // One look at the scanlist covers the whole module, so only the first checked channel takes
    // it.
    if (_ai->chainedConverters && module.isFirst) verifyChainedConverters(module, status);
    _terminal.getOrVerifyInputSource(module.isFirst, module.inputSource, status);
    // Cleared last, because the calls above are given the flag and all have to see the same value.
    module.isFirst = false;
}

// A converter reads its cold-junction sensor only while it measures a thermocouple.
void tKMODCartridgeAIChannelExpert::verifyColdJunctionUse(const tScanlistContext& module, tStatus2& status) const
{
    // Sensors are numbered on from firstColdJunctionIndex in the order of the inputs, so the
    // difference is the index of the input that the sensor belongs to: the third sensor goes with
    // input 2.
    const int32_t input = _terminal.getChannelCaps().index - firstColdJunctionIndex;
    // If that input isn't in the scanlist, nothing matches and nothing is reported.
    for (const auto& other : module.scanlist)
        if (other->_terminal.getChannelCaps().index == input &&
            other->getMeasurementTypeIndex(status) != usagePosition::thermocouple)
            report(status, statuses::coldJunctionChannelConflict, sourceFile, 1022)
                .item(reportItem::channelName, other->_name)
                .valueOf(reportItem::enumeratedAttribute, attributes::aiUsageType,
                         other->_terminal.usageType.userDesiredValue)
                .newline()
                .item(reportItem::secondChannelName, _name);
}

void tKMODCartridgeAIChannelExpert::fillSensorSettings(const tMeasurement& measured, const tScanlistContext& module,
                                                       tFrontEndChannel& record, tStatus2& status)
{
    const bool isBridge = _ai->bridge && measured.kind == measurementClass::bridge;
    // A bridge is recorded as not AC-coupled without a call to verifyCoupling; its coupling
    // attribute goes to coordinateBridgeInput instead.
    record.acCoupled = !isBridge && _coupling.verifyCoupling(*_ai, *module.excitation, status);
    record.autoZeroCode = computeAutoZeroModeCode(status);
    if (isBridge) _bridge.coordinateBridgeInput(*_ai, _terminal.inputSource, _coupling.coupling, record, status);
    // The capability is tested first because it is dereferenced in the call. For any other
    // measurement the record keeps the resistance configuration it had.
    if (_ai->resistance && measured.kind == measurementClass::resistance)
        record.resistanceConfiguration =
            _resistance.coerceResistanceConfiguration(*_ai->resistance, measured.typeIndex, status);
    if (measured.typeIndex == usagePosition::current && (_ai->accessoryPerChannel || !hasOwnShunt(*measured.caps)))
        followShuntLocation(status);
}

// The user's setting may have gone to a link further down.
void tKMODCartridgeAIChannelExpert::followShuntLocation(tStatus2& status)
{
    // The lookup goes by name and may answer with another expert than this one, namely the last in
    // the chain of this channel.
    iChannelExpert* lowest = _channels->getChannelExpert(_name, status);
    if (!lowest) report(status, statuses::missingObject, sourceFile, 2086);
    if (status.isError()) return;

    const tEnumAttribute* location = optionalAttribute<int32_t>(*lowest, attributes::currentShuntLocation, status);
    // When the attribute found is this channel's own, nothing further down has taken the setting,
    // and there is nothing to copy.
    if (!location)
        report(status, statuses::missingObject, sourceFile, 1325);
    else if (location != &_current.shuntLocation)
        _current.shuntLocation.set(attributeState::setByExpert, location->userDesiredValue, status);
}

// Turns both thresholds into comparator codes, and checks the order of the codes rather than that
// of the values the user gave.
void tKMODCartridgeAIChannelExpert::fillThresholds(tFrontEndChannel& record, tStatus2& status)
{
    // These limits serve only the out-of-range report of computeThresholdCode. They are taken
    // through the scale so that they stand in the same units as the threshold reported with them.
    tLimits range{_interval.minimum.getValue(status), _interval.maximum.getValue(status)};
    if (iChannelExpertScaler* scale = _childScaler(status))
    {
        bool inverted = false;
        constexpr uint32_t toUser = scalingDirection::scaleToChild;
        range = {scale->computeScaling(range.low, boundKind::low, toUser, clamped, inverted, status),
                 scale->computeScaling(range.high, boundKind::high, toUser, clamped, inverted, status)};
    }

    record.lowerThresholdCode = computeThresholdCode(_lowerThreshold, range, status);
    record.upperThresholdCode = computeThresholdCode(_upperThreshold, range, status);
    // Two thresholds less than a step apart can meet in one code, and equal codes are refused too.
    // When threshold errors aren't to be reported, any order goes through.
    if (record.thresholdErrorsReported != 0 && record.upperThresholdCode <= record.lowerThresholdCode)
        report(status, statuses::minimumNotBelowMaximum, sourceFile, 1465)
            .attributeWithValue(_lowerThreshold.getID(), _lowerThreshold.currentValue)
            .attributeWithValue(_upperThreshold.getID(), _upperThreshold.currentValue);
    record.channelOption = _channelOption.userDesiredValue;
}

// A comparator has fewer bits than the converter, and no sign. The threshold is coerced up to its next step.
uint32_t tKMODCartridgeAIChannelExpert::computeThresholdCode(tDoubleAttribute& threshold, const tLimits& channelRange,
                                                             tStatus2& status)
{
    iChannelExpertScaler* scale = _childScaler(status);
    const double excitation = _excitation.scale().coerced;
    bool inverted = false;
    double value = threshold.userDesiredValue;
    // Only a value that comes through a scale is divided by the excitation. The same condition
    // multiplies it back further down, so the two places must change together.
    if (scale)
        value = scale->computeScaling(value, anyBound, scalingDirection::unscaleFromChild, clamped, inverted, status) /
                excitation;
    if (status.isError()) return 0;

    // A status of its own lets the out-of-range error be told from the others. That one is dropped
    // when threshold errors aren't wanted, and otherwise replaced by a report with the user's own
    // value and range.
    tStatus2 scaling;
    double raw = scaleInverse(value, anyBound, !clamped, inverted, scaling);
    if (scaling.code() != statuses::valueOutOfRange)
        status.merge(scaling);
    else if (_thresholdErrorsReported.userDesiredValue != 0)
        report(status, statuses::valueOutOfRange, sourceFile, 1152)
            .attribute(reportItem::firstAttributeID, threshold.getID())
            .item(reportItem::requestedValue, threshold.userDesiredValue)
            .item(reportItem::rangeLow, channelRange.low)
            .item(reportItem::rangeHigh, channelRange.high);

    const int bits = static_cast<int>(_ai->thresholdBits);
    // The size of a comparator step in raw codes, with one bit taken off for the sign. A
    // resolution of 16 and 8 threshold bits give 2^(16 - 8 - 1) = 128.
    const double step = std::ldexp(1.0, static_cast<int>(_ai->resolution) - bits - 1);
    // With a step of 128, a raw value of 1000 is about 7.8 steps. It is rounded up to 8 steps,
    // which is 1024.
    raw = std::ceil(raw / step) * step;
    // The coerced step is turned back into a value so that the attribute shows the threshold in
    // force. It is clamped because rounding up may have passed the end of the range.
    value = scaleForward(raw, anyBound, clamped, inverted, status);
    if (scale)
        value = scale->computeScaling(value * excitation, anyBound, scalingDirection::scaleToChild, clamped, inverted,
                                      status);
    threshold.setValueIfChanged(value, status);
    // Rounding up can reach one step more than the bits hold: 32767 becomes 32768, which is 256
    // steps of 128, and the code is limited to 2^8 - 1 = 255.
    return floorToInteger(std::min(roundToNearestUInt32(raw) / step, std::ldexp(1.0, bits) - 1));
}

// Some front ends correct the samples themselves, and get the constants with the record.
void tKMODCartridgeAIChannelExpert::fillCalibrationWords(tFrontEndChannel& record, tStatus2& status)
{
    const tCalibrationCaps* caps = _context->product->calibrationCaps;
    // A product without a setup word, or with the marker for none, gets no calibration words in
    // its record.
    if (!caps || caps->retrieverSetupWord == 0 || caps->retrieverSetupWord == specialValue::none) return;

    tVector<uint64_t> words;
    if (auto* retriever = castTo<iHardwareCalibrationDataRetriever>(_retriever, status))
        retriever->getHardwareCalibrationData(*this, words, status);
    // The record takes 32-bit words, so only the lower half of each value is kept.
    for (const uint64_t word : words) record.calibrationWords.append(static_cast<uint32_t>(word));
    checkAllocation(record.calibrationWords, status);
}

// An accessory may allow only one completion of the bridge, and only one excitation.
void tKMODCartridgeAIChannelExpert::checkAccessoryRules(const tMeasurement& measured, tStatus2& status)
{
    // 0 stands for no accessory and is let through. Any other number has to lie between the two
    // ends, both included.
    if (_accessory != 0 && (_accessory < accessory::q228L || _accessory > accessory::q233F))
        report(status, statuses::unknownAccessory, sourceFile, 1757);

    // The shunt code is passed on only for a current. Otherwise it is 0, so a shunt setting that
    // doesn't apply has no part in the check.
    const tKFPXQ158Enums::tChannelConfiguration configuration{
        .usageType = _terminal.usageType.userDesiredValue,
        .bridgeCode = _bridge.getBridgeConfigurationCode(),
        .bridgeResistance = _bridge.completionResistance.getValue(status),
        .excitation = _excitation.value.getValue(status),
        .shuntCode = measured.typeIndex == usagePosition::current ? _current.getShuntCode() : 0};
    const auto required = tKFPXQ158Enums::checkChannelConfiguration(_name, _accessory, configuration, status);
    const tWideView accessoryName = tKFPXQ158Enums::getModeName(_accessory, status);

    const auto require = [&](const tDoubleAttribute& attribute, std::optional<double> value, uint32_t line) {
        if (!value) return;
        report(status, statuses::notAllowedWithAccessory, sourceFile, line)
            .discreteRangeError(attribute.getID(), attribute.currentValue, std::array{*value})
            .item(reportItem::channelName, _name)
            .item(reportItem::accessoryName, accessoryName);
    };
    require(_bridge.completionResistance, required.bridgeResistance, 1738);
    require(_excitation.value, required.excitation, 1750);
}

// The constants of a cold-junction sensor are in the module, and are read when somebody asks for them.
void tKMODCartridgeAIChannelExpert::offerColdJunctionConstants(tStatus2& status)
{
    const uint32_t count = coldJunctionConstantCount();
    // The reader is made once. The attribute keeps a pointer to it, and a second emplace would
    // destroy the object that is pointed to.
    if (count == 0 || _coldJunctionReader || status.isError()) return;
    _coldJunctionConstants.retrieval =
        &_coldJunctionReader.emplace(*_channels, _frontEndID, static_cast<uint16_t>(_context->slotIndex), count);
}

}
