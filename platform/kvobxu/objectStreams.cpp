#include "kvobxu/objectStreams.h"

namespace nKVOBX100
{

void writeCount(iObjectWriter& out, size_t count, tStatus2& status)
{
    if (count > UINT32_MAX) report(status, statuses::numberTooLarge);
    out.writeU32(static_cast<uint32_t>(count), status);
}

uint32_t readCount(iObjectReader& in, size_t smallestElementBytes, tStatus2& status)
{
    const uint32_t count = in.readU32(status);
    if (count <= in.remaining() / smallestElementBytes) return count;
    report(status, statuses::outOfMemory);
    return 0;
}

}
