// Tells where a device is: on this computer or another, at which network address, and behind which connector of a
// module.
#pragma once

#include "kvkiwano/tPlainStatus.h"
#include "kvobxu/objectStreams.h"
#include "os/thisComputer.h"

#include <array>

namespace nKVKIWANO_1_0
{

using ::loopbackHostName;

// Tells whether a host is this computer: no name at all, "localhost" or "127.0.0.1", spelled exactly so. Answers false
// under an error.
bool isLoopbackHost(const char* host, const tPlainStatus&);
// The same question as `isLoopbackHost`, for a view of narrow text.
bool isLoopbackHostNarrow(tNarrowView host, const tStatus2&);
// The same question as `isLoopbackHost`, for a view of wide text.
bool isLoopbackHostWide(tWideView host, const tStatus2&);

// A device that is wired to one connector of another, as its name tells it.
struct tNameAndPort
{
    tCaseInsensitiveWString name;
    // The word "port" with its number, such as "port12".
    tCaseInsensitiveWString connector;
    uint32_t port = 0;
};

// Takes "dev1/port12" apart into "dev1", "port12" and 12. Any other shape is reported as `malformedPortName`.
tNameAndPort splitNameAndPort(tWideView text, tStatus2&);

// A network address in the layout of the operating system's 128-byte socket address. Port and IPv4 address are in
// network byte order, and go out as they are.
struct tSockAddrStorage
{
    // Writes only the fields that the address's family has. Another family than none, IPv4 or IPv6 is an error.
    void writeExternal(iObjectWriter&, tStatus2&) const;

    // One of `addressFamily`.
    uint16_t family = 0;
    uint16_t port = 0;
    // The address itself for IPv4; for IPv6, its flow information.
    uint32_t ipv4AddressOrFlow = 0;
    std::array<uint8_t, 16> ipv6Address{};
    uint32_t scope = 0;
    std::array<uint8_t, 100> unused{};
};
static_assert(sizeof(tSockAddrStorage) == 128);

}
