// The transfers of the generic digital experts. CDI is digital input, CDO digital output.
#pragma once

#include "kvmior/records/recordParts.h"

namespace nKVMRX100
{

// Samples of digital lines go into a buffer on the host.
struct tCDI_DMATransferSettings : tSettingsRecord<tCDI_DMATransferSettings>
{
    static constexpr const char* sourceFile = "source\\kvmior\\cdio\\tCDI_DMATransferSettings";

    tGeneralIdentifier resource;
    uint32_t dmaBufferID = noRuntimePrimitiveID;
    uint32_t dmaChannelID = noRuntimePrimitiveID;
    int32_t finite = 0;
    tGeneralIdentifier endpoint; // Only a transfer over USB has one.
    void fields(tFields& f) { f(resource, dmaBufferID, dmaChannelID, finite, endpoint); }
};

// Samples for digital lines come from a buffer on the host.
struct tCDO_DMATransferSettings : tSettingsRecord<tCDO_DMATransferSettings>
{
    static constexpr const char* sourceFile = "source\\kvmior\\cdio\\tCDO_DMATransferSettings";

    tGeneralIdentifier resource;
    uint32_t dmaBufferID = noRuntimePrimitiveID;
    uint32_t dmaChannelID = noRuntimePrimitiveID;
    int32_t endMode = 0; // 0 never ends, 1 ends after the count, 2 repeats what is on board.
    int32_t endCount = 0;
    int32_t fifoThreshold = 0;   // It follows from the outputDataTransferCondition and the size of the FIFO.
    tGeneralIdentifier endpoint; // Only a transfer over USB has one.
    void fields(tFields& f) { f(resource, dmaBufferID, dmaChannelID, endMode, endCount, fifoThreshold, endpoint); }
};

// The fields that both records of a FIFO share.
struct tDigitalFIFOTransfer
{
    int32_t reserved1 = 0;
    uint32_t reserved2 = 1;
    tGeneralIdentifier resource;
    void fields(tFields& f) { f(reserved1, reserved2, resource); }
};

// Nothing in this library fills this record: it is only there to be created by its registered name.
struct tCDI_FIFOSettings : tSettingsRecord<tCDI_FIFOSettings>
{
    static constexpr const char* sourceFile = "source\\kvmior\\cdio\\tCDI_FIFOSettings";

    tDigitalFIFOTransfer transfer;
    void fields(tFields& f) { f(transfer); }
};

// Nothing in this library fills this record: it is only there to be created by its registered name.
struct tCDO_FIFOSettings : tSettingsRecord<tCDO_FIFOSettings>
{
    static constexpr const char* sourceFile = "source\\kvmior\\cdio\\tCDO_FIFOSettings";

    tDigitalFIFOTransfer transfer;
    void fields(tFields& f) { f(transfer); }
};

// The fields that both records of an immediate transfer share.
struct tDigitalImmediateTransfer
{
    std::array<uint32_t, 2> reserved1{0xFFFFFFFF, 0};
    int32_t reserved2 = 3;
    std::array<uint32_t, 3> reserved3{};
    void fields(tFields& f) { f(reserved1, reserved2, reserved3); }
};

// Nothing in this library fills this record: it is only there to be created by its registered name.
struct tCDIImmediateTransferSettings : tSettingsRecord<tCDIImmediateTransferSettings>
{
    static constexpr const char* sourceFile = "source\\kvmior\\cdio\\tCDIImmediateTransferSettings";

    tDigitalImmediateTransfer transfer;
    tWord128 reserved;
    tGeneralIdentifier resource;
    void fields(tFields& f) { f(transfer, reserved, resource); }
};

// Nothing in this library fills this record: it is only there to be created by its registered name.
struct tCDOImmediateTransferSettings : tSettingsRecord<tCDOImmediateTransferSettings>
{
    static constexpr const char* sourceFile = "source\\kvmior\\cdio\\tCDOImmediateTransferSettings";

    tDigitalImmediateTransfer transfer;
    tGeneralIdentifier resource;
    void fields(tFields& f) { f(transfer, resource); }
};

}
