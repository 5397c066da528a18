// The stream builders of the timing chip's digital tasks. They know nothing of slots: a chassis derives its own.
#pragma once

#include "kvmior/records/transferRecords.h"
#include "kvmiox/cdio/changeDetectionLines.h"
#include "kvmiox/cdio/streamParts.h"
#include "kvmiox/controlLists.h"

namespace nKVMEX100
{

class tTMX5CDIOTimingExpert;

// The device expert asks these builders for their control operations itself.
class tTMX5StreamBuilder : public nKVDGX100::iDigStreamBuilder
{
public:
    static inline tClassKey<tTMX5StreamBuilder> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iDigStreamBuilder>(this, key); }

    // Before initialize. The ID is that of the primitive by which the user reaches single points.
    void wire(tTMX5CDIOTimingExpert& timing, uint32_t singlePointID)
    {
        _timing = &timing;
        _singlePointID = singlePointID;
    }

    // For the engine's record: the primitive that moves the samples over USB or the network, the one that has them, and
    // the bytes of a scan.
    virtual uint32_t getTransferID() const { return noRuntimePrimitiveID; }
    virtual uint32_t getDataID() const { return noRuntimePrimitiveID; }
    virtual uint32_t getRawDataWidth() const { return _wordBytes(); }
    virtual void addControlOperations(tStep, tControlList&, tStatus2&) {}

protected:
    void _initialize(const nKVDGX100::tDigDeviceParts&, tStatus2&) override;

    const tExpertContext& _context() const { return _parts.context(); }
    uint32_t _wordBytes() const { return _parts.capabilities->streamCaps().dataWidth; }

    tCDIOParts _parts;
    tTMX5CDIOTimingExpert* _timing = nullptr;
    uint32_t _singlePointID = noRuntimePrimitiveID;
    nKVEXS200::tTerminal _terminal; // of a stream without a buffer
};

// Samples that an engine paces go by DMA over USB or the network, by the timing chip's own transfer in a controller, or
// as single points.
class tTMX5CDIOStreamSettingsBuilder : public tTMX5StreamBuilder
{
public:
    tTMX5CDIOStreamSettingsBuilder();
    ~tTMX5CDIOStreamSettingsBuilder() override;

    void addControlOperations(tStep, tControlList&, tStatus2&) override;

    uint32_t getTransferID() const override { return _transfer->getSettingsID(); }
    uint32_t getDataID() const override;

protected:
    struct tDirection
    {
        bool isInput;
        uint32_t blockSizeID, bufferSizeID, waitModeID;
        const char* sourceFile;
        uint32_t noBufferLine, blockSizeLine, waitModeLine;
    };

    void _compile(tStatus2&) override;
    void _addTerminals(tTerminals&, tStatus2&) override;

    // With the record of the transfer over USB or the network.
    void _initializeTransfer(const tDirection&, tSettingsRegistration&, nKVRTL100::iPrimitiveSettings&,
                             nKVMRX100::tDMAChannelRecord&, tStatus2&);
    // Both tell the DMA expert what only this direction has.
    virtual void _configureLink(tStatus2&) = 0;
    virtual void _configureTimingChip(tStatus2&) = 0;

    void _tellBlockSize(uint64_t blockSize, tStatus2&);
    void _tellLinkWaitMode(tStatus2&);
    void _tellChipAcquisition(tStatus2&);

    std::unique_ptr<nKVUKPDX100::tDMAExpert> _dma;
    tSettingsRegistration* _transfer = nullptr;
    nKVMRX100::tDMAChannelRecord* _channel = nullptr;
    tSettingsManager<nKVMRX100::tKMOD_DMAAdaptorSettings> _chipAdaptor;

private:
    void initializeTimingChip(tStatus2&);

    const tDirection* _direction = nullptr;
};

class tTMX5CDIOInputStreamSettingsBuilder : public tTMX5CDIOStreamSettingsBuilder
{
public:
    static constexpr char className[] = "nKVMEX100::tTMX5CDIOInputStreamSettingsBuilder";
    static inline tClassKey<tTMX5CDIOInputStreamSettingsBuilder> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tTMX5StreamBuilder>(this, key); }

protected:
    void _initialize(const nKVDGX100::tDigDeviceParts&, tStatus2&) override;
    void _compile(tStatus2&) override;
    virtual void _applyChangeDetectionMasks(tEdgeMasks, tStatus2&) {}

private:
    void _configureLink(tStatus2&) override;
    void _configureTimingChip(tStatus2&) override;

    tSettingsManager<nKVMRX100::tTMX5InputDMATransferSettings> _record;
};

class tTMX5CDIOOutputStreamSettingsBuilder : public tTMX5CDIOStreamSettingsBuilder
{
public:
    static constexpr char className[] = "nKVMEX100::tTMX5CDIOOutputStreamSettingsBuilder";
    static inline tClassKey<tTMX5CDIOOutputStreamSettingsBuilder> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tTMX5StreamBuilder>(this, key); }

protected:
    void _initialize(const nKVDGX100::tDigDeviceParts&, tStatus2&) override;
    void _compile(tStatus2&) override;
    void _addTerminals(tTerminals&, tStatus2&) override;
    virtual uint32_t _fifoSizeInBytes() const { return _wordBytes() * _parts.capabilities->streamCaps().outputFIFO; }

private:
    void _configureLink(tStatus2&) override;
    void _configureTimingChip(tStatus2&) override;
    void tellLinkAcquisition(tStatus2&);

    tSettingsManager<nKVMRX100::tOutputDMATransferSettings> _record;
    tReadBackStream _readBack;
};

// Change detection without an engine: the host reads the ports at each change. This only checks the lines to watch; a
// chassis's builder has the records.
class tTMX5ProgIOChangeDetectionStreamSettingsBuilder : public tTMX5StreamBuilder
{
public:
    static constexpr char className[] = "nKVMEX100::tTMX5ProgIOChangeDetectionStreamSettingsBuilder";
    static inline tClassKey<tTMX5ProgIOChangeDetectionStreamSettingsBuilder> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tTMX5StreamBuilder>(this, key); }

protected:
    void _initialize(const nKVDGX100::tDigDeviceParts&, tStatus2&) override;
    void _compile(tStatus2&) override;
    void _addTerminals(tTerminals&, tStatus2&) override;

    tPortReaders _readers;
};

}
