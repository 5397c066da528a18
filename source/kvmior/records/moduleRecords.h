// The digital engine of a module is set up block by block, with one record for each.
#pragma once

#include "kvmior/records/recordParts.h"

namespace nKVMRX100
{

// Collects the messages to the other blocks, and sends them together.
struct tTandemBatchSettings : tSettingsRecord<tTandemBatchSettings>
{
    uint32_t batchSize = 0;
    void fields(tFields& f) { f(batchSize); }
};

struct tKMODCartridgeFIFOSettings : tSettingsRecord<tKMODCartridgeFIFOSettings>
{
    int32_t isOutput = 0;
    int32_t interfaceKind = 1; // 0 for a module with a high-speed interface, else fifoInterface
    uint16_t frameBytes = 0;
    uint8_t sampleBits = 16;
    uint32_t reserved = 0;
    tGenericTandemRuntimeData runtimeData;
    void fields(tFields& f) { f(isOutput, interfaceKind, frameBytes, sampleBits, reserved, runtimeData); }
};

struct tKMODCartridgeMiscSettings : tSettingsRecord<tKMODCartridgeMiscSettings>
{
    uint32_t kindCode = 0;
    int32_t firstMode = 0; // what the two modes select depends on the module's function
    int32_t secondMode = 0;
    int32_t simultaneousSampling = 0;
    uint32_t resolutionBits = 10;
    int32_t streamMode = 0;
    tGenericTandemRuntimeData runtimeData;
    void fields(tFields& f)
    {
        f(kindCode, firstMode, secondMode, simultaneousSampling, resolutionBits, streamMode, runtimeData);
    }
};

struct tKMODCartridgeTimerSettings : tSettingsRecord<tKMODCartridgeTimerSettings>
{
    tGenericTandemRuntimeData runtimeData;
    void fields(tFields& f) { f(runtimeData); }
};

struct tKMODCartridgeProcessorRuntimeData : tGenericTandemRuntimeData
{
    static inline tClassKey<tKMODCartridgeProcessorRuntimeData> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tGenericTandemRuntimeData>(this, key); }

    uint32_t hasWatchdog = 0;
    void fields(tFields& f) { f(resource, batchID, hasWatchdog); }
};

struct tKMODCartridgeProcessorSettings : tSettingsRecord<tKMODCartridgeProcessorSettings>
{
    struct tProgramRecord
    {
        tVector<uint32_t> words;
        uint32_t entryWord = 0x3FFFF;
        uint32_t mask = 0;
        std::array<uint32_t, 2> reserved{};
        void fields(tFields& f) { f(words, entryWord, mask, reserved); }
    };

    tProgramRecord firmware;
    tKMODCartridgeProcessorRuntimeData runtimeData;
    void fields(tFields& f) { f(firmware, runtimeData); }
};

// Here and in the high-speed interface, parameterN is word N of that interface in the module's caps. The owner is what
// another task is told when it finds the interface taken.
struct tKMODCartridgeSPISettings : tSettingsRecord<tKMODCartridgeSPISettings>
{
    struct tBusRecord
    {
        int32_t parameter3 = -1;
        uint32_t parameter0 = 0;
        int32_t parameter1 = -1;
        uint32_t parameter4 = 0;
        int32_t parameter2 = 0;
        tBackplaneLayout backplane;
        void fields(tFields& f) { f(parameter3, parameter0, parameter1, parameter4, parameter2, backplane); }
    };
    struct tClientRecord
    {
        tGeneralIdentifier resource;
        uint32_t reserved1 = 0;
        int32_t ownerCode = 0;
        tCaseInsensitiveWString ownerName;
        uint32_t reserved2 = 1;
        uint32_t batchID = noRuntimePrimitiveID;
        void fields(tFields& f) { f(resource, reserved1, ownerCode, ownerName, reserved2, batchID); }
    };

    tBusRecord bus;
    tClientRecord client;
    void fields(tFields& f) { f(bus, client); }
};

struct tKMODCartridgeHSISettings : tSettingsRecord<tKMODCartridgeHSISettings>
{
    struct tInputParameters
    {
        uint32_t parameter0 = 0;
        int32_t mode = 0;
        int32_t parameter1 = 3;
        uint32_t parameter2 = 7;
        uint32_t lacksOwnTimebase = 1;
        uint32_t reserved = 0;
        int32_t parameter3 = 0;
        void fields(tFields& f) { f(parameter0, mode, parameter1, parameter2, lacksOwnTimebase, reserved, parameter3); }
    };
    struct tOutputParameters
    {
        uint32_t hardwareTimed = 1;
        int32_t parameter1 = 3;
        int32_t firstMode = 0;
        int32_t secondMode = 3;
        std::array<uint32_t, 2> reserved{};
        int32_t parameter3 = 0;
        uint32_t parameter2 = 7;
        uint32_t parameter4 = 3;
        uint32_t oneChannelPerFrame = 0;
        uint32_t frameBits = 16;
        uint32_t clockDivisor = 7;
        void fields(tFields& f)
        {
            f(hardwareTimed, parameter1, firstMode, secondMode, reserved, parameter3, parameter2, parameter4,
              oneChannelPerFrame, frameBits, clockDivisor);
        }
    };
    struct tLinkRecord
    {
        uint32_t isInput = 0;
        uint32_t isOutput = 0;
        tInputParameters input;
        tOutputParameters output;
        uint32_t reserved = 0;
        tBackplaneLayout backplane;
        void fields(tFields& f) { f(isInput, isOutput, input, output, reserved, backplane); }
    };
    struct tClientRecord
    {
        tGeneralIdentifier resource;
        int32_t ownerCode = 0;
        tCaseInsensitiveWString ownerName;
        uint32_t batchID = noRuntimePrimitiveID;
        void fields(tFields& f) { f(resource, ownerCode, ownerName, batchID); }
    };

    tLinkRecord link;
    tClientRecord client;
    void fields(tFields& f) { f(link, client); }
};

struct tKMODCartridgeActionBitSettings : tSettingsRecord<tKMODCartridgeActionBitSettings>
{
    tGeneralIdentifier resource;
    uint32_t batchID = noRuntimePrimitiveID;
    uint32_t bitMask = 0;
    void fields(tFields& f) { f(resource, batchID, bitMask); }
};

struct tKMODCartridgeDataMemorySettings : tSettingsRecord<tKMODCartridgeDataMemorySettings>
{
    tGeneralIdentifier resource;
    uint32_t batchID = noRuntimePrimitiveID;
    uint32_t value = 0;
    void fields(tFields& f) { f(resource, batchID, value); }
};

struct tKMODCartridgeDetectionSettings : tSettingsRecord<tKMODCartridgeDetectionSettings>
{
    tGeneralIdentifier resource;
    void fields(tFields& f) { f(resource); }
};

struct tKMODCartridgeRemovalSettings : tSettingsRecord<tKMODCartridgeRemovalSettings>
{
    tGeneralIdentifier resource; // names the module that is watched
    void fields(tFields& f) { f(resource); }
};

struct tEEPROMSettings : tSettingsRecord<tEEPROMSettings>
{
    tGeneralIdentifier resource;
    int32_t spiPrimitiveID = -1;
    void fields(tFields& f) { f(resource, spiPrimitiveID); }
};

struct tKMODCartridgeBaseEEPROMSettings : tSettingsRecord<tKMODCartridgeBaseEEPROMSettings>
{
    std::array<uint32_t, 4> reserved{0, 0xFFFFFFFF, 0xFFFFFFFF, 0xFFFFFFFF};
    void fields(tFields& f) { f(reserved); }
};

}
