// Where a device is: on this computer or another, at which network address, behind which connector.
#pragma once

#include "kvkiwano/tPlainStatus.h"
#include "kvobxu/objectStreams.h"
#include "os/thisComputer.h"

#include <array>

namespace nKVKIWANO_1_0
{

using ::loopbackHostName;

// True for no name at all, "localhost" and "127.0.0.1", spelled exactly so. False under an error.
bool isLoopbackHost(const char* host, const tPlainStatus&);
bool isLoopbackHostNarrow(tNarrowView host, const tStatus2&);
bool isLoopbackHostWide(tWideView host, const tStatus2&);

struct tNameAndPort
{
    tCaseInsensitiveWString name;
    tCaseInsensitiveWString connector;
    uint32_t port = 0;
};

// "dev1/port12" gives "dev1", "port12" and 12. Any other shape is malformedPortName.
tNameAndPort splitNameAndPort(tWideView text, tStatus2&);

// The 128 bytes of a socket address. Port and IPv4 address are in network byte order, and are streamed as they are.
struct tSockAddrStorage
{
    void writeExternal(iObjectWriter&, tStatus2&) const;

    uint16_t family = 0;
    uint16_t port = 0;
    uint32_t ipv4AddressOrFlow = 0;
    std::array<uint8_t, 16> ipv6Address{};
    uint32_t scope = 0;
    std::array<uint8_t, 100> unused{};
};
static_assert(sizeof(tSockAddrStorage) == 128);

}
