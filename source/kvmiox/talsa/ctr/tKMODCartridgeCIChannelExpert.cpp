/*
 * Answers for one counter channel from attribute lookup to the expression that reads its samples.
 * setUp has to succeed first, because the context it stores last is what the lookups go by. A
 * lookup tries the wiring, the channel's own attributes and the parent before it makes a
 * measurement expert for the current usage. Compiling then fills the counter's block from the
 * measurement and the filter. After that updateInputExpression picks the expression that
 * getInputExpression hands out, which points into this object or its measurement.
 */
#include "kvmiox/talsa/ctr/tKMODCartridgeCIChannelExpert.h"

#include "kvaqxfu/physicalChannels.h"
#include "kvkiwano/statusGuards.h"
#include "kvmiorlp/moduleCaps.h"
#include "kvmiox/ctr/counterAttributeHashes.h"
#include "kvmiox/initializerFor/productCapabilityTable.h"
#include "kvmiox/settingReports.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/terminalNames.h"
#include "numbers/values.h"

using namespace nKVEXS200;
namespace id = attributes;
namespace usage = values::usageTypeCI;

namespace nKVMEX100
{
namespace
{

const tRegistration<tKMODCartridgeCIChannelExpert> registration{"nKVMEX100::tKMODCartridgeCIChannelExpert"};

// The attributes to name to a user who asks for the shared threshold where each input has its own.
constexpr std::pair<int32_t, uint32_t> thresholdsOfInputs[] = {
    {usage::countEdges, id::countInputFirstThreshold}, {usage::countEdges, id::countDirectionFirstThreshold},
    {usage::countEdges, id::countPauseFirstThreshold}, {usage::countEdges, id::countResetFirstThreshold},
    {usage::frequency, id::frequencyFirstThreshold},   {usage::period, id::periodFirstThreshold}};

}

// The channel list is null if setUp did not get that far, and the name is empty if status reports
// were never switched on. In both cases there is nothing to let go of. A destructor has no caller
// to tell, so errors end in a local status.
tKMODCartridgeCIChannelExpert::~tKMODCartridgeCIChannelExpert()
{
    const tCaseInsensitiveWString& name = _statusChannelName.currentValue;
    tStatus2 dropped;
    if (_channels && !name.empty() && _channels->hasChannel(name, dropped))
        _channels->removeChannel(name, _name, dropped);
}

// Ties the channel to its task, parent and counter, and fills the attribute map. A failure leaves
// _context null, which makes later lookups return null.
void tKMODCartridgeCIChannelExpert::setUp(const tExpertContext& context, const tCaseInsensitiveWString& name,
                                          const nKVEXL200::tPhysicalChannelConfiguration& physical, uint32_t counter,
                                          iChannelExpert* parent, tStatus2& status)
{
    if (!parent) report(status, statuses::internalFault);
    initialize(name, *context.task, parent, status);
    _channels = castTo<nKVEXL200::iChannelTaskFacade>(context.task, status);
    _physicalName = physical.names.front();
    if (!checkAllocation(_physicalName, status)) return;
    _counter = counter;

    _attributes.initialize(context.task, hashes::tKMODCartridgeCIChannelExpertAttributeHash{}, status);
    _attributes.addAttributes(_filter.attributeList(), status);
    _attributes.addAttributes(listOf(&_qualifiedName, &_usage, &_shared.lowerLimit, &_shared.upperLimit,
                                     &_shared.timeout, &_shared.statusReporting, &_shared.statusMask, &_timebaseRate,
                                     &_statusChannelName, &sharedThreshold, &_filterWidth, &_filterWidthUnits),
                              status);
    // Only an endpoint has a qualified name: device "mod1" and channel "ctr0" give "mod1/ctr0".
    // analyzeChannel refuses the attribute if the user has set it.
    _qualifiedName.setAllValues(
        physical.isEndpoint() ? tCaseInsensitiveWString::joined({physical.endpointDevice, u"/", _physicalName}) : u"",
        status);
    // From here on a change of this attribute calls attributeChanged, which adds the status
    // channel to the task.
    _shared.statusReporting.observer = this;

    if (!findCIChannelCaps(*context.product->channelCaps, _physicalName, status))
        report(status, statuses::physicalChannelNotFound,
               "source\\kvmiox\\talsa\\ctr\\tKMODCartridgeCITerminalSubExpert", 201)
            .item(reportItem::deviceGUID, physical.endpointDevice)
            .item(reportItem::physicalChannelName, _physicalName);
    runProductInstaller(tableColumn::ciChannel, *context.product, _attributes, status);
    // Has to stay the last step: a context that is not null tells the other methods that the setup
    // went through.
    if (!status.isError()) _context = &context;
}

// Goes by the physical name that setUp stored, so the answer is of use only after setUp.
bool tKMODCartridgeCIChannelExpert::isStatusChannel() const
{
    return _physicalName == internalChannelNames::counterStatus;
}

tObject* tKMODCartridgeCIChannelExpert::_queryOwnInterface(const tClass& wanted, tStatus2&)
{
    const bool isOwn =
        wanted == staticGetClass<iInputProviderExpert>() || wanted == staticGetClass<iInputProviderExpert2>();
    return isOwn ? this : nullptr;
}

// Returns the expert for the usage the user wants now, and makes it if there is none or if the
// usage has changed. When the user goes from counting edges to frequency, the next call replaces
// the expert. The status channel gets null without an error, so callers that need a measurement
// have to report that themselves. If making it fails, the pointer stays null and a later call
// tries again.
tKMODCounterBaseMeasurementExpert* tKMODCartridgeCIChannelExpert::measurement(tStatus2& status)
{
    const int32_t wanted = _usage.userDesiredValue;
    if (!status.isError() && !isStatusChannel() && (!_measurement || _measuredUsage != wanted))
    {
        // Both come from the earlier measurement.
        _expression = nullptr;
        // The expression may point into the old measurement, and the wiring was configured with
        // the terminal of that measurement. Neither may outlive it.
        _wiring.reset();
        _measurement = tKMODCounterBaseMeasurementExpert::create(wanted, *_context, _counter, _shared, status);
        _measuredUsage = wanted;
    }
    return status.isError() ? nullptr : _measurement.get();
}

// A question about a named channel is passed up to the parent, and this channel's own attributes
// are not searched.
iAttribute* tKMODCartridgeCIChannelExpert::queryChannelAttributePtr(uint32_t attributeID,
                                                                    const tCaseInsensitiveWString& channel,
                                                                    tStatus2& status)
{
    return _parent && !status.isError() ? _parent->queryChannelAttributePtr(attributeID, channel, status) : nullptr;
}

// Asks one source after another until one of them knows the attribute. The result is null on any
// error, even if something was found.
iAttribute* tKMODCartridgeCIChannelExpert::queryChannelAttributePtr(uint32_t attributeID, tStatus2& status)
{
    if (status.isError() || !_context) return nullptr;
    // Comes first because the map does hold the shared threshold and the timeout, and would hand
    // them out for measurements and modules that do not serve them.
    refuseWhatIsNotServed(attributeID, status);
    iAttribute* found =
        tCIWiringSubExpert::isOfWiring(attributeID) ? findWiringAttribute(attributeID, status) : nullptr;
    if (!found) found = _attributes.getAttributePtr(attributeID, status);
    // The parent is asked before the measurement, so that an attribute it knows does not cause a
    // measurement expert to be made.
    if (!found && !status.isError()) found = _parent->queryChannelAttributePtr(attributeID, status);
    if (!found && measurement(status)) found = _measurement->getAttributePtr(attributeID, status);
    return status.isError() ? nullptr : found;
}

// Reports an error for an attribute that is not served and does nothing for others. The usage is
// read afresh at each call, so the answer follows the user's latest choice.
void tKMODCartridgeCIChannelExpert::refuseWhatIsNotServed(uint32_t attributeID, tStatus2& status) const
{
    const int32_t kind = _usage.userDesiredValue;
    const bool neverTimesOut =
        kind == usage::countEdges || kind == usage::angularPosition || kind == usage::linearPosition;
    if (neverTimesOut && (attributeID == id::counterStatusReporting || attributeID == id::counterStatusMask ||
                          attributeID == id::measurementTimeout))
        report(status, statuses::attributeNotSupported).attribute(reportItem::attributeID, attributeID);

    // The shared threshold is served only where the inputs of the module have no thresholds of
    // their own.
    if (attributeID != id::sharedThreshold || !_context->product->counterCaps.module->thresholdPerInput) return;
    auto error = report(status, statuses::attributeNotSupported);
    error.attribute(reportItem::unsupportedAttributeID, attributeID);
    // Counting edges names four attributes, frequency and period name one each, and other usages
    // name none.
    for (const auto& [itsKind, instead] : thresholdsOfInputs)
        if (itsKind == kind) error.attribute(reportItem::attributeToUseInstead, instead);
}

// Makes the wiring expert at the first question about a wiring attribute. Returns null without an
// error for the status channel, which has no measurement.
iAttribute* tKMODCartridgeCIChannelExpert::findWiringAttribute(uint32_t attributeID, tStatus2& status)
{
    // measurement() has to be called before _wiring is tested, since it drops the wiring when the
    // usage has changed.
    if (measurement(status) && !_wiring)
    {
        // The wiring is configured for the input terminal, so a measurement without one is an
        // error here.
        tTextAttribute* terminal = _measurement->getInputTerminalAttributePtr();
        if (!terminal) report(status, statuses::wrongInterface);
        auto wiring = terminal ? takeNew(new tCIWiringSubExpert, status) : nullptr;
        if (wiring) wiring->configure(*_context, terminal->getValue(status), status);
        // Kept only once it is configured, so a failed attempt leaves nothing behind and the next
        // question starts over.
        if (!status.isError()) _wiring = std::move(wiring);
    }
    return _wiring ? _wiring->getAttributePtr(attributeID, status) : nullptr;
}

// Writes the channel's own values, then those of the measurement, then the parent's. A measurement
// that was never made is not made for this, since the user cannot have set any of its attributes.
void tKMODCartridgeCIChannelExpert::exportChannelAttributes(iObjectWriter& out, tStatus2& status)
{
    if (!_context) report(status, statuses::internalFault);
    if (status.isError()) return;
    _attributes.exportUserDesiredValues(out, status);
    if (_measurement) _measurement->exportUserDesiredValues(out, status);
    _parent->exportChannelAttributes(out, status);
}

// The user has switched status reports on or off. All counters of a module that report their status share one channel
// for it.
void tKMODCartridgeCIChannelExpert::attributeChanged(const iAttribute&, iAttribute&, tStatus2& status)
{
    // Any value but "on" leaves the status channel as it is.
    if (_shared.statusReporting.currentValue != values::counterStatusReporting::on) return;
    const auto name = tCaseInsensitiveWString::joined({_context->name, u"/", internalChannelNames::counterStatus});
    // The first counter to report its status creates the channel, and later ones join as owners.
    // Each gives its own name as the owner, which the destructor uses to step back.
    if (_channels->hasChannel(name, status))
        _channels->addChannelOwner(name, _name, status);
    else
        _channels->createChannel({name, _context->name, {tCaseInsensitiveWString(internalChannelNames::counterStatus)}},
                                 _name, status);
    // The destructor finds the channel by this name.
    _statusChannelName.set(attributeState::setByExpert, name, status);
}

// Meant for counters only: the status channel has no measurement and would end in an internal
// fault here.
void tKMODCartridgeCIChannelExpert::analyzeChannel(tStatus2& status)
{
    if (_qualifiedName.isSetByUser())
        report(status, statuses::attributeNotSupported).attribute(reportItem::attributeID, _qualifiedName.getID());
    if (!measurement(status)) report(status, statuses::internalFault);
    // The samples are read as 64-bit words, so a module with any other sample size is refused.
    if (_context->product->counterCaps.module->sampleSize != sizeof(uint64_t)) report(status, statuses::notSupported);
    // updateInputExpression reads the sample in this same format. The two have to be changed
    // together.
    setByExpert<int32_t>(*_parent, id::ciRawSampleFormat, rawSampleFormat::wide64, status);
}

// Fills one counter's block with what the measurement and the filter need. The clock has to be
// known by now, since the filter is worked out from its rate.
void tKMODCartridgeCIChannelExpert::compileCounterSettings(tCounterSettingsBlock& block, const tCounterClock& clock,
                                                           tStatus2& status)
{
    if (status.isError()) return;
    const tChannelNameStatusAppender guard(_name, status);
    if (!measurement(status)) return;
    _measurement->compile(block, clock, status);
    // Filter and index are written after the measurement has compiled into the same block, so they
    // stand whatever it put there.
    block.words.filter =
        _filter.compile(_context->product->counterCaps.module->filter, clock.rate, _usage.userDesiredValue, status);
    // Needs the width that the filter has just worked out.
    tellFilterWidth(clock, status);
    block.words.index = _counter;
    _attributes.markAllAttributes(status);
}

void tKMODCartridgeCIChannelExpert::tellFilterWidth(const tCounterClock& clock, tStatus2& status)
{
    constexpr int32_t periods = values::digitalWidthUnits::sampleClockPeriods;
    // Only units that the user has chosen count. A default does not turn the width into periods.
    const bool isInPeriods = _filterWidthUnits.isSetByUser() && _filterWidthUnits.getValue(status) == periods;
    // On-demand timing has no sample clock whose periods could be counted.
    if (isInPeriods && clock.isOnDemand)
        withPremise(report(status, statuses::conflictingSettings), _filterWidthUnits.getID(), periods)
            .attribute(reportItem::conflictingAttributeID, id::sampleTimingType)
            .valueOf(reportItem::firstAttributeValue, id::sampleTimingType, values::sampleTimingType::onDemand);
    // A filter width of 0.000002 s at a clock rate of 1,000,000 Hz is shown as 2 periods, or as
    // 0.000002 if no periods were asked for. Without a filter the attribute is left alone, unless
    // the user wants periods, which then gives 0.
    if (isInPeriods || _filter.width() != 0)
        _filterWidth.setValueIfChanged(_filter.width() * (isInPeriods ? clock.rate : 1), status);
}

// Takes the channel's place in the scan from the chassis and derives from it what the reader
// evaluates. An error leaves the earlier samples and expression as they were.
void tKMODCartridgeCIChannelExpert::updateInputExpression(const tKMODCartridgeCIChannelExpert* statusChannel,
                                                          tStatus2& status)
{
    if (status.isError()) return;
    const tChannelNameStatusAppender guard(_name, status);
    auto* chassis = castTo<iInputProviderExpert>(
        _parent->queryChannelExpertInterfaceChainToParent(staticGetClass<iInputProviderExpert>(), status), status);
    bool changed = false;
    // The place in the scan can be read only from a data specification. Any other kind of
    // expression is refused.
    const auto* sample =
        chassis ? dynamic_cast<const tInputDataSpecification*>(chassis->getInputExpression(changed, status)) : nullptr;
    if (!sample) report(status, statuses::wrongInterface);
    if (status.isError()) return;

    _sample = wordOf(*sample, 0, rawSampleFormat::wide64);
    // This is a copy of the status channel's sample, so that channel must have been updated before
    // this one, or the copy holds its earlier place.
    _statusSample = statusChannel ? std::optional(statusChannel->_sample) : std::nullopt;
    // A counter gives its scaled value. The status channel has no measurement and gives the raw
    // word.
    _expression = _measurement ? &_measurement->getScaledInputExpression(_sample) : &_sample;
}

// Null until updateInputExpression has succeeded, and again after the usage has changed. The flag
// is only ever raised here, so a change that the caller has already noted is kept.
const iInputExpression* tKMODCartridgeCIChannelExpert::getInputExpression(bool& changed, tStatus2& status)
{
    // Every compile may have changed the units of the measurement.
    changed |= _expression != nullptr;
    return status.isError() ? nullptr : _expression;
}

// Lets the measurement combine the given value with the status sample. Without a status channel
// the measurement gets null in place of the sample. The status channel itself has no measurement
// and returns null.
const iInputExpression* tKMODCartridgeCIChannelExpert::getMaskedInputExpression(bool& changed,
                                                                                const iInputExpression& value,
                                                                                tStatus2& status)
{
    changed = true;
    if (!_measurement || status.isError()) return nullptr;
    return _measurement->getMaskedInputExpression(value, _statusSample ? &*_statusSample : nullptr, status);
}

}
