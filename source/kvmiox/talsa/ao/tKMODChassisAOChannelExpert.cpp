#include "kvmiox/talsa/ao/tKMODChassisAOChannelExpert.h"

#include "kvmiox/initializerFor/productCapabilityTable.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/talsa/ao/aoAttributeHashes.h"
#include "kvmiox/talsa/ao/moduleInterfaces.h"
#include "kvobxu/tClass.h"
#include "numbers/values.h"

namespace nKVMEX100
{
namespace
{

using tChannel = tKMODChassisAOChannelExpert;

const tRegistration<tChannel> registration{"nKVMEX100::tKMODChassisAOChannelExpert"};

}

void tChannel::setUp(const tExpertContext& context, const tCaseInsensitiveWString& name, uint32_t channelIndex,
                     iChannelExpert* parent, const tChannel* peer, tStatus2& status)
{
    initialize(name, *context.task, parent, status);
    _context = &context;
    _channelIndex = channelIndex;
    _attributes.initialize(context.task, hashes::tKMODChassisAOChannelExpertAttributeHash{}, status);
    _attributes.addAttributes(listOf(&_dacID, &_rawFormat, &onboardOnly, &_channelType, &mechanism, &condition,
                                     &usbRequestSize, &usbRequestCount, &mappedIntoUser, &_text, &_routeMode,
                                     &_hasIdleOutput, &_slotNumber, context.keepsTime() ? &_onSyncUnlock : nullptr),
                              status);
    runProductInstaller(tableColumn::aoChannel, *context.product, _attributes, status);
    _dacID.setAllValues(nKVRTL100::noRuntimePrimitiveID, status);
    for (tEnumAttribute* attribute : {&_rawFormat, &_routeMode}) attribute->setAllValues(0, status);
    for (tU32Attribute* attribute : {&_hasIdleOutput, &_slotNumber}) attribute->setAllValues(0, status);

    if (peer)
    {
        mechanism.setValueIfChanged(peer->mechanism.currentValue, status);
        condition.setValueIfChanged(peer->condition.currentValue, status);
        usbRequestSize.setValueIfChanged(peer->usbRequestSize.currentValue, status);
        usbRequestCount.setValueIfChanged(peer->usbRequestCount.currentValue, status);
    }
    // Nobody watches the synchronisation of another host's chassis.
    if (context.remote) _onSyncUnlock.setValueIfChanged(values::syncUnlockBehavior::ignore, status);
}

iAttribute* tChannel::queryChannelAttributePtr(uint32_t id, tStatus2& status)
{
    if (status.isError() || !_context) return nullptr;
    const bool isOfUsb = id == usbRequestSize.getID() || id == usbRequestCount.getID();
    const bool isHidden = isOfUsb && _context->product->busCaps->kind != busKind::usb;
    iAttribute* own = isHidden ? nullptr : _attributes.getAttributePtr(id, status);
    return own || !_parent ? own : _parent->queryChannelAttributePtr(id, status);
}

void tChannel::exportChannelAttributes(iObjectWriter& out, tStatus2& status)
{
    _attributes.exportUserDesiredValues(out, status);
}

tObject* tChannel::_queryOwnInterface(const tClass& wanted, tStatus2& status)
{
    return !status.isError() && wanted == staticGetClass<iOutputProviderExpert>() ? this : nullptr;
}

const nKVEXS200::iOutputExpression* tChannel::getOutputExpression(bool& changed, tStatus2& status)
{
    if (status.isError()) return nullptr;
    changed = true;
    return &_samples;
}

uint32_t tChannel::getAddress() const
{
    return outputAddress(getSlotIndex(), _channelIndex);
}

uint32_t tChannel::getRawSampleBytes() const
{
    constexpr uint32_t bytesOfFormat[] = {0, 1, 1, 2, 2, 4, 4, 4, 8};
    const auto format = static_cast<uint32_t>(_rawFormat.currentValue);
    return format < std::size(bytesOfFormat) ? bytesOfFormat[format] : 0;
}

void tChannel::placeInScan(uint32_t streamID, uint32_t byteOffset)
{
    _samples.streamID = streamID;
    _samples.byteOffset = byteOffset;
    _samples.format = static_cast<uint32_t>(_rawFormat.currentValue);
}

}
