// The switches and time limits that a machine's administrator can set for the driver, in the registry.
#pragma once

#include "kvdiagu/tReport.h"

#include <mutex>
#include <optional>

namespace nKVRTK100
{

// A parameter's name in the registry, and its value when the registry doesn't have it.
struct tDriverParameter
{
    std::u16string_view name;
    uint32_t defaultValue;
};

namespace driverParameters
{
// Serves also products that the catalogue marks as not enabled.
inline constexpr tDriverParameter overrideDisabledDevices{u"OverrideDisabledDevices", 0};
// How long a network chassis that is connected again may take to find its modules, in milliseconds.
inline constexpr tDriverParameter cartridgeDetectionAfterReconnectionTimeout{
    u"CartridgeDetectionAfterReconnectionTimeout", defaultMilliseconds::moduleDetectionTimeout};
// How long it may take to connect to a network chassis, in milliseconds.
inline constexpr tDriverParameter connectionTimeout{u"ConnectionTimeout", defaultMilliseconds::connectionTimeout};
// Adds the sync-domain service's own text to the errors that it causes.
inline constexpr tDriverParameter addRawSyncInfoToErrorDescription{u"NetworkKMODAddRawSyncInfoToErrorDescription", 0};
// How far the clocks of a sync domain may be apart, in nanoseconds.
inline constexpr tDriverParameter syncCoherencyMaxOffset{u"NetworkKMODSyncCoherencyMaxOffset", 200000};
// This parameter has no effect.
inline constexpr tDriverParameter enableModelCodeCalibration{u"EnableKMODModelCodeCalibration", 0};
// Works with the EEPROM of a module even when it is damaged.
inline constexpr tDriverParameter overrideEEPROMLoadingError{u"OverrideEEPROMLoadingError", 0};
// Inverts the thermocouple readings of kMOD-Q152.
inline constexpr tDriverParameter enableQ152TCMeasurementInversion{u"EnableQ152TCMeasurementInversion", 0};
// Has an analog-input task start its transfer of data before its timing engine.
inline constexpr tDriverParameter enableDataTransferBeforeTiming{u"EnableDataTransferBeforeTiming", 1};
// Allows watchdog tasks on controllers.
inline constexpr tDriverParameter enableComboWatchdogSupport{u"EnableComboWatchdogSupport", 0};
}

// Whether a parameter is read anew. When an administrator changes a cached one, a process that has read it already
// doesn't notice.
enum class tRead
{
    // Asks the registry only the first time. A missing entry is remembered as the default.
    cached,
    fresh
};

// Reads through the process's one cache. Whatever fails, the answer is a value that can be used: the default, if none
// was read.
uint32_t getGlobalDriverParameter(const tDriverParameter&, tRead, tStatus2&);

// Where the values come from. Tests put their own in the place of the registry.
class iGlobalDriverParametersDataProvider
{
public:
    virtual ~iGlobalDriverParametersDataProvider() = default;
    // An entry that doesn't exist gives nothing, and no error.
    virtual std::optional<uint32_t> read(std::string_view component, std::u16string_view name, tStatus2&) const = 0;
};

// Reads from the registry, under the key of the component's part in the kernel. That ends with "k" where the
// component's own name ends with "u": "kvmrxk" for "kvmrxu".
class tRegistryDriverParametersDataProvider final : public iGlobalDriverParametersDataProvider
{
public:
    std::optional<uint32_t> read(std::string_view component, std::u16string_view name, tStatus2&) const override;
};

// Remembers the values that were read. Any thread may use it. A failure isn't remembered, so the next call asks again.
// Names that differ only in case are different entries.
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
    // There is room for all parameters above, and entries refer to their names, so the cache never allocates. Free
    // entries have an empty name.
    std::array<tEntry, 16> _entries{};
};

}
