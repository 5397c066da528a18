// When the host stops resetting the watchdog of a chassis, its outputs go to the states that these records hold.
#pragma once

#include "kvfwku/tSettingsRecord.h"

namespace nKVMRX100
{

// What a counter's output does when the watchdog expires.
namespace counterExpiration
{
inline constexpr uint8_t low = 0;
inline constexpr uint8_t high = 1;
inline constexpr uint8_t unchanged = 2;
}

// The timer itself, with the states of the chassis's own counter outputs.
struct tKMODChassisWatchdogSettings : tSettingsRecord<tKMODChassisWatchdogSettings>
{
    struct tExpirationRecord
    {
        uint32_t timeoutTicks = 0;
        uint32_t networkFlag = 0;
        tVector<uint8_t> counterStates; // It has one of counterExpiration for each counter.
        void fields(tFields& f) { f(timeoutTicks, networkFlag, counterStates); }
    };

    tExpirationRecord expiration;
    tGeneralIdentifier resource;
    void fields(tFields& f) { f(expiration, resource); }
};

// The states of all other outputs. They are taught by short tasks, which write them while the watchdog listens. Each
// list of values belongs to the list of names before it.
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
    // With 1 a module's product is looked up by its variant.
    uint32_t usesParentProductDescriptor = 0;
    void fields(tFields& f)
    {
        f(currentChannels, currents, voltageChannels, voltages, tristatedLines, digitalLines, digitalValues,
          watchdogPrimitiveID, usesParentProductDescriptor);
    }
};

// The states of a delta-sigma output module, which is given them directly: it can't be written without a clock.
struct tKMODCartridgeAO_DSAWatchdogSettings : tSettingsRecord<tKMODCartridgeAO_DSAWatchdogSettings>
{
    struct tExpirationRecord
    {
        tVector<int32_t> zeroCodes; // Each channel puts out nothing at its code.
        tVector<uint32_t> dacCodes; // Each channel goes to its code when the watchdog expires.
        void fields(tFields& f) { f(zeroCodes, dacCodes); }
    };

    tExpirationRecord expiration;
    tGeneralIdentifier resource;
    tGeneralIdentifier managerPool; // The watchdog of the chassis is found by this.
    uint32_t miscID = noRuntimePrimitiveID;
    uint32_t processorID = noRuntimePrimitiveID;
    uint32_t spiID = noRuntimePrimitiveID;
    uint32_t batchID = noRuntimePrimitiveID;
    void fields(tFields& f) { f(expiration, resource, managerPool, miscID, processorID, spiID, batchID); }
};

// Nothing in this library fills this record: it is only there to be created by its registered name.
struct tTandemMessagePersistenceSettings : tSettingsRecord<tTandemMessagePersistenceSettings>
{
    tGUID deviceGUID;
    void fields(tFields& f) { f(deviceGUID); }
};

}
