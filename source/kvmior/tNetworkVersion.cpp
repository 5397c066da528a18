#include "kvmior/tNetworkVersion.h"

namespace nKVMRX100
{

static const tRegistration<tNetworkVersion> registration{"nKVMRX100::tNetworkVersion"};

void tNetworkVersion::getVersion(uint32_t& version, tStatus2& status)
{
    if (!status.isError()) version = versionWord::currentVersion;
}

void tNetworkVersion::getProductName(tNarrowString& name, tStatus2& status)
{
    // So short a text fits into the string itself, and needs no memory.
    if (checkAllocation(name, status)) name.assign("VI-VAZ");
}

}
