#include "kvobxu/tGUID.h"

#include "kvobxu/objectStreams.h"
#include "sim/tSimulation.h"

#include <sys/random.h>

namespace nKVOBX100
{

tGUID tGUID::createNew(tStatus2& status)
{
    const nSimulation::tSimulation* simulation = nSimulation::tSimulation::inUse();
    if (status.isError() || (simulation && simulation->makesNullGUIDs)) return {};
    tGUID guid;
    if (getentropy(guid.bytes.data(), guid.bytes.size()) != 0)
    {
        report(status, statuses::internalFault);
        return {};
    }
    // The marks of a random GUID, which also keep it from being null.
    guid.bytes[6] = static_cast<uint8_t>((guid.bytes[6] & 0x0F) | 0x40);
    guid.bytes[8] = static_cast<uint8_t>((guid.bytes[8] & 0x3F) | 0x80);
    return guid;
}

std::array<char, 37> tGUID::toString() const
{
    constexpr char digits[] = "0123456789ABCDEF";
    std::array<char, 37> text{};
    char* next = text.data();
    for (size_t i = 0; i < bytes.size(); ++i)
    {
        if (i == 4 || i == 6 || i == 8 || i == 10) *next++ = '-';
        *next++ = digits[bytes[i] / 16];
        *next++ = digits[bytes[i] % 16];
    }
    return text;
}

void tGUID::writeExternal(iObjectWriter& out, tStatus2& status) const
{
    for (const uint8_t byte : bytes) out.writeU8(byte, status);
}

void tGUID::readExternal(iObjectReader& in, tStatus2& status)
{
    if (status.isError()) return;
    for (uint8_t& byte : bytes) byte = in.readU8(status);
}

}
