// Chooses the mechanism that moves a task's samples, the size of its buffer, and how the user waits for it.
#include "kvmiox/cdio/tCDIODeviceExpert.h"

#include "kvmiox/talsa/transferChoice.h"

namespace nKVMEX100
{
namespace
{

namespace mechanisms = values::dataTransferActiveTransferMode;
namespace inputCondition = values::inputDataTransferCondition;
namespace outputCondition = values::outputDataTransferCondition;
using mechanisms::programmedIO;
using values::acquisitionType::hardwareTimedSinglePoint;

// The lines at which users know two errors: USB requests were set, by count or by size, for a task that has no buffer.
struct tRequestLines
{
    uint32_t count;
    uint32_t size;
};

// Input and output have the same settings and errors, but different attributes, status codes and places for them.
struct tTerms
{
    uint32_t mechanismID;
    uint32_t requestCountID;
    uint32_t requestSizeID;
    int32_t requestWithoutBuffer;

    uint32_t lineOfRequestOnDemand;
    uint32_t lineOfMechanismOnDemand;
    uint32_t lineOfMechanismOfSinglePoint;
    uint32_t lineOfProgrammedIOOnUsb;
    uint32_t lineOfRequestOffUsb;
    uint32_t lineOfMissingBuffer;
    uint32_t lineOfNeedlessBuffer;
    // The first pair serves a buffer size that was set to zero, the second a size left unset while
    // programmed I/O is used, so the same conflict is reported at different lines.
    tRequestLines withBufferOfZero;
    tRequestLines withDefaultBuffer;
};

constexpr tTerms inputTerms{.mechanismID = attributes::diTransferMechanism,
                            .requestCountID = attributes::diUsbRequestCount,
                            .requestSizeID = attributes::diUsbRequestSize,
                            .requestWithoutBuffer = statuses::inputRequestSettingWithoutBuffer,
                            .lineOfRequestOnDemand = 964,
                            .lineOfMechanismOnDemand = 972,
                            .lineOfMechanismOfSinglePoint = 1244,
                            .lineOfProgrammedIOOnUsb = 1265,
                            .lineOfRequestOffUsb = 1274,
                            .lineOfMissingBuffer = 1478,
                            .lineOfNeedlessBuffer = 1511,
                            .withBufferOfZero = {1487, 1496},
                            .withDefaultBuffer = {1812, 1820}};
constexpr tTerms outputTerms{.mechanismID = attributes::doTransferMechanism,
                             .requestCountID = attributes::doUsbRequestCount,
                             .requestSizeID = attributes::doUsbRequestSize,
                             .requestWithoutBuffer = statuses::outputRequestSettingWithoutBuffer,
                             .lineOfRequestOnDemand = 988,
                             .lineOfMechanismOnDemand = 996,
                             .lineOfMechanismOfSinglePoint = 1363,
                             .lineOfProgrammedIOOnUsb = 1384,
                             .lineOfRequestOffUsb = 1393,
                             .lineOfMissingBuffer = 1571,
                             .lineOfNeedlessBuffer = 1603,
                             .withBufferOfZero = {1580, 1589},
                             .withDefaultBuffer = {1675, 1684}};

}

// The terms of one direction together with its settings.
struct tCDIODeviceExpert::tDirection : tTerms
{
    // Read anew on each call, because the compile steps may still replace a default mechanism
    // after the direction was made.
    int32_t mechanism() const { return transfer.mechanism.value; }
    bool hasRequestSettings() const { return transfer.usbRequestCount.setByUser || transfer.usbRequestSize.setByUser; }
    // A size that was set to zero isn't a default. It asks for a task without a buffer, and
    // checkBufferAgainstMechanism deals with it.
    bool hasDefaultBuffer() const { return !isSet(buffer.size); }

    void refuseMechanism(int32_t timingType, uint32_t line, tStatus2& status) const
    {
        report(status, statuses::onDemandNeedsNoBufferTransfer, sourceFile, line)
            .conflictingAttribute(attributes::sampleTimingType, timingType)
            .conflictingAttribute(mechanismID, mechanism());
    }

    void refuseBuffer(uint32_t line, tStatus2& status) const
    {
        report(status, statuses::bufferConflictsWithMechanism, sourceFile, line)
            .conflictingAttribute(mechanismID, mechanism())
            .conflictingAttribute(buffer.size.getID(), buffer.size.currentValue);
    }

    void refuseRequestSettings(tRequestLines lines, tStatus2& status) const
    {
        // Count and size are judged separately, so if the user set both, each is reported with its
        // own attribute and line.
        const auto refuse = [&](const tChannelSetting<uint32_t>& setting, uint32_t id, uint32_t line) {
            if (setting.setByUser)
                report(status, requestWithoutBuffer, sourceFile, line)
                    .conflictingAttribute(id, setting.value)
                    .conflictingAttribute(buffer.size.getID(), uint64_t{0});
        };
        refuse(transfer.usbRequestCount, requestCountID, lines.count);
        refuse(transfer.usbRequestSize, requestSizeID, lines.size);
    }

    // These are references, so even a const tDirection changes the settings in the node and the
    // buffer of the expert. It must not outlive either.
    tDigitalTransferSettings& transfer;
    tDigitalBuffer& buffer;
};

tCDIODeviceExpert::tDirection tCDIODeviceExpert::direction()
{
    // The braces fill the tTerms base first and then the two references. All three have to be of
    // the same direction, or errors would name the wrong attributes.
    if (_isOutput()) return {outputTerms, _correlated.node->output, _buffers.output};
    return {inputTerms, _correlated.node->input, _buffers.input};
}

// Settles a task that has no buffer. Programmed I/O is the default here, and a different mechanism
// chosen by the user is refused, as are USB request settings.
void tCDIODeviceExpert::compileTransferOnDemand(tStatus2& status)
{
    if (status.isError()) return;
    const tDirection way = direction();
    way.transfer.mechanism.setUnlessByUser(programmedIO);
    if (way.hasRequestSettings()) report(status, way.requestWithoutBuffer, sourceFile, way.lineOfRequestOnDemand);
    if (way.mechanism() != programmedIO)
        way.refuseMechanism(_timingType.currentValue, way.lineOfMechanismOnDemand, status);
    compileWaitMode(status);
}

// The order matters. The mechanism gets its default first, a buffer size of zero may then turn
// that default into programmed I/O, and the steps for each direction derive size and transfer
// condition from the result. compileWaitMode reads the node's buffer size, so it depends on this
// having run.
void tCDIODeviceExpert::compileBufferedTransfer(tStatus2& status)
{
    if (status.isError()) return;
    const tDirection way = direction();
    chooseMechanism(way, status);
    checkBufferAgainstMechanism(way, status);
    // A default size is derived from the mechanism, so none is chosen once the mechanism or the
    // buffer has been refused.
    if (status.isError()) return;
    if (_isOutput())
        compileOutputTransfer(way, status);
    else
        compileInputTransfer(way, status);
    // Copied last, since the steps above may have replaced the size. After an error the node keeps
    // its former value.
    if (!status.isError()) _correlated.node->bufferSize = way.buffer.size.currentValue;
}

void tCDIODeviceExpert::chooseMechanism(const tDirection& way, tStatus2& status)
{
    const bool isSinglePoint = _acquisitionType.currentValue == hardwareTimedSinglePoint;
    // A single-point task defaults to programmed I/O and others to DMA. The test below therefore
    // catches a mechanism that the user picked for a single-point task.
    way.transfer.mechanism.setUnlessByUser(isSinglePoint ? programmedIO : mechanisms::dma);
    if (isSinglePoint && way.mechanism() != programmedIO)
        way.refuseMechanism(_timingType.currentValue, way.lineOfMechanismOfSinglePoint, status);

    const bool isOnUsb = _correlated.capabilities->isOnUsb();
    // This looks at the mechanism after its default is in place, so a single-point task on USB is
    // reported here even if the user chose nothing.
    if (isOnUsb && way.mechanism() == programmedIO)
        report(status, statuses::programmedIOWhenClocked, sourceFile, way.lineOfProgrammedIOOnUsb);
    if (!isOnUsb && way.hasRequestSettings())
        report(status, statuses::requestSettingOnlyOnUsb, sourceFile, way.lineOfRequestOffUsb);
}

void tCDIODeviceExpert::checkBufferAgainstMechanism(const tDirection& way, tStatus2& status)
{
    // An unset size can't conflict yet. It is chosen later to suit the mechanism.
    if (status.isError() || way.hasDefaultBuffer()) return;
    if (way.buffer.size.getValue(status) != 0)
    {
        if (way.mechanism() == programmedIO) way.refuseBuffer(way.lineOfNeedlessBuffer, status);
        return;
    }
    // The size was set to zero, so the DMA default of chooseMechanism gives way to programmed I/O,
    // which works without a buffer. If the user asked for DMA, it stays, and the missing buffer is
    // reported. With programmed I/O, what remains to refuse are USB request settings.
    way.transfer.mechanism.setUnlessByUser(programmedIO);
    if (way.mechanism() == programmedIO)
        way.refuseRequestSettings(way.withBufferOfZero, status);
    else
        way.refuseBuffer(way.lineOfMissingBuffer, status);
}

void tCDIODeviceExpert::compileInputTransfer(const tDirection& way, tStatus2& status)
{
    if (way.hasDefaultBuffer()) chooseInputBufferSize(way, status);

    // The chassis can send its samples whenever its FIFO is half full. A task that never fills half the FIFO would wait
    // in vain, and has to send them sooner.
    const uint32_t halfDepth = (_correlated.capabilities->streamCaps().inputFIFO + 1) / 2;
    // Half the depth is rounded up: for a FIFO of 255 samples it is 128, so a task of 127 samples
    // is short and one of 128 isn't.
    const bool isShort = _samplesPerChannel.getValue(status) < halfDepth;
    const bool byDMA = way.mechanism() == mechanisms::dma;
    tChannelSetting<int32_t>& condition = way.transfer.condition;
    // Without a user's choice, DMA and short tasks get the standard condition, others half depth.
    // A user's choice is replaced without an error in two cases: half depth for a short task that
    // moves by requests, which would wait for a level it never reaches, and whatever was set for a
    // finite task by DMA. Other choices stay as they are.
    if (!condition.setByUser)
        condition.value = byDMA || isShort ? inputCondition::standard : inputCondition::halfDepth;
    else if ((way.mechanism() == mechanisms::byRequests && isShort && condition.value == inputCondition::halfDepth) ||
             (byDMA && _acquisitionType.currentValue == values::acquisitionType::finite))
        condition.value = inputCondition::standard;

    _correlated.node->overwrites = _buffers.overwriteMode.getValue(status) == values::overwriteMode::overwrite;
}

void tCDIODeviceExpert::chooseInputBufferSize(const tDirection& way, tStatus2& status)
{
    // Whatever isn't finite counts as continuous here, hardware-timed single point included.
    const bool isContinuous = _acquisitionType.currentValue != values::acquisitionType::finite;
    const auto samples = static_cast<uint32_t>(_samplesPerChannel.getValue(status));
    // The rate may be unset, in which case a default-constructed value goes into the size
    // calculation.
    const f64k rate = isSet(_rate) ? _rate.getValue(status) : f64k();
    uint64_t size = std::max(defaultInputBufferSize(isContinuous, samples, rate, status), leastChassisBufferSize);
    // Programmed I/O overrides the calculated size with zero, even where leastChassisBufferSize
    // would have raised it. USB request settings then have no buffer to act on and are refused.
    if (way.mechanism() == programmedIO)
    {
        size = 0;
        way.refuseRequestSettings(way.withDefaultBuffer, status);
    }
    way.buffer.size.setValueIfChanged(size, status);
}

void tCDIODeviceExpert::compileOutputTransfer(const tDirection& way, tStatus2& status)
{
    tCDIODeviceNode& node = *_correlated.node;
    // This skips just a size that was set to zero, which checkBufferAgainstMechanism has already
    // settled.
    if (way.hasDefaultBuffer() || way.buffer.size.currentValue != 0) chooseOutputBufferSize(way, status);
    // Runs after the size is chosen, because it compares that size with the FIFO.
    if (node.usesOnlyOnboardMemory.value != 0) checkOutputFitsOnBoard(status);
    node.regenerates = _buffers.regenerationMode.getValue(status) == values::regenerationMode::allow;
    way.transfer.condition.setUnlessByUser(way.mechanism() == mechanisms::dma ? outputCondition::fullDepth
                                                                              : outputCondition::halfDepth);
}

// Fills in a missing size, or checks that a given one can keep the FIFO supplied. A given size is
// never altered here; what may change is a transfer condition that the user left open.
void tCDIODeviceExpert::chooseOutputBufferSize(const tDirection& way, tStatus2& status)
{
    constexpr uint64_t defaultBuffer = 1000;
    const uint64_t buffer = way.buffer.size.currentValue;
    // Programmed I/O gets no default buffer: a size of zero stays zero, and any other is refused.
    if (way.mechanism() == programmedIO)
        return buffer == 0 ? way.refuseRequestSettings(way.withDefaultBuffer, status) : way.refuseBuffer(1666, status);
    if (buffer == 0) return static_cast<void>(way.buffer.size.setValueIfChanged(defaultBuffer, status));
    // With regeneration allowed, old samples may be repeated to fill the FIFO, so even a small
    // buffer is enough.
    if (_buffers.regenerationMode.getValue(status) != values::regenerationMode::doNotAllow) return;

    const uint32_t depth = _correlated.capabilities->streamCaps().outputFIFO;
    // A finite task that fits needs no refill while it runs. With a depth of 4096, a task of 4096
    // samples passes, while one of 4097 goes on to the checks below unless its mechanism streams.
    const bool fitsIntoFIFO = _acquisitionType.currentValue == values::acquisitionType::finite &&
                              _samplesPerChannel.getValue(status) <= depth;
    if (fitsIntoFIFO || way.mechanism() == mechanisms::dma || way.mechanism() == mechanisms::usbBulk) return;

    // DMA and USB bulk stream their samples, and are done here. Any other mechanism refills the FIFO in one go. Since
    // nothing may be repeated, the buffer has to hold enough new samples for that.
    const uint32_t threshold = fifoThresholdOf(way.transfer.condition.value, depth);
    if (threshold <= buffer) return;
    // Half depth is tried before giving up, but not against a user's condition. Say the present
    // condition needs 4096 samples and half depth 2048: a buffer of 3000 switches to half depth,
    // while one of 1000 is reported with 4096 as the memory needed.
    if (!way.transfer.condition.setByUser && fifoThresholdOf(outputCondition::halfDepth, depth) <= buffer)
        way.transfer.condition.value = outputCondition::halfDepth;
    else
        report(status, statuses::bufferBelowTransferThreshold, sourceFile, 1741)
            .item(reportItem::memoryNeeded, threshold);
}

// Applies to a task that uses only onboard memory. The three tests don't depend on each other, and
// a size or count equal to the depth still fits.
void tCDIODeviceExpert::checkOutputFitsOnBoard(tStatus2& status)
{
    const uint32_t depth = _correlated.capabilities->streamCaps().outputFIFO;
    const auto samples = static_cast<uint32_t>(_samplesPerChannel.getValue(status));
    if (depth < _buffers.output.size.currentValue)
        report(status, statuses::bufferLargerThanOnboardMemory, sourceFile, 1413)
            .item(reportItem::onboardMemorySize, depth)
            .item(reportItem::memoryNeeded, _buffers.output.size.currentValue);
    if (_buffers.regenerationMode.getValue(status) == values::regenerationMode::doNotAllow)
        report(status, statuses::onboardMemoryNeedsRegeneration, sourceFile, 1421);
    // The buffer can fit while the task doesn't: with a depth of 2048, a buffer of 1024 passes the
    // first test, but 5000 finite samples are refused here. The count of a task that isn't finite
    // is not compared.
    if (_acquisitionType.currentValue == values::acquisitionType::finite && depth < samples)
        report(status, statuses::bufferLargerThanOnboardMemory, sourceFile, 1433)
            .item(reportItem::onboardMemorySize, depth)
            .item(reportItem::sampleCount, samples);
}

void tCDIODeviceExpert::compileWaitMode(tStatus2& status)
{
    if (status.isError()) return;
    tCDIODeviceNode& node = *_correlated.node;
    // Waiting makes sense for a clocked task with a buffer that isn't single-point. The buffer
    // size comes from the node, so it has to be compiled before.
    const bool canWait =
        _timingType.currentValue != values::sampleTimingType::onDemand && node.bufferSize != 0 && !node.isSinglePoint();
    // Where waiting isn't possible, a wait mode is an error if the user set it. Otherwise the
    // node's wait settings are left untouched.
    if (canWait)
        _buffer().settleWaitMode(node, status);
    else if (_buffer().waitMode.isSetByUser())
        _buffer().refuseWaitMode(node, _timingType.currentValue, attributes::inputBufferSize, status, sourceFile, 1870);
}

}
