#include "kvkiwano/hosts.h"

#include "kvkiwano/numberText.h"

namespace nKVKIWANO_1_0
{

bool isLoopbackHost(const char* host, const tPlainStatus& status)
{
    return !status.isError() && (!host || namesThisComputer(std::string_view(host)));
}

bool isLoopbackHostNarrow(std::string_view host, const tStatus2& status)
{
    return !status.isError() && namesThisComputer(host);
}

bool isLoopbackHostWide(std::u16string_view host, const tStatus2& status)
{
    return !status.isError() && namesThisComputer(host);
}

tNameAndPort splitNameAndPort(std::u16string_view text, tStatus2& status)
{
    if (status.isError()) return {};
    constexpr std::u16string_view word = u"port";
    const size_t slash = text.find(u'/');
    const std::u16string_view connector = slash == text.npos ? u"" : text.substr(slash + 1);
    const bool isPort = nKVAQXS100::equalIgnoringCase(connector.substr(0, word.size()), word);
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
