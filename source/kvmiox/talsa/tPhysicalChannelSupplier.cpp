// Lists the channels of a device for the configuration store, straight from the catalogue. The framework creates one by
// name when it wants to know what a device has.
#include "kvdvcu/physicalChannels.h"
#include "kvdvcu/tDVHConfiguration.h"
#include "kvkiwano/codeOf.h"
#include "kvkiwano/format.h"
#include "kvmiop/talsa/tModuleSlot.h"
#include "kvmiorlp/measurementTypes.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "kvmiox/talsa/moduleChannels.h"
#include "kvobxu/tClass.h"

using namespace nKVDVC100;
using namespace nKVMRX100;

namespace nKVMEX100
{
namespace
{

using tInfoList = tVector<tPhysicalChannelInfo>;

// The store tells the usage types of all types of channel in one list, so each number begins with its channel type.
int32_t usageNumberOf(const tMeasurementType& measurement)
{
    namespace type = values::channelType;
    constexpr std::pair<int32_t, int32_t> prefixes[] = {{type::analogInput, 1000},  {type::analogOutput, 1100},
                                                        {type::digitalInput, 1200}, {type::digitalOutput, 1300},
                                                        {type::counterInput, 1400}, {type::counterOutput, 1500}};
    return codeOf(prefixes, measurement.channelType, 0) * 1'000'000 + measurement.usageType;
}

tPhysicalChannelInfo describe(const tGUID& device, const tChannelCaps& channel, tStatus2& status)
{
    tPhysicalChannelInfo info{.name = channel.name, .device = device, .expert = channel.deviceExpert};
    for (const uint8_t position : *channel.terminalConfigList)
        if (position < std::size(terminalConfigurationAt))
            info.terminalConfigurations.append(terminalConfigurationAt[position]);
        else if (position != terminalPosition::none)
            report(status, statuses::valueNotInTable);
    for (const uint8_t position : *channel.usageTypeList)
        if (position < std::size(measurementTypes))
            info.usageTypes.append(usageNumberOf(measurementTypes[position]));
        else
            report(status, statuses::valueNotInTable);
    info.isInternal = info.name.startsWith(u"_");
    info.isDigital = channel.kind == channelCapsKind::digital;
    info.isPort = channel.isPort;
    info.port = channel.port;
    info.line = channel.line;
    return info;
}

void listLines(const tChannelCapsBlock& block, const tChannelCaps& port, tPhysicalChannelInfo& info)
{
    for (const tChannelCaps& line : linesOfPort(block, port)) info.expansionList.append(line.name);
}

// The supplier of a chassis, which is all in the catalogue.
class tPhysicalChannelSupplier : public iPhysicalChannelSupplier
{
public:
    static inline tClassKey<tPhysicalChannelSupplier> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iPhysicalChannelSupplier>(this, key); }

    void getPhysicalChannels(const tGUID& device, tInfoList& list, const tDVHConfiguration& configuration,
                             tStatus2& status) override
    {
        const tProductDescriptor* product =
            getProductDescriptorByID(configuration.getDeviceConfiguration().getProductNumber(device, status), status);
        if (status.isError() || !product->channelCaps) return;
        const tChannelCapsBlock& block = *product->channelCaps;
        for (const tChannelList& channels :
             {block.analogInput, block.internalInput, block.analogOutput, block.digital, _countersOf(*product)})
            for (const tChannelCaps& channel : channels)
            {
                tPhysicalChannelInfo info = describe(device, channel, status);
                if (channel.isPort) listLines(block, channel, info);
                if (!channel.isPort && info.isDigital) _addAliasesOfLine(info.aliases);
                if (!checkAllocation(info, status)) return;
                if (!list.tryAppend(std::move(info))) report(status, statuses::outOfMemory);
            }
    }

protected:
    virtual tChannelList _countersOf(const tProductDescriptor& product) const { return product.channelCaps->counter; }
    virtual void _addAliasesOfLine(tVector<tCaseInsensitiveWString>&) {}
};

// The supplier of a module, whose counters depend on the chassis and the slot.
class tKMODCartridgePhysicalChannelSupplier final : public tPhysicalChannelSupplier
{
public:
    static inline tClassKey<tKMODCartridgePhysicalChannelSupplier> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tPhysicalChannelSupplier>(this, key); }

    void getPhysicalChannels(const tGUID& device, tInfoList& list, const tDVHConfiguration& configuration,
                             tStatus2& status) override
    {
        _lines = 0;
        _place = findModuleSlot(configuration, device, status);
        tPhysicalChannelSupplier::getPhysicalChannels(device, list, configuration, status);
    }

private:
    // Not every slot lets a digital module borrow the chassis's counters.
    tChannelList _countersOf(const tProductDescriptor& module) const override
    {
        const bool hasItsOwn = module.moduleCaps && module.moduleCaps->functionType == moduleFunction::counter;
        return hasItsOwn || _place.slot().lendsCounters ? countersOf(module, *_place.chassisProduct) : tChannelList();
    }

    // A line also has names that count the lines through all ports.
    void _addAliasesOfLine(tVector<tCaseInsensitiveWString>& aliases) override
    {
        for (const char* format : {"line%d", "PFI%d"})
        {
            char16_t alias[64];
            nKVKIWANO_1_0::formatWide(alias, format, _lines);
            aliases.append(alias);
        }
        ++_lines;
    }

    tModuleSlot _place;
    uint32_t _lines = 0;
};

const tRegistration<tPhysicalChannelSupplier> deviceRegistration{"nKVMEX100::tPhysicalChannelSupplier"};
const tRegistration<tKMODCartridgePhysicalChannelSupplier> moduleRegistration{
    "nKVMEX100::tKMODCartridgePhysicalChannelSupplier"};

}
}
