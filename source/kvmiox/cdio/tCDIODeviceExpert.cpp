/*
 * Builds the device expert of correlated digital tasks up to the point where it can be compiled,
 * and serves its timing attributes. `_initialize` fills two attribute maps, for buffers and for
 * timing, and hands the second to the three routes, which share it. Queries and exports then go to
 * that map. The class answers as its own timing expert, passes control steps on to the routes, and
 * asks the running task for an overflow when that attribute is read.
 */
#include "kvmiox/cdio/tCDIODeviceExpert.h"

#include "kvfwku/parameterBlocks.h"
#include "kvmiox/cdio/tCDIOChannelExpert.h"

using namespace nKVDGX100;

namespace nKVMEX100
{
namespace
{

namespace id = attributes;

// The list also has places for the statuses of modules, which the expert of a real chassis adds.
using tCDIODeviceExpertDeviceAttributeHash =
    tAttributeHashOf<id::inputBufferSize, id::inputOnboardBufferSize, id::outputBufferSize, id::outputOnboardBufferSize,
                     id::overwriteMode, id::inputWaitTime, id::inputWaitMode, id::outputStatus2Channels,
                     id::outputStatus2Reported, id::dioModuleStatus, id::regenerationMode, id::outputWaitTime,
                     id::outputWaitMode, id::portWidth>;

using tCDIODeviceExpertTimingAttributeHash =
    tAttributeHashOf<id::fallingEdgeLines, id::risingEdgeLines, id::changeDetectionExportTerminals,
                     id::sampleClockExportTerminals, id::inputBlockSize, id::outputBlockSize, id::inputOverflow,
                     id::sampleClockActiveEdge, id::sampleClockRate, id::sampleClockSource,
                     id::allowDefaultSampleClockRate, id::acquisitionType, id::samplesPerChannel, id::sampleTimingType,
                     id::exportedSignalLine, id::exportedSignal>;

// `queryTimingAttributePtr` answers null for these once the task has output channels.
constexpr uint32_t onlyOfInputTiming[] = {id::inputOverflow, id::risingEdgeLines, id::fallingEdgeLines,
                                          id::changeDetectionExportTerminals, id::exportedSignal};

const tRegistration<tCDIODeviceExpert> registration{"nKVMEX100::tCDIODeviceExpert"};

}

std::unique_ptr<tDigChannelExpert> tCDIODeviceExpert::_createChannelExpert(tStatus2& status)
{
    return newInstanceOf<tCDIOChannelExpert>("nKVMEX100::tCDIOChannelExpert", status);
}

// This is virtual so that a derived expert can supply another input builder and still keep the
// choice made in `_createTimedStreamBuilder`.
std::unique_ptr<iDigStreamBuilder> tCDIODeviceExpert::_createInputStreamBuilder(tStatus2& status)
{
    return newInstanceOf<iDigStreamBuilder>("nKVMEX100::tCDIOInputStreamSettingsBuilder", status);
}

void tCDIODeviceExpert::_initialize(nKVEXL200::iTaskFacade& task, nKVDVC100::IcfsObjectEZPtr configuration,
                                    tStatus2& status)
{
    tWithCorrelatedParts::_initialize(task, std::move(configuration), status);
    if (status.isError()) return;

    _deviceAttributes.initialize(&task, tCDIODeviceExpertDeviceAttributeHash{}, status);
    _buffers.addTo(_deviceAttributes, status);

    _timingAttributes.initialize(&task, tCDIODeviceExpertTimingAttributeHash{}, status);
    // The map needs its hash before anything is added. The clock's source and edge and the export
    // terminals are in the hash but not in this list, because they belong to the route experts,
    // which get the map next.
    _timingAttributes.addAttributes(listOf(&_timingType, &_acquisitionType, &_samplesPerChannel, &_rate,
                                           &_allowsDefaultRate, &_inputBlockSize, &_outputBlockSize, &_risingEdgeLines,
                                           &_fallingEdgeLines, &_overflow, &_exportedSignalLine, &_exportedSignal),
                                    status);
    const tExpertContext& context = _correlated.context();
    _clock.initialize(context, _timingAttributes, nullptr, status);
    _clockExport.initialize(context, _timingAttributes, nullptr, status);
    _changeExport.initialize(context, _timingAttributes, nullptr, status);
    // Reading this attribute leads to `retrieve` below, since its value is known only to the
    // running task.
    _overflow.retrieval = this;

    // The installed values come last, when both maps have their attributes.
    _correlated.capabilities->installAttributes(tableColumn::cdioDevice, _deviceAttributes, status);
    _correlated.capabilities->installAttributes(tableColumn::cdioDeviceTiming, _timingAttributes, status);
}

tObject* tCDIODeviceExpert::queryExpertInterface(const tClass& wanted, tStatus2& status)
{
    if (wanted == staticGetClass<iTimingExpert>() && !status.isError()) return this;
    return tMIODigDeviceExpert::queryExpertInterface(wanted, status);
}

iAttribute* tCDIODeviceExpert::queryTimingAttributePtr(uint32_t wanted, tStatus2& status)
{
    // Without channels the direction is still open, so nothing is held back yet.
    if (_hasChannels() && _isOutput() && std::ranges::count(onlyOfInputTiming, wanted) != 0) return nullptr;
    return _timingAttributes.getAttributePtr(wanted, status);
}

void tCDIODeviceExpert::exportTimingAttributes(iObjectWriter& out, tStatus2& status)
{
    _timingAttributes.exportUserDesiredValues(out, status);
}

void tCDIODeviceExpert::addControlOperations(tStep step, tControlList& list, tStatus2& status)
{
    _clock.addControlOperations(step, list, status);
    _changeExport.addControlOperations(step, list, status);
    _clockExport.addControlOperations(step, list, status);
}

// Only a task without a buffer has to ask for an overflow. A buffered one is told by its read.
void tCDIODeviceExpert::retrieve(iAttribute& attribute, tStatus2& status)
{
    if (!_parts.task->isRuntimeAvailable(status)) report(status, statuses::notReadableNow, sourceFile, 2214);
    auto* overflow = castTo<tU32Attribute>(&attribute, status);
    if (!overflow) return;

    const tCDIODeviceNode& node = *_correlated.node;
    // The buffer starts as zeros, and the question is asked only under programmed I/O. With any
    // other mechanism the zeros are read back, and the attribute becomes 0.
    uint8_t bytes[4] = {};
    nKVRTL100::tFixedSizeControlParameterBlock answer(bytes, sizeof bytes, status);
    if (node.input.mechanism.value == values::dataTransferActiveTransferMode::programmedIO)
        _parts.task->queryControlOperation({node.changeDetectionID, controls::primitive::readInputOverflow}, nullptr,
                                           &answer, status);
    // Any answer but zero counts as an overflow, so a 3 is stored as 1.
    overflow->setValueIfChanged(answer.readU32(status) != 0, status);
}

}
