// Decides which way the samples take, and whether mechanism, buffer and wait mode go with it. The ways are those of
// digitalTransfer.
#include "kvdgxu/tDigChannelExpert.h"
#include "kvkiwano/numbers.h"
#include "kvmiox/cdio/changeDetectionLines.h"
#include "kvmiox/expertToolbox.h"
#include "kvmiox/settingReports.h"
#include "kvmiox/talsa/transferChoice.h"
#include "kvmiox/tmx5/cdio/streamBuilders.h"
#include "kvmiox/tmx5/cdio/tTMX5CDIODeviceExpert.h"

namespace nKVMEX100
{
namespace
{

using namespace values::dataTransferActiveTransferMode;
namespace id = attributes;
namespace timingTypes = values::sampleTimingType;
namespace waitModes = values::waitMode;

// An input task with one of these two mechanisms goes through compileBufferedInput. Programmed I/O
// and any other mechanism count as not streamed.
bool isStreamed(int32_t mechanism)
{
    return mechanism == dma || mechanism == usbBulk;
}

// The single-point records hold a wait mode as a signed index, so the attribute's value is
// translated here and not copied.
int32_t indexOfWaitMode(const tEnumAttribute& mode, tStatus2& status)
{
    return static_cast<int32_t>(waitModeCodeOf(mode.currentValue, status));
}

}

// Settles the task in a fixed order: channels, mechanism, transfer, stream builder, engine, and
// last the records of ports and stream. Each step reads what the one before left in the correlated
// node. Most reports don't end the method; later steps look at the status before they commit
// anything.
void tTMX5CDIODeviceExpert::_compile(tStatus2& status)
{
    if (_timing().isSinglePoint() && !hasSinglePoint())
        report(status, statuses::valueOutOfRange)
            .discreteRangeError(id::acquisitionType, _timing().acquisitionType.currentValue,
                                std::array{values::acquisitionType::finite, values::acquisitionType::continuous});
    _compileChannels(this, status);
    // The channels may all have been replaced by some that go the other way.
    for (auto* timing : std::initializer_list<tTMX5CDIOTimingExpert*>{&_inputTiming, &_outputTiming})
        if (timing != &_timing() && timing->holdsEngine()) timing->withdrawEngine(status);
    // Change detection belongs to input alone, so a task that now writes has to give back the
    // routes an earlier input task may have made for the event.
    if (_isOutput()) _inputTiming.releaseChangeEvent(status);
    auto* immediate = castTo<tCDIOImmedDigSettingsBuilder>(_immediateBuilder.get(), status);
    if (!immediate) return;

    // Only a task with an engine settles these two.
    _correlated.node->acquisitionType = values::acquisitionType::finite;
    // A task with an engine overwrites this with the settled size in compileBufferedInput or
    // compileBufferedOutput. For the others the zero stays, and settleWaitMode reads it as having
    // no buffer.
    _correlated.node->bufferSize = 0;
    // Has to come before chooseTransfer, which tells buffered from unbuffered change detection by
    // the mechanism.
    defaultMechanism();
    const uint32_t transfer = chooseTransfer(status);
    // Unbuffered change detection counts as having no engine here, so its port record gets no
    // controller ID and compileTimed is skipped.
    const bool hasEngine =
        transfer == digitalTransfer::sampleClocked || transfer == digitalTransfer::bufferedChangeDetection;
    immediate->timingControllerID = hasEngine ? _timing().getControllerID() : noRuntimePrimitiveID;
    // The stream builder is chosen before the timing is compiled, since the engine's record names the stream's
    // primitives.
    _useStreamBuilderFor(transfer, status);
    // The typed pointer is what compileTimed and the two commits ask for transfer ID, data ID and
    // raw data width, so it has to follow each change of the stream builder.
    _timedBuilder = castTo<tTMX5StreamBuilder>(_streamBuilder.get());
    // Done before compileTimed, so that a record left over from the other direction or from an
    // earlier single-point task is gone when the new one is committed.
    releaseSinglePoints(hasEngine && _timing().isSinglePoint(), status);
    if (hasEngine) compileTimed(status);
    _timing().bindDeferredEngineResolution(status);

    // The channels now show what was settled, and the records of ports and stream are made from that.
    _correlated.channelGroup->setCoercedAndMarkVerified(status);
    _finishSettings(status);
    immediate->compile(status);
    // The stream's record is made after the port record, and not at all once an error has been
    // reported.
    if (!status.isError()) _streamBuilder->compile(status);
}

// Gives the setting of the direction in use by reference, so a caller that sets a default changes
// the node itself.
tChannelSetting<int32_t>& tTMX5CDIODeviceExpert::mechanism()
{
    return (_isOutput() ? _correlated.node->output : _correlated.node->input).mechanism;
}

// Has to follow the same direction as mechanism(), since reports pair this ID with that value.
uint32_t tTMX5CDIODeviceExpert::mechanismID() const
{
    return _isOutput() ? id::doTransferMechanism : id::diTransferMechanism;
}

// Sets a default only, and a mechanism chosen by the user stays. On demand gives programmed I/O on
// any bus, USB gives bulk transfer, and elsewhere it is DMA, except that a single-point output
// gets programmed I/O, which compileBufferedOutput demands of it.
void tTMX5CDIODeviceExpert::defaultMechanism()
{
    if (_timing().timingType.currentValue == timingTypes::onDemand)
        mechanism().setUnlessByUser(programmedIO);
    else if (_correlated.capabilities->isOnUsb())
        mechanism().setUnlessByUser(usbBulk);
    else
        mechanism().setUnlessByUser(_isOutput() && _timing().isSinglePoint() ? programmedIO : dma);
}

// The timing of a task without an engine is compiled here already.
uint32_t tTMX5CDIODeviceExpert::chooseTransfer(tStatus2& status)
{
    // The result picks the stream builder and decides whether the task gets an engine. Output
    // knows two ways, on demand and sample clocked; input can also take the two ways of change
    // detection.
    const int32_t timingType = _timing().timingType.currentValue;
    if (timingType == timingTypes::onDemand)
    {
        compileUnbuffered(status);
        return digitalTransfer::onDemand;
    }
    if (_isOutput()) return digitalTransfer::sampleClocked;
    if (timingType == timingTypes::changeDetection) return chooseChangeDetectionTransfer(status);
    takeExportedSignal(values::signal::sampleClock, status);
    return digitalTransfer::sampleClocked;
}

// Each way of timing allows exactly one signal to be exported. A user's other choice is reported,
// but the line is still written to the node; without a choice the node gets none, which clears the
// line of an earlier compile.
void tTMX5CDIODeviceExpert::takeExportedSignal(int32_t allowed, tStatus2& status)
{
    const tEnumAttribute& signal = _inputTiming.exportedSignal;
    const bool isExported = signal.isSetByUser();
    if (isExported && signal.currentValue != allowed)
        report(status, statuses::signalNotAllowed)
            .discreteRangeError(signal.getID(), signal.currentValue, std::array{allowed});
    _correlated.node->exportedSignalLine =
        isExported ? _inputTiming.exportedSignalLine.currentValue : specialValue::none;
}

// Fills the node for change detection first and then chooses by mechanism. A streamed task returns
// early and has its timing compiled later by compileTimed; an unbuffered one is compiled right
// here.
uint32_t tTMX5CDIODeviceExpert::chooseChangeDetectionTransfer(tStatus2& status)
{
    tCDIODeviceNode& node = *_correlated.node;
    takeExportedSignal(values::signal::changeDetection, status);
    node.claimsOutsideLines = _inputTiming.changeDetectionFlag.currentValue;
    // The node holds 32 bits. For a finite task the input timing reports counts above 0xFFFFFFFE,
    // so a count that was cut short doesn't pass unnoticed.
    node.samplesPerChannel = static_cast<uint32_t>(_inputTiming.samplesPerChannel.currentValue);
    setUpChangeDetection(_correlated, _inputTiming, {.hidesUnknownDevice = true}, status);
    // Replaces the finite type that _compile put there as a default, before the node is asked
    // below whether it is single point.
    node.acquisitionType = _inputTiming.acquisitionType.currentValue;

    // Single-point tasks skip the agreement on the buffer, but each of their ports must be able to
    // be clocked by hardware. The line named in the report stands for the first port that can't.
    if (!node.isSinglePoint())
        agreeOnChangeDetectionBuffer(status);
    else if (const nKVDGX100::tLineNode* line = firstLineThatCantBeClocked())
        withSetting(report(status, statuses::attributeNotSupported), id::acquisitionType, node.acquisitionType)
            .item(reportItem::deviceGUID, _context().device)
            .item(reportItem::physicalChannelInUse, line->name);

    if (isStreamed(mechanism().value)) return digitalTransfer::bufferedChangeDetection;
    // From here on the mechanism isn't streamed, so whatever isn't programmed I/O has no way to
    // deliver changes.
    if (mechanism().value != programmedIO)
        report(status, statuses::valueOutOfRange).discreteRangeError(mechanismID(), mechanism().value, std::array{dma});
    // An unset size becomes zero, so only a size that was set to something else is refused.
    if (!isSet(_buffers.input.size)) _buffers.input.size.setValueIfChanged(0, status);
    if (_buffers.input.size.currentValue != 0) refuseBufferForMechanism(status);
    // Where engines are numbered, the input timing asks for an engine whenever changes are
    // detected, so reading them without a buffer is refused. The report names the pair that
    // collides: a buffer size of 0 and change detection.
    if (_context().numbersEngines())
        report(status, statuses::changeDetectionConflict)
            .attribute(reportItem::attributeInText, id::inputBufferSize)
            .item(reportItem::attributeValue, uint64_t{0})
            .attribute(reportItem::attributeInText, id::sampleTimingType)
            .valueOf(reportItem::attributeValue, id::sampleTimingType, timingTypes::changeDetection);
    compileUnbuffered(status);
    return digitalTransfer::unbufferedChangeDetection;
}

// A user who wants no buffer wants programmed I/O, and the other way round.
void tTMX5CDIODeviceExpert::agreeOnChangeDetectionBuffer(tStatus2& status)
{
    // With an unset size the mechanism stays as it is. A size of 0 turns a default mechanism into
    // programmed I/O. What is left over is a conflict: size 0 with the user's DMA gives true
    // against false, and size 1000 with programmed I/O gives false against true.
    const tU64Attribute& size = _buffers.input.size;
    if (!isSet(size)) return;
    if (size.currentValue == 0) mechanism().setUnlessByUser(programmedIO);
    if ((size.currentValue == 0) != (mechanism().value == programmedIO))
        report(status, statuses::bufferConflictsWithMechanism)
            .conflictingAttribute(size.getID(), size.currentValue)
            .conflictingAttribute(mechanismID(), mechanism().value);
}

// Shared by on-demand tasks and unbuffered change detection. Neither can be single point or have a
// block size, and both must use programmed I/O. The timing is compiled with false for its buffer.
void tTMX5CDIODeviceExpert::compileUnbuffered(tStatus2& status)
{
    tTMX5CDIOTimingExpert& timing = _timing();
    if (timing.isSinglePoint())
        report(status, statuses::singlePointOnDemand)
            .conflictingAttribute(id::sampleTimingType, timing.timingType.currentValue)
            .conflictingAttribute(_buffer().size.getID(), _buffer().size.currentValue);
    timing.compileTiming(false, status);
    if (timing.blockSize.currentValue != 0) report(status, statuses::blockSizeWithoutBuffer);
    requireProgrammedIO(status);
    settleWaitMode(status);
}

// The device supplies the class names, so one method serves all three kinds of timed stream. The
// builder is wired to the timing in use and to the single-point record of the same direction. If
// no instance can be made, the result is null and the status tells why.
std::unique_ptr<nKVDGX100::iDigStreamBuilder> tTMX5CDIODeviceExpert::_createTimedStreamBuilder(uint32_t transfer,
                                                                                               tStatus2& status)
{
    const tStreamBuilderNames names = _getStreamBuilderNames();
    const bool isUnbuffered = transfer == digitalTransfer::unbufferedChangeDetection;
    const char* name = isUnbuffered ? names.changeDetection : _isOutput() ? names.output : names.input;
    std::unique_ptr<tTMX5StreamBuilder> made = newInstanceOf<tTMX5StreamBuilder>(name, status);
    if (made) made->wire(_timing(), _isOutput() ? _outputPoint.getUserID() : _inputPoint.getUserID());
    return made;
}

// Withdraws the records of single points that the task doesn't have any more.
void tTMX5CDIODeviceExpert::releaseSinglePoints(bool hasSinglePoints, tStatus2& status)
{
    // An input task with single points releases just the output record, and an output task just
    // the input one. Without single points both go, and the supervisor ID is reset so that it
    // doesn't name a withdrawn record.
    if (!hasSinglePoints || _isOutput()) _inputPoint.release(status);
    if (!hasSinglePoints || !_isOutput()) _outputPoint.release(status);
    if (!hasSinglePoints) _waiting.setSupervisorID(noRuntimePrimitiveID);
}

// Links the timing to the stream and then compiles the direction in use. The builder must have
// been chosen already, since its IDs are taken here.
void tTMX5CDIODeviceExpert::compileTimed(tStatus2& status)
{
    if (status.isError()) return;
    tTMX5CDIOTimingExpert& timing = _timing();
    const uint32_t singlePointID =
        _isOutput() ? _outputPoint.controller.getSettingsID() : _inputPoint.controller.getSettingsID();
    timing.setTransferID(_timedBuilder->getTransferID());
    // A single-point task has no buffer to name, so the settings of its own controller stand in
    // for the stream's data. Both IDs are set before compileTiming runs in the methods below.
    timing.setDataID(timing.isSinglePoint() ? singlePointID : _timedBuilder->getDataID());

    if (_isOutput())
        compileBufferedOutput(status);
    else if (isStreamed(mechanism().value))
        compileBufferedInput(status);
    else
        // The builder refuses this task later, since it has no buffer.
        return;
    // Needs the buffer size that the branches above have written to the node.
    settleWaitMode(status);
    timing.prepareRouting(status);
}

// Checks and settles everything first, returns on any error, and only then fills the node and
// compiles the timing.
void tTMX5CDIODeviceExpert::compileBufferedInput(tStatus2& status)
{
    checkPortsCanBeClocked(status);
    for (const auto& channel : _correlated.channelGroup->channels())
    {
        nKVEXL200::iAttributeProvider& provider = *channel;
        // A flag that isn't zero conflicts with buffered input. The loop goes on after a report,
        // so each channel with such a flag is reported.
        if (const auto flag = valueOfAttribute<uint32_t>(provider, id::dioChannelFlag, status))
            report(status, statuses::channelFlagConflictsWithBuffer)
                .conflictingAttribute(id::sampleTimingType, _inputTiming.timingType.currentValue)
                .conflictingAttribute(id::dioChannelFlag, flag);
    }
    if (_inputTiming.isSinglePoint())
    {
        refuseSinglePointOnRemoteHost(_context(), status);
        chooseSinglePointWaitModes(status);
    }
    settleInputBufferSize(status);
    if (status.isError()) return;

    tCDIODeviceNode& node = *_correlated.node;
    node.bufferSize = _buffers.input.size.currentValue;
    node.input.condition.value = values::inputDataTransferCondition::standard;
    _inputTiming.setRawDataWidth(_timedBuilder->getRawDataWidth());
    _inputTiming.compileTiming(node.bufferSize != 0, status);
    // Comes after compileTiming because this record takes its sample period from the rate of the
    // timing.
    if (_inputTiming.isSinglePoint()) commitInputSinglePoint(status);

    // The default depends on whether the task is continuous and on its pretrigger samples, so it
    // waits until the timing is compiled.
    defaultOverwriteMode(_buffers.overwriteMode, node.isContinuous(), _inputTiming.getPretriggerSamples(), status);
    markVerified(listOf(&_buffers.overwriteMode), status);
    node.overwrites = _buffers.overwriteMode.currentValue == values::overwriteMode::overwrite;
}

// A single-point task ends up with zero or an error. An unset size is worked out from count, rate
// and whether the task is finite. A size set to zero is refused with DMA but let through with USB
// bulk transfer.
void tTMX5CDIODeviceExpert::settleInputBufferSize(tStatus2& status)
{
    tU64Attribute& size = _buffers.input.size;
    if (_inputTiming.isSinglePoint())
        refuseBufferWithSinglePoint(status);
    else if (!isSet(size))
        size.setValueIfChanged(defaultInputBufferSize(!_inputTiming.isFinite(),
                                                      _inputTiming.samplesPerChannel.currentValue,
                                                      _inputTiming.getChosenRate(), status),
                               status);
    else if (size.currentValue == 0 && mechanism().value == dma)
        refuseBufferForMechanism(status);
    markVerified(listOf(&size, &_buffers.input.onboardSize), status);
}

// A single-point output is committed before its timing is compiled, unlike the input, because its
// record takes no sample period. The other outputs settle a buffer instead.
void tTMX5CDIODeviceExpert::compileBufferedOutput(tStatus2& status)
{
    checkPortsCanBeClocked(status);
    if (_outputTiming.isSinglePoint())
    {
        requireProgrammedIO(status);
        refuseBufferWithSinglePoint(status);
        commitOutputSinglePoint(status);
    }
    else
        settleOutputBufferSize(status);
    checkOnboardMemory(status);
    markVerified(listOf(&_buffers.output.size, &_buffers.output.onboardSize, &_buffers.regenerationMode), status);
    if (status.isError()) return;

    tCDIODeviceNode& node = *_correlated.node;
    node.bufferSize = _buffers.output.size.currentValue;
    node.regenerates = _buffers.regenerationMode.currentValue == values::regenerationMode::allow;
    node.output.condition.value = values::outputDataTransferCondition::fullDepth;
    // Set before compileTiming, like the transfer and data IDs in compileTimed.
    _outputTiming.setPrimingID(_getOutputTimingSettingsReference(status));
    _outputTiming.compileTiming(node.bufferSize != 0, status);
}

void tTMX5CDIODeviceExpert::settleOutputBufferSize(tStatus2& status)
{
    tU64Attribute& size = _buffers.output.size;
    if (!isSet(size))
    {
        const bool isOnboard = _correlated.node->usesOnlyOnboardMemory.value != 0;
        // The default is one sample of buffer for each sample per channel, cut to the onboard size
        // when the task may use nothing else. With 10000 samples and 8191 onboard the size becomes
        // 8191; without the restriction it stays 10000.
        const uint64_t most = isOnboard ? _buffers.output.onboardSize.currentValue : UINT64_MAX;
        size.setValueIfChanged(std::min(_outputTiming.samplesPerChannel.currentValue, most), status);
        return;
    }
    // Zero turns a default DMA into programmed I/O, so the check below meets DMA here only if the
    // user chose it. Zero with USB bulk transfer passes. Any other size needs one of the streamed
    // mechanisms, so 1000 with programmed I/O is refused.
    if (size.currentValue == 0) mechanism().setUnlessByUser(programmedIO);
    if (size.currentValue == 0 ? mechanism().value == dma : !isStreamed(mechanism().value))
        refuseBufferForMechanism(status);
}

// Applies just to tasks held to onboard memory. A size chosen by default was already cut to fit,
// so the second check is for sizes that the user set.
void tTMX5CDIODeviceExpert::checkOnboardMemory(tStatus2& status)
{
    if (_correlated.node->usesOnlyOnboardMemory.value == 0) return;
    if (_buffers.regenerationMode.currentValue == values::regenerationMode::doNotAllow)
        report(status, statuses::onboardMemoryNeedsRegeneration);
    if (_buffers.output.size.currentValue > _buffers.output.onboardSize.currentValue)
        report(status, statuses::bufferLargerThanOnboardMemory)
            .item(reportItem::onboardMemorySize, _buffers.output.onboardSize.currentValue)
            .item(reportItem::memoryNeeded, _buffers.output.size.currentValue);
}

// Only a task that has something to wait for has a wait mode.
void tTMX5CDIODeviceExpert::settleWaitMode(tStatus2& status)
{
    // With a buffer the mode is settled even if the user chose none. Input without one, single
    // point or changes read by programmed I/O, has it settled only on request. In every other
    // case, such as an on-demand write, a mode that the user set is refused.
    tCDIODeviceNode& node = *_correlated.node;
    const int32_t timingType = _timing().timingType.currentValue;
    const bool hasBuffer = timingType != timingTypes::onDemand && node.bufferSize != 0 && !node.isSinglePoint();
    const bool readsUnbuffered =
        !_isOutput() &&
        (node.isSinglePoint() || (timingType == timingTypes::changeDetection && mechanism().value == programmedIO));

    const bool isWanted = _buffer().waitMode.isSetByUser();
    if (hasBuffer || (isWanted && readsUnbuffered))
        _buffer().settleWaitMode(node, status);
    else if (isWanted)
        _buffer().refuseWaitMode(node, timingType, _buffer().size.getID(), status);
}

// Settles two modes, that of the read and that of the wait for the clock. The second takes over
// the first unless the user set it, so the order matters.
void tTMX5CDIODeviceExpert::chooseSinglePointWaitModes(tStatus2& status)
{
    tEnumAttribute& mode = _buffers.input.waitMode;
    if (!mode.isSetByUser())
    {
        mode.setValueIfChanged(waitModes::waitMode0, status);
        _correlated.node->waitMode = mode.currentValue;
    }
    else if (mode.currentValue == waitModes::sleep)
        refuseSleeping(status);
    tEnumAttribute& ofClock = _inputTiming.singlePointWaitMode;
    if (!ofClock.isSetByUser()) ofClock.setValueIfChanged(mode.currentValue, status);
}

// Copies the settled attributes into the record and commits it, then makes it the supervisor of
// waiting. Nothing is written once an error is reported.
void tTMX5CDIODeviceExpert::commitInputSinglePoint(tStatus2& status)
{
    if (status.isError()) return;
    const double rate = _inputTiming.getRate();
    nKVMRX100::tInputHWTSPControllerSettings& record = _inputPoint.controller.settings;
    record.controller = {.rawDataWidth = _timedBuilder->getRawDataWidth(),
                         .singlePointSetting1 = _inputTiming.singlePointSetting1.currentValue,
                         .singlePointInputSetting = _singlePointInputSetting.currentValue,
                         .singlePointSetting2 = _inputTiming.singlePointSetting2.currentValue,
                         .readWaitMode = indexOfWaitMode(_buffers.input.waitMode, status),
                         .clockWaitMode = indexOfWaitMode(_inputTiming.singlePointWaitMode, status),
                         .samplePeriod = convertDoubleToFixed128(rate > 0 ? 1 / rate : 0),
                         .periodIsValid = 0,
                         .option = 0};
    record.link.controllerTransferValue = _inputTiming.controllerTransferValue.currentValue;
    _inputPoint.commit(status);
    _waiting.setSupervisorID(_inputPoint.getUserID());
}

void tTMX5CDIODeviceExpert::commitOutputSinglePoint(tStatus2& status)
{
    refuseSinglePointOnRemoteHost(_context(), status);
    if (status.isError()) return;
    tEnumAttribute& waitMode = _outputTiming.singlePointWaitMode;
    if (waitMode.isSetByUser()) waitMode.setValueIfChanged(waitModes::waitMode0, status);

    nKVMRX100::tOutputHWTSPControllerSettings& record = _outputPoint.controller.settings;
    record.clockWaitMode = indexOfWaitMode(waitMode, status);
    record.frameBytes = _timedBuilder->getRawDataWidth();
    record.singlePointSetting1 = _outputTiming.singlePointSetting1.currentValue;
    record.singlePointSetting2 = _outputTiming.singlePointSetting2.currentValue;
    record.link.controllerTransferValue = _outputTiming.controllerTransferValue.currentValue;
    _outputPoint.commit(status);
    _waiting.setSupervisorID(_outputPoint.getUserID());
}

// Gives the first line of the first port without hardware timing, or null if all ports have it.
// The line is there to put a name into a report; the capability belongs to the whole port.
const nKVDGX100::tLineNode* tTMX5CDIODeviceExpert::firstLineThatCantBeClocked() const
{
    for (const auto& port : _correlated.lineTree->subdevices())
        if (!_correlated.capabilities->getSubdeviceRecord(port->number).hardwareTimed) return port->firstLine();
    return nullptr;
}

// Makes at most one report, for the first such port, even if several ports can't be clocked.
void tTMX5CDIODeviceExpert::checkPortsCanBeClocked(tStatus2& status)
{
    if (const nKVDGX100::tLineNode* line = firstLineThatCantBeClocked())
        report(status, statuses::portWithoutHardwareTiming)
            .item(reportItem::deviceGUID, _context().device)
            .item(reportItem::physicalChannelInUse, line->name);
}

// An unset size quietly becomes zero, so the report is for sizes that were set. The size is that
// of the direction in use.
void tTMX5CDIODeviceExpert::refuseBufferWithSinglePoint(tStatus2& status)
{
    tU64Attribute& size = _buffer().size;
    if (!isSet(size)) size.setValueIfChanged(0, status);
    if (size.currentValue != 0)
        report(status, statuses::bufferWithSinglePoint)
            .conflictingAttribute(id::acquisitionType, _timing().acquisitionType.currentValue)
            .conflictingAttribute(size.getID(), size.currentValue);
}

// Makes no check of its own; the callers have already found that size and mechanism don't go
// together.
void tTMX5CDIODeviceExpert::refuseBufferForMechanism(tStatus2& status)
{
    report(status, statuses::bufferConflictsWithMechanism)
        .conflictingAttribute(mechanismID(), mechanism().value)
        .conflictingAttribute(_buffer().size.getID(), _buffer().size.currentValue);
}

// On-demand tasks get programmed I/O by default, so there it is a mechanism set by the user that
// fails.
void tTMX5CDIODeviceExpert::requireProgrammedIO(tStatus2& status)
{
    if (mechanism().value != programmedIO)
        report(status, statuses::onDemandNeedsNoBufferTransfer)
            .conflictingAttribute(id::sampleTimingType, _timing().timingType.currentValue)
            .conflictingAttribute(mechanismID(), mechanism().value);
}

}
