#include "kvmior/tModulePlace.h"

#include "kvkiwano/configurationStore.h"
#include "kvkiwano/format.h"
#include "kvkiwano/textConversions.h"
#include "kvmiop/talsa/tKMODSlotIndexUtilities.h"

namespace nKVMRX100
{
namespace
{

tNarrowString below(const char* level, uint32_t index, tNarrowView name)
{
    char prefix[24];
    nKVKIWANO_1_0::formatNarrow(prefix, "%s%u/", level, index + 1);
    return tNarrowString::joined({static_cast<const char*>(prefix), name});
}

}

tNarrowString tModulePlace::segmentTerminal(tNarrowView name) const
{
    const tChassisCaps& caps = *chassisProduct->chassisCaps;
    return caps.segments == 1 ? tNarrowString(name) : below("Segment", slotIndex / caps.slotStride, name);
}

tNarrowString tModulePlace::slotTerminal(tNarrowView name) const
{
    return segmentTerminal(below("Slot", slotIndex % chassisProduct->chassisCaps->slotStride, name));
}

tModulePlace findModulePlace(tNarrowView host, const tGUID& module, const tProductDescriptor* product, tStatus2& status)
{
    tModulePlace place;
    place.host.assign(host);
    place.module = module;
    tCaseInsensitiveWString wideHost;
    convertMultiByteToWide(place.host, wideHost, status);
    const tDVHConfigurationScope configuration(nKVDVC100::tDVHConfiguration::initialize(wideHost, 0, status),
                                               tDVHConfigurationScope::revertAndFinalize, status);
    if (!configuration) return {};

    const auto productOf = [&](const tGUID& device) {
        return getProductDescriptorByID(configuration->getDeviceConfiguration().getProductNumber(device, status),
                                        status);
    };
    const nKVDVC100::tKMODConfiguration& slots = configuration->getKMODConfiguration();
    place.chassis = slots.getKMODChassisGUIDFromKMODModule(module, status);
    const uint32_t slot = slots.getKMODModuleSlot(place.chassis, module, status);
    place.product = product ? product : productOf(module);
    place.chassisProduct = productOf(place.chassis);
    if (!status.isError() && !place.chassisProduct->chassisCaps) report(status, statuses::missingObject);
    if (status.isError()) return {};
    place.slotIndex = nKVMEX100::tKMODSlotIndexUtilities::toPhysicalSlotIndex(*place.chassisProduct, slot, status);
    return place;
}

}
