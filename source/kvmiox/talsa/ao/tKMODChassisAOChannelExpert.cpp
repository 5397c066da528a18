/*
 * Fills the attributes of an output channel in setUp and answers the chassis's questions from them
 * afterwards. The slot number, the converter primitive and the idle-output flag start there as
 * neutral values that the module's link replaces, so getAddress means something only after the
 * module has analysed its channels. placeInScan then writes stream, offset and format into
 * _samples, which getOutputExpression hands out by pointer.
 */
#include "kvmiox/talsa/ao/tKMODChassisAOChannelExpert.h"

#include "kvmiox/initializerFor/productCapabilityTable.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/talsa/ao/aoAttributeHashes.h"
#include "kvmiox/talsa/ao/moduleInterfaces.h"
#include "kvobxu/tClass.h"

namespace nKVMEX100
{
namespace
{

const tRegistration<tKMODChassisAOChannelExpert> registration{"nKVMEX100::tKMODChassisAOChannelExpert"};

}

tKMODChassisAOChannelExpert::tKMODChassisAOChannelExpert()
    : tChassisChannelExpert({attributes::aoRawSampleFormat, attributes::aoTransferMechanism,
                             attributes::aoTransferCondition, attributes::aoUsbRequestSize,
                             attributes::aoUsbRequestCount})
{}

void tKMODChassisAOChannelExpert::setUp(const tExpertContext& context, const tCaseInsensitiveWString& name,
                                        uint32_t channelIndex, iChannelExpert* parent, tStatus2& status)
{
    _channelIndex = channelIndex;
    _setUp(context, hashes::tKMODChassisAOChannelExpertAttributeHash{}, name, parent, status);
    _attributes.addAttributes(listOf(&_dacID, &onboardOnly, &mappedIntoUser, &_routeMode, &_hasIdleOutput), status);
    runProductInstaller(tableColumn::aoChannel, *context.product, _attributes, status);
    _dacID.setAllValues(nKVRTL100::noRuntimePrimitiveID, status);
    for (tEnumAttribute* attribute : {&_rawFormat, &_routeMode}) attribute->setAllValues(0, status);
    for (tU32Attribute* attribute : {&_hasIdleOutput, &_slotNumber}) attribute->setAllValues(0, status);
    _heedRemoteChassis(status);
}

tObject* tKMODChassisAOChannelExpert::_queryOwnInterface(const tClass& wanted, tStatus2& status)
{
    return !status.isError() && wanted == staticGetClass<iOutputProviderExpert>() ? this : nullptr;
}

const nKVEXS200::iOutputExpression* tKMODChassisAOChannelExpert::getOutputExpression(bool& changed, tStatus2& status)
{
    if (status.isError()) return nullptr;
    // A change is reported on each successful call, so a caller can't conclude from the flag that
    // an earlier answer still holds.
    changed = true;
    return &_samples;
}

uint32_t tKMODChassisAOChannelExpert::getAddress() const
{
    return outputAddress(getSlotIndex(), _channelIndex);
}

uint32_t tKMODChassisAOChannelExpert::getRawSampleBytes() const
{
    // The raw format is the index: 3 gives 2 bytes and 8 gives 8. A 9 is past the end and gives 0,
    // and so does a negative value, which the cast turns into a large number.
    constexpr uint32_t bytesOfFormat[] = {0, 1, 1, 2, 2, 4, 4, 4, 8};
    const auto format = static_cast<uint32_t>(_rawFormat.currentValue);
    return format < std::size(bytesOfFormat) ? bytesOfFormat[format] : 0;
}

void tKMODChassisAOChannelExpert::placeInScan(uint32_t streamID, uint32_t byteOffset)
{
    _samples.streamID = streamID;
    _samples.byteOffset = byteOffset;
    // This is a copy, so a format that changes later reaches _samples only with another call.
    _samples.format = static_cast<uint32_t>(_rawFormat.currentValue);
}

}
