#include "kvmiox/talsa/input/tChassisInputChannelExpert.h"

#include "kvaqxfu/physicalChannels.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/talsa/transferChoice.h"
#include "numbers/values.h"

namespace nKVMEX100
{

void tChassisInputChannelExpert::_setUp(const tExpertContext& context, tAttributeHash hash,
                                        const tCaseInsensitiveWString& name,
                                        const nKVEXL200::tPhysicalChannelConfiguration& configuration,
                                        iChannelExpert* parent, tStatus2& status)
{
    initialize(name, *context.task, parent, status);
    if (configuration.getPhysicalChannelNameVtrRef().empty()) report(status, statuses::internalFault);
    if (status.isError()) return;
    _context = &context;
    _physicalName = configuration.getPhysicalChannelNameVtrRef().front();
    checkAllocation(_physicalName, status);

    _attributes.initialize(context.task, hash, status);
    _attributes.addAttributes(listOf(&_text, &_channelType, &_rawFormat, &_mechanism, &_condition, &_usbRequestSize,
                                     &_usbRequestCount, &_conversionOffset, &_slotNumber, &_takesPart,
                                     context.keepsTime() ? &_onSyncUnlock : nullptr),
                              status);
}

void tChassisInputChannelExpert::_takeOverFrom(tChassisInputChannelExpert* peer, tStatus2& status)
{
    if (status.isError()) return;
    if (peer)
        applyTransferValues({peer->_mechanism.getValue(status), peer->_condition.getValue(status),
                             peer->_usbRequestSize.getValue(status), peer->_usbRequestCount.getValue(status)},
                            status);
    // Nobody watches the synchronisation of another host's chassis.
    if (_context->remote) _ignoreSyncLoss(status);
}

void tChassisInputChannelExpert::_ignoreSyncLoss(tStatus2& status)
{
    if (_context->keepsTime()) _onSyncUnlock.setValueIfChanged(values::syncUnlockBehavior::ignore, status);
}

bool tChassisInputChannelExpert::servesItself(uint32_t id) const
{
    if (id != _usbRequestSize.getID() && id != _usbRequestCount.getID()) return true;
    return _context && _context->product->busCaps->kind == busKind::usb;
}

iAttribute* tChassisInputChannelExpert::queryChannelAttributePtr(uint32_t id, const tCaseInsensitiveWString& channel,
                                                                 tStatus2& status)
{
    return _parent && !status.isError() ? _parent->queryChannelAttributePtr(id, channel, status) : nullptr;
}

iAttribute* tChassisInputChannelExpert::queryChannelAttributePtr(uint32_t id, tStatus2& status)
{
    if (status.isError()) return nullptr;
    iAttribute* own = servesItself(id) ? _attributes.getAttributePtr(id, status) : nullptr;
    return own || !_parent ? own : _parent->queryChannelAttributePtr(id, status);
}

void tChassisInputChannelExpert::exportChannelAttributes(iObjectWriter& out, tStatus2& status)
{
    _attributes.exportUserDesiredValues(out, status);
    if (_parent) _parent->exportChannelAttributes(out, status);
}

tObject* tChassisInputChannelExpert::_queryOwnInterface(const tClass& wanted, tStatus2& status)
{
    return !status.isError() && wanted == staticGetClass<iInputProviderExpert>() ? this : nullptr;
}

const nKVEXS200::iInputExpression* tChassisInputChannelExpert::getInputExpression(bool& changed, tStatus2& status)
{
    if (status.isError()) return nullptr;
    if (std::exchange(_samplesHaveMoved, false)) changed = true;
    return &_samples;
}

void tChassisInputChannelExpert::_noteWishes(tTransferWishes& task) const
{
    task.hasValues = true;
    task.mechanismIsSet |= _mechanism.state != attributeState::installedDefault;
    task.usbRequestSizeIsSet |= _usbRequestSize.isSetByUser();
    task.usbRequestCountIsSet |= _usbRequestCount.isSetByUser();
}

void tChassisInputChannelExpert::applyTransferValues(const tInputTransferValues& task, tStatus2& status)
{
    _mechanism.setValueIfChanged(task.mechanism, status);
    _condition.setValueIfChanged(task.condition, status);
    _usbRequestSize.setValueIfChanged(task.usbRequestSize, status);
    _usbRequestCount.setValueIfChanged(task.usbRequestCount, status);
}

void tChassisInputChannelExpert::placeSamples(uint32_t dataID, uint64_t byteOffset, tStatus2& status)
{
    const uint32_t offset = countIn32Bits(byteOffset, status);
    const auto format = static_cast<uint32_t>(_rawFormat.getValue(status));
    if (status.isError()) return;
    _samplesHaveMoved |= _samples.streamID != dataID || _samples.byteOffset != offset || _samples.format != format;
    _samples.streamID = dataID;
    _samples.byteOffset = offset;
    _samples.format = format;
}

}
