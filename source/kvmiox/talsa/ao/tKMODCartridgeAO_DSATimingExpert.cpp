/*
 * Derives the sample rate of a delta-sigma output module from an oversample timebase and delays
 * the module so that all modules of a task put out their samples together. verifyTiming chooses
 * timebase and divisor and computes the module's own delay; alignOutputDelay then adds the ticks
 * by which the module would be early. describeChannels adds what the module must know about its
 * outputs. These steps fill one record, that of _controller, which configureRoutes commits between
 * the routes of the clocks and those of the sync pulse.
 */
#include "kvmiox/talsa/ao/tKMODCartridgeAO_DSATimingExpert.h"

#include "kvkiwano/codeOf.h"
#include "kvkiwano/numbers.h"
#include "kvmior/records/resourceNames.h"
#include "kvmiox/initializerFor/productCapabilityTable.h"
#include "kvmiox/routeUtils.h"
#include "kvmiox/tBaseKFPX_AO_DSACalibrationDataRetriever.h"
#include "kvmiox/talsa/ao/tKMODCartridgeAOChannelExpert.h"

using namespace nKVMRX100;
using namespace nKVMEX100::terminalNames;

namespace nKVMEX100
{
namespace
{

using tBase = tKMODCartridgeAOTimingExpert;

const tRegistration<tKMODCartridgeAO_DSATimingExpert> registration{"nKVMEX100::tKMODCartridgeAO_DSATimingExpert"};

// The routes of a delta-sigma module, as indexes of the rows below.
enum
{
    pulseIntoModule,
    pulseToSlot,
    timebaseToSlot,
    timebaseIntoModule,
    clockToSlot
};

// The sync pulse passes through two rows, first to the slot's ConvertPulse and from there into the
// module. Ends that are left out are filled in later: the source of the clock by configureRoutes,
// the destination of the timebase by routeTimebase.
constexpr tRouteRow rows[] = {{.deferred = true, .source = inSlot(u"ConvertPulse"), .destination = onDevice(syncPulse)},
                              {.deferred = true,
                               .defaultsToChassis = true,
                               .source = valueOf(attributes::syncPulseTerminal),
                               .destination = inSlot(u"ConvertPulse"),
                               .polarity = alwaysInverted},
                              {.defaultsToChassis = true, .source = chosenBy(attributes::sampleClockTimebaseSource)},
                              {.source = inSlot(u"ExportOversampleHF"), .destination = onDevice(aoTimebaseHF)},
                              {.deferred = true, .defaultsToChassis = true, .destination = inSlot(u"Interrupt")}};

// The module takes this many ticks of the chassis to answer the sync pulse.
constexpr uint32_t ownDelayTicks = 2;

// The codes by which the module knows what an output does while no task runs.
constexpr uint32_t unusedChannelCode = 3;
// A behavior of 0 gets the same code as an output without a channel. Values that aren't listed
// make describeChannels fail.
constexpr std::pair<int32_t, uint32_t> idleOutputCodes[] = {
    {0, unusedChannelCode}, {values::idleOutputBehavior::off, 1}, {12527, 2}, {values::idleOutputBehavior::leftOn, 0}};

}

// The pointers are not tested here; initialize has refused a product without these capabilities.
const tSoundAndVibrationCaps& tKMODCartridgeAO_DSATimingExpert::caps() const
{
    return *_context->product->aoCaps.module->soundAndVibration;
}

double tKMODCartridgeAO_DSATimingExpert::chassisRate() const
{
    return _context->chassisProduct->timebaseCaps->baseRate;
}

tCaseInsensitiveWString tKMODCartridgeAO_DSATimingExpert::ownTimebase(tStatus2& status) const
{
    return fullTerminalName(*_context, _context->device, aoTimebase, status);
}

void tKMODCartridgeAO_DSATimingExpert::initialize(const tExpertContext& context, const tChannels& channels,
                                                  tStatus2& status)
{
    const tModuleAOCaps* ao = context.product->aoCaps.module;
    // This comes before the call of the base, which does nothing once the status holds an error.
    if (!ao || !ao->soundAndVibration) report(status, statuses::internalFault);
    tBase::initialize(context, channels, status);
    if (status.isError()) return;
    _attributes.addAttributes(listOf(&_syncPulse, &_taskDelay, &_ownDelay, &_timingType, &_timebaseDivisor,
                                     &_timebaseRate, &_timebaseSource, &_ownTimebaseSource, &_ownTimebaseRate),
                              status);
    _syncPulse.setAllValues(tCaseInsensitiveWString(syncPulse), status);
    runProductInstaller(tableColumn::aoTiming, *context.product, _attributes, status);
    const tCaseInsensitiveWString timebase = ownTimebase(status);
    // The module starts out with its own timebase as the source. This follows the installer, so it
    // replaces whatever that may have entered.
    _timebaseSource.setAllValues(timebase, status);
    _ownTimebaseSource.setAllValues(timebase, status);

    _controller.initialize(*context.task, nKVRTL100::tEnvironmentID::kernelMode(), ao->timingControllerSupervisor,
                           status);
    _controller.settings.resource.assign(context.device, resourceNames::aoTiming, 0, status);
    // Two rows take their source from attributes, so the set needs the map.
    _routes.initialize(context, rows, &_attributes, status);
}

void tKMODCartridgeAO_DSATimingExpert::joinChassis(nKVEXL200::iTimingExpert& chassis, const tLentDeferredRoutes& routes,
                                                   tStatus2& status)
{
    // The base points each route at the sample clock's set, so the two routes of the sync pulse
    // can be moved to their own set only afterwards.
    tBase::joinChassis(chassis, routes, status);
    if (status.isError()) return;
    _routes[pulseToSlot].setCollector(routes.syncPulse->settings);
    _routes[pulseIntoModule].setCollector(routes.syncPulse->settings);
}

void tKMODCartridgeAO_DSATimingExpert::verifyTiming(tStatus2& status)
{
    if (status.isError()) return;
    constexpr uint32_t atDefault = attributeState::installedDefault;
    // With neither value touched, the module runs from its own timebase. Setting them changes
    // their state, so the second pass skips this and keeps what the chassis has entered in the
    // meantime.
    if (_timebaseRate.state == atDefault && _timebaseSource.state == atDefault)
    {
        _timebaseRate.set(attributeState::setByExpert, _context->product->timebaseCaps->baseRate, status);
        _timebaseSource.set(attributeState::setByExpert, ownTimebase(status), status);
    }
    // Without a wish of the user's, the chassis has told what all modules shall take.
    const bool asRequested = _timebaseRate.isSetByUser() || _rate.isSetByUser();
    const double timebase = asRequested ? _timebaseRate.userDesiredValue : _timebaseRate.getValue(status);
    double rate = asRequested ? _rate.userDesiredValue : _rate.getValue(status);
    if (_timebaseDivisor.isSetByUser())
    {
        // The divisor counts ticks of the timebase per sample and includes the module's fixed
        // factor, so it can't be below that. With a factor of 256, a divisor of 128 is refused,
        // while 512 makes 25600 samples per second from a timebase of 13107200.
        const uint32_t divisor = _timebaseDivisor.userDesiredValue;
        if (divisor < caps().factor)
            report(status, statuses::sampleClockRateTooHigh)
                .attribute(reportItem::firstAttributeID, _timebaseDivisor.getID())
                .item(reportItem::attributeValue, divisor)
                .newline()
                .item(reportItem::minimum, caps().factor);
        if (status.isError()) return;
        rate = timebase / divisor;
    }

    if (const double fastest = coerceMaximumRate(timebase, status); rate > fastest)
        report(status, statuses::sampleClockRateTooHigh)
            .attribute(reportItem::firstAttributeID, _rate.getID())
            .item(reportItem::requestedValue, _rate.userDesiredValue)
            .newline()
            .item(reportItem::maximum, fastest);
    // The order is fixed: the delay and the pulse widths are computed from the rate that
    // chooseDivisor has just entered.
    chooseDivisor(timebase, rate, status);
    computeDelay(timebase, status);
    computePulseWidths(status);
}

// This works from the module's own limit, and not from an earlier result: the timing is verified twice, before and
// after the chassis has made all modules agree.
double tKMODCartridgeAO_DSATimingExpert::coerceMaximumRate(double timebase, tStatus2& status)
{
    const double limit = _maximumRate.userDesiredValue;
    // Half a period of the timebase absorbs rounding, both in the comparison and when the quotient
    // is rounded up.
    const double tolerance = 1 / (2 * timebase);
    double fastest = timebase / caps().factor;
    if (tTolerantDouble{limit, tolerance} < fastest)
    {
        // If the timebase alone would exceed the limit, the smallest whole divisor that respects
        // it is used. For example, 26214400 / 256 gives 102400; with a limit of 51200 the quotient
        // is 2 and the result 51200. The tolerance keeps a quotient just above 2 from becoming 3,
        // and the clamp below keeps the divisor between 1 and what the module offers.
        const uint32_t least = ceilToUInt32(timebase / limit / caps().factor, tolerance);
        fastest /= std::max(std::min(least, caps().divisors), 1u);
    }
    _maximumRate.setValueIfChanged(fastest, status);
    return fastest;
}

// The rate becomes the slowest that is at least as fast as the wanted one.
void tKMODCartridgeAO_DSATimingExpert::chooseDivisor(double timebase, double rate, tStatus2& status)
{
    // The tolerant comparison lets a rate that misses the wanted one only by rounding count as
    // equal. The module's minimum applies even if a slower rate was asked for.
    const auto isTooSlow = [&](uint32_t divisor) {
        const tTolerantDouble made{timebase / (divisor * caps().factor)};
        return made < rate || made < caps().minimumRate;
    };
    // The search starts at the largest divisor, which makes the slowest rate, and stops at the
    // first that is fast enough. With 13107200 and a factor of 256, a wish for 20000 passes over 3
    // (about 17067) and takes 2 (25600). The test for 0 comes first and so prevents a division by
    // zero; reaching 0 means that even the undivided rate is too slow.
    uint32_t divisor = caps().divisors;
    while (divisor != 0 && isTooSlow(divisor)) --divisor;
    if (divisor == 0) report(status, statuses::internalFault);
    if (status.isError()) return;
    _controller.settings.timing.divisor = divisor;
    // The controller gets the divisor without the factor, the attribute the whole one: 2 and 512
    // in the case above.
    _timebaseDivisor.setValueIfChanged(divisor * caps().factor, status);
    _rate.setValueIfChanged(timebase / (divisor * caps().factor), status);
}

void tKMODCartridgeAO_DSATimingExpert::computeDelay(double timebase, tStatus2& status)
{
    if (status.isError()) return;
    auto& timing = _controller.settings.timing;
    // Chassis ticks per tick of the timebase, rounded up: 80 MHz over 12.8 MHz is 6.25 and gives
    // 7.
    timing.timebaseRatio = std::min<uint32_t>(ceilToInteger(chassisRate() / timebase), INT32_MAX);
    // Taking the larger value first keeps the unsigned subtraction from wrapping: a ratio of 7
    // gives 5, a ratio of 1 gives 0.
    timing.delayCount = std::max(timing.timebaseRatio, ownDelayTicks) - ownDelayTicks;
    // The converter needs some sample periods and some ticks of its timebase. The chassis adds ticks of its own, by
    // which alignOutputDelay later brings all modules to one delay.
    const double delay = caps().sampleDelay / _rate.currentValue +
                         caps().timebaseDelay / _timebaseRate.getValue(status) + timing.delayCount / chassisRate();
    _ownDelay.setValueIfChanged(delay, status);
    // The task's delay is only ever raised here, so a module that answers faster doesn't shorten
    // it.
    if (delay > _taskDelay.getValue(status)) _taskDelay.setValueIfChanged(delay, status);
}

// Both units describe the same pulse. With 2 periods, 10 microseconds and a rate of 50000, the
// width is 0.00005 seconds or 2.5 periods, and 2.5 / 50000 is 0.00005 again.
void tKMODCartridgeAO_DSATimingExpert::computePulseWidths(tStatus2& status)
{
    using namespace values::digitalWidthUnits;
    const double rate = _rate.currentValue;
    for (const auto& channel : *_channels)
    {
        const auto units = valueOfAttribute<int32_t>(*channel, attributes::aoPulseWidthUnits, status);
        if (units != sampleClockPeriods && units != seconds) report(status, statuses::internalFault);
        if (status.isError()) return;
        // A pulse lasts some sample periods and a fixed time on top.
        const double width = units == seconds ? caps().widthSeconds + caps().widthPeriods / rate
                                              : caps().widthPeriods + caps().widthSeconds * rate;
        setCurrentValue<double>(*channel, attributes::aoPulseWidth, width, status);
    }
}

// Needs the final delay of the task, so the modules must have been verified before. It adds to the
// count that computeDelay has set afresh; calling it twice without that in between would add the
// lead twice.
void tKMODCartridgeAO_DSATimingExpert::alignOutputDelay(tStatus2& status)
{
    const double taskDelay = _taskDelay.getValue(status);
    const double lead = taskDelay - _ownDelay.getValue(status);
    if (status.isError()) return;
    auto& timing = _controller.settings.timing;
    // The module waits for as long as it would be early.
    timing.delayCount = roundToNearestUInt32(timing.delayCount + std::max(lead * chassisRate(), 0.0));

    const uint32_t limit = _context->chassisCaps().largestDelayCount;
    if (timing.delayCount <= limit) return;
    // The maximum is what the limit leaves beside the count that the ratio already takes. With a
    // limit of 1000 and a ratio of 7, 5 ticks are taken and 2 + 1000 - 7 = 995 remain. Computing
    // in double avoids an unsigned wrap.
    report(status, statuses::delayTooLongForChassis)
        .attribute(reportItem::requestedValue, attributes::addedModuleDelay)
        .item(reportItem::maximum, (double{ownDelayTicks} + limit - timing.timebaseRatio) / chassisRate())
        .attributeWithValue(_timebaseRate.getID(), _timebaseRate.currentValue);
}

void tKMODCartridgeAO_DSATimingExpert::describeChannels(const tBaseKFPX_AO_DSACalibrationDataRetriever& retriever,
                                                        uint32_t miscID, tStatus2& status)
{
    if (status.isError()) return;
    auto& timing = _controller.settings.timing;
    _controller.settings.miscID = miscID;
    timing.channelIndices.clear();
    // This list has an entry for each output of the module, whether the task uses it or not, and
    // is indexed by the output. channelIndices follows the order of the task instead. With four
    // outputs and channels on 2 and 0 that both turn off, the codes are 1, 3, 1, 3 and the indexes
    // 2, 0.
    timing.idleOutputCodes.resize(_context->product->aoCaps.module->channelCount);
    if (!checkAllocation(timing.idleOutputCodes, status)) return;
    std::ranges::fill(timing.idleOutputCodes, unusedChannelCode);

    for (const auto& channel : *_channels)
    {
        const auto behavior = valueOfAttribute<int32_t>(*channel, attributes::aoIdleOutputBehavior, status);
        const uint32_t code = codeOf(idleOutputCodes, behavior, specialValue::none);
        // The index is tested before it is used to write into the list.
        if (code == specialValue::none || channel->getIndex() >= timing.idleOutputCodes.size())
            report(status, statuses::internalFault);
        if (status.isError()) return;
        timing.idleOutputCodes[channel->getIndex()] = code;
        timing.channelIndices.append(channel->getIndex());
    }
    // The memory for the appended indexes is checked once, after the loop.
    checkAllocation(timing.channelIndices, status);
    retriever.readZeroCodes(timing.zeroCodes, status);
}

void tKMODCartridgeAO_DSATimingExpert::configureRoutes(uint32_t routeMode, tStatus2& status)
{
    tBase::configureRoutes(routeMode, status);
    if (status.isError()) return;
    // This also writes the choice of timebase into the controller's record, so it must precede the
    // commit of the controller.
    routeTimebase(status);
    _routes[clockToSlot].setSource(_sampleClockTerminal(status), status);
    _routes[clockToSlot].compile(status);
    // The clock's route is deferred, so its set is handed over after that route is compiled; the
    // set of the sync pulse waits for its two routes in the same way.
    commitIfUsed(*_lentRoutes.sampleClock, status);
    commitIfUsed(*_lentRoutes.triggers, status);
    _controller.commit(tUpdateMode::plain, status);
    _routes.compile({pulseIntoModule, pulseToSlot}, status);
    commitIfUsed(*_lentRoutes.syncPulse, status);
}

void tKMODCartridgeAO_DSATimingExpert::withdraw(tStatus2& status)
{
    tBase::withdraw(status);
    _controller.uncommit(status);
}

void tKMODCartridgeAO_DSATimingExpert::routeTimebase(tStatus2& status)
{
    const tExpertContext& context = *_context;
    const tCaseInsensitiveWString& given = _timebaseSource.getValue(status);
    const auto isSource = [&](const tGUID& device, tWideView name) {
        return context.terminals->denoteSameTerminal(given, name, device, status);
    };
    // The module's own timebase goes by two names, and either means that nothing has to be routed
    // from outside. Routes of an earlier compilation are then released.
    const bool isOwn = isSource(context.device, aoTimebase) || isSource(context.device, aoTimebaseHF);
    _controller.settings.timing.timebaseSource = isOwn;
    if (isOwn) return _routes.release({timebaseToSlot, timebaseIntoModule}, status);

    // A full name is made as a copy, because takesHighFrequencyPath may replace it with the name
    // on the fast path.
    tCaseInsensitiveWString source = fullTerminalName(context, context.chassis, given, status);
    tCaseInsensitiveWString destination = slotTerminal(context, u"ExportOversample", status);
    if (takesHighFrequencyPath(source, status))
    {
        constexpr double lowestRate = clockRate::timebase10MHz;
        // The lower limit applies to the fast path only; a slower timebase can still take the
        // ordinary one.
        if (const double rate = _timebaseRate.getValue(status); rate < lowestRate)
            report(status, statuses::valueOutOfRange)
                .continuousRangeError(_timebaseRate.getID(), rate, lowestRate, context.product->timebaseCaps->baseRate);
        takeHighFrequencyPath(destination, status);
    }

    // A controller's clocks reach the module directly.
    const bool isDirect = context.numbersEngines() &&
                          (isSource(context.chassis, timebase10MHz) || isSource(context.chassis, timebase12M8Hz) ||
                           isSource(context.chassis, timebase13M1072Hz));
    // This replaces the destination chosen above, whichever path that was. The route then ends
    // inside the module, so it isn't inverted and the second route, from the slot into the module,
    // is released.
    if (isDirect) destination = fullTerminalName(context, context.device, aoTimebaseHF, status);
    _routes[timebaseToSlot].setInverted(!isDirect, status);
    _routes[timebaseToSlot].compile(source, destination, status);
    isDirect ? _routes[timebaseIntoModule].release(status) : _routes[timebaseIntoModule].compile(status);
}

// If so, the source gets the name that it has on that path. Within one chassis the ordinary path will do.
bool tKMODCartridgeAO_DSATimingExpert::takesHighFrequencyPath(tCaseInsensitiveWString& source, tStatus2& status)
{
    if (source.empty()) return false;
    tOutputTimebaseSource timebase(source, *_context, status);
    const bool isShared = _syncRole.getValue(status) != values::syncRole::none;
    // One reason is enough: the source is on the fast path already, it belongs to a module in
    // another chassis, or the task is synchronized with others. A module's timebase within the
    // same chassis, without a sync role, stays on the ordinary path.
    if (!timebase.isFastAlready && !(timebase.isOfModule && timebase.isInOtherChassis) && !isShared) return false;
    timebase.moveToFastPath(status);
    // A failed move also gives false, so the caller must rely on the status and not take this as a
    // choice of the ordinary path.
    return !status.isError();
}

void tKMODCartridgeAO_DSATimingExpert::addControlOperations(tStep step, tControlList& list, tStatus2& status) const
{
    // The controller is uncommitted while its routes still stand and committed only after they
    // have been made, so its clocks and pulse are in place at both moments.
    if (step == tStep::uncommit) addOperation(list, _controller, controls::supervisor::uncommit, status);
    tBase::addControlOperations(step, list, status);
    if (step == tStep::commit) addOperation(list, _controller, controls::supervisor::commit, status);
}

}
