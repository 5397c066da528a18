#include "kvmiox/talsa/ai/tKMODChassisAIChannelExpert.h"

#include "kvaqxfu/physicalChannels.h"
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

using tChannel = tKMODChassisAIChannelExpert;

const tRegistration<tChannel> registration{"nKVMEX100::tKMODChassisAIChannelExpert"};

template <class T> void agree(tAttribute<T>& attribute, T& common, bool isFirst, tStatus2& status)
{
    const T value = attribute.getValue(status);
    if (status.isError()) return;
    if (isFirst)
        common = value;
    else if (value != common)
        report(status, statuses::channelsDiffer).attributeWithValue(attribute.getID(), value);
}

}

void tChannel::setUp(const tExpertContext& context, const tCaseInsensitiveWString& name,
                     const nKVEXL200::tPhysicalChannelConfiguration& configuration, iChannelExpert* parent,
                     tChannel* peer, tStatus2& status)
{
    initialize(name, *context.task, parent, status);
    if (configuration.getPhysicalChannelNameVtrRef().empty()) report(status, statuses::internalFault);
    if (status.isError()) return;
    _context = &context;
    _physicalName = configuration.getPhysicalChannelNameVtrRef().front();
    checkAllocation(_physicalName, status);

    _attributes.initialize(context.task, hashes::tKMODChassisAIChannelExpertAttributeHash{}, status);
    _attributes.addAttributes(listOf(&_text, &_channelType, &_rawFormat, &_mechanism, &_condition, &_usbRequestSize,
                                     &_usbRequestCount, &_dataRate, &_requestResult, &_requestCount, &_conversionOffset,
                                     &_justification, &_rawSampleBits, &_slotNumber, &_takesPart,
                                     context.keepsTime() ? &_onSyncUnlock : nullptr),
                              status);
    _caps = findAIChannelCaps(*context.product->channelCaps, _physicalName, status);
    if (!_caps) report(status, statuses::internalFault);
    if (status.isError()) return;

    runProductInstaller(tableColumn::aiChannel, *context.product, _attributes, status);
    if (const tInstaller* sensor = findSensorChannelInstaller(*_caps, status)) (*sensor)(_attributes, status);
    if (peer) copyTransferValues(*peer, status);
    // Nobody watches the synchronisation of another host's chassis.
    if (context.keepsTime() && context.remote)
        _onSyncUnlock.setValueIfChanged(values::syncUnlockBehavior::ignore, status);
}

void tChannel::copyTransferValues(tChannel& peer, tStatus2& status)
{
    _mechanism.setValueIfChanged(peer._mechanism.getValue(status), status);
    _requestCount.setValueIfChanged(peer._requestCount.getValue(status), status);
    _condition.setValueIfChanged(peer._condition.getValue(status), status);
    _usbRequestSize.setValueIfChanged(peer._usbRequestSize.getValue(status), status);
    _usbRequestCount.setValueIfChanged(peer._usbRequestCount.getValue(status), status);
}

bool tChannel::servesItself(uint32_t id) const
{
    if (id == attributes::aiUsbRequestSize || id == attributes::aiUsbRequestCount)
        return _context && _context->product->busCaps->kind == busKind::usb;
    return id != attributes::aiTransferRequestResult;
}

iAttribute* tChannel::queryChannelAttributePtr(uint32_t id, const tCaseInsensitiveWString& channel, tStatus2& status)
{
    return _parent && !status.isError() ? _parent->queryChannelAttributePtr(id, channel, status) : nullptr;
}

iAttribute* tChannel::queryChannelAttributePtr(uint32_t id, tStatus2& status)
{
    if (status.isError()) return nullptr;
    iAttribute* own = servesItself(id) ? _attributes.getAttributePtr(id, status) : nullptr;
    return own || !_parent ? own : _parent->queryChannelAttributePtr(id, status);
}

void tChannel::exportChannelAttributes(iObjectWriter& out, tStatus2& status)
{
    _attributes.exportUserDesiredValues(out, status);
    if (_parent) _parent->exportChannelAttributes(out, status);
}

tObject* tChannel::_queryOwnInterface(const tClass& wanted, tStatus2& status)
{
    return !status.isError() && wanted == staticGetClass<iInputProviderExpert>() ? this : nullptr;
}

const nKVEXS200::iInputExpression* tChannel::getInputExpression(bool& changed, tStatus2& status)
{
    if (status.isError()) return nullptr;
    if (std::exchange(_samplesHaveMoved, false)) changed = true;
    return &_samples;
}

void tChannel::mergeTransferAttributes(tAITransferWishes& task, tStatus2& status)
{
    const tChannelNameStatusAppender guard(_name, status);
    const bool takesPart = _takesPart.getValue(status) != 0;
    if (status.isError()) return;
    if (takesPart)
    {
        const bool isFirst = !task.hasValues;
        agree(_mechanism, task.mechanism, isFirst, status);
        // Only the cartridge timer paces data.
        if (isFirst || task.condition == values::inputDataTransferCondition::cartridgeTimer)
            agree(_dataRate, task.dataRate, isFirst, status);
        agree(_requestCount, task.requestCount, isFirst, status);
        agree(_condition, task.condition, isFirst, status);
        agree(_usbRequestSize, task.usbRequestSize, isFirst, status);
        agree(_usbRequestCount, task.usbRequestCount, isFirst, status);

        task.hasValues = true;
        task.mechanismIsSet |= _mechanism.state != attributeState::installedDefault;
        task.requestCountIsSet |= _requestCount.isSetByUser();
        task.usbRequestSizeIsSet |= _usbRequestSize.isSetByUser();
        task.usbRequestCountIsSet |= _usbRequestCount.isSetByUser();
    }
    if (getRawSampleBytes(status) == 0) report(status, statuses::internalFault);
    if (!takesPart && _context->keepsTime())
        _onSyncUnlock.setValueIfChanged(values::syncUnlockBehavior::ignore, status);
}

uint32_t tChannel::getRawSampleBytes(tStatus2& status)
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

uint32_t tChannel::computeTransferWidth(bool buffered, int32_t mechanism, uint32_t commonWidth, tStatus2& status)
{
    if (status.isError()) return 0;
    if (!buffered && mechanism == values::dataTransferActiveTransferMode::dma)
    {
        _bytesPerSample = 0;
        report(status, statuses::internalFault);
    }
    else if (const uint32_t needed = getRawSampleBytes(status); needed != 0)
        _bytesPerSample = std::max(needed, commonWidth);
    _rawSampleBits.setValueIfChanged(_bytesPerSample * 8, status);
    return _bytesPerSample;
}

uint64_t tChannel::takePlace(tPlaceInScan& place, tStatus2& status)
{
    const uint32_t segment = segmentOf(*this, _context->chassisCaps(), status);
    if (std::exchange(place.segment, segment) != segment) place.byteOffset = roundUpToWord(place.byteOffset, status);
    return std::exchange(place.byteOffset, place.byteOffset + _bytesPerSample);
}

void tChannel::applyTransferValues(const tAITransferValues& task, tStatus2& status)
{
    _mechanism.setValueIfChanged(task.mechanism, status);
    _dataRate.setValueIfChanged(task.dataRate, status);
    _requestCount.setValueIfChanged(task.requestCount, status);
    _condition.setValueIfChanged(task.condition, status);
    _usbRequestSize.setValueIfChanged(task.usbRequestSize, status);
    _usbRequestCount.setValueIfChanged(task.usbRequestCount, status);
    _requestResult.setValueIfChanged(task.requestResult, status);
}

void tChannel::layOutInScan(uint32_t dataID, tPlaceInScan& place, tStatus2& status)
{
    if (status.isError()) return;
    const tChannelNameStatusAppender guard(_physicalName, status);
    const uint32_t offset = countIn32Bits(takePlace(place, status), status);
    const auto format = static_cast<uint32_t>(_rawFormat.getValue(status));
    if (status.isError()) return;

    _samplesHaveMoved |= _samples.streamID != dataID || _samples.byteOffset != offset || _samples.format != format;
    _samples.streamID = dataID;
    _samples.byteOffset = offset;
    _samples.format = format;
}

}
