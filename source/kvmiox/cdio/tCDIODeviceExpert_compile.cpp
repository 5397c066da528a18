// Decides which kind of transfer a task gets, and where its samples take their clock from.
#include "kvmiox/cdio/tCDIODeviceExpert.h"

#include "kvdgxu/tDigChannelExpert.h"
#include "kvkiwano/numbers.h"
#include "kvmiop/talsa/tKMODSlotIndexUtilities.h"
#include "kvmiox/cdio/changeDetectionLines.h"
#include "kvmiox/talsa/moduleChannels.h"

using namespace nKVDGX100;
using namespace nKVMRX100;

namespace nKVMEX100
{
namespace
{

namespace timingType = values::sampleTimingType;
using values::acquisitionType::hardwareTimedSinglePoint;
using values::dataTransferActiveTransferMode::programmedIO;

constexpr const char* sourceFile = tCDIODeviceExpert::sourceFile;

// A line of a module, found by the name that the chassis has for it. Errors name it as the user knows it.
struct tModuleLine
{
    // The order matters: the mapping gives the slot, the slot gives the logical slot, and that
    // gives the module's GUID. `slot` counts from zero, as the index into the chassis's slot
    // table.
    tModuleLine(const tExpertContext& context, tWideView chassisName, tStatus2& status)
    {
        mapChassisLineToModuleLine(*context.product, chassisName, name, slot, status);
        const int32_t logicalSlot = tKMODSlotIndexUtilities::toLogicalSlotIndex(*context.product, slot, status);
        module = context.hardware->getKMODConfiguration().getKMODModuleGUID(context.device,
                                                                            static_cast<uint32_t>(logicalSlot), status);
    }

    // `line` is passed to `report` along with the source file, and has nothing to do with a
    // digital line. The caller can add further items to the report that is returned.
    nKVDIAG100::tReport refuse(tStatus2& status, int32_t code, uint32_t line) const
    {
        return report(status, code, sourceFile, line)
            .item(reportItem::deviceGUID, module)
            .item(reportItem::physicalChannelName, name);
    }

    // Only the slots on the chassis's first port reach the digital engine, so the error lists these.
    void nameBetterSlots(nKVDIAG100::tReport explanation, const tChassisCaps& chassis) const
    {
        // Slots count from zero in the table and from one in the error. If entries 0 to 3 have
        // chassis port 0, the user reads 1, 2, 3, 4, and a module at index 5 is said to be in slot
        // 6.
        tVector<uint32_t> better;
        for (uint32_t i = 0; i < chassis.slotTable.size(); ++i)
            if (chassis.slotTable[i].chassisPort == 0) better.append(i + 1);
        explanation.item(reportItem::slotNumber, slot + 1).items(reportItem::allowedValues, better);
    }

    tGUID module;
    tCaseInsensitiveWString name;
    uint32_t slot = 0;
};

void refuseOwnLine(const tExpertContext& context, tWideView name, int32_t code, uint32_t line, tStatus2& status)
{
    report(status, code, sourceFile, line)
        .item(reportItem::deviceGUID, context.device)
        .item(reportItem::physicalChannelInUse, name);
}

// Subdevice 0 passes without a look at the hardware. On a device without slots the line is refused
// under its own name. On a chassis the module's line is named, and other slots are suggested only
// if the present one isn't on chassis port 0.
void checkLineDetectsChanges(const tCDIOParts& parts, tWideView name, uint32_t subdevice, tStatus2& status)
{
    if (subdevice == 0) return;
    const tChassisCaps& chassis = parts.context().chassisCaps();
    if (chassis.slotTable.empty())
        return refuseOwnLine(parts.context(), name, statuses::lineWithoutChangeDetection, 896, status);
    const tModuleLine line(parts.context(), name, status);
    const nKVDIAG100::tReport explanation = line.refuse(status, statuses::lineWithoutChangeDetection, 885);
    if (chassis.slotTable[line.slot].chassisPort != 0) line.nameBetterSlots(explanation, chassis);
}

// A port that is hardware timed passes at once. Otherwise the error depends on the module: a
// serial one is refused as such, while for other kinds the slot is blamed and the suitable ones
// are listed. The port's first line stands for the whole port in the message.
void checkPortCanBeClocked(const tCDIOParts& parts, const tSubdeviceNode& port, tStatus2& status)
{
    if (parts.capabilities->getSubdeviceRecord(port.number).hardwareTimed) return;
    const tChassisCaps& chassis = parts.context().chassisCaps();
    if (chassis.slotTable.empty())
        return refuseOwnLine(parts.context(), port.firstLine()->name, statuses::portWithoutHardwareTiming, 1080,
                             status);
    const tModuleLine line(parts.context(), port.firstLine()->name, status);
    if (port.kind == portKind::serialModule)
        line.refuse(status, statuses::portWithoutHardwareTiming, 1057);
    else
        line.nameBetterSlots(line.refuse(status, statuses::slotWithoutHardwareTiming, 1065), chassis);
}

// `setUpChangeDetection` gets these rules, and with them the check that fits this kind of device.
constexpr tEdgeListRules edgeListRules{.sourceFile = sourceFile,
                                       .lineOfEmptyLists = 731,
                                       .lineOfForeignChannel = 819,
                                       .lineOfUnknownLine = 842,
                                       .checkLine = checkLineDetectsChanges};

}

void tCDIODeviceExpert::_compile(tStatus2& status)
{
    _compileChannels(this, status);
    _verifyLineCapabilities(status);
    const int32_t type = _timingType.getValue(status);
    if (status.isError()) return;

    // Whatever is neither change detection nor on demand counts as clocked, here and in the
    // branches below. Only change detection replaces this first choice, because it has two kinds
    // of transfer.
    uint32_t kind = type == timingType::onDemand ? digitalTransfer::onDemand : digitalTransfer::sampleClocked;
    if (type == timingType::changeDetection)
        kind = compileChangeDetection(status);
    else if (type == timingType::onDemand)
        compileOnDemand(status);
    else
        compileClocked(status);

    _useStreamBuilderFor(kind, status);
    // This copies the settled transfer from the node into the channels' attributes, so it can't
    // come before the branches above, which fill the node.
    _parts.channelGroup->setCoercedAndMarkVerified(status);
    // By now the device node has all that the builders need. The ports' records come first, because the stream refers
    // to them.
    _immediateBuilder->compile(status);
    _streamBuilder->compile(status);
}

// The kind of transfer isn't needed, as the direction alone picks the builder.
std::unique_ptr<iDigStreamBuilder> tCDIODeviceExpert::_createTimedStreamBuilder(uint32_t, tStatus2& status)
{
    constexpr char output[] = "nKVMEX100::tKMODChassisCDIOOutputStreamSettingsBuilder";
    return _isOutput() ? newInstanceOf<iDigStreamBuilder>(output, status) : _createInputStreamBuilder(status);
}

uint32_t tCDIODeviceExpert::compileChangeDetection(tStatus2& status)
{
    constexpr int32_t forOutput[] = {timingType::sampleClock, timingType::onDemand};
    if (_isOutput())
        report(status, statuses::valueOutOfRange, sourceFile, 464)
            .discreteRangeError(_timingType.getID(), _timingType.currentValue, forOutput);
    // The kind returned here has no meaning of its own, since the status already holds an error.
    if (status.isError()) return digitalTransfer::onDemand;

    tCDIODeviceNode& node = *_correlated.node;
    node.exportedSignalLine = _exportedSignalLine.getValue(status);
    setUpChangeDetection(_correlated, _timingAttributes, edgeListRules, status);

    // One of three wishes is enough to do without a buffer: single point acquisition, programmed
    // I/O chosen by the user, or a buffer size set to 0. A size that is 0 merely because nobody
    // set it doesn't count, so a finite task left at its defaults is buffered.
    const bool isUnbuffered = _acquisitionType.getValue(status) == hardwareTimedSinglePoint ||
                              (node.input.mechanism.setByUser && node.input.mechanism.value == programmedIO) ||
                              (_buffers.input.size.currentValue == 0 && isSet(_buffers.input.size));
    if (isUnbuffered)
        compileUnbufferedChangeDetection(status);
    else
        compileBuffered(status);
    _changeExport.exportToTerminals(terminalNames::changeDetectionEvent, 0, status);
    return isUnbuffered ? digitalTransfer::unbufferedChangeDetection : digitalTransfer::bufferedChangeDetection;
}

void tCDIODeviceExpert::compileUnbufferedChangeDetection(tStatus2& status)
{
    if (status.isError()) return;
    tCDIODeviceNode& node = *_correlated.node;
    const int32_t acquisition = _acquisitionType.currentValue;
    const bool isSinglePoint = acquisition == hardwareTimedSinglePoint;
    // These two are references on purpose. The size and the mechanism may still be changed below,
    // and the checks and reports have to see the new values.
    const uint64_t& buffer = _buffers.input.size.currentValue;
    const int32_t& mechanism = node.input.mechanism.value;

    if (!isSet(_buffers.input.size)) _buffers.input.size.setValueIfChanged(0, status);
    // With a buffer of 1000 and single point acquisition both this test and the next one hold, and
    // the more specific error is reported first. With a buffer of 1000 and programmed I/O in a
    // finite task, only the next one does.
    if (buffer != 0 && isSinglePoint)
        report(status, statuses::bufferWithSinglePoint, sourceFile, 492)
            .conflictingAttribute(attributes::inputBufferSize, buffer)
            .conflictingAttribute(attributes::acquisitionType, acquisition);
    if (buffer != 0)
        report(status, statuses::bufferConflictsWithMechanism, sourceFile, 497)
            .conflictingAttribute(attributes::inputBufferSize, buffer)
            .conflictingAttribute(attributes::diTransferMechanism, mechanism);

    // The default has to be filled in before the mechanism is checked, so that only a choice of
    // the user can be refused. One such case is a buffer size set to 0 together with a mechanism
    // other than programmed I/O.
    node.input.mechanism.setUnlessByUser(programmedIO);
    if (mechanism != programmedIO && isSinglePoint)
        report(status, statuses::singlePointNeedsOtherMechanism, sourceFile, 522)
            .conflictingAttribute(attributes::acquisitionType, acquisition)
            .conflictingAttribute(attributes::diTransferMechanism, mechanism);
    if (mechanism != programmedIO)
        report(status, statuses::bufferConflictsWithMechanism, sourceFile, 516)
            .conflictingAttribute(attributes::diTransferMechanism, mechanism)
            .conflictingAttribute(attributes::inputBufferSize, buffer);

    // No sample clock takes part here, so a route that the task may have held is given up. The
    // sample count is taken here because `compileBuffered`, which otherwise does it, isn't run.
    _clock.release(status);
    _clockExport.release(status);
    takeSampleCount(status);
}

void tCDIODeviceExpert::takeSampleCount(tStatus2& status)
{
    // After an error the node keeps its former count. The callers have already read the
    // acquisition type with `getValue`, so its current value can be used directly.
    if (status.isError()) return;
    _correlated.node->acquisitionType = _acquisitionType.currentValue;
    // The node holds 32 bits. For a finite buffered task the cast loses nothing, because
    // `compileBuffered` has by then refused counts above 0xFFFFFFFE.
    _correlated.node->samplesPerChannel = static_cast<uint32_t>(_samplesPerChannel.getValue(status));
}

void tCDIODeviceExpert::compileOnDemand(tStatus2& status)
{
    if (_acquisitionType.getValue(status) == hardwareTimedSinglePoint)
        report(status, statuses::singlePointOnDemand, sourceFile, 556)
            .conflictingAttribute(attributes::sampleTimingType, _timingType.currentValue)
            .conflictingAttribute(attributes::inputBufferSize, _buffers.input.size.currentValue);
    // A task on demand uses none of the three routes, so all are released, including any from an
    // earlier compile.
    _clock.release(status);
    _clockExport.release(status);
    _changeExport.release(status);
    compileTransferOnDemand(status);
}

void tCDIODeviceExpert::compileClocked(tStatus2& status)
{
    if (_acquisitionType.getValue(status) == hardwareTimedSinglePoint)
        report(status, statuses::singlePointNotSupported, sourceFile, 577)
            .conflictingAttribute(attributes::sampleTimingType, _timingType.currentValue)
            .conflictingAttribute(attributes::inputBufferSize, _buffers.input.size.currentValue);
    _changeExport.release(status);
    // The list of allowed values is empty because no signal can be chosen with a sample clock.
    // Only a value set by the user is refused, so the default does no harm.
    if (_exportedSignal.isSetByUser())
        report(status, statuses::signalNotAllowed, sourceFile, 593)
            .discreteRangeError(_exportedSignal.getID(), _exportedSignal.currentValue, std::span<const int32_t>());
    compileBuffered(status);
}

void tCDIODeviceExpert::compileBuffered(tStatus2& status)
{
    // Both clocked tasks and buffered change detection come through here, so the ports have to be
    // hardware timed in either case. The check of the status ends the checking at the first port
    // that fails.
    for (const auto& port : _parts.lineTree->subdevices())
        if (!status.isError()) checkPortCanBeClocked(_correlated, *port, status);
    checkSampleClock(status);
    checkChannelsCanBeBuffered(status);
    routeSampleClock(status);
    compileBufferedTransfer(status);

    constexpr uint64_t mostSamples = 0xFFFFFFFE;
    // The user's own number is tested, and only for finite tasks. It is unsigned, so the lower
    // bound refuses just 0. 1 and 4294967294 pass, and 4294967295 is refused.
    const uint64_t wanted = _samplesPerChannel.userDesiredValue;
    if (_acquisitionType.currentValue == values::acquisitionType::finite && (wanted < 1 || wanted > mostSamples))
        report(status, statuses::valueOutOfRange, sourceFile, 1178)
            .continuousRangeError<uint64_t>(_samplesPerChannel.getID(), wanted, 1, mostSamples);
    takeSampleCount(status);
    if (status.isError()) return;

    tCDIODeviceNode& node = *_correlated.node;
    const tInputAndOutput<double>& limits = _correlated.capabilities->streamCaps().rates;
    // A limit of 0 means that none is known, and the rate is then not checked. A rate equal to the
    // limit passes.
    const double fastest = _isOutput() ? limits.output : limits.input;
    node.rate = _rate.getValue(status);
    if (fastest != 0 && node.rate > fastest) report(status, statuses::rateAboveModuleLimit, sourceFile, 1189);
    node.inputBlockSize = _inputBlockSize.getValue(status);
    node.outputBlockSize = _outputBlockSize.getValue(status);

    compileWaitMode(status);
    // Only a task without errors up to the sample count gets here, so after a failure there these
    // attributes are not marked.
    markVerified(listOf(&_timingType, &_acquisitionType, &_samplesPerChannel, &_buffers.input.size,
                        &_buffers.input.onboardSize, &_buffers.output.size, &_buffers.output.onboardSize,
                        &_buffers.regenerationMode, &_buffers.overwriteMode, &_rate, &_allowsDefaultRate,
                        &_inputBlockSize, &_outputBlockSize),
                 status);
}

// The engine has no clock of its own, so the user has to name one. It doesn't divide that clock either, so for a
// timebase the rate has to be that of the timebase.
void tCDIODeviceExpert::checkSampleClock(tStatus2& status)
{
    constexpr std::pair<const char16_t*, double> timebases[] = {
        {u"100kHzTimebase", 100e3}, {u"10MHzRefClock", 10e6}, {u"20MHzTimebase", 20e6}, {u"80MHzTimebase", 80e6}};

    // Change detection is exempt because `routeSampleClock` gives it the change event as its
    // clock, whatever the source says.
    if (_timingType.currentValue != timingType::changeDetection && _clock.sourceAttributeMatchesDefault(status))
        report(status, statuses::sampleClockSourceUnresolved, sourceFile, 1092);
    const tCaseInsensitiveWString& source = _clock.source.getValue(status);
    const double rate = _rate.getValue(status);
    // The name may stand anywhere in the source, so a device prefix doesn't matter. With a source
    // that contains 20MHzTimebase, a rate of 20e6 passes and 1e6 is refused. A source that names
    // none of the four goes with any rate. The comparison is tolerant, so rounding in the rate
    // isn't taken for a difference.
    for (const auto& [name, itsRate] : timebases)
        if (source.find(name) != source.npos && tTolerantDouble{rate} != itsRate)
            report(status, statuses::sampleClockRateDiffersFromTimebase, sourceFile, 1114)
                .item(reportItem::sampleClockRate, rate)
                .item(reportItem::sourceTerminal, source);
}

void tCDIODeviceExpert::checkChannelsCanBeBuffered(tStatus2& status)
{
    if (_isOutput()) return;
    // Buffered input needs the flag to be nonzero on every channel, and each channel that has 0 is
    // reported.
    for (const auto& channel : _parts.channelGroup->channels())
        if (valueOfAttribute<uint32_t>(static_cast<iAttributeProvider&>(*channel), attributes::dioChannelFlag,
                                       status) == 0)
            report(status, statuses::channelFlagConflictsWithBuffer, sourceFile, 1134)
                .conflictingAttribute(attributes::sampleTimingType, _timingType.currentValue)
                .conflictingAttribute(attributes::dioChannelFlag, uint32_t{0});
}

void tCDIODeviceExpert::routeSampleClock(tStatus2& status)
{
    const tWideView engine = _isOutput() ? u"do/SampleClock" : u"di/SampleClock";
    // Each detected change clocks one sample, so the event goes straight to the engine. Otherwise
    // the source is the one that `checkSampleClock` has already examined, which is why that runs
    // first.
    if (_timingType.currentValue == timingType::changeDetection)
        _clock.route(terminalNames::changeDetectionEvent, engine, 0, status);
    else
    {
        _clock.setSource(_clock.source.getValue(status), status);
        _clock.setDestination(engine, status);
        _clock.specifyEdge({}, status);
    }
    // The export starts at the engine's own terminal, so in change detection too it carries the
    // clock that was routed above.
    _clockExport.exportToTerminals(engine, 0, status);
}

}
