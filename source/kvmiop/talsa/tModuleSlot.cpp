#include "kvmiop/talsa/tModuleSlot.h"

#include "kvdiagu/tReport.h"
#include "kvdvcu/tDVHConfiguration.h"
#include "kvmiop/talsa/tKMODSlotIndexUtilities.h"

namespace nKVMRX100
{

tModuleSlot findModuleSlot(const nKVDVC100::tDVHConfiguration& store, const tGUID& module, tStatus2& status)
{
    const nKVDVC100::tKMODConfiguration& slots = store.getKMODConfiguration();
    const tGUID chassis = slots.getKMODChassisGUIDFromKMODModule(module, status);
    const uint32_t slot = slots.getKMODModuleSlot(chassis, module, status);
    const tProductDescriptor* product =
        getProductDescriptorByID(store.getDeviceConfiguration().getProductNumber(chassis, status), status);
    if (!status.isError() && !product->chassisCaps) report(status, statuses::missingObject);
    if (status.isError()) return {};
    const uint32_t index = nKVMEX100::tKMODSlotIndexUtilities::toPhysicalSlotIndex(*product, slot, status);
    return status.isError() ? tModuleSlot() : tModuleSlot{chassis, product, index};
}

}
