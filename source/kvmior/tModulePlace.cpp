/*
 * Looks up a module's slot and product in the configuration store, and builds the chassis's names
 * for terminals from them. The slot index counts from 0 through the whole chassis, while the
 * numbers in names start at 1 and the slot's starts again in each segment.
 */
#include "kvmior/tModulePlace.h"

#include "kvkiwano/configurationStore.h"
#include "kvkiwano/format.h"

namespace nKVMRX100
{
namespace
{

tNarrowString below(const char* level, uint32_t index, tNarrowView name)
{
    // The longest prefix is "Segment", ten digits, a slash and the closing zero: 19 bytes.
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
    // With several segments and a stride of 8, slot index 10 gives 10 / 8 = 1 and 10 % 8 = 2, so
    // "Timer" becomes "Segment2/Slot3/Timer".
    return segmentTerminal(below("Slot", slotIndex % chassisProduct->chassisCaps->slotStride, name));
}

tModulePlace findModulePlace(tNarrowView host, const tGUID& module, const tProductDescriptor* product, tStatus2& status)
{
    tNarrowString kept;
    kept.assign(host);
    const auto store = readStoreOf(kept, status);
    if (!store) return {};
    tModulePlace place{findModuleSlot(*store, module, status), std::move(kept), module, product};
    if (!product)
        place.product =
            getProductDescriptorByID(store->getDeviceConfiguration().getProductNumber(module, status), status);
    // A half-filled place is dropped, and the caller gets one whose product is null.
    if (status.isError()) return {};
    return place;
}

}
