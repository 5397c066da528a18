#include "kvkiwano/configurationStore.h"

#include "kvdiagu/tReport.h"
#include "kvkiwano/textConversions.h"

namespace nKVMRX100
{

uint32_t getDVHAttributeU32(const nKVDVC100::IcfsObjectEZPtr& device, uint32_t id, tStatus2& status)
{
    if (status.isError()) return 0;
    uint32_t value = 0;
    report(status, storeStatusCode(device.getAttributeU32(id, value)));
    return value;
}

tDVHConfigurationScope::~tDVHConfigurationScope()
{
    if (!_configuration) return;
    if (_ending == revertAndFinalize)
        withOwnStatus(_status, [&](tStatus2& own) { _configuration->revertConfiguration(own); });
    withOwnStatus(_status, [&](tStatus2& own) { _configuration->finalize(own); });
}

tDVHConfigurationScope readStoreOf(tWideView host, tStatus2& status)
{
    return {nKVDVC100::tDVHConfiguration::initialize(host, 0, status), tDVHConfigurationScope::revertAndFinalize,
            status};
}

tDVHConfigurationScope readStoreOf(tNarrowView host, tStatus2& status)
{
    tCaseInsensitiveWString wide;
    convertMultiByteToWide(host, wide, status);
    return readStoreOf(wide, status);
}

}
