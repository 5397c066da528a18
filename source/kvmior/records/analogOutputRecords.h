// The converters of analog output modules, and the order in which a task writes to them.
#pragma once

#include "kvmior/records/recordParts.h"

namespace nKVMRX100
{

// The converters of one module.
struct tAORefactorDACSettings : tSettingsRecord<tAORefactorDACSettings>
{
    static constexpr const char* sourceFile = "source\\kvmior\\aoRefactor\\tAORefactorDACSettings";
    static constexpr bool holdsFailures = true;

    struct tChannelRecord
    {
        uint32_t address = 0; // slot << 5 | channel
        int32_t timingMode = 0;
        int32_t bipolar = 1;
        int32_t channelFlag = 0;
        int32_t referenceCode = 0;
        int32_t offsetCode = 7;
        int32_t rateClass = 0;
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

// The converters of a task on a chassis: for each channel its address, and the record of its module.
struct tMultiAO_DACSettings : tSettingsRecord<tMultiAO_DACSettings>
{
    static constexpr const char* sourceFile = "source\\kvmior\\aoRefactor\\tMultiAO_DACSettings";
    static constexpr bool holdsFailures = true;

    tVector<uint32_t> addresses;
    tVector<uint32_t> dacIDs;
    void fields(tFields& f) { f(addresses, dacIDs); }
};

struct tKMODCartridgeAOScanlistSettings : tSettingsRecord<tKMODCartridgeAOScanlistSettings>
{
    tVector<uint32_t> scanList;
    tGeneralIdentifier resource;
    uint32_t interfaceID = 0; // the module's SPI or high-speed interface
    uint32_t usesSPI = 1;
    void fields(tFields& f) { f(scanList, resource, interfaceID, usesSPI); }
};

// Output of single values, on demand.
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
    uint32_t usesTimingController = 0;
    uint32_t reserved = 0;
    tTransferRecord transfer;
    void fields(tFields& f) { f(format, usesTimingController, reserved, transfer); }
};

}
