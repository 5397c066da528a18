// Between a chassis and the module in a slot stands a small digital engine that speaks the module's language. It is set
// up block by block, with one record for each. A task commits the blocks in one batch, in the order misc, serial link,
// processor, FIFO. Analog, digital and counter modules all have the same blocks, so some fields mean something else for
// each of them.
#pragma once

#include "kvmior/records/recordParts.h"

namespace nKVMRX100
{

// Collects the messages to the other blocks, and sends them together.
struct tTandemBatchSettings : tSettingsRecord<tTandemBatchSettings>
{
    uint32_t batchSize = 0; // The bus of the chassis decides it.
    void fields(tFields& f) { f(batchSize); }
};

// The buffer for the samples of one module.
struct tKMODCartridgeFIFOSettings : tSettingsRecord<tKMODCartridgeFIFOSettings>
{
    int32_t isOutput = 0;
    int32_t interfaceKind = 1; // It is one of fifoInterface, or 0 for a high-speed interface.
    uint16_t frameBytes = 0;   // This is the size of a whole scan of the module.
    uint8_t sampleBits = 16;   // This is the width of the widest sample.
    uint32_t reserved = 0;
    tGenericTandemRuntimeData runtimeData;
    void fields(tFields& f) { f(isOutput, interfaceKind, frameBytes, sampleBits, reserved, runtimeData); }
};

// What the engine has to know of the module's kind and of its converters.
struct tKMODCartridgeMiscSettings : tSettingsRecord<tKMODCartridgeMiscSettings>
{
    uint32_t kindCode = 0;
    // What this selects depends on the module's function.
    int32_t firstMode = 0;
    // What this selects also depends on the module's function. For an output module it is 1 for a current and 0 for a
    // voltage.
    int32_t secondMode = 0;
    int32_t simultaneousSampling = 0;
    uint32_t resolutionBits = 10;
    int32_t streamMode = 0; // Analog input and TEDS have 2, streamed output has 3, all else 0.
    tGenericTandemRuntimeData runtimeData;
    void fields(tFields& f)
    {
        f(kindCode, firstMode, secondMode, simultaneousSampling, resolutionBits, streamMode, runtimeData);
    }
};

// The timer by which some modules pace a task of their chassis.
struct tKMODCartridgeTimerSettings : tSettingsRecord<tKMODCartridgeTimerSettings>
{
    tGenericTandemRuntimeData runtimeData;
    void fields(tFields& f) { f(runtimeData); }
};

// The address of the processor block, which alone is told whether its chassis has a watchdog.
struct tKMODCartridgeProcessorRuntimeData : tGenericTandemRuntimeData
{
    static inline tClassKey<tKMODCartridgeProcessorRuntimeData> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tGenericTandemRuntimeData>(this, key); }

    uint32_t hasWatchdog = 0;
    void fields(tFields& f) { f(resource, batchID, hasWatchdog); }
};

// The sequencer that runs the module's firmware. Which program it gets depends on the module, on the kind of chassis,
// and on whether a clock paces the work.
struct tKMODCartridgeProcessorSettings : tSettingsRecord<tKMODCartridgeProcessorSettings>
{
    struct tProgramRecord
    {
        tVector<uint32_t> words; // Each word of the program has 18 bits.
        uint32_t entryWord = 0x3FFFF;
        uint32_t mask = 0;
        std::array<uint32_t, 2> reserved{};
        void fields(tFields& f) { f(words, entryWord, mask, reserved); }
    };

    tProgramRecord firmware;
    tKMODCartridgeProcessorRuntimeData runtimeData;
    void fields(tFields& f) { f(firmware, runtimeData); }
};

// The serial link to a module. A field called parameterN, here and in the high-speed interface, is word N of that
// interface in the module's caps: a module only understands a link that is set up with its own words.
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
    // Who uses the link. Another task that finds it taken reports the owner's code and name to its user.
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

// The high-speed interface, which fast modules have in place of the serial link.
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
    // Who uses the interface. Another task that finds it taken reports the owner's code and name to its user.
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

// One of the lines by which a chassis makes a module act, such as to update its outputs.
struct tKMODCartridgeActionBitSettings : tSettingsRecord<tKMODCartridgeActionBitSettings>
{
    tGeneralIdentifier resource;
    uint32_t batchID = noRuntimePrimitiveID;
    uint32_t bitMask = 0;
    void fields(tFields& f) { f(resource, batchID, bitMask); }
};

// The data memory of a slot's engine. It is written outside tasks, to bring the outputs of a module to zero.
struct tKMODCartridgeDataMemorySettings : tSettingsRecord<tKMODCartridgeDataMemorySettings>
{
    tGeneralIdentifier resource;
    uint32_t batchID = noRuntimePrimitiveID;
    uint32_t value = 0;
    void fields(tFields& f) { f(resource, batchID, value); }
};

// Nothing in this library fills this record: it is only there to be created by its registered name.
struct tKMODCartridgeDetectionSettings : tSettingsRecord<tKMODCartridgeDetectionSettings>
{
    tGeneralIdentifier resource;
    void fields(tFields& f) { f(resource); }
};

// Watches whether a module stays in its slot.
struct tKMODCartridgeRemovalSettings : tSettingsRecord<tKMODCartridgeRemovalSettings>
{
    tGeneralIdentifier resource;
    void fields(tFields& f) { f(resource); }
};

// The memory in a module that holds its identity and its calibration.
struct tEEPROMSettings : tSettingsRecord<tEEPROMSettings>
{
    tGeneralIdentifier resource;
    int32_t spiPrimitiveID = -1;
    void fields(tFields& f) { f(resource, spiPrimitiveID); }
};

// Nothing in this library fills this record: it is only there to be created by its registered name.
struct tKMODCartridgeBaseEEPROMSettings : tSettingsRecord<tKMODCartridgeBaseEEPROMSettings>
{
    std::array<uint32_t, 4> reserved{0, 0xFFFFFFFF, 0xFFFFFFFF, 0xFFFFFFFF};
    void fields(tFields& f) { f(reserved); }
};

}
