// The expert of a digital task on a chassis whose lines are those of the modules in its slots. To the timing chip's
// expert it adds where those lines stand, their priming, the modules' status, and what every task owes its chassis.
#include "kvkiwano/statusGuards.h"
#include "kvmiox/settingReports.h"
#include "kvmiox/talsa/dio/chassisDIOChannels.h"
#include "kvmiox/talsa/dio/linePlacement.h"
#include "kvmiox/talsa/dio/tKMODChassisCDIOImmedDigSettingsBuilder.h"
#include "kvmiox/talsa/dio/tVardoChassisDOPrimingSubExpert.h"
#include "kvmiox/talsa/dio/vardoStreamBuilders.h"
#include "kvmiox/talsa/tChassisLink.h"
#include "kvmiox/talsa/tStatusCollectors.h"
#include "kvmiox/talsa/tSyncMonitor.h"
#include "kvmiox/talsa/tWatchdogTaskInteractionSubExpert.h"
#include "kvmiox/tmx5/cdio/tTMX5CDIODeviceExpert.h"

#include <bit>

using namespace nKVDGX100;
using namespace nKVEXL200;
using namespace nKVMRX100;

namespace nKVMEX100
{
namespace
{

using tPortRecord = tKMODChassisImmedDigSettings;
using values::dataTransferActiveTransferMode::programmedIO;
namespace timingTypes = values::sampleTimingType;

class tVardoChassisCDIODeviceExpert final : public tTMX5CDIODeviceExpert
{
public:
    static inline tClassKey<tVardoChassisCDIODeviceExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tTMX5CDIODeviceExpert>(this, key); }

    tObject* queryExpertInterface(const tClass&, tStatus2&) override;
    using tTMX5CDIODeviceExpert::queryDeviceAttributePtr;
    iAttribute* queryDeviceAttributePtr(uint32_t id, tStatus2&) override;

    void addControlOperations(tStep, tControlList&, tStatus2&) override;

private:
    void _initialize(iTaskFacade&, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2&) override;
    void _analyzeChannels(tStatus2&) override;
    void _compile(tStatus2&) override;
    std::unique_ptr<tImmedDigSettingsBuilder> _createImmedSettingsBuilder(tStatus2&) override;
    std::unique_ptr<tDigChannelExpert> _createChannelExpert(tStatus2&) override;
    tStreamBuilderNames _getStreamBuilderNames() const override;
    void _finishSettings(tStatus2&) override;
    uint32_t _getOutputTimingSettingsReference(tStatus2&) override;
    void _addPrimingStartOperations(tControlList&, tStatus2&) override;

    const tChassisCaps& caps() const { return _context().chassisCaps(); }
    auto channels() const { return _correlated.channelGroup->channels(); }
    tSyncUnlockAttributes& syncUnlock() { return _isOutput() ? _outputUnlock : _inputUnlock; }
    // Whether the timing chip's own FIFO drives the lines, and not those of the modules.
    bool drivesLinesDirectly() const;

    // Tells the records of the ports whether samples stream, and which way.
    void chooseStreamDirection(tStatus2&);
    // Whether the user wants changes read on demand, although a stream could bring them.
    bool isToldToPoll(tStatus2&) const;
    void refuseOnboardMemory(tStatus2&) const;
    // Finds out how wide the task's ports are. A stream can't mix ports of several kinds.
    void describePorts(tStatus2&);
    // Refuses a stream that has lines of modules, and others that no module would serve.
    void refuseUnservedLines(tStatus2&) const;
    void tellOnboardBufferSize(tStatus2&);
    // Tells each serial module its place in a raw scan.
    void numberSerialModules(tStatus2&);
    void configurePriming(tStatus2&);
    // Hands over the records that every task on a chassis has: link, watchdog and sync monitor.
    void commitChassisServices(tStatus2&);

    // The builder of the ports' records, which the base class owns.
    tKMODChassisCDIOImmedDigSettingsBuilder* _ports = nullptr;
    tVardoChassisDOPrimingSubExpert _priming;

    tStatusCollectors _statuses;
    tSyncUnlockAttributes _inputUnlock{attributes::inputSyncUnlocked, attributes::inputSyncUnlockedChannels};
    tSyncUnlockAttributes _outputUnlock{attributes::outputSyncUnlocked, attributes::outputSyncUnlockedChannels};

    tChassisLink _link;
    tSyncMonitor _syncMonitor;
    tWatchdogTaskInteractionSubExpert _watchdog;
};

const tRegistration<tVardoChassisCDIODeviceExpert> registration{"nKVMEX100::tVardoChassisCDIODeviceExpert"};

std::unique_ptr<tImmedDigSettingsBuilder> tVardoChassisCDIODeviceExpert::_createImmedSettingsBuilder(tStatus2& status)
{
    auto builder = takeNew(new tKMODChassisCDIOImmedDigSettingsBuilder, status);
    _ports = builder.get();
    return builder;
}

std::unique_ptr<tDigChannelExpert> tVardoChassisCDIODeviceExpert::_createChannelExpert(tStatus2& status)
{
    return newInstanceOf<tDigChannelExpert>("nKVMEX100::tVardoChassisDIOChannelExpert", status);
}

tStreamBuilderNames tVardoChassisCDIODeviceExpert::_getStreamBuilderNames() const
{
    return {tVardoChassisCDIOInputStreamSettingsBuilder::className,
            tVardoChassisProgIOChangeDetectionStreamSettingsBuilder::className,
            tVardoChassisCDIOOutputStreamSettingsBuilder::className};
}

void tVardoChassisCDIODeviceExpert::_initialize(iTaskFacade& task, nKVDVC100::IcfsObjectEZPtr configuration,
                                                tStatus2& status)
{
    tTMX5CDIODeviceExpert::_initialize(task, std::move(configuration), status);
    if (status.isError()) return;
    const tDeviceIdentifierStatusAppender guard(_context().device, status);
    _statuses.initialize(digitalStatuses, _children, _deviceAttributes, status);
    _priming.initialize(_correlated, _children, status);
    _link.initialize(_context(), status);
    for (tSyncUnlockAttributes* pair : {&_inputUnlock, &_outputUnlock})
        _deviceAttributes.addAttributes(listOf(&pair->channels, &pair->unlocked), status);
    _correlated.capabilities->installAttributes(tableColumn::dioDevice, _deviceAttributes, status);
    _watchdog.initialize(_context(), status);
    _syncMonitor.initialize(_context(), nKVRTL100::tEnvironmentID::kernelMode(), noRuntimePrimitiveID, status);
}

void tVardoChassisCDIODeviceExpert::_analyzeChannels(tStatus2& status)
{
    const tDeviceIdentifierStatusAppender guard(_context().device, status);
    // The engine has to be in a segment that has channels of the task.
    const uint32_t slots = _correlated.capabilities->slotMask = _ports->takeSPIRecordsOfChannels(status);
    _ports->takeSettingsOfModules(_children, status);
    if (const auto segment = firstSegmentWith(slots, caps()); segment && caps().segments > 1)
        _timing().setSegment(*segment, spanBothSegments(slots, caps()), status);
    // The channels agree on this only when they compile.
    _correlated.node->usesOnlyOnboardMemory = {};
    _timing().selectTimingEngine(status);
    iTimingExpert& timing = _timing();
    _syncMonitor.verify(timing, {timingTypes::onDemand, timingTypes::changeDetection}, channels(), status);
}

void tVardoChassisCDIODeviceExpert::_compile(tStatus2& status)
{
    const tDeviceIdentifierStatusAppender guard(_context().device, status);
    chooseStreamDirection(status);
    describePorts(status);
    // The lines have to stand at their places before the base class compiles the records of their ports.
    placeLines(_correlated, drivesLinesDirectly(), status);
    _removeUnusedSubdevices(status);
    tellOnboardBufferSize(status);

    if (!status.isError()) tTMX5CDIODeviceExpert::_compile(status);
    _ports->givePortIDsToModules(_children, status);
    if (_correlated.node->serial) numberSerialModules(status);
    configurePriming(status);
    commitChassisServices(status);
}

void tVardoChassisCDIODeviceExpert::chooseStreamDirection(tStatus2& status)
{
    // The channels haven't agreed on this yet, so it counts if any of them says so.
    _ports->usesOnlyOnboardMemory =
        _isOutput() && std::ranges::any_of(channels(), [&](const auto& channel) {
            iChannelExpert& holder = *channel;
            return desiredValueOfAttribute<uint32_t>(holder, attributes::doUseOnlyOnboardMemory, status) != 0;
        });

    const int32_t timingType = _timing().timingType.currentValue;
    const bool detectsChanges = timingType == timingTypes::changeDetection;
    _ports->streamDirection = tPortRecord::notStreamed;
    if (timingType != timingTypes::sampleClock && !detectsChanges)
        refuseOnboardMemory(status);
    else if (_isOutput())
        _ports->streamDirection = tPortRecord::streamedOut;
    else if (!detectsChanges || !isToldToPoll(status))
        _ports->streamDirection = tPortRecord::streamedIn;
}

bool tVardoChassisCDIODeviceExpert::isToldToPoll(tStatus2& status) const
{
    return std::ranges::any_of(channels(), [&](const auto& channel) {
        iChannelExpert& holder = *channel;
        const tEnumAttribute* mechanism = typedAttribute<int32_t>(holder, attributes::diTransferMechanism, status);
        return mechanism && mechanism->isSetByUser() && mechanism->userDesiredValue == programmedIO;
    });
}

void tVardoChassisCDIODeviceExpert::refuseOnboardMemory(tStatus2& status) const
{
    if (_ports->usesOnlyOnboardMemory)
        withSetting(report(status, statuses::attributeNotSupported), attributes::doUseOnlyOnboardMemory, uint32_t{1})
            .item(reportItem::requiredValue, uint32_t{0});
}

// What counts is where the lines are at home. An earlier compile may have moved those of slots to the chassis's own
// ports, which can't be clocked together with modules.
void tVardoChassisCDIODeviceExpert::describePorts(tStatus2& status)
{
    if (status.isError()) return;
    const tDigSubdeviceCaps* first = nullptr;
    uint32_t width = 0;
    for (const auto& port : _correlated.lineTree->subdevices())
        for (const auto& line : port->lines)
        {
            if (!line || (first && _ports->streamDirection == tPortRecord::notStreamed)) continue;
            const tDigSubdeviceCaps& home = homePortOf(_correlated, *line);
            if (!first) first = &home;
            if (home.kind != first->kind) report(status, statuses::portKindsDiffer);
            // One of the chassis's own ports has a byte for each of several slots, and counts as wide as one of these.
            const bool isOwn = home.kind == portKind::ownPort;
            const tDigSubdeviceCaps& typical =
                isOwn ? _correlated.capabilities->getSubdevices()[caps().digitalPorts] : home;
            width = std::max(width, typical.lineCount);
        }
    if (!first) return;
    if (_ports->streamDirection != tPortRecord::notStreamed) refuseUnservedLines(status);
    _buffers.portWidth.set(attributeState::setByExpert, width, status);
    _correlated.node->portWidth = width;
    _correlated.node->serial = first->kind == portKind::serialModule;
    if (_correlated.node->serial) refuseOnboardMemory(status);
}

// Only a module's own names set it up, and not those that the chassis has for its slot. All its inputs can be read
// then, but only the outputs that were named so get samples.
void tVardoChassisCDIODeviceExpert::refuseUnservedLines(tStatus2& status) const
{
    uint32_t modules = 0;
    bool hasOthers = false;
    for (const auto& channel : channels())
    {
        iAttributeProvider& provider = *channel;
        if (valueOfAttribute<uint32_t>(provider, attributes::dioSPISettingsID, status) == noRuntimePrimitiveID)
            hasOthers = true;
        else
            modules |= bitOfSlot(valueOfAttribute<uint32_t>(provider, attributes::slotNumber, status));
    }
    if (modules == 0 || !hasOthers) return;
    const auto isUnserved = [&](const auto& port) {
        const std::optional<uint32_t> slot = slotOfSubdevice(caps(), port->number);
        return port->lineMask != 0 && slot && (modules & bitOfSlot(*slot)) == 0;
    };
    if (_isOutput() || std::ranges::any_of(_correlated.lineTree->subdevices(), isUnserved))
        report(status, statuses::portKindsDiffer);
}

bool tVardoChassisCDIODeviceExpert::drivesLinesDirectly() const
{
    return _ports->streamDirection == tPortRecord::streamedOut &&
           (_ports->usesOnlyOnboardMemory || (!_context().numbersEngines() && !_correlated.node->serial));
}

void tVardoChassisCDIODeviceExpert::tellOnboardBufferSize(tStatus2& status)
{
    const tCDIOCaps& chip = _correlated.capabilities->streamCaps();
    uint32_t samples = _isOutput() ? chip.outputFIFO : chip.inputFIFO;
    // With the first of a segment's own ports a sample takes two words.
    const auto takesTwoWords = [](const auto& port) {
        return port->kind == portKind::ownPort && port->number % 2 == 0;
    };
    if (_correlated.node->serial)
        samples = caps().streamFIFOBytes / 16;
    else if (_context().numbersEngines() && !_ports->usesOnlyOnboardMemory)
        samples = caps().streamFIFOBytes / 8;
    else if (_isOutput() && std::ranges::any_of(_correlated.lineTree->subdevices(), takesTwoWords))
        samples /= 2;
    _buffer().onboardSize.setValueIfChanged(samples, status);
}

void tVardoChassisCDIODeviceExpert::_finishSettings(tStatus2& status)
{
    _ports->onDemand = _correlated.node->kind == digitalTransfer::onDemand;
    const tDigitalTransferSettings& transfer = _isOutput() ? _correlated.node->output : _correlated.node->input;
    if (!status.isError() && caps().segments > 1 && transfer.mechanism.value != programmedIO)
        layOutSegments(_correlated);
}

// A scan has the words of serial modules in the order of their slots.
void tVardoChassisCDIODeviceExpert::numberSerialModules(tStatus2& status)
{
    for (iDeviceExpert* module : _children)
    {
        const uint32_t slot = bitOfSlot(valueOfAttribute<uint32_t>(*module, attributes::slotNumber, status));
        const auto before = static_cast<uint32_t>(std::popcount(_correlated.capabilities->slotMask & (slot - 1)));
        setByExpert<uint32_t>(*module, attributes::serialModulePosition, before, status);
    }
}

void tVardoChassisCDIODeviceExpert::configurePriming(tStatus2& status)
{
    if (status.isError()) return;
    if (!_isOutput() || _outputTiming.isSinglePoint()) return _priming.withdraw(status);
    tPrimingPlan plan{.isDynamic = _ports->streamDirection == tPortRecord::streamedOut,
                      .isDirect = drivesLinesDirectly(),
                      .timingControllerID = _outputTiming.getControllerID()};
    if (plan.isDynamic)
        if (auto* stream = castTo<tVardoChassisCDIOOutputStreamSettingsBuilder>(_streamBuilder.get(), status))
            plan.adaptorID = stream->getAdaptorSettingsID();
    _priming.configure(plan, status);
}

uint32_t tVardoChassisCDIODeviceExpert::_getOutputTimingSettingsReference(tStatus2&)
{
    const bool enginePrimes =
        _context().numbersEngines() && !_ports->usesOnlyOnboardMemory && !_outputTiming.isSinglePoint();
    return enginePrimes ? _priming.getDynamicID() : noRuntimePrimitiveID;
}

// Serial modules get their first values at the start. In a controller the engine sees to that itself.
void tVardoChassisCDIODeviceExpert::_addPrimingStartOperations(tControlList& list, tStatus2& status)
{
    if (_correlated.node->serial && _ports->streamDirection == tPortRecord::streamedOut && !_context().numbersEngines())
        list.add({_priming.getDynamicID(), controls::primitive::primeOutputsAtStart}, status);
}

void tVardoChassisCDIODeviceExpert::commitChassisServices(tStatus2& status)
{
    _link.commit(status);
    _watchdog.commit(static_cast<iTimingExpert&>(_outputTiming), status);
    if (caps().watchdog) _correlated.collector->registerProvider(_watchdog, tNesting::outer, tNesting::outer, status);
    iTimingExpert& timing = _timing();
    _syncMonitor.setEngine(_timing().getControllerID());
    _syncMonitor.compile(syncUnlock(), timing, _timing().timeSynchronisation(), channels(), status);
}

tObject* tVardoChassisCDIODeviceExpert::queryExpertInterface(const tClass& wanted, tStatus2& status)
{
    if (status.isError()) return nullptr;
    const bool isOfTiming =
        wanted == staticGetClass<iSupportedSyncStrategies>() || wanted == staticGetClass<iWaitForValidTimestamp>();
    const bool isOffered =
        _hasChannels() && (wanted != staticGetClass<iWaitForValidTimestamp>() || _context().keepsTime());
    return isOfTiming && isOffered ? &_timing() : tTMX5CDIODeviceExpert::queryExpertInterface(wanted, status);
}

iAttribute* tVardoChassisCDIODeviceExpert::queryDeviceAttributePtr(uint32_t id, tStatus2& status)
{
    if (status.isError()) return nullptr;
    if (_hasChannels() && syncUnlock().holds(id))
    {
        iTimingExpert& timing = _timing();
        return _syncMonitor.queryUnlockAttribute(syncUnlock(), id, timing, channels(), status);
    }
    if (_statuses.holds(id)) return _statuses.queryAttribute(id, status);
    return tTMX5CDIODeviceExpert::queryDeviceAttributePtr(id, status);
}

void tVardoChassisCDIODeviceExpert::addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    if (step == tStep::stop) _syncMonitor.addControlOperations(step, list, status);
    tTMX5CDIODeviceExpert::addControlOperations(step, list, status);
    if (step == tStep::start) _syncMonitor.addControlOperations(step, list, status);
}

}
}
