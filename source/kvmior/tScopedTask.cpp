#include "kvmior/tScopedTask.h"

#include "kvkiwano/configurationStore.h"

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
    const auto configuration = readStoreOf(host, status);
    if (!configuration) return {};
    return configuration->getDeviceConfiguration().getDeviceIdentifier(device, status);
}

}
