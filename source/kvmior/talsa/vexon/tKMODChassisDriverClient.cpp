#include "kvmior/talsa/vexon/tKMODChassisDriverClient.h"

#include "kvfwku/parameterBlocks.h"
#include "kvfwku/tDriverBroker.h"
#include "kvkiwano/configurationStore.h"
#include "kvkiwano/textConversions.h"
#include "kvmior/askDevice.h"
#include "kvmior/tKMODCartridgeDetectionThreadBroker.h"
#include "kvmior/tNetworkVersion.h"
#include "kvmior/talsa/vexon/tKMODChassisDriverInitializer.h"

using nKVDVC100::tDVHConfiguration;
using nKVRTL100::tFixedSizeControlParameterBlock;
using nKVRTL120::tDriverProxy;

namespace nKVMRX100
{
namespace
{

const tRegistration<tKMODChassisDriverClient> registration{"nKVMRX100::tKMODChassisDriverClient"};

// Reads a count, and then a size for each.
tVector<uint32_t> readSizeList(tFixedSizeControlParameterBlock& answer, uint32_t capacity, tStatus2& status)
{
    const uint32_t count = answer.readU32(status);
    if (count > capacity) report(status, statuses::internalFault);
    if (status.isError()) return {};
    tVector<uint32_t> sizes;
    sizes.resize(count);
    checkAllocation(sizes, status);
    for (uint32_t& size : sizes) size = answer.readU32(status);
    return sizes;
}

// The driver doesn't tell how long its answer is, only that a block was too small for it.
tVector<uint32_t> askDMABufferSizes(tDriverProxy& chassis, tStatus2& status)
{
    constexpr uint32_t firstCapacity = 32;
    // No chassis has so many endpoints: its driver would never have enough.
    constexpr uint32_t lastCapacity = 4096;
    for (uint32_t capacity = firstCapacity; capacity <= lastCapacity; capacity *= 2)
    {
        // This is a status of its own, because a warning of the caller's would hide that of the driver.
        tStatus2 attempt;
        tFixedSizeControlParameterBlock answer((1 + capacity) * sizeof(uint32_t), attempt);
        chassis.control(controls::device::getDMABufferSizes, nullptr, &answer, attempt);
        if (attempt.code() == statuses::replyTooSmall) continue;
        status.merge(attempt);
        return readSizeList(answer, capacity, status);
    }
    report(status, statuses::numberTooLarge);
    return {};
}

// An empty slot, or one whose module was pulled out, is passed over.
void resetModuleInSlot(const tDVHConfiguration& configuration, const tDriverProxy& chassis, uint32_t slot,
                       tStatus2& status)
{
    const tGUID module = configuration.getKMODConfiguration().getKMODModuleGUID(chassis.getDeviceGUID(), slot, status);
    if (status.isError()) return;
    nKVDVC100::IcfsObjectEZPtr entry;
    report(status, storeStatusCode(configuration.getStorage().getObject(module, entry)));
    if (!entry.isOfClass(nKVDVC100::moduleClass)) return;
    if (getDVHAttributeU32(entry, storeProperty::modulePresent, status) == 0) return;

    const auto object = nKVRTL120::tDriverBroker::createDriverClient(module, chassis.getHostname(), status);
    if (auto* client = castTo<nKVRTL120::iDriverClient>(object.get()))
        client->reset(status);
    else
        report(status, statuses::internalFault);
}

}

void tKMODChassisDriverClient::initialize(tDriverProxy& proxy, tStatus2& status)
{
    if (status.isError()) return;
    _product = nullptr;
    _proxy = proxy.duplicate(status);
    if (!_proxy) return;
    _isSimulated = askIsSimulated(*_proxy, status);
    _hasDetectionThread = askUsesDetectionThread(*_proxy, status) && !_isSimulated;
    const tProductDescriptor* product = askProduct(*_proxy, status);
    if (!product) return;

    _attributes.deviceRecord = _attributes.chassisRecord = product;
    if (product->timingChipCaps)
    {
        _timingChipAttributes.initialize(*product->timingChipCaps, status);
        _attributes.timingChipReflector = &_timingChipAttributes;
    }
    if (product->chassisCaps && product->chassisCaps->temperatureSensors != 0)
        _temperatureSensors.attach(_proxy->duplicate(status),
                                   static_cast<uint8_t>(product->chassisCaps->temperatureSensors));
    if (!status.isError()) _product = product;
}

void tKMODChassisDriverClient::start(tStatus2& status)
{
    if (checkDeviceEnabled(status) && !_isSimulated) tellDevice(*_proxy, controls::device::startDevice, status);
}

void tKMODChassisDriverClient::reset(tStatus2& status)
{
    if (!checkDeviceEnabled(status)) return;
    tellDevice(*_proxy, controls::device::prepareReset, status);
    suspendDetection(status);
    if (status.isError()) return;
    tellDevice(*_proxy, controls::device::resetDevice, status);
    resumeDetection(status);
    resetModules(status);
}

void tKMODChassisDriverClient::beginReset(tStatus2& status)
{
    if (!checkInitialized(status)) return;
    suspendDetection(status);
    if (status.isError()) return;
    tellDevice(*_proxy, controls::device::suspendDevice, status);
    // Nobody ends a reset that didn't begin.
    if (status.isError()) resumeDetection(status);
}

void tKMODChassisDriverClient::endReset(tStatus2& status)
{
    if (!checkInitialized(status)) return;
    tellDevice(*_proxy, controls::device::resumeDevice, status);
    resumeDetection(status);
    resetModules(status);
}

tObject* tKMODChassisDriverClient::getInterface(const tClass& wanted, tStatus2& status)
{
    static tNetworkVersion networkVersion;

    if (status.isError() || !_product) return nullptr;
    if (wanted == staticGetClass<iDriverClientCompatibilityAdapter>()) return this;
    if (wanted == staticGetClass<iDMAEndpointBufferSizeAccessor>()) return this;
    if (wanted == staticGetClass<nKVQRPCServer100::iNetworkVersion>()) return &networkVersion;
    if (wanted == staticGetClass<nKVTDM100::iDeviceAttributes>()) return &_attributes;
    return _temperatureSensors.isAttached() ? _temperatureSensors.getInterface(wanted, status) : nullptr;
}

void tKMODChassisDriverClient::getDMAEndpointBufferSizes(tVector<uint32_t>& sizes, tStatus2& status)
{
    if (!checkInitialized(status)) return;
    if (!_dmaBufferSizes)
    {
        tVector<uint32_t> learnt =
            _isSimulated ? tVector<uint32_t>{byteCount::defaultDMABuffer} : askDMABufferSizes(*_proxy, status);
        if (!checkAllocation(learnt, status)) return;
        _dmaBufferSizes = std::move(learnt);
    }
    sizes = *_dmaBufferSizes;
    checkAllocation(sizes, status);
}

bool tKMODChassisDriverClient::checkInitialized(tStatus2& status) const
{
    if (!_product) report(status, statuses::missingObject);
    return !status.isError();
}

bool tKMODChassisDriverClient::checkDeviceEnabled(tStatus2& status) const
{
    if (checkInitialized(status) && !isProductEnabled(*_product, status)) report(status, statuses::productDisabled);
    return !status.isError();
}

void tKMODChassisDriverClient::suspendDetection(tStatus2& status)
{
    if (!_hasDetectionThread) return;
    tKMODCartridgeDetectionThreadBroker::instance().beginRuntimeChange(_proxy->getHostname(), _proxy->getDeviceGUID(),
                                                                       status);
}

void tKMODChassisDriverClient::resumeDetection(tStatus2& status)
{
    if (!_hasDetectionThread) return;
    withOwnStatus(status, [&](tStatus2& own) {
        tKMODCartridgeDetectionThreadBroker::instance().endRuntimeChange(_proxy->getHostname(), _proxy->getDeviceGUID(),
                                                                         own);
    });
}

void tKMODChassisDriverClient::resetModules(tStatus2& status)
{
    if (!_isSimulated) return;
    if (!_product->chassisCaps) report(status, statuses::missingObject);
    tCaseInsensitiveWString host;
    convertMultiByteToWide(_proxy->getHostname(), host, status);
    const tDVHConfigurationScope configuration(tDVHConfiguration::initialize(host, 1, status),
                                               tDVHConfigurationScope::finalizeOnly, status);
    if (!configuration) return;
    for (uint32_t slot = 0; slot < _product->chassisCaps->moduleSlots; ++slot)
        withOwnStatus(status, [&](tStatus2& own) { resetModuleInSlot(*configuration, *_proxy, slot, own); });
}

}
