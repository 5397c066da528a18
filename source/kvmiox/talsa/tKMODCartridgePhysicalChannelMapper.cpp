// Tells the configuration store through which devices the channels of a module pass, and what each of them calls them:
// the chassis, the module, and for analog inputs the connector and its cold-junction sensors.
#include "kvdvcu/physicalChannels.h"
#include "kvdvcu/tDVHConfiguration.h"
#include "kvkiwano/configurationStore.h"
#include "kvkiwano/format.h"
#include "kvmiop/talsa/tModuleSlot.h"
#include "kvmiorlp/moduleCaps.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "kvmiox/accessories/accessoryTable.h"
#include "kvmiox/capabilityRecords.h"
#include "kvmiox/talsa/moduleChannels.h"
#include "kvobxu/tClass.h"

using namespace nKVDVC100;
using namespace nKVMRX100;

namespace nKVMEX100
{
namespace
{

// The lines of a parallel module are lines of a port of the chassis, which two slots may share. Those of a serial
// module are ports and lines of their own.
tCaseInsensitiveWString chassisNameOfLine(const tProductDescriptor& module, const tModuleSlot& place,
                                          const tChannelCaps& line)
{
    using nKVKIWANO_1_0::formatWide;
    char16_t name[64];
    if (module.dioCaps.module->portKind == portKind::parallelModule)
    {
        formatWide(name, "/line%d", line.line + 8 * place.slot().lineGroup);
        return tCaseInsensitiveWString::joined({place.slot().portName.view(), +name});
    }
    formatWide(name, "_slot%d/port%d/line%d", place.slotIndex + 1, line.port + 1, int32_t{line.line});
    return name;
}

// Adds the name that the chassis has for a channel. A counter that the module borrows is one of the chassis's, and each
// backplane segment lends others.
void appendChassisName(const tProductDescriptor& module, const tModuleSlot& place, const tChannelCaps& channel,
                       tVector<tCaseInsensitiveWString>& names)
{
    const bool isBorrowed = channel.kind == channelCapsKind::counter && module.counterCaps.module->counters == 0;
    const uint32_t segment = place.slotIndex / place.chassisProduct->chassisCaps->slotStride;
    if (channel.kind == channelCapsKind::digital && !channel.parentName)
        names.append(chassisNameOfLine(module, place, channel));
    else if (!isBorrowed || segment == 0)
        names.append(channel.parentName);
    else if (segment == 1)
        names.append(channel.secondSegmentParentName);
}

// What a channel passes between its module and the sensor. The GUID of what it doesn't pass is null.
struct tAccessories
{
    tGUID connection{};
    tGUID coldJunction{};
};

tAccessories findAccessories(const tDVHConfiguration& configuration, const tGUID& guid,
                             const tProductDescriptor& module, tWideView channel, tStatus2& status)
{
    const tDeviceConfiguration& devices = configuration.getDeviceConfiguration();
    tVector<tGUID> plugged, coldJunctions;
    devices.getConnectedAccessoriesForDevice(guid, plugged, coldJunctions, status);
    IcfsObjectEZPtr entry;
    report(status, storeStatusCode(configuration.getStorage().getObject(guid, entry)));
    const tConnectorCaps* connector = getConnector(entry, module, status);
    if (status.isError()) return {};
    if (plugged.empty()) return {connector && connector->countsAsAccessory ? guid : tGUID()};

    tGUID accessory = plugged.front();
    uint32_t productKey = 0;
    if (hasAccessoryPerChannel(module))
    {
        // Each channel has its own connector, so each can pass a different accessory.
        const std::optional<uint32_t> itsConnector = connectorOfChannel(channel);
        if (!itsConnector) report(status, statuses::internalFault, mapperSourceFile, 230);
        tGUID itsColdJunction;
        devices.getConnectedAccessoryForDeviceConnector(guid, itsConnector.value_or(0), accessory, itsColdJunction,
                                                        status);
        // The connector may be empty.
        productKey = withDroppedStatus([&](tStatus2& dropped) { return devices.getProductNumber(accessory, dropped); });
    }
    else
        productKey = devices.getProductNumber(accessory, status);

    const tAccessory* row = findAccessoryTableRow(productKey, &module, connector, status);
    if (!row) return {};
    if (!row->hasColdJunctionSensors()) return {accessory};
    if (coldJunctions.empty()) report(status, statuses::missingObject);
    return {accessory, coldJunctions.empty() ? tGUID() : coldJunctions.front()};
}

class tKMODCartridgePhysicalChannelMapper final : public iParentPhysicalChannelMapper
{
public:
    static inline tClassKey<tKMODCartridgePhysicalChannelMapper> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iParentPhysicalChannelMapper>(this, key); }

    void mapToParentComponents(const tDVHConfiguration&, const tComponentInfo& child, tVector<tComponentInfo>& parents,
                               tStatus2&) override;
};

void tKMODCartridgePhysicalChannelMapper::mapToParentComponents(const tDVHConfiguration& configuration,
                                                                const tComponentInfo& child,
                                                                tVector<tComponentInfo>& parents, tStatus2& status)
{
    const tProductDescriptor* product =
        getProductDescriptorByID(configuration.getDeviceConfiguration().getProductNumber(child.guid, status), status);
    if (!checkAllocation(child, status)) return;
    const tModuleSlot place = findModuleSlot(configuration, child.guid, status);
    if (status.code() == statuses::productUnsupported)
        nKVDIAG100::tReport(&status).item(reportItem::explanation, u"Vexondoc");
    if (status.isError()) return;

    tComponentInfo chassis{place.chassis};
    tComponentInfo module{child.guid, {}, child.expert};
    const tChannelCaps* first = nullptr;
    for (const tCaseInsensitiveWString& name : child.names)
    {
        const tChannelCaps* named = findChannelRecord(*product, *place.chassisProduct, name, status);
        if (!named) return;
        if (!first) first = named;
        if (&name == &child.names.back()) module.expert.assign(named->deviceExpert);
        // A port stands for all its lines.
        for (const tChannelCaps& channel :
             named->isPort ? linesOfPort(*product->channelCaps, *named) : std::span(named, 1))
        {
            module.names.append(named->isPort ? channel.name : name);
            appendChassisName(*product, place, channel, chassis.names);
        }
    }
    tAccessories accessories;
    if (first && first->kind == channelCapsKind::analogInput)
        accessories = findAccessories(configuration, child.guid, *product, child.names.front(), status);

    const auto append = [&](tComponentInfo component) {
        if (checkAllocation(component, status) && !parents.tryAppend(std::move(component)))
            report(status, statuses::outOfMemory);
    };
    append(std::move(chassis));
    append(std::move(module));
    if (!accessories.connection.isNull())
        append({accessories.connection, {child.names.front()}, "nKVMEX100::tConnectionDeviceExpert"});
    if (!accessories.coldJunction.isNull())
        append({accessories.coldJunction, {child.names.front()}, "nKVMEX100::tCJCAccessoryDeviceExpert"});
}

const tRegistration<tKMODCartridgePhysicalChannelMapper> registration{"nKVMEX100::tKMODCartridgePhysicalChannelMapper"};

}
}
