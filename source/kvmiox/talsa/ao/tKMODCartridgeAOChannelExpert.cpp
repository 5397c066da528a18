/*
 * Runs one analog output of a module, from its attributes to the expression that makes codes of
 * values. setUp ties the channel to its module and its parent. analyzeOutputRange then has
 * tAOOutputRange choose the range, and both getDACSettings and buildOutputScaling read that
 * choice, so they have to come after it. buildOutputScaling links limit check, calibration and the
 * parent's expression into the chain that getOutputExpression hands out. Attributes that the
 * channel doesn't have itself are looked up in the parent.
 */
#include "kvmiox/talsa/ao/tKMODCartridgeAOChannelExpert.h"

#include "kvkiwano/numbers.h"
#include "kvkiwano/statusGuards.h"
#include "kvmior/records/resourceNames.h"
#include "kvmiox/expertInterfaces.h"
#include "kvmiox/initializerFor/productCapabilityTable.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/talsa/ao/aoAttributeHashes.h"
#include "kvmiox/talsa/ao/moduleInterfaces.h"

using namespace nKVMRX100;
using nKVEXS200::iOutputProviderExpert;

namespace nKVMEX100
{
namespace
{

// Makes the class known under this name, so a channel can exist without setUp having run. That is
// why several methods test _context or _parent first.
const tRegistration<tKMODCartridgeAOChannelExpert> registration{"nKVMEX100::tKMODCartridgeAOChannelExpert"};

// How a module tells the highest value that it reaches: as the user's limit, or as that of its last code.
namespace coercedLimitMode
{
constexpr uint32_t asRequested = 0;
constexpr uint32_t belowFullScale = 1;
}

// Codes of 24 bits travel in 32-bit samples. Another resolution is reported as a fault but still
// gets a 32-bit format, so the caller has to look at the status.
uint32_t sampleFormatOf(uint32_t resolution, bool isBipolar, tStatus2& status)
{
    if (resolution == 16) return isBipolar ? rawSampleFormat::signed16 : rawSampleFormat::unsigned16;
    if (resolution != 24) report(status, statuses::internalFault);
    return isBipolar ? rawSampleFormat::signed32 : rawSampleFormat::unsigned32;
}

// Some modules need to know whether they are updated fast.
int32_t rateClassOf(const tRateClasses& classes, bool isStreamed, double updateRate)
{
    constexpr int32_t only = 1, fast = 2, slow = 3;
    // A rate equal to the threshold already counts as fast. An output that isn't streamed is slow
    // at any rate.
    return classes.mode == 0 ? only : isStreamed && updateRate >= classes.rateThreshold ? fast : slow;
}

}

// Follows _context without a test, so it may be called only after setUp has stored it.
const tModuleAOCaps& tKMODCartridgeAOChannelExpert::caps() const
{
    return *_context->product->aoCaps.module;
}

// A failure before the context is stored leaves _context null, and the channel then behaves like
// one that belongs to no module.
void tKMODCartridgeAOChannelExpert::setUp(const tExpertContext& context, iChannelExpert* parent,
                                          const tCaseInsensitiveWString& name, tWideView physicalName, uint32_t index,
                                          iCalibrationDataRetriever& retriever, uint32_t dacSettingsID,
                                          tStatus2& status)
{
    initialize(name, *context.task, parent, status);
    if (!parent) report(status, statuses::wrongInterface);
    if (status.isError()) return;
    _context = &context;
    _retriever = &retriever;
    _index = index;
    // caps() reads the context, so this can't move above the line that stores it.
    _range.initialize(caps());

    // The map has to be initialized and filled before the product's installer gets it.
    addAttributes(status);
    runProductInstaller(tableColumn::aoChannel, *context.product, _map, status);
    // A context named Mod1 and an output named ao0 give Mod1/ao0.
    _physicalName.setAllValues(tCaseInsensitiveWString::joined({context.name, u"/", physicalName}), status);
    _coefficients.setAllValues({}, status);
    _dacSettings.resource.assign(context.device, resourceNames::aoDAC, static_cast<int32_t>(index), status);
    // These two are set on the parent, not in this channel's own map.
    setByExpert<uint32_t>(*parent, attributes::dacSettingsID, dacSettingsID, status);
    setByExpert<uint32_t>(*parent, attributes::aoHasIdleOutput, caps().idleOutput, status);
}

void tKMODCartridgeAOChannelExpert::addAttributes(tStatus2& status)
{
    _map.initialize(_task, hashes::tKMODCartridgeAOChannelExpertAttributeHash{}, status);
    _map.addAttributes(_range.attributeList(), status);
    _map.addAttributes(listOf(&_channelFlag, &_terminalConfiguration, &_usageType, &_voltageUnits, &_currentUnits,
                              &_setting6192, &_setting304, &_coefficients, &_resolutionType, &_resolution,
                              &_physicalName),
                       status);
    // On a module without idle output these stay out of the map, so a query for them goes on to
    // the parent.
    if (caps().idleOutput) _map.addAttributes(listOf(&_idleOutput, &_pulseWidth, &_pulseWidthUnits), status);
}

iAttribute* tKMODCartridgeAOChannelExpert::queryChannelAttributePtr(uint32_t id, tStatus2& status)
{
    // One that was created by name belongs to no module.
    if (status.isError() || !_context) return nullptr;
    using namespace attributes;
    // With fewer than two internal offsets there is nothing to choose, so the module's own offset
    // attributes are passed over and the parent is asked instead.
    const bool isOfOffset = id == aoOffsetSource || id == aoExternalOffsetTerminal || id == aoOffsetValue;
    iAttribute* own = isOfOffset && caps().offsets.size() < 2 ? nullptr : _map.getAttributePtr(id, status);
    return own ? own : _parent->queryChannelAttributePtr(id, status);
}

void tKMODCartridgeAOChannelExpert::exportChannelAttributes(iObjectWriter& out, tStatus2& status)
{
    // Only what the user has asked for is written, not the values that were chosen or coerced.
    _map.exportUserDesiredValues(out, status);
    if (_parent) _parent->exportChannelAttributes(out, status);
}

// With an error in the status, the answer is left to the base class.
tObject* tKMODCartridgeAOChannelExpert::_queryOwnInterface(const tClass& wanted, tStatus2& status)
{
    const bool isOwn = !status.isError() && wanted == staticGetClass<iOutputProviderExpert>();
    return isOwn ? this : tScalingChannelExpert::_queryOwnInterface(wanted, status);
}

void tKMODCartridgeAOChannelExpert::analyzeOutputRange(tStatus2& status)
{
    if (!_context) report(status, statuses::missingObject);
    if (status.isError()) return;
    const tChannelNameStatusAppender named(_name, status);
    // The channel finds its calibration by this name, so users can't change it.
    if (_physicalName.isSetByUser())
        report(status, statuses::attributeNotSupported).attribute(reportItem::attributeID, _physicalName.getID());
    // Comes before the early return, so the resolution is set even when the range is already
    // verified.
    _resolution.setValueIfChanged(caps().resolution, status);
    // The voltage units aren't in the range's own list, so they are tested here and marked below
    // separately. Leaving them out of either place would break the match between the two.
    if (areAllVerified(_range.attributeList()) && _voltageUnits.verified) return;
    _range.choose(*_context, *this, _index, status);
    markVerified(_range.attributeList(), status);
    markVerified(listOf(&_voltageUnits), status);
}

// Chooses the range first if need be, so the scaling methods don't depend on an earlier call. A
// span of -10 to 10 at 16 bits gives 20 / 65536, about 0.000305.
double tKMODCartridgeAOChannelExpert::weightOfOneCode(tStatus2& status)
{
    analyzeOutputRange(status);
    // The 1 keeps scaleInverse from dividing by zero. On an error both scaling methods thus return
    // their input unchanged.
    if (status.isError()) return 1;
    const tLimits span = _range.dacSpan(status);
    return (span.high - span.low) / std::exp2(caps().resolution);
}

double tKMODCartridgeAOChannelExpert::scaleForward(double code, uint32_t, uint32_t, bool&, tStatus2& status)
{
    return code * weightOfOneCode(status);
}

double tKMODCartridgeAOChannelExpert::scaleInverse(double value, uint32_t, uint32_t, bool&, tStatus2& status)
{
    return value / weightOfOneCode(status);
}

// Fills the one record that the channel owns and returns a reference to it, so a later call
// overwrites what an earlier one returned. On an error at entry the record comes back as it was.
auto tKMODCartridgeAOChannelExpert::getDACSettings(double updateRate, int32_t syncRole, tStatus2& status)
    -> const tDACSettings&
{
    if (status.isError()) return _dacSettings;
    const int32_t routeMode = valueOfAttribute<int32_t>(*_parent, attributes::aoRouteMode, status);
    _dacSettings.address = outputAddress(_context->slotIndex, _index);
    _dacSettings.timingMode = routeMode;
    _dacSettings.bipolar = _range.isBipolar();
    _dacSettings.channelFlag = _channelFlag.getValue(status) != 0;
    _dacSettings.referenceCode = _range.reference.code();
    _dacSettings.offsetCode = _range.offset.code();
    // Modules without rate classes leave this field of the record untouched.
    if (const tRateClasses* classes = caps().rateClasses)
        _dacSettings.rateClass = rateClassOf(*classes, routeMode == int32_t{outputRouteMode::streamed}, updateRate);
    // An earlier call may have forced the idle output off. Going back to the user's wish first
    // keeps that from lasting once the channel has no sync role any more.
    returnToWish(_idleOutput, status);
    if (caps().idleOutput && syncRole != values::syncRole::none) requireIdleOutputOff(status);
    return _dacSettings;
}

// In a task over several devices, outputs have to be off while it doesn't run.
void tKMODCartridgeAOChannelExpert::requireIdleOutputOff(tStatus2& status)
{
    const uint32_t id = _idleOutput.getID();
    // Only an explicit wish for something else is refused. A user who has set nothing gets off
    // without a report.
    if (_idleOutput.isSetByUser() && _idleOutput.userDesiredValue != values::idleOutputBehavior::off)
        report(status, statuses::valueOutOfRange)
            .attribute(reportItem::firstAttributeID, id)
            .valueOf(reportItem::requestedValue, id, _idleOutput.userDesiredValue)
            .valueOf(reportItem::allowedValues, id, values::idleOutputBehavior::off)
            .item(reportItem::physicalChannelName, _physicalName.currentValue);
    _idleOutput.setValueIfChanged(values::idleOutputBehavior::off, status);
}

// The top of the converter's span is one code beyond its last.
double tKMODCartridgeAOChannelExpert::highestReachedValue(double fullScale, tStatus2& status) const
{
    const double maximum = _range.outputLimits(status).high, top = _range.dacSpan(status).high;
    // For a bipolar converter of 16 bits, fullScale is 32768, so a top of 10 becomes about 9.9997.
    const double oneCodeLess = 1 - 1 / fullScale;
    // The smaller of the two counts, so a maximum of 5 on a range up to 10 stays 5.
    if (_range.reference.isExternal() || caps().coercedLimitMode == coercedLimitMode::belowFullScale)
        return std::min(maximum, top * oneCodeLess);
    if (caps().coercedLimitMode != coercedLimitMode::asRequested) report(status, statuses::unknownValue);
    // With an external offset, the maximum is lowered only if it reaches the top of the span.
    // Below that, its code exists anyway.
    return _range.offset.isExternal() && tTolerantDouble{maximum} >= top ? maximum * oneCodeLess : maximum;
}

// Needs a range from analyzeOutputRange, as its limits can't be read before.
void tKMODCartridgeAOChannelExpert::buildOutputScaling(tStatus2& status)
{
    if (status.isError()) return;
    const tChannelNameStatusAppender named(_name, status);
    const tLimits limits = _range.outputLimits(status);
    const bool isBipolar = _range.isBipolar();
    const uint32_t format = sampleFormatOf(caps().resolution, isBipolar, status);
    // The number of codes from zero to the top: at 16 bits 32768 with signed codes and 65536 with
    // unsigned ones.
    const double fullScale = std::exp2(caps().resolution) / (isBipolar ? 2 : 1);
    const double highest = highestReachedValue(fullScale, status);
    setByExpert<int32_t>(*_parent, attributes::aoRawSampleFormat, static_cast<int32_t>(format), status);

    tVector<double> coefficients;
    _retriever->getScalingCoefficients(coefficients, *this, status);
    // The first two coefficients are read below as offset and slope, so a shorter list is a fault.
    if (checkAllocation(coefficients, status) && coefficients.size() < 2) report(status, statuses::internalFault);
    // The search starts at the parent because this channel offers the same interface and would
    // otherwise find itself.
    auto* scan = castTo<iOutputProviderExpert>(
        _parent->queryChannelExpertInterfaceChainToParent(staticGetClass<iOutputProviderExpert>(), status), status);
    // Has to stand before the lines below, which use both the parent's interface and the
    // coefficients without a test.
    if (status.isError()) return;

    bool changed = false;
    _calibration.output = scan->getOutputExpression(changed, status);
    _calibration.offset = coefficients[0];
    _calibration.slope = coefficients[1];
    // A converter of 24 bits would take the next code for its lowest.
    _calibration.results = {isBipolar ? -fullScale : 0, fullScale - 1};
    // Also puts the coefficients where they can be read as an attribute of the channel.
    _coefficients.set(attributeState::setByExpert, coefficients, status);
    // The expressions form a chain: first the check of the limits, then the calibration, last the place in a scan.
    _limitCheck.output = &_calibration;
    // The two pairs share their low end. They differ at most at the high one, where the second has
    // the highest value that a code exists for.
    _limitCheck.limits = {limits.low, limits.high};
    _limitCheck.coercedLimits = {limits.low, highest};
}

// Hands out a pointer to a member, so the channel has to outlive its use. The links inside are
// those of the last buildOutputScaling, which therefore has to run first.
const nKVEXS200::iOutputExpression* tKMODCartridgeAOChannelExpert::getOutputExpression(bool& changed, tStatus2& status)
{
    if (status.isError()) return nullptr;
    changed = true;
    return &_limitCheck;
}

}
