#include "kvmior/tScopedTask.h"

#include "kvkiwano/configurationStore.h"
#include "kvkiwano/textConversions.h"

namespace nKVMRX100
{

tScopedTask::~tScopedTask()
{
    withOwnStatus(_status, [&](tStatus2& own) { unreserve(own); });
}

void tScopedTask::createChannelsOn(const tGUID& device, tWideView channels, const nKVEXL200::tChannelOptions& options,
                                   tStatus2& status)
{
    const tCaseInsensitiveWString name = queryDeviceName(_host, device, status);
    createChannels(tCaseInsensitiveWString::joined({name, u"/", channels}), options, status);
}

tCaseInsensitiveWString queryDeviceName(tNarrowView host, const tGUID& device, tStatus2& status)
{
    tCaseInsensitiveWString wideHost;
    convertMultiByteToWide(host, wideHost, status);
    const tDVHConfigurationScope configuration(nKVDVC100::tDVHConfiguration::initialize(wideHost, 0, status),
                                               tDVHConfigurationScope::revertAndFinalize, status);
    if (!configuration) return {};
    return configuration->getDeviceConfiguration().getDeviceIdentifier(device, status);
}

}
