#include "kvkiwano/hosts.h"

#include "kvkiwano/numberText.h"

namespace nKVKIWANO_1_0
{

bool isLoopbackHost(const char* host, const tPlainStatus& status)
{
    return !status.isError() && (!host || namesThisComputer(tNarrowView(host)));
}

bool isLoopbackHostNarrow(tNarrowView host, const tStatus2& status)
{
    return !status.isError() && !host.allocationFailed() && namesThisComputer(host);
}

bool isLoopbackHostWide(tWideView host, const tStatus2& status)
{
    return !status.isError() && !host.allocationFailed() && namesThisComputer(host);
}

tNameAndPort splitNameAndPort(tWideView text, tStatus2& status)
{
    if (!checkAllocation(text, status)) return {};
    constexpr tWideView word = u"port";
    const size_t slash = text.find(u"/");
    const tWideView connector = slash == text.npos ? tWideView() : text.substr(slash + 1);
    const bool isPort = connector.startsWith(word);
    const std::optional<uint32_t> port = isPort ? parseDigits(connector.substr(word.size())) : std::nullopt;
    if (slash == 0 || !port)
    {
        report(status, statuses::malformedPortName);
        return {};
    }

    tNameAndPort parts{tCaseInsensitiveWString(text.substr(0, slash)), tCaseInsensitiveWString(connector), *port};
    if (!checkAllocation(parts.name, status) || !checkAllocation(parts.connector, status)) return {};
    return parts;
}

void tSockAddrStorage::writeExternal(iObjectWriter& out, tStatus2& status) const
{
    out.writeU16(family, status);
    if (family == addressFamily::unspecified) return;
    if (family != addressFamily::ipv4 && family != addressFamily::ipv6)
    {
        report(status, statuses::internalFault);
        return;
    }
    out.writeU16(port, status);
    out.writeU32(ipv4AddressOrFlow, status);
    if (family == addressFamily::ipv4) return;
    for (const uint8_t byte : ipv6Address) out.writeU8(byte, status);
    out.writeU32(scope, status);
}

}
