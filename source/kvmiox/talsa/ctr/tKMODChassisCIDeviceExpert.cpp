/*
 * Builds and compiles the chassis side of a counter input task, from opening the chassis to
 * committing its settings record. Apart from disableChannel, the calls after initialize go through
 * _isReady first. analyzeTiming takes the modules through their analysis before the chassis's own
 * timing, which also sorts _channels by slot. compile builds on that order and on the settled
 * clock: a tCompilation reads the timing, picks between streaming and polling, settles the buffer,
 * lays out the scan and fills the record. Counters and status channels live in separate lists
 * until the scan brings them together.
 */
#include "kvmiox/talsa/ctr/tKMODChassisCIDeviceExpert.h"

#include "kvaqxfu/physicalChannels.h"
#include "kvkiwano/statusGuards.h"
#include "kvmior/records/resourceNames.h"
#include "kvmiox/ctr/counterAttributeHashes.h"
#include "kvmiox/initializerFor/productCapabilityTable.h"
#include "kvmiox/reportPlaces.h"
#include "kvmiox/talsa/ctr/tKMODChassisCIChannelExpert.h"
#include "kvmiox/talsa/transferChoice.h"

using namespace nKVEXL200;

namespace nKVMEX100
{
namespace
{

using tChannel = tKMODChassisCIChannelExpert;
namespace id = attributes;

const tRegistration<tKMODChassisCIDeviceExpert> registration{"nKVMEX100::tKMODChassisCIDeviceExpert"};

}

// Leaves _isInitialized false if a step fails, so that a half set up expert is not taken for a
// ready one.
void tKMODChassisCIDeviceExpert::initialize(iTaskFacade& task, nKVDVC100::IcfsObjectEZPtr configuration,
                                            tStatus2& status)
{
    if (status.isError()) return;
    const tDeviceIdentifierStatusAppender guard(_context.device, status);
    // A context that has a task already means a second call, which is reported as an internal
    // fault.
    if (_context.task) report(status, statuses::internalFault);
    _context.openChassis(task, std::move(configuration), status);
    // The status is tested first because the product is looked up only after the chassis has
    // opened without error. The lines below, and the timing expert later on, dereference
    // counterCaps.chassis without testing it again, so a product without it has to be refused
    // here.
    if (!status.isError() && !_context.product->counterCaps.chassis) report(status, statuses::productNotFound);
    if (status.isError()) return;

    _addAttributes(hashes::tKMODChassisCIDeviceExpertAttributeHash{}, {}, status);
    // Has to come before _timing.initialize, which reads the settings ID of this record.
    _subsystem.initialize(task, nKVRTL100::tEnvironmentID::kernelMode(),
                          _context.product->counterCaps.chassis->subsystemSupervisor, status);
    _initializeSubsystem(_subsystem.settings.data, engineMask(), status);
    _dma.initialize(status);
    runProductInstaller(tableColumn::ciDevice, *_context.product, _attributes, status);
    // The timing works on this expert's own lists and record, so channels created later are seen
    // by it, and its sorting changes the order in _channels.
    _timing.initialize(_context, _channels, _subsystem, _filterLines, status);
    _isInitialized = !status.isError();
}

// A chassis keeps its first engine for analog input, and offers "te0" and "te1".
uint32_t tKMODChassisCIDeviceExpert::engineMask() const
{
    // Sets bits 1 and 2 and leaves out bit 0, that of the first engine.
    if (!_context.numbersEngines()) return 0b110;
    // Sets one bit for each counter of the chassis: a count of 4 gives 0b1111, and 0 gives an
    // empty mask. The cap of 8 gives at most 0xFF, and keeps the shift below the 32 bits at which
    // it would be undefined.
    return (1u << std::min<uint32_t>(_context.chassisCaps().counterCount, 8)) - 1;
}

iChannelExpert* tKMODChassisCIDeviceExpert::createChannel(const tCaseInsensitiveWString& name,
                                                          const tPhysicalChannelConfigurationItr& place,
                                                          tStatus2& status)
{
    // The parent is created before the channel because setUp needs it. On failure nothing has been
    // added to the lists of this expert yet.
    if (!_isReady(status)) return nullptr;
    iChannelExpert* parent = createParentChannel(_parent, name, place, status);
    if (status.isError()) return nullptr;
    auto channel = takeNew(new tChannel, status);
    if (channel) channel->setUp(_context, name, place.getPhysicalChannelConfigurationRef(), parent, status);
    // The kind is asked for only after setUp. A channel that could not be allocated is null here,
    // so it is tested before the call and goes on with _channels.
    tChassisChannels& list = channel && channel->isStatusChannel() ? _statusChannels : _channels;
    return keepChannel<tChassisChannelExpert>(list, std::move(channel), _parent, name, status);
}

void tKMODChassisCIDeviceExpert::disableChannel(const tCaseInsensitiveWString& name, tStatus2& status)
{
    // The tests run from left to right and stop at the first list that has the name. The parent is
    // asked only when neither list has it, and without a parent an unknown name is passed over
    // without an error.
    if (!checkAllocation(name, status) || takeChannel(_channels, name) || takeChannel(_statusChannels, name)) return;
    if (_parent) _parent->disableChannel(name, status);
}

void tKMODChassisCIDeviceExpert::analyzeTiming(tStatus2& status)
{
    if (!_isReady(status)) return;
    const tDeviceIdentifierStatusAppender guard(_context.device, status);
    // The modules go first, since the chassis's timing then reads attributes of theirs, such as
    // their channel counts and highest rates.
    for (iDeviceExpert* module : _modules) module->analyzeTiming(status);
    _timing.analyzeTiming(status);
    withPlaces(status, sourceFile, {{statuses::conflictingSettings, 815}}, [&] { _verifySyncMonitor(status); });
}

// One compile, and what its steps find out for each other.
class tKMODChassisCIDeviceExpert::tCompilation
{
public:
    // Binds references into the expert. What the steps write to _record and _parameters therefore
    // lands in the expert and outlives this object, while the wishes, the timing type and the scan
    // start afresh with each compile.
    tCompilation(tKMODChassisCIDeviceExpert& expert, tStatus2& itsStatus) : e(expert), status(itsStatus) {}

    void run();

private:
    // Lists the counters in the chassis's record, and finds out what their users want of the transfer.
    void describeCounters();
    void readTiming();
    void chooseMechanism();
    void refuseBufferConflicts();
    void settleBuffer();
    void orderScan();
    void activateTransfer();

    // Has a meaning only after readTiming. Until then it compares with the initial 0.
    bool isOnDemand() const { return _timingType == values::sampleTimingType::onDemand; }

    tKMODChassisCIDeviceExpert& e;
    tStatus2& status;
    const tExpertContext& _context = e._context;
    nKVMRX100::tTalsaCISubsystemSettings& _record = e._subsystem.settings;
    tInputTransferParameters& _parameters = e._parameters;

    // Gathered from the counters in describeCounters, completed in chooseMechanism, and handed
    // back to the counters near the end of run.
    tTransferWishes _wishes;
    int32_t _timingType = 0;
    // The channels in the order of their samples within one scan. The position times sampleBytes
    // is a channel's offset. The pointers do not own the channels.
    tVector<tChannel*> _scan;
};

// Relies on analyzeTiming having been through: the coerced rate, the segment and the slot order of
// the counters come from there.
void tKMODChassisCIDeviceExpert::compile(tStatus2& status)
{
    if (!_isReady(status)) return;
    const tDeviceIdentifierStatusAppender guard(_context.device, status);
    tCompilation(*this, status).run();
}

void tKMODChassisCIDeviceExpert::tCompilation::run()
{
    e._beginCompile(_record.data, nKVMRX100::resourceNames::ciSubsystem, _context.chassisCaps().counterCount,
                    id::counterSettingsID, status);
    followUser(e._channels, &tChannel::condition, status);
    describeCounters();
    // The timing compiles these same filter lines, so attachments of an earlier compile have to be
    // gone before it starts.
    e._filterLines.clearAttachments(status);
    e._timing.compile(status);

    // Each of these works from what those before it have found.
    readTiming();
    chooseMechanism();
    refuseBufferConflicts();
    settleBuffer();
    orderScan();
    // Stops before a transfer is picked for settings that were refused. The same test after
    // activateTransfer keeps a failed transfer from reaching the channels.
    if (status.isError()) return;
    activateTransfer();
    if (status.isError()) return;

    // By now the wishes hold the final mechanism, be it the user's or the default, so the counters
    // can take over the outcome.
    for (const auto& counter : e._channels) counter->applyTransferValues(_wishes, status);
    // Needs the finished scan, because the index is the place: the first channel starts at 0, the
    // third at 2 * sampleBytes.
    for (size_t i = 0; i < _scan.size(); ++i)
        _scan[i]->placeSamples(_parameters.dataID, i * tChannel::sampleBytes, status);

    _record.subsystem.mode.startsWithoutTrigger = e._timing.isUntriggeredSampleClockTiming(status);
    // The size is in samples per counter, and the divisions drop the rest: memory for 1000 samples
    // shared by 3 counters gives 333. The test for an empty list keeps a task with status channels
    // alone from dividing by zero.
    if (!e._channels.empty())
        e._onboardBufferSize.setValueIfChanged(
            _context.product->counterCaps.chassis->onboardMemory / tChannel::sampleBytes / e._channels.size(), status);
    e._subsystem.commit(status);
    withPlaces(status, sourceFile, {{statuses::notSupported, 1084}}, [&] { e._commitCompanionRecords(status); });
}

// The chassis only has to know the slot of each counter. What they measure is in the records of their modules.
void tKMODChassisCIDeviceExpert::tCompilation::describeCounters()
{
    tVector<nKVMRX100::tCounterConfiguration>& entries = _record.subsystem.counters.counters;
    // The record lives on between compiles, so without this the counters would be listed again
    // behind the old ones.
    entries.clear();
    for (const auto& counter : e._channels)
    {
        // The counters merge into one and the same _wishes, so the transfer is decided for the
        // task and not for each counter.
        asCIChannel(counter).mergeTransferAttributes(_wishes, status);
        nKVMRX100::tCounterConfiguration entry;
        entry.isLast = counter == e._channels.back();
        // Slots count from 1 and the record counts from 0: a counter in slot 3 is entered with
        // index 2.
        entry.index = counter->getSlotNumber() - 1;
        entries.append(entry);
    }
    checkAllocation(entries, status);
}

void tKMODChassisCIDeviceExpert::tCompilation::readTiming()
{
    using namespace values::referenceTriggerWord;
    _timingType = e._readAcquisition(e._timing.sampleClock(), status);
    const bool hasReferenceTrigger = e._timing.getReferenceTriggerType(status) != values::triggerType::none;
    _parameters.referenceTriggerWord = hasReferenceTrigger ? withReferenceTrigger : withoutReferenceTrigger;
}

void tKMODChassisCIDeviceExpert::tCompilation::chooseMechanism()
{
    // The default depends on the timing type, so readTiming has to come first. From here on the
    // mechanism is valid either way, and the conflict tests treat a default like a choice of the
    // user.
    if (!_wishes.mechanismIsSet) _wishes.mechanism = defaultMechanism(_context, isOnDemand());
    const auto refuseOffUsb = [&](uint32_t attributeID, uint32_t line) {
        withPlaces(status, sourceFile, {{statuses::requestSettingOnlyOnUsb, line}},
                   [&] { refuseRequestSettingOffUsb(_context, attributeID, status); });
    };
    // Only a setting that was made is checked, so a chassis off USB is not refused for values
    // nobody asked for.
    if (_wishes.usbRequestSizeIsSet) refuseOffUsb(id::ciUsbRequestSize, 1263);
    if (_wishes.usbRequestCountIsSet) refuseOffUsb(id::ciUsbRequestCount, 1274);
}

// A clocked task is streamed through a buffer, and one on demand is polled without one. Nothing else will do.
void tKMODChassisCIDeviceExpert::tCompilation::refuseBufferConflicts()
{
    using enum tBufferWish;
    const tBufferWish buffer = bufferWishOf(e._bufferSize, status);
    const bool isPolled = _wishes.mechanism == values::dataTransferActiveTransferMode::programmedIO;
    const std::pair timing(id::sampleTimingType, _timingType);
    const std::pair size(id::inputBufferSize, e._bufferSize.getValue(status));
    const std::pair mechanism(id::ciTransferMechanism, _wishes.mechanism);
    // Takes two pairs of attribute and value, and names them in the report in the order given. The
    // pairs are auto because their values need not be of one type.
    const auto refuse = [&](int32_t code, uint32_t line, auto one, auto other) {
        report(status, code, sourceFile, line)
            .conflictingAttribute(one.first, one.second)
            .conflictingAttribute(other.first, other.second);
    };

    // The three tests exclude each other, so a clocked task gets at most one of these reports.
    // With programmedIO, for example, it is the timing type that conflicts with the mechanism
    // while the buffer is left to its default, but the buffer size once the user has set one.
    if (!isOnDemand())
    {
        if (buffer == none) refuse(statuses::clockedWithoutBuffer, 1290, timing, size);
        if (buffer == byDefault && isPolled) refuse(statuses::programmedIOWhenClocked, 1299, timing, mechanism);
        if (buffer == sized && isPolled) refuse(statuses::bufferWithProgrammedIO, 1355, size, mechanism);
    }
    else if (buffer == sized)
        refuse(statuses::bufferOnDemand, 1346, size, timing);
    else if (!isPolled)
        refuse(statuses::onDemandNeedsNoBufferTransfer, buffer == none ? 1309 : 1332, timing, mechanism);
    else if (_wishes.usbRequestSizeIsSet)
        report(status, statuses::inputRequestSettingWithoutBuffer, sourceFile, 1375)
            .attribute(reportItem::attributeID, id::ciUsbRequestSize);
}

void tKMODChassisCIDeviceExpert::tCompilation::settleBuffer()
{
    const bool isEndless = e._timing.isEndless(status);
    // A size set by the user stays as it is. The default is worked out from the coerced rate, not
    // the requested one, so the clock must have been verified.
    if (!isOnDemand() && !e._bufferSize.isSetByUser())
        e._bufferSize.setValueIfChanged(defaultInputBufferSize(isEndless, _parameters.samplesPerChannel,
                                                               e._timing.sampleClock().getCoercedRate(status), status),
                                        status);

    // A user's wait mode is checked, while a default needs no check: a clocked task gets sleep,
    // and one on demand keeps what it has.
    if (e._waitMode.isSetByUser())
        withPlaces(status, sourceFile, {{statuses::sleepNotAllowed, 1649}, {statuses::waitModeNeedsNoBuffer, 1625}},
                   [&] { e._checkWaitMode(!isOnDemand(), false, id::ciTransferMechanism, _wishes.mechanism, status); });
    else if (!isOnDemand())
        e._waitMode.setValueIfChanged(values::waitMode::sleep, status);

    if (!isOnDemand()) defaultOverwriteMode(e._overwriteMode, isEndless, _parameters.pretriggerSamples, status);
}

// A module sends its status behind its counters, and nothing when it has none of those in the task.
void tKMODChassisCIDeviceExpert::tCompilation::orderScan()
{
    // Needs the counters sorted by slot. With counters in slots 1, 1 and 3 and status channels in
    // slots 1 and 2, the scan becomes counter, counter, status of 1, counter. The status channel
    // of slot 2 is left out because that slot has no counter.
    for (size_t i = 0; i < e._channels.size(); ++i)
    {
        tChannel& counter = asCIChannel(e._channels[i]);
        if (!counter.hasWideSamples(status)) report(status, statuses::notSupported, sourceFile, 2014);
        _scan.append(&counter);
        const uint32_t slot = counter.getSlotNumber();
        // Waits for the last counter of a slot. If counters of one slot were not neighbours, the
        // slot's status would be added once for each group of them.
        if (i + 1 < e._channels.size() && e._channels[i + 1]->getSlotNumber() == slot) continue;
        for (const auto& other : e._statusChannels)
            if (other->getSlotNumber() == slot) _scan.append(&asCIChannel(other));
    }
    if (!checkAllocation(_scan, status)) return;

    _parameters.widestSampleBytes = tChannel::sampleBytes;
    // The product is made in 64 bits, so it cannot wrap around before countIn32Bits brings it down
    // to 32.
    _parameters.scanBytes = countIn32Bits(uint64_t{_scan.size()} * tChannel::sampleBytes, status);
    if (_context.chassisCaps().segments <= 1) return;
    // Splits the scan's bytes by backplane segment: two channels in one segment and one in another
    // give 2 and 1 times sampleBytes. A segment beyond the array adds nothing.
    for (tChannel* channel : _scan)
        if (const uint32_t segment = segmentOf(*channel, _context.chassisCaps(), status);
            segment < _parameters.bytesBySegment.size())
            _parameters.bytesBySegment[segment] += tChannel::sampleBytes;
}

void tKMODChassisCIDeviceExpert::tCompilation::activateTransfer()
{
    // The two transfers are of different classes. Naming one by their common base gives both
    // branches of the choice below a common type.
    iDataTransferSubExpert& stream = e._dma;
    e._pickTransfer(isOnDemand() ? e._polled : stream, {&e._dma, &e._polled}, status);
    // Has to agree with the transfer picked above, so both go by isOnDemand.
    _record.subsystem.mode.transferKind = isOnDemand() ? dataTransfer::polled : streamedTransferKind(_context);
    _record.subsystem.mode.segment = e._timing.getSegmentIndex();
    e._compileTransfer(_wishes, status);
}

}
