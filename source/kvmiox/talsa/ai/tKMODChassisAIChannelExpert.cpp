/*
 * Sets up one analog-input channel of a chassis and carries it through a compile.
 * mergeTransferAttributes weighs its settings against those of the task, computeTransferWidth
 * fixes how many bytes its sample gets, and takePlace turns that width into an offset in the scan.
 * The width stays in _bytesPerSample between these steps, so an offset is only right once the
 * width has been computed in the same compile. tKMODChassisAIDigitizerSubExpert drives the steps,
 * channel by channel.
 */
#include "kvmiox/talsa/ai/tKMODChassisAIChannelExpert.h"

#include "kvkiwano/statusGuards.h"
#include "kvmiox/ai/aiAttributeHashes.h"
#include "kvmiox/initializerFor/productCapabilityTable.h"
#include "kvmiox/initializerFor/sensorChannelTable.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/talsa/chassisChannels.h"
#include "kvmiox/talsa/transferChoice.h"
#include "numbers/values.h"

namespace nKVMEX100
{
namespace
{

const tRegistration<tKMODChassisAIChannelExpert> registration{"nKVMEX100::tKMODChassisAIChannelExpert"};

}

tKMODChassisAIChannelExpert::tKMODChassisAIChannelExpert()
    : tChassisInputChannelExpert({attributes::aiRawSampleFormat, attributes::aiTransferMechanism,
                                  attributes::aiTransferCondition, attributes::aiUsbRequestSize,
                                  attributes::aiUsbRequestCount})
{}

void tKMODChassisAIChannelExpert::setUp(const tExpertContext& context, const tCaseInsensitiveWString& name,
                                        const nKVEXL200::tPhysicalChannelConfiguration& configuration,
                                        iChannelExpert* parent, tStatus2& status)
{
    _setUp(context, hashes::tKMODChassisAIChannelExpertAttributeHash{}, name, configuration, parent, status);
    _attributes.addAttributes(listOf(&dataRate, &_requestResult, &requestCount, &_justification, &_rawSampleBits),
                              status);
    if (status.isError()) return;

    // getChannelCaps dereferences _caps without a test, so it may only be called after a setUp
    // that succeeded. The lookup can come back empty without an error, and the next line turns
    // that into one.
    _caps = findAIChannelCaps(*context.product->channelCaps, _physicalName, status);
    if (!_caps) report(status, statuses::internalFault);
    if (status.isError()) return;

    runProductInstaller(tableColumn::aiChannel, *context.product, _attributes, status);
    // The sensor's installer runs after the product's, so it works on attributes that the product
    // has already adapted. A channel without such an installer is left as the product made it.
    if (const tInstaller* sensor = findSensorChannelInstaller(*_caps, status)) (*sensor)(_attributes, status);
    _heedRemoteChassis(status);
}

iAttribute* tKMODChassisAIChannelExpert::queryChannelAttributePtr(uint32_t id, tStatus2& status)
{
    // The request result is asked of the parent channel instead of the base class. Without a
    // parent, or with an error already in the status, the answer is nullptr, so callers have to
    // test it.
    if (id != attributes::aiTransferRequestResult)
        return tChassisInputChannelExpert::queryChannelAttributePtr(id, status);
    return _parent && !status.isError() ? _parent->queryChannelAttributePtr(id, status) : nullptr;
}

void tKMODChassisAIChannelExpert::mergeTransferAttributes(tAITransferWishes& task, tStatus2& status)
{
    const tChannelNameStatusAppender guard(_name, status);
    const bool takesPart = _takesPart.getValue(status) != 0;
    if (status.isError()) return;
    if (takesPart)
    {
        // Read once before the comparisons, so that all settings of this channel are treated
        // alike: either they all become the task's values or they are all compared with them.
        const bool isFirst = !task.hasValues;
        _agree(mechanism, task.mechanism, isFirst, status);
        // The data rate only matters to the cartridge timer. So the channels of any other task needn't agree on it.
        if (isFirst || task.condition == values::inputDataTransferCondition::cartridgeTimer)
            _agree(dataRate, task.dataRate, isFirst, status);
        _agree(requestCount, task.requestCount, isFirst, status);
        _agree(condition, task.condition, isFirst, status);
        _agree(usbRequestSize, task.usbRequestSize, isFirst, status);
        _agree(usbRequestCount, task.usbRequestCount, isFirst, status);

        task.requestCountIsSet |= requestCount.isSetByUser();
        _noteWishes(task);
    }
    // A channel that takes no part in the checks still occupies bytes in the scan, so its format
    // has to be known too.
    if (getRawSampleBytes(status) == 0) report(status, statuses::internalFault);
    if (!takesPart) _ignoreSyncLoss(status);
}

uint32_t tKMODChassisAIChannelExpert::getRawSampleBytes(tStatus2& status)
{
    switch (_rawFormat.getValue(status))
    {
    case rawSampleFormat::unsigned16:
    case rawSampleFormat::signed16: return 2;
    case rawSampleFormat::unsigned32:
    case rawSampleFormat::signed32: return 4;
    case rawSampleFormat::wide64: return 8;
    default: return 0;
    }
}

uint32_t tKMODChassisAIChannelExpert::computeTransferWidth(bool buffered, int32_t chosenMechanism, uint32_t commonWidth,
                                                           tStatus2& status)
{
    if (status.isError()) return 0;
    // refuseBufferConflicts has already turned down DMA without a buffer with an error that names
    // the user's settings. Getting here without an error is therefore an internal fault.
    if (!buffered && chosenMechanism == values::dataTransferActiveTransferMode::dma)
    {
        _bytesPerSample = 0;
        report(status, statuses::internalFault);
    }
    else if (const uint32_t needed = getRawSampleBytes(status); needed != 0)
        _bytesPerSample = std::max(needed, commonWidth);
    // The attribute is in bits: a 2-byte sample in a scan with a common width of 4 gets max(2, 4)
    // = 4 bytes and shows 32.
    _rawSampleBits.setValueIfChanged(_bytesPerSample * 8, status);
    return _bytesPerSample;
}

uint64_t tKMODChassisAIChannelExpert::takePlace(tPlaceInScan& place, tStatus2& status)
{
    const uint32_t segment = segmentOf(*this, _context->chassisCaps(), status);
    // Rounding happens only where the segment changes. Two 4-byte channels in segment 0 get the
    // offsets 0 and 4 and leave the place at 8; a channel of segment 1 that follows starts at 8
    // rounded up to a word. A scan that begins in segment 1 still starts at 0.
    if (std::exchange(place.segment, segment) != segment) place.byteOffset = roundUpToWord(place.byteOffset, status);
    return std::exchange(place.byteOffset, place.byteOffset + _bytesPerSample);
}

void tKMODChassisAIChannelExpert::applyTransferValues(const tAITransferWishes& task, tStatus2& status)
{
    tChassisChannelExpert::applyTransferValues(task, status);
    dataRate.setValueIfChanged(task.dataRate, status);
    requestCount.setValueIfChanged(task.requestCount, status);
    _requestResult.setValueIfChanged(task.requestResult, status);
}

void tKMODChassisAIChannelExpert::layOutInScan(uint32_t dataID, tPlaceInScan& place, tStatus2& status)
{
    if (status.isError()) return;
    const tChannelNameStatusAppender guard(_physicalName, status);
    // placeSamples gets the offset from before the advance, while the place already points behind
    // this sample for the next channel.
    placeSamples(dataID, takePlace(place, status), status);
}

}
