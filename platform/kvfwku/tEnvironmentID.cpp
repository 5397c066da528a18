#include "kvfwku/tEnvironmentID.h"

namespace nKVRTL100
{

tEnvironmentID::tEnvironmentID(uint32_t firstID, uint32_t secondID, tStatus2& status) : first(firstID), second(secondID)
{
    admitAllocation(status);
}

void tEnvironmentID::writeExternal(iObjectWriter& out, tStatus2& status) const
{
    if (!checkAllocation(bytes, status)) return;
    out.writeU32(first, status);
    out.writeU32(second, status);
    writeValue(out, bytes, status);
}

void tEnvironmentID::readExternal(iObjectReader& in, tStatus2& status)
{
    if (status.isError()) return;
    first = in.readU32(status);
    second = in.readU32(status);
    readValue(in, bytes, status);
}

}
