/*
 * Keeps the place of one channel's samples and hands it to whoever reads them. placeSamples stores
 * the primitive, offset and raw format, and getInputExpression gives them out together with word
 * of whether they have moved since it was last asked. Questions about attributes that concern the
 * channel go on to the parent link, if there is one.
 */
#include "kvmiox/talsa/input/tChassisInputChannelExpert.h"

#include "kvaqxfu/physicalChannels.h"
#include "kvmiox/talsa/transferChoice.h"

namespace nKVMEX100
{

void tChassisInputChannelExpert::_setUp(const tExpertContext& context, tAttributeHash hash,
                                        const tCaseInsensitiveWString& name,
                                        const nKVEXL200::tPhysicalChannelConfiguration& configuration,
                                        iChannelExpert* parent, tStatus2& status)
{
    tChassisChannelExpert::_setUp(context, hash, name, parent, status);
    _attributes.addAttributes(listOf(&_conversionOffset, &_takesPart), status);
    // The order matters: an empty list becomes an error here, and the return below then keeps
    // front() from being called on it.
    if (configuration.getPhysicalChannelNameVtrRef().empty()) report(status, statuses::internalFault);
    if (status.isError()) return;
    _physicalName = configuration.getPhysicalChannelNameVtrRef().front();
    checkAllocation(_physicalName, status);
}

iAttribute* tChassisInputChannelExpert::queryChannelAttributePtr(uint32_t id, const tCaseInsensitiveWString& channel,
                                                                 tStatus2& status)
{
    return _parent && !status.isError() ? _parent->queryChannelAttributePtr(id, channel, status) : nullptr;
}

void tChassisInputChannelExpert::exportChannelAttributes(iObjectWriter& out, tStatus2& status)
{
    tChassisChannelExpert::exportChannelAttributes(out, status);
    if (_parent) _parent->exportChannelAttributes(out, status);
}

tObject* tChassisInputChannelExpert::_queryOwnInterface(const tClass& wanted, tStatus2& status)
{
    return !status.isError() && wanted == staticGetClass<iInputProviderExpert>() ? this : nullptr;
}

// `changed` is only ever set, never cleared, so a caller can gather the answers of several
// channels in one flag. Asking clears the channel's own note, and a move is thus told once. The
// pointer leads to a member, which later calls of placeSamples alter in place.
const nKVEXS200::iInputExpression* tChassisInputChannelExpert::getInputExpression(bool& changed, tStatus2& status)
{
    if (status.isError()) return nullptr;
    if (std::exchange(_samplesHaveMoved, false)) changed = true;
    return &_samples;
}

// The flags are only added to, so one channel that was told a value is enough to mark it for the
// task.
void tChassisInputChannelExpert::_noteWishes(tTransferWishes& task) const
{
    task.hasValues = true;
    task.mechanismIsSet |= isSet(mechanism);
    task.usbRequestSizeIsSet |= usbRequestSize.isSetByUser();
    task.usbRequestCountIsSet |= usbRequestCount.isSetByUser();
}

void tChassisInputChannelExpert::placeSamples(uint32_t dataID, uint64_t byteOffset, tStatus2& status)
{
    const uint32_t offset = countIn32Bits(byteOffset, status);
    const auto format = static_cast<uint32_t>(_rawFormat.getValue(status));
    if (status.isError()) return;
    // Compares before it stores, and keeps a move that nobody has asked about yet. Going from
    // offset 4 to 8 sets the flag; placing the samples at 8 again, once it has been read, leaves
    // it false.
    _samplesHaveMoved |= _samples.streamID != dataID || _samples.byteOffset != offset || _samples.format != format;
    _samples.streamID = dataID;
    _samples.byteOffset = offset;
    _samples.format = format;
}

}
