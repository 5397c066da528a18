/*
 * Adapts the library's digital device expert to this product family. The two create functions
 * supply the capabilities and settings builder of this library in place of the library's own. The
 * builder later casts the shared capabilities back to their class to find a port's supervisor, and
 * _compile adds a check that output lines can really output.
 */
#include "kvmiox/dio/tMIODigDeviceExpert.h"

#include "kvmiox/dio/tMIODigDeviceCapabilities.h"

using namespace nKVDGX100;

namespace nKVMEX100
{

static constexpr char sourceFile[] = "source\\kvmiox\\dio\\tMIODigDeviceExpert";
static const tRegistration<tMIODigDeviceExpert> registration{"nKVMEX100::tMIODigDeviceExpert"};

std::string_view tMIODigSettingsBuilder::_populateIDAndAdditionalSettings(nKVDGR110::tImmedDigSettings& record,
                                                                          const tSubdeviceNode& port, tStatus2& status)
{
    // The library fills the record first. What it returns is dropped, because the supervisor's
    // name from the catalogue is the answer here.
    tImmedDigSettingsBuilder::_populateIDAndAdditionalSettings(record, port, status);
    const auto* capabilities = castTo<tMIODigDeviceCapabilities>(_parts->capabilities.get(), status);
    return capabilities ? capabilities->getSubdeviceName(port.number, status) : "";
}

std::unique_ptr<tDigDeviceCapabilities> tMIODigDeviceExpert::_createDeviceCapabilities(tStatus2& status)
{
    return takeNew(new tMIODigDeviceCapabilities, status);
}

std::unique_ptr<tImmedDigSettingsBuilder> tMIODigDeviceExpert::_createImmedSettingsBuilder(tStatus2& status)
{
    return takeNew(new tMIODigSettingsBuilder, status);
}

void tMIODigDeviceExpert::_compile(tStatus2& status)
{
    // The library compiles first, and the check then works on the parts as they are after that.
    tDigDeviceExpert::_compile(status);
    _verifyLineCapabilities(status);
}

void tMIODigDeviceExpert::_verifyLineCapabilities(tStatus2& status)
{
    const auto* capabilities = castTo<tMIODigDeviceCapabilities>(_parts.capabilities.get(), status);
    // Input tasks leave here, so their lines aren't compared with the catalogue.
    if (!capabilities || !_isOutput()) return;
    _parts.lineTree->forEachLine(status, [&](const tLineNode& line) {
        const nKVMRX100::tChannelCaps* record = capabilities->findLineRecord(line.subdevice.number, line.number);
        // A line without a record passes. One with a record needs canOutput among its usage types,
        // so a line that lists only canInput is reported with its device and name.
        if (record && std::ranges::count(*record->usageTypeList, lineCapability::canOutput) == 0)
            report(status, statuses::lineCannotOutput, sourceFile, 86)
                .item(reportItem::deviceGUID, capabilities->getDeviceGUID())
                .item(reportItem::physicalChannelName, line.name);
    });
}

}
