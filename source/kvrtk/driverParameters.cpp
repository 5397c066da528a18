#include "kvrtk/driverParameters.h"

#include "kvkiwano/textConversions.h"
#include "os/registry.h"

namespace nKVRTK100
{
namespace
{

constinit tRegistryDriverParametersDataProvider registryProvider;
constinit tDriverParameterCache globalCache{registryProvider};

tNarrowString parametersKeyOf(std::string_view component, tStatus2& status)
{
    if (component.empty()) report(status, statuses::unknownValue);
    if (status.isError()) return {};
    if (component.ends_with('k') || component.ends_with('u')) component.remove_suffix(1);
    tNarrowString key("SYSTEM\\CurrentControlSet\\Services\\");
    key.append(component);
    key.append("k\\Parameters");
    checkAllocation(key, status);
    return key;
}

}

uint32_t getGlobalDriverParameter(const tDriverParameter& parameter, tRead read, tStatus2& status)
{
    return globalCache.get(parameter, read, status);
}

std::optional<uint32_t> tRegistryDriverParametersDataProvider::read(std::string_view component,
                                                                    std::u16string_view name, tStatus2& status) const
{
    const tNarrowString key = parametersKeyOf(component, status);
    tNarrowString narrowName;
    nKVMRX100::convertWideToMultiByte(name, narrowName, status);
    if (status.isError()) return {};

    const tRegistryValue value = queryRegistry(key.units(), narrowName.units());
    if (value.kind == tRegistryValue::tKind::number) return value.number;
    if (value.kind == tRegistryValue::tKind::unreadable)
        report(status, statuses::systemEntryNotFound).item(reportItem::explanation, name);
    if (value.kind == tRegistryValue::tKind::text)
        report(status, statuses::internalFault).item(reportItem::explanation, name);
    return {};
}

uint32_t tDriverParameterCache::get(const tDriverParameter& parameter, tRead read, tStatus2& status)
{
    if (status.isError()) return parameter.defaultValue;
    const std::scoped_lock lock(_lock);
    // Finds the parameter's entry, or the first free one to put it in.
    const auto place = std::ranges::find_if(
        _entries, [&](const tEntry& entry) { return entry.name == parameter.name || entry.name.empty(); });
    const bool hasPlace = place != _entries.end();
    if (hasPlace && !place->name.empty() && read == tRead::cached) return place->value;

    const uint32_t value = _provider.read(KV_COMPONENT, parameter.name, status).value_or(parameter.defaultValue);
    if (hasPlace && !status.isError()) *place = {parameter.name, value};
    return value;
}

}
