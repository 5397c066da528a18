/*
 * Describes a product's digital ports and lines from its catalogue. initialize opens the context
 * for a module or a chassis and then derives _subdevices, the list of ports with their line
 * counts. The lookups walk the catalogue's channels, and take from _subdevices only what has to be
 * counted. Port numbers serve as indexes into that list, so it has to follow the catalogue's port
 * numbering from 0 without gaps.
 */
#include "kvmiox/dio/tMIODigDeviceCapabilities.h"

#include "kvmiox/initializerFor/productCapabilityTable.h"

using namespace nKVMRX100;

namespace nKVMEX100
{

static constexpr char sourceFile[] = "source\\kvmiox\\dio\\tMIODigDeviceCapabilities";

void tMIODigDeviceCapabilities::initialize(nKVEXL200::iTaskFacade& task, nKVDVC100::IcfsObjectEZPtr configuration,
                                           tStatus2& status)
{
    if (configuration.isOfClass(nKVDVC100::moduleClass))
        _context.openModule(task, std::move(configuration), status);
    else
        _context.openChassis(task, std::move(configuration), status);
    _listSubdevices(status);
}

// The catalogue lists each port before its lines.
void tMIODigDeviceCapabilities::_listSubdevices(tStatus2& status)
{
    // If opening failed, the list stays as it was.
    if (status.isError()) return;
    _subdevices.clear();
    for (const tChannelCaps& channel : digitalChannels())
    {
        // Only a port's own record decides whether the port can input. The result is unused for
        // the records of lines.
        const bool canInput = std::ranges::count(*channel.usageTypeList, lineCapability::canInput) != 0;
        if (channel.isPort)
            _subdevices.append({channel.port, getSubdeviceRecord(channel.port).kind, 0, canInput});
        else if (checkAllocation(_subdevices, status))
            ++_subdevices.back().lineCount;
    }
}

tChannelList tMIODigDeviceCapabilities::digitalChannels() const
{
    const tProductDescriptor* product = _context.product;
    // Without a product or its channel caps the list is empty, so the loops over it find nothing.
    return product && product->channelCaps ? product->channelCaps->digital : tChannelList();
}

std::optional<nKVDGX100::tDigPhysicalChannel> tMIODigDeviceCapabilities::findPhysicalChannelByName(tWideView name) const
{
    for (const tChannelCaps& channel : digitalChannels())
        if (name == channel.name && channel.port < _subdevices.size())
            return {{channel.port, channel.line, channel.isPort ? _subdevices[channel.port].lineCount : 1}};
    return std::nullopt;
}

const tChannelCaps* tMIODigDeviceCapabilities::findLineRecord(uint32_t subdevice, uint32_t line) const
{
    for (const tChannelCaps& channel : digitalChannels())
        if (!channel.isPort && channel.port == subdevice && channel.line == line) return &channel;
    return nullptr;
}

tWideView tMIODigDeviceCapabilities::getLineName(uint32_t subdevice, uint32_t line) const
{
    const tChannelCaps* record = findLineRecord(subdevice, line);
    return record ? record->name : u"";
}

const tProductDescriptor* tMIODigDeviceCapabilities::getProductDescriptor(tStatus2& status) const
{
    if (!_context.product) report(status, statuses::missingObject, sourceFile, 116);
    // An error that was already in the status gives null too, so callers need to test only the
    // pointer.
    return status.isError() ? nullptr : _context.product;
}

std::string_view tMIODigDeviceCapabilities::getSubdeviceName(uint32_t subdevice, tStatus2& status) const
{
    // getSubdeviceRecord doesn't check its index, so it is done here. Before initialization the
    // list is empty, and every number is refused.
    if (subdevice >= _subdevices.size()) report(status, statuses::missingObject, sourceFile, 79);
    return status.isError() ? "" : getSubdeviceRecord(subdevice).supervisor;
}

void tMIODigDeviceCapabilities::installAttributes(uint32_t column, nKVEXL200::iAttributeProvider& provider,
                                                  tStatus2& status) const
{
    if (const tProductDescriptor* product = getProductDescriptor(status))
        runProductInstaller(column, *product, provider, status);
}

}
