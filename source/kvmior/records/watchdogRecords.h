// When the host stops resetting the watchdog of a chassis, its outputs go to the states that these records hold.
#pragma once

#include "kvfwku/tSettingsRecord.h"

namespace nKVMRX100
{

namespace counterExpiration
{
inline constexpr uint8_t low = 0;
inline constexpr uint8_t high = 1;
inline constexpr uint8_t unchanged = 2;
}

struct tKMODChassisWatchdogSettings : tSettingsRecord<tKMODChassisWatchdogSettings>
{
    struct tExpirationRecord
    {
        uint32_t timeoutTicks = 0;
        uint32_t networkFlag = 0;
        tVector<uint8_t> counterStates; // of counterExpiration, by counter
        void fields(tFields& f) { f(timeoutTicks, networkFlag, counterStates); }
    };

    tExpirationRecord expiration;
    tGeneralIdentifier resource;
    void fields(tFields& f) { f(expiration, resource); }
};

// Outputs learn their states from short tasks that write them while the watchdog listens. Each list of values belongs
// to the list of names before it.
struct tKMODChassisWatchdogTaskCreationSettings : tSettingsRecord<tKMODChassisWatchdogTaskCreationSettings>
{
    tVector<tCaseInsensitiveWString> currentChannels;
    tVector<double> currents;
    tVector<tCaseInsensitiveWString> voltageChannels;
    tVector<double> voltages;
    tVector<tCaseInsensitiveWString> tristatedLines;
    tVector<tCaseInsensitiveWString> digitalLines;
    tVector<uint32_t> digitalValues;
    uint32_t watchdogPrimitiveID = noRuntimePrimitiveID;
    uint32_t usesParentProductDescriptor = 0;
    void fields(tFields& f)
    {
        f(currentChannels, currents, voltageChannels, voltages, tristatedLines, digitalLines, digitalValues,
          watchdogPrimitiveID, usesParentProductDescriptor);
    }
};

// A delta-sigma output module is given its states directly.
struct tKMODCartridgeAO_DSAWatchdogSettings : tSettingsRecord<tKMODCartridgeAO_DSAWatchdogSettings>
{
    struct tExpirationRecord
    {
        tVector<int32_t> calibrationCoefficients;
        tVector<uint32_t> dacCodes;
        void fields(tFields& f) { f(calibrationCoefficients, dacCodes); }
    };

    tExpirationRecord expiration;
    tGeneralIdentifier resource;
    tGeneralIdentifier managerPool;
    uint32_t miscID = noRuntimePrimitiveID;
    uint32_t processorID = noRuntimePrimitiveID;
    uint32_t spiID = noRuntimePrimitiveID;
    uint32_t batchID = noRuntimePrimitiveID;
    void fields(tFields& f) { f(expiration, resource, managerPool, miscID, processorID, spiID, batchID); }
};

struct tTandemMessagePersistenceSettings : tSettingsRecord<tTandemMessagePersistenceSettings>
{
    tGUID deviceGUID;
    void fields(tFields& f) { f(deviceGUID); }
};

}
