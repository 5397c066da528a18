// The switches and time limits that a machine's administrator can set for the driver, in the registry.
#pragma once

#include "kvdiagu/tReport.h"

#include <mutex>
#include <optional>

namespace nKVRTK100
{

struct tDriverParameter
{
    std::u16string_view name;
    uint32_t defaultValue;
};

namespace driverParameters
{
inline constexpr tDriverParameter overrideDisabledDevices{u"OverrideDisabledDevices", 0};
inline constexpr tDriverParameter cartridgeDetectionAfterReconnectionTimeout{
    u"CartridgeDetectionAfterReconnectionTimeout", defaultMilliseconds::moduleDetectionTimeout};
inline constexpr tDriverParameter connectionTimeout{u"ConnectionTimeout", defaultMilliseconds::connectionTimeout};
inline constexpr tDriverParameter addRawSyncInfoToErrorDescription{u"NetworkKMODAddRawSyncInfoToErrorDescription", 0};
inline constexpr tDriverParameter syncCoherencyMaxOffset{u"NetworkKMODSyncCoherencyMaxOffset", 200000}; // ns
inline constexpr tDriverParameter enableModelCodeCalibration{u"EnableKMODModelCodeCalibration", 0};
inline constexpr tDriverParameter overrideEEPROMLoadingError{u"OverrideEEPROMLoadingError", 0};
inline constexpr tDriverParameter enableQ152TCMeasurementInversion{u"EnableQ152TCMeasurementInversion", 0};
inline constexpr tDriverParameter enableDataTransferBeforeTiming{u"EnableDataTransferBeforeTiming", 1};
inline constexpr tDriverParameter enableComboWatchdogSupport{u"EnableComboWatchdogSupport", 0};
}

enum class tRead
{
    cached, // asks only the first time; an absent value is remembered as the default
    fresh
};

// Through the process's one cache. Whatever fails, the answer is a usable value: the default, if none was read.
uint32_t getGlobalDriverParameter(const tDriverParameter&, tRead, tStatus2&);

class iGlobalDriverParametersDataProvider
{
public:
    virtual ~iGlobalDriverParametersDataProvider() = default;
    // Nothing, and no error, for a value that isn't there.
    virtual std::optional<uint32_t> read(std::string_view component, std::u16string_view name, tStatus2&) const = 0;
};

// Reads under the service key of the component's kernel side: "kvmrxk" for "kvmrxu".
class tRegistryDriverParametersDataProvider final : public iGlobalDriverParametersDataProvider
{
public:
    std::optional<uint32_t> read(std::string_view component, std::u16string_view name, tStatus2&) const override;
};

// For any thread. Names that differ in case are different entries; a failure isn't remembered. It has room for all
// parameters above and refers to their names, so it takes no memory.
class tDriverParameterCache
{
public:
    explicit constexpr tDriverParameterCache(const iGlobalDriverParametersDataProvider& provider) : _provider(provider)
    {}

    uint32_t get(const tDriverParameter&, tRead, tStatus2&);

private:
    struct tEntry
    {
        std::u16string_view name;
        uint32_t value = 0;
    };

    const iGlobalDriverParametersDataProvider& _provider;
    std::mutex _lock;
    std::array<tEntry, 16> _entries{};
};

}
