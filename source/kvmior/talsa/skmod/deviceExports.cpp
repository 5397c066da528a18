#include "kvcnru/iEthernetKMODStateController.h"
#include "kvfwku/parameterBlocks.h"
#include "kvfwku/tDriverBroker.h"
#include "kvkiwano/configurationStore.h"
#include "kvkiwano/textConversions.h"
#include "kvmior/talsa/skmod/exportFrames.h"
#include "numbers/controls.h"

using namespace nKVMRX100;
using namespace nKVRTL120;
using nKVCNR100::iEthernetKMODStateController;
using nKVDVC100::tDVHConfiguration;
using nKVRTL100::tFixedSizeControlParameterBlock;

namespace
{

// The way to reset a device or ask it something without a task.
std::unique_ptr<iDriverClient> createClient(const tPlainGUID* device, tStatus2& status)
{
    return nKVOBX100::castOwned<iDriverClient>(tDriverBroker::createDriverClient(guidOf(device, status), {}, status),
                                               status);
}

// Null for any device but a network chassis.
iEthernetKMODStateController* networkSideOf(iDriverClient& client)
{
    return withDroppedStatus([&](tStatus2& own) { return interfaceOf<iEthernetKMODStateController>(client, own); });
}

tCaseInsensitiveWString readDeviceIdentifier(const tPlainGUID* device, tStatus2& status)
{
    const tGUID guid = guidOf(device, status);
    const auto configuration = readStoreOf(tWideView(), status);
    if (!configuration) return {};
    return configuration->getDeviceConfiguration().getDeviceIdentifier(guid, status);
}

// Runs the work on the GUID of the device with that name. The caller doesn't hear of a failure to close the store.
template <class Work>
void withDevice(const char* name, tDVHConfigurationScope::tEnding ending, int32_t* code, Work work)
{
    tStatus2 status;
    if (code) report(status, *code);
    tCaseInsensitiveWString wideName;
    if (checkPointer(name, status)) convertMultiByteToWide(name, wideName, status);

    const tDVHConfigurationScope configuration(tDVHConfiguration::initialize({}, 0, status), ending, status);
    if (configuration)
    {
        const nKVDVC100::tDeviceConfiguration& devices = configuration->getDeviceConfiguration();
        const tGUID device = devices.getDeviceGuidByDeviceIdentifier(wideName, status);
        // A device without a product isn't wholly known to the store.
        devices.getProductNumber(device, status);
        if (!status.isError()) work(device, status);
    }
    if (code) *code = status.code();
}

void orderUpdate(const char* name, uint32_t operation, int32_t* code)
{
    withDevice(name, tDVHConfigurationScope::revertAndFinalize, code, [&](const tGUID& device, tStatus2& status) {
        tDriverBroker::controlDriver(device, {}, operation, nullptr, nullptr, status);
    });
}

// Puts the bytes behind the head that was written already.
void fillRest(tFixedSizeControlParameterBlock& block, const uint8_t* bytes, uint32_t size, tStatus2& status)
{
    if (size > 0 && checkPointer(bytes, status))
        std::copy_n(bytes, size, block.getBufferPtr() + (block.getBufferSize() - size));
}

}

void doesDeviceNeedReset(const tPlainGUID* device, uint32_t* needsReset, tPlainStatus* record)
{
    if (needsReset) *needsReset = 0;
    withStatusRecord(record, [&](tStatus2& status) {
        checkPointer(needsReset, status);
        const auto client = createClient(device, status);
        if (!client) return;
        iEthernetKMODStateController* network = networkSideOf(*client);
        status.clear();
        *needsReset = network && withDroppedStatus([&](tStatus2& own) { return network->isResetNeeded(0, own); });
    });
}

void deviceReset(const tPlainGUID* device, tPlainStatus* record)
{
    withStatusRecord(record, [&](tStatus2& status) {
        const auto client = createClient(device, status);
        if (!client) return;
        if (iEthernetKMODStateController* network = networkSideOf(*client)) return network->resetDevice(status);
        status.clear();
        client->reset(status);
    });
}

void getDeviceNameSize(const tPlainGUID* device, uint32_t* length, tPlainStatus* record)
{
    if (length) *length = 0;
    withStatusRecord(record, [&](tStatus2& status) {
        checkPointer(length, status);
        const size_t size = readDeviceIdentifier(device, status).size();
        if (!status.isError()) *length = static_cast<uint32_t>(size);
    });
}

void getDeviceNameByGUID(const tPlainGUID* device, tPlainWideText* name, tPlainStatus* record)
{
    withStatusRecord(record, [&](tStatus2& status) {
        checkPointer(name, status);
        const tCaseInsensitiveWString found = readDeviceIdentifier(device, status);
        if (status.isError()) return;
        if (!name->begin || name->endOfStorage - name->begin <= std::ssize(found))
            report(status, statuses::nameBufferTooSmall);
        if (status.isError()) return;
        name->end = std::copy(found.begin(), found.end(), name->begin);
        *name->end = 0;
        if (name->allocationFailed) report(status, statuses::outOfMemory);
    });
}

void downloadFlash(const char* name, int32_t imageParameter, const uint8_t* image, uint32_t size, int32_t* code)
{
    withDevice(name, tDVHConfigurationScope::revertAndFinalize, code, [&](const tGUID& device, tStatus2& status) {
        constexpr uint32_t headSize = 8;
        if (size > UINT32_MAX - headSize) report(status, statuses::outOfMemory);
        tFixedSizeControlParameterBlock request(size_t{headSize} + size, status);
        request.writeI32(imageParameter, status);
        request.writeU32(size, status);
        fillRest(request, image, size, status);
        tDriverBroker::controlDriver(device, {}, controls::device::downloadFlash, &request, nullptr, status);
    });
}

void forceFirmwareUpdate(const char* name, int32_t* code)
{
    orderUpdate(name, controls::device::forceFirmwareUpdate, code);
}

void forceBootstrapUpdate(const char* name, int32_t* code)
{
    orderUpdate(name, controls::device::forceBootstrapUpdate, code);
}

void sendTandemMessage(const char* name, uint8_t headerByte, uint16_t headerWord1, uint16_t headerWord2,
                       uint16_t headerWord3, uint16_t payloadSize, uint16_t replySize, const uint8_t* payload,
                       uint8_t* reply, int32_t* code)
{
    withDevice(name, tDVHConfigurationScope::finalizeOnly, code, [&](const tGUID& device, tStatus2& status) {
        constexpr size_t headSize = 11;
        tFixedSizeControlParameterBlock request(headSize + payloadSize, status);
        request.writeU8(headerByte, status);
        for (const uint16_t word : {headerWord1, headerWord2, headerWord3, payloadSize, replySize})
            request.writeU16(word, status);
        fillRest(request, payload, payloadSize, status);

        const bool wantsReply = reply && replySize > 0;
        tFixedSizeControlParameterBlock answer(replySize, status);
        tDriverBroker::controlDriver(device, {}, controls::device::sendModuleMessage, &request,
                                     wantsReply ? &answer : nullptr, status);
        if (wantsReply && !status.isError()) std::copy_n(answer.getBufferPtr(), replySize, reply);
    });
}
