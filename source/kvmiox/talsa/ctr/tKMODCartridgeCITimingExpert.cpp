/*
 * Routes the sample clock and the arm-start trigger between a counter module and the backplane,
 * and fills the records that go with them. initialize comes first, then joinChassis, without which
 * compileTiming reports a fault; fillArmStart uses what compileTiming has found out about the
 * trigger's source. The chassis writes its wishes into attributes kept here, and their state,
 * setByExpert, decides which trigger routes, edge and filter apply. Deferred routes are collected
 * in a record lent by the chassis, which therefore has to be committed after they change.
 */
#include "kvmiox/talsa/ctr/tKMODCartridgeCITimingExpert.h"

#include "kvkiwano/numbers.h"
#include "kvmior/records/resourceNames.h"
#include "kvmiorlp/moduleCaps.h"
#include "kvmiox/ctr/counterAttributeHashes.h"
#include "kvmiox/expertToolbox.h"
#include "kvmiox/initializerFor/productCapabilityTable.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/terminalNames.h"
#include "numbers/values.h"

namespace id = attributes;

namespace nKVMEX100
{
namespace
{

constexpr char sourceFile[] = "source\\kvmiox\\talsa\\ctr\\tKMODCartridgeCITimingExpert";

const tRegistration<tKMODCartridgeCITimingExpert> registration{"nKVMEX100::tKMODCartridgeCITimingExpert"};

// The routes below. A trigger on one of the module's lines goes out to the backplane and comes back, so that all
// modules hear it at once.
enum
{
    // These values index routeRows and _routes, so they have to stand in the order of the rows. A
    // new route needs its name and its row at the same position.
    actionBit,
    triggerToBackplane,
    readyToTimer,
    oversample,
    armStart,
    sampleClock,
    clockToModule
};

// Ends left out here are filled in later. compileTiming gives the action-bit route both of its
// ends, and routeArmStartTrigger picks the source of the oversample route, which depends on the
// module that has the trigger.
constexpr tRouteRow routeRows[] = {
    {.deferred = true, .defaultsToChassis = true},
    {.source = onDevice(u"ci/TriggerToBp"), .destination = inSlot(u"Ready")},
    {.source = inSlot(u"Ready"), .destination = inSlot(u"Timer")},
    {.destination = inSlot(u"Oversample")},
    {.source = inSlot(u"Oversample"), .destination = onDevice(u"ci/ArmStartTrigger")},
    {.deferred = true,
     .source = valueOf(id::sampleClockSource),
     .destination = inSlot(u"ConvertPulse"),
     .polarity = invertedUnlessFalling(id::sampleClockActiveEdge)},
    {.deferred = true, .source = inSlot(u"ConvertPulse"), .destination = onDevice(terminalNames::ciSampleClock)}};

// Where the record has the arm-start trigger come from. The numbers 0 to 7 stand for the module's own lines.
constexpr uint32_t armedByChassis = 9, armedByOtherModule = 10;

// Goes by the attribute's state and not by its value, so a value handed over counts even if it
// equals the default. After forgetArmStart the answer is no until the chassis hands over a new
// one.
bool isSetByChassis(const iAttribute& attribute)
{
    return attribute.state == attributeState::setByExpert;
}

}

tKMODCartridgeCITimingExpert::tKMODCartridgeCITimingExpert() : tContainerlessTimingExpert({sourceFile, 720, 731, 742})
{}

void tKMODCartridgeCITimingExpert::initialize(const tExpertContext& context, tStatus2& status)
{
    if (status.isError()) return;
    _attributes.initialize(context.task, hashes::tKMODCartridgeCITimingExpertAttributeHash{}, status);
    _controller.initialize(*context.task, nKVRTL100::tEnvironmentID::kernelMode(),
                           context.product->counterCaps.module->timingControllerSupervisor, status);
    _controller.settings.resource.assign(context.device, nKVMRX100::resourceNames::aiTimingController, 0, status);
    // The attributes have to be in the map before the routes get it, since the sample clock's row
    // finds its source and its edge there by ID.
    _attributes.addAttributes(listOf(&_armEdge, &_armSource, &_controllerID, &_channelCount, &_armFilterEnable,
                                     &_armFilterWidth, &_armedByChassis, &_clockEdge, &_highestRate, &_rate,
                                     &_timingType, &_clockSource),
                              status);
    runProductInstaller(tableColumn::ciTiming, *context.product, _attributes, status);
    _routes.initialize(context, routeRows, &_attributes, status);
    // Set last and only on success. The queries and refreshTiming take a null _context to mean
    // that the expert isn't ready.
    if (!status.isError()) _context = &context;
}

void tKMODCartridgeCITimingExpert::setChannelCounts(size_t counters, size_t statusChannels, tStatus2& status)
{
    // A module with nothing but a status channel is in the task without having counters: 0
    // counters and 1 status channel make _isInTask true and hasChannels() false.
    _isInTask = counters + statusChannels != 0;
    _channelCount.setValueIfChanged(static_cast<uint32_t>(counters), status);
}

iAttribute* tKMODCartridgeCITimingExpert::queryTimingAttributePtr(uint32_t attributeID, tStatus2& status)
{
    // The channel count can be asked for even when it is zero, because the chassis reads it to
    // decide whether this module can pass a trigger on.
    if (!_context || (!hasChannels() && attributeID != _channelCount.getID())) return nullptr;
    return _attributes.getAttributePtr(attributeID, status);
}

iAttribute* tKMODCartridgeCITimingExpert::queryTimingAttributePtr(uint32_t attributeID,
                                                                  const tCaseInsensitiveWString& device,
                                                                  tStatus2& status)
{
    return _context && device == _context->name ? queryTimingAttributePtr(attributeID, status) : nullptr;
}

tObject* tKMODCartridgeCITimingExpert::queryInterface(const tClass& wanted, tStatus2& status)
{
    const bool isOwn =
        wanted == staticGetClass<iTimingExpert>() || wanted == staticGetClass<iTimingExpertWithQueryInterface>();
    return isOwn && !status.isError() ? this : nullptr;
}

void tKMODCartridgeCITimingExpert::refreshTiming(tStatus2& status)
{
    if (!_context) report(status, statuses::internalFault, sourceFile, 342);
    if (status.isError()) return;
    if (hasChannels())
    {
        // The limit follows from the product alone: a base rate of 100 MHz and a divisor of 4, for
        // instance, would give 25 MHz.
        const nKVMRX100::tProductDescriptor& product = *_context->product;
        _highestRate.setValueIfChanged(product.timebaseCaps->baseRate / product.counterCaps.module->sampleClockDivisor,
                                       status);
        // Starts from the user's wish and not from the last result, so that a second refresh
        // doesn't build on a name that is already completed.
        _clockSource.setValueIfChanged(
            fullTerminalName(*_context, _context->device, _clockSource.userDesiredValue, status), status);
    }
    // Also runs without counters, so that a module that has lost them stops naming its settings
    // primitive.
    _controllerID.setValueIfChanged(hasChannels() ? _controller.getSettingsID() : noRuntimePrimitiveID, status);
}

void tKMODCartridgeCITimingExpert::joinChassis(iTimingExpert& chassis, const tLentDeferredRoutes& routes,
                                               tStatus2& status)
{
    if (status.isError()) return;
    _chassis = &chassis;
    // The routes collect their deferred settings in this record from now on. The pointer is kept
    // because compileTiming and withdraw have to commit it.
    _deferredRoutes = routes.sampleClock;
    _routes.setCollector(_deferredRoutes->settings);
}

// Clears what the chassis handed over, so that a trigger that has moved leaves no old source, edge
// or filter behind. Attributes in any other state keep their values.
void tKMODCartridgeCITimingExpert::forgetArmStart(tStatus2& status)
{
    _master = nullptr;
    const auto forget = [&](auto& attribute) {
        if (isSetByChassis(attribute)) attribute.resetToDefault(status);
    };
    forget(_armedByChassis);
    forget(_armSource);
    forget(_armEdge);
    forget(_armFilterEnable);
    forget(_armFilterWidth);
}

tCounterClock tKMODCartridgeCITimingExpert::clock() const
{
    return {_timingType.userDesiredValue == values::sampleTimingType::onDemand, _rate.userDesiredValue};
}

void tKMODCartridgeCITimingExpert::compileTiming(tStatus2& status)
{
    if (!_chassis) report(status, statuses::internalFault);
    if (status.isError()) return;
    _routes.compile({sampleClock, clockToModule}, status);
    const auto engine = desiredValueOfAttribute<uint32_t>(*_chassis, id::timingEngineInUse, status);
    const tWideView engineClock =
        inputEngineTerminal(tEngineSignal::sampleClock, _context->chassisCaps().engineScheme, engine, status);
    // This route has no ends in its row. Its source is the sample clock of the timing engine that
    // the chassis uses, so the engine has to be known first.
    _routes[actionBit].compile(engineClock, slotTerminal(*_context, u"ActionBitZero", status), status);
    routeArmStartTrigger(status);

    nKVMRX100::tTimingEngineRecord& record = _controller.settings.timing.engine;
    record.onDemand =
        valueOfAttribute<int32_t>(*_chassis, id::sampleTimingType, status) == values::sampleTimingType::onDemand;
    // Keeps the remainder only: engine 3 stays 3, and 258 becomes 2.
    record.engineIndex = engine % 256;
    _controller.commit(tUpdateMode::plain, status);
    // Has to follow all route work above, since the deferred routes have put their settings into
    // this record by then.
    commitIfUsed(*_deferredRoutes, status);
    _attributes.markAllAttributes(status);
}

// The routes are released before the lent record is committed, so that the commit passes on a
// record without them. The record itself is the chassis's and is not uncommitted here.
void tKMODCartridgeCITimingExpert::withdraw(tStatus2& status)
{
    _routes.release(status);
    _controller.uncommit(status);
    commitIfUsed(*_deferredRoutes, status);
}

// Answers false if the chassis has handed over no source, if the source belongs to another device,
// or if an error came up. Only a source on this very device is checked for its kind of line.
bool tKMODCartridgeCITimingExpert::findArmStartSourceOnModule(tStatus2& status)
{
    if (!isSetByChassis(_armSource)) return false;
    const nKVRTE220::iTerminalUtilities& terminals = *_context->terminals;
    tGUID owner;
    tNarrowString local;
    terminals.splitTerminalName(_armSource.getValue(status), owner, local, status);
    if (owner != _context->device) return false;

    const uint32_t line = terminals.getTerminalLine(owner, local, status);
    // Either group will do. The error is reported only for a line that is in neither.
    if (!terminals.isTerminalInGroup(owner, line, "Q197PFI", status) &&
        !terminals.isTerminalInGroup(owner, line, "Q195PFI", status))
        report(status, statuses::armStartSourceNotPfi, sourceFile, 439)
            .attributeWithValue(_armSource.getID(), _armSource.currentValue);
    return !status.isError();
}

// There are four cases. With the source on this module, the trigger runs from ci/TriggerToBp over
// Ready, Timer and Oversample to ci/ArmStartTrigger. With the source on another module, only the
// last two routes are made, starting at that module's Oversample line. From the chassis, only the
// armStart route is needed, as the chassis drives Oversample itself. With no trigger, all four are
// released.
void tKMODCartridgeCITimingExpert::routeArmStartTrigger(tStatus2& status)
{
    _hasArmStartSource = findArmStartSourceOnModule(status);
    const bool fromChassis = _armedByChassis.getValue(status) != 0;
    if (status.isError()) return;
    // Releases what isn't needed instead of skipping it, so that routes from an earlier compile
    // don't stay when the source moves.
    const auto compileIf = [&](bool isNeeded, tRouteSet::tIndexes routes) {
        isNeeded ? _routes.compile(routes, status) : _routes.release(routes, status);
    };
    // The module that has the source passes the trigger on. Another one hears it from that module's slot.
    if (_hasArmStartSource)
        _routes[oversample].setSource(slotTerminal(*_context, u"Timer", status), status);
    else if (_master)
    {
        const tExpertContext& master = _master->getContext();
        // The line lies in another slot, so its name is qualified with the context and the segment
        // of the master, not with those of this module.
        _routes[oversample].setSource(tTerminalNameBuilder(master, master.segment())
                                          .qualifyTerminalName(slotTerminal(master, u"Oversample", status), status),
                                      status);
    }
    compileIf(_hasArmStartSource, {triggerToBackplane, readyToTimer});
    compileIf(_hasArmStartSource || _master, {oversample});
    compileIf(isSetByChassis(_armSource) || fromChassis, {armStart});
}

std::optional<nKVMRX100::tCounterInput> tKMODCartridgeCITimingExpert::fillArmStart(
    nKVMRX100::tCounterConfigurationList& record, tStatus2& status)
{
    using namespace counterInput;
    // The chassis hands the filter only to the module that has the source, so the others end up
    // with filterOff and a count of 0.
    const bool isFiltered =
        isSetByChassis(_armFilterEnable) && isSetByChassis(_armFilterWidth) && _armFilterEnable.getValue(status);
    const double ticks = _context->product->counterCaps.module->timebaseRate * _armFilterWidth.getValue(status);
    record.armStartRisingEdge = isSetByChassis(_armEdge) && _armEdge.getValue(status) != values::edge::falling;
    record.armStartFilterState = isFiltered ? filterOn : filterOff;
    // Width times timebase gives ticks, and these are divided into steps. With 80 MHz, 1 µs and 8
    // ticks to a step, that is 80 ticks and a count of 10. The chassis has already fitted the
    // width to whole steps, so rounding only removes floating-point error.
    record.armStartFilterCount = isFiltered ? roundToNearestUInt32(ticks / ticksPerFilterStep) : 0;
    if (isSetByChassis(_armSource))
        record.armStartTerminal = _armedByChassis.currentValue ? armedByChassis : armedByOtherModule;
    if (!_hasArmStartSource) return {};

    // Replaces the terminal chosen above by the number at the end of the source's name, so a name
    // ending in 3 gives 3. The same number and filter values go into the answer, which keeps the
    // line's settings in step with the record.
    record.armStartTerminal = parseTrailingNumber(_armSource.currentValue, status);
    return nKVMRX100::tCounterInput{.terminalConfiguration = singleEnded,
                                    .logicLevel = plainLevel,
                                    .pfiLine = static_cast<int32_t>(record.armStartTerminal),
                                    .levels = {record.armStartFilterState, record.armStartFilterCount}};
}

void tKMODCartridgeCITimingExpert::addControlOperations(tStep step, tControlList& list, tStatus2& status) const
{
    _routes.addControlOperations(step, list, status);
}

}
