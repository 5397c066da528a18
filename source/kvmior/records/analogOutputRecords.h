// The converters of analog output modules, and the ways to give them values without a buffer.
#pragma once

#include "kvmior/records/recordParts.h"

namespace nKVMRX100
{

// The converters of one module: their ranges, and how they are updated.
struct tAORefactorDACSettings : tSettingsRecord<tAORefactorDACSettings>
{
    static constexpr const char* sourceFile = "source\\kvmior\\aoRefactor\\tAORefactorDACSettings";
    static constexpr bool holdsFailures = true;

    struct tChannelRecord
    {
        uint32_t address = 0;   // This is slot << 5 | channel.
        int32_t timingMode = 0; // It is one of outputRouteMode.
        int32_t bipolar = 1;
        int32_t channelFlag = 0;
        int32_t referenceCode = 0; // The reference decides how wide the converter's range is.
        int32_t offsetCode = 7;    // The offset moves that range.
        int32_t rateClass = 0;     // 1 is the only one of its module, 2 is fast, 3 is slow.
        tGeneralIdentifier resource;
        void fields(tFields& f)
        {
            f(address, timingMode, bipolar, channelFlag, referenceCode, offsetCode, rateClass, resource);
        }
    };

    tVector<tChannelRecord> channels;
    uint32_t miscID = noRuntimePrimitiveID;
    uint32_t processorID = noRuntimePrimitiveID;
    uint32_t spiID = noRuntimePrimitiveID;
    uint32_t usesSPI = 1;
    void fields(tFields& f) { f(channels, miscID, processorID, spiID, usesSPI); }
};

// The converters of a task on a chassis. Its two lists belong together: they have the address of each channel, and the
// record of its module.
struct tMultiAO_DACSettings : tSettingsRecord<tMultiAO_DACSettings>
{
    static constexpr const char* sourceFile = "source\\kvmior\\aoRefactor\\tMultiAO_DACSettings";
    static constexpr bool holdsFailures = true;

    tVector<uint32_t> addresses;
    tVector<uint32_t> dacIDs;
    void fields(tFields& f) { f(addresses, dacIDs); }
};

// The order in which the samples of a module's channels arrive.
struct tKMODCartridgeAOScanlistSettings : tSettingsRecord<tKMODCartridgeAOScanlistSettings>
{
    tVector<uint32_t> scanList;
    tGeneralIdentifier resource;
    uint32_t interfaceID = 0; // This is the module's SPI or high-speed interface.
    uint32_t usesSPI = 1;
    void fields(tFields& f) { f(scanList, resource, interfaceID, usesSPI); }
};

// Puts out single values on demand, without a clock.
struct tAOImmedTransferSettings : tSettingsRecord<tAOImmedTransferSettings>
{
    struct tTransferRecord
    {
        uint32_t dacID = noRuntimePrimitiveID;
        uint32_t timingControllerID = noRuntimePrimitiveID;
        tNarrowString factoryClassName;
        uint32_t changed = 0;
        void fields(tFields& f) { f(dacID, timingControllerID, factoryClassName, changed); }
    };

    uint32_t format = 0;
    uint32_t usesTimingController = 0; // An output engine then updates all channels at once.
    uint32_t reserved = 0;
    tTransferRecord transfer;
    void fields(tFields& f) { f(format, usesTimingController, reserved, transfer); }
};

}
