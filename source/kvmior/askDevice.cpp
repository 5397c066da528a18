#include "kvmior/askDevice.h"

#include "kvfwku/parameterBlocks.h"

using nKVRTL120::tDriverProxy;

namespace nKVMRX100
{

void tellDevice(tDriverProxy& device, uint32_t code, tStatus2& status)
{
    device.control(code, nullptr, nullptr, status);
}

uint32_t askDevice(tDriverProxy& device, uint32_t code, tStatus2& status)
{
    uint8_t bytes[sizeof(uint32_t)] = {};
    nKVRTL100::tFixedSizeControlParameterBlock answer(bytes, sizeof bytes, status);
    device.control(code, nullptr, &answer, status);
    return answer.readU32(status);
}

bool askIsSimulated(tDriverProxy& device, tStatus2& status)
{
    return askDevice(device, controls::device::getSimulatedFlag, status) != 0;
}

const tProductDescriptor* askProduct(tDriverProxy& device, tStatus2& status)
{
    const uint32_t productID = askDevice(device, controls::device::getProductID, status);
    return getProductDescriptorByID(productID, status);
}

bool askUsesDetectionThread(tDriverProxy& chassis, tStatus2& status)
{
    return askDevice(chassis, controls::device::getModuleDetectionMode, status) == 0 && !status.isError();
}

}
