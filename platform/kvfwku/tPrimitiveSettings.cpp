#include "kvfwku/tPrimitiveSettings.h"

namespace nKVRTL100
{

PLATFORM_CLASS_KEY(iPrimitiveSettings);
PLATFORM_CLASS_KEY(tPrimitiveSettings);

void* iPrimitiveSettings::___CPPKRLDynamicCast(const void* key)
{
    return castByKey<iCloneableExternalizable>(this, key);
}

void* tPrimitiveSettings::___CPPKRLDynamicCast(const void* key)
{
    return castByKey<iPrimitiveSettings>(this, key);
}

void tPrimitiveSettings::setRuntimePrimitiveID(uint32_t id, tStatus2& status)
{
    if (!status.isError()) _runtimePrimitiveID = id;
}

uint32_t tPrimitiveSettings::getRuntimePrimitiveID(tStatus2& status) const
{
    return status.isError() ? noRuntimePrimitiveID : _runtimePrimitiveID;
}

void tPrimitiveSettings::writeExternal(iObjectWriter& out, tStatus2& status) const
{
    out.writeU32(_runtimePrimitiveID, status);
}

void tPrimitiveSettings::readExternal(iObjectReader& in, tStatus2& status)
{
    setRuntimePrimitiveID(in.readU32(status), status);
}

}
