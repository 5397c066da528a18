// The transfers of the chassis's digital engine: CDI is its input, CDO its output.
#pragma once

#include "kvmior/records/recordParts.h"

namespace nKVMRX100
{

struct tCDI_DMATransferSettings : tSettingsRecord<tCDI_DMATransferSettings>
{
    static constexpr const char* sourceFile = "source\\kvmior\\cdio\\tCDI_DMATransferSettings";

    tGeneralIdentifier resource;
    uint32_t dmaBufferID = noRuntimePrimitiveID;
    uint32_t dmaChannelID = noRuntimePrimitiveID;
    int32_t finite = 0;
    tGeneralIdentifier endpoint; // only over USB
    void fields(tFields& f) { f(resource, dmaBufferID, dmaChannelID, finite, endpoint); }
};

struct tCDO_DMATransferSettings : tSettingsRecord<tCDO_DMATransferSettings>
{
    static constexpr const char* sourceFile = "source\\kvmior\\cdio\\tCDO_DMATransferSettings";

    tGeneralIdentifier resource;
    uint32_t dmaBufferID = noRuntimePrimitiveID;
    uint32_t dmaChannelID = noRuntimePrimitiveID;
    int32_t endMode = 0; // 0 endless, 1 finite, 2 repeats what is on board
    int32_t endCount = 0;
    int32_t fifoThreshold = 0;
    tGeneralIdentifier endpoint; // only over USB
    void fields(tFields& f) { f(resource, dmaBufferID, dmaChannelID, endMode, endCount, fifoThreshold, endpoint); }
};

struct tDigitalFIFOTransfer
{
    int32_t reserved1 = 0;
    uint32_t reserved2 = 1;
    tGeneralIdentifier resource;
    void fields(tFields& f) { f(reserved1, reserved2, resource); }
};

struct tCDI_FIFOSettings : tSettingsRecord<tCDI_FIFOSettings>
{
    static constexpr const char* sourceFile = "source\\kvmior\\cdio\\tCDI_FIFOSettings";

    tDigitalFIFOTransfer transfer;
    void fields(tFields& f) { f(transfer); }
};

struct tCDO_FIFOSettings : tSettingsRecord<tCDO_FIFOSettings>
{
    static constexpr const char* sourceFile = "source\\kvmior\\cdio\\tCDO_FIFOSettings";

    tDigitalFIFOTransfer transfer;
    void fields(tFields& f) { f(transfer); }
};

struct tDigitalImmediateTransfer
{
    std::array<uint32_t, 2> reserved1{0xFFFFFFFF, 0};
    int32_t reserved2 = 3;
    std::array<uint32_t, 3> reserved3{};
    void fields(tFields& f) { f(reserved1, reserved2, reserved3); }
};

struct tCDIImmediateTransferSettings : tSettingsRecord<tCDIImmediateTransferSettings>
{
    static constexpr const char* sourceFile = "source\\kvmior\\cdio\\tCDIImmediateTransferSettings";

    tDigitalImmediateTransfer transfer;
    tWord128 reserved;
    tGeneralIdentifier resource;
    void fields(tFields& f) { f(transfer, reserved, resource); }
};

struct tCDOImmediateTransferSettings : tSettingsRecord<tCDOImmediateTransferSettings>
{
    static constexpr const char* sourceFile = "source\\kvmior\\cdio\\tCDOImmediateTransferSettings";

    tDigitalImmediateTransfer transfer;
    tGeneralIdentifier resource;
    void fields(tFields& f) { f(transfer, resource); }
};

}
