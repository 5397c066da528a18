#include "kvrtk/driverParameters.h"

#include "fixtures/refusedAllocations.h"
#include "fixtures/tScratchRegistry.h"

#include <thread>

using namespace nKVRTK100;
using driverParameters::connectionTimeout;

namespace
{

class DriverParameters : public testing::Test
{
protected:
    DriverParameters() { registry.append(registry.parametersHeading); }

    uint32_t get(tRead read, int32_t expectedCode = 0, const tDriverParameter& parameter = connectionTimeout)
    {
        tStatus2 status;
        const uint32_t value = cache.get(parameter, read, status);
        EXPECT_EQ(status.code(), expectedCode);
        return value;
    }

    tScratchRegistry registry;
    tRegistryDriverParametersDataProvider provider;
    tDriverParameterCache cache{provider};
};

}

TEST_F(DriverParameters, anEditIsSeenOnlyOnceAReadWasFresh)
{
    EXPECT_EQ(get(tRead::cached), 5000u);
    registry.append("ConnectionTimeout = 8000");
    EXPECT_EQ(get(tRead::cached), 5000u);
    EXPECT_EQ(get(tRead::cached, 0, {u"connectiontimeout", 1}), 8000u) << "another entry for the same value";
    EXPECT_EQ(get(tRead::fresh), 8000u);
    EXPECT_EQ(get(tRead::cached), 8000u);
}

// The other tests set a parameter by its constant, and so would take any name.
TEST_F(DriverParameters, goByTheNamesAndDefaultsThatAdministratorsKnow)
{
    using namespace driverParameters;
    const struct
    {
        tDriverParameter parameter;
        std::string name;
        uint32_t byDefault;
    } cases[] = {
        {overrideDisabledDevices, "OverrideDisabledDevices", 0},
        {cartridgeDetectionAfterReconnectionTimeout, "CartridgeDetectionAfterReconnectionTimeout", 15000},
        {connectionTimeout, "ConnectionTimeout", 5000},
        {addRawSyncInfoToErrorDescription, "NetworkKMODAddRawSyncInfoToErrorDescription", 0},
        {syncCoherencyMaxOffset, "NetworkKMODSyncCoherencyMaxOffset", 200000},
        {enableModelCodeCalibration, "EnableKMODModelCodeCalibration", 0},
        {overrideEEPROMLoadingError, "OverrideEEPROMLoadingError", 0},
        {enableQ152TCMeasurementInversion, "EnableQ152TCMeasurementInversion", 0},
        {enableDataTransferBeforeTiming, "EnableDataTransferBeforeTiming", 1},
        {enableComboWatchdogSupport, "EnableComboWatchdogSupport", 0},
    };
    for (const auto& [parameter, name, byDefault] : cases)
    {
        EXPECT_EQ(get(tRead::cached, 0, parameter), byDefault) << name;
        registry.append(name + " = 7");
        EXPECT_EQ(get(tRead::fresh, 0, parameter), 7u) << name;
    }
}

TEST_F(DriverParameters, aBadEntryGivesAnErrorAndTheDefaultAndIsNotRemembered)
{
    registry.append("ConnectionTimeout = \"eight seconds\"");
    EXPECT_EQ(get(tRead::cached, -50150), 5000u);
    registry.append("ConnectionTimeout = 8000");
    EXPECT_EQ(get(tRead::cached), 8000u);
    registry.append("ConnectionTimeout = 8 s");
    EXPECT_EQ(get(tRead::fresh, -50202), 5000u);
    EXPECT_EQ(get(tRead::cached), 8000u);
}

TEST_F(DriverParameters, theKeyIsThatOfTheComponentsKernelSide)
{
    registry.append("Name = 1\n[SYSTEM\\CurrentControlSet\\Services\\kvmrxak\\Parameters]\nName = 2");
    tStatus2 status;
    for (const char* component : {"kvmrxu", "kvmrxk", "kvmrx"})
        EXPECT_EQ(provider.read(component, u"Name", status), 1u);
    EXPECT_EQ(provider.read("kvmrxa", u"Name", status), 2u);
    EXPECT_EQ(provider.read("", u"Name", status), std::nullopt);
    EXPECT_EQ(status.code(), -50003);
}

TEST_F(DriverParameters, aLackOfMemoryIsReportedAndSpoilsNoLaterRead)
{
    registry.append("ConnectionTimeout = 8000");
    expectEveryRefusedAllocationReported([&] {
        tDriverParameterCache empty(provider);
        tStatus2 status, later;
        empty.get(connectionTimeout, tRead::cached, status);
        EXPECT_EQ(empty.get(connectionTimeout, tRead::cached, later), 8000u);
        EXPECT_EQ(later.code(), 0);
        return status.code();
    });
}

TEST_F(DriverParameters, threadsShareTheProcessesCache)
{
    registry.set(connectionTimeout, 8000);
    const auto readOften = [](tRead read) {
        tStatus2 status;
        for (int i = 0; i < 100; ++i) EXPECT_EQ(getGlobalDriverParameter(connectionTimeout, read, status), 8000u);
    };
    const std::jthread refresher(readOften, tRead::fresh), reader(readOften, tRead::cached);
}
