#include "kvkiwano/frameworkSettings.h"

#include "os/registry.h"

namespace nKVKIWANO_1_0
{
namespace
{

constexpr char frameworkKey[] = "SOFTWARE\\Wow6432Node\\Korvane\\KV-Acquix\\CurrentVersion";

}

uint32_t getNetworkConfigTimeout()
{
    const tRegistryValue value = queryRegistry(frameworkKey, "NetworkConfigTimeout");
    return value.kind == tRegistryValue::tKind::number ? value.number : defaultMilliseconds::networkConfigTimeout;
}

void getInstallPath(tCaseInsensitiveWString& path, tPlainStatus& status)
{
    if (status.isError()) return;
    tRegistryValue value = queryRegistry(frameworkKey, "Path");
    if (value.kind != tRegistryValue::tKind::text) report(status, statuses::installPathUnreadable);
    if (value.text.allocationFailed()) report(status, statuses::outOfMemory);
    if (status.isError()) return;
    value.text.erase(value.text.units().find_last_not_of(u'\0') + 1);
    path = std::move(value.text);
}

}
