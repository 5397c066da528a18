// The stream builders of the timing chip's digital tasks: they make the records by which samples travel. They know
// nothing of slots, so a chassis with slots derives its own (talsa/dio/vardoStreamBuilders.h).
#pragma once

#include "kvmior/records/transferRecords.h"
#include "kvmiox/cdio/changeDetectionLines.h"
#include "kvmiox/cdio/streamParts.h"
#include "kvmiox/controlLists.h"

namespace nKVMEX100
{

class tTMX5CDIOTimingExpert;

// What all of them share. The device expert makes one by name when it compiles, and asks it for its control operations
// itself.
class tTMX5StreamBuilder : public nKVDGX100::iDigStreamBuilder
{
public:
    static inline tClassKey<tTMX5StreamBuilder> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iDigStreamBuilder>(this, key); }

    // Comes before initialize. The ID is that of the primitive by which the user reaches single points.
    void wire(tTMX5CDIOTimingExpert& timing, uint32_t singlePointID)
    {
        _timing = &timing;
        _singlePointID = singlePointID;
    }

    // The primitive that moves the samples over USB or the network. The engine's record names it.
    virtual uint32_t getTransferID() const { return noRuntimePrimitiveID; }
    // The primitive that has the samples. The engine's record names it.
    virtual uint32_t getDataID() const { return noRuntimePrimitiveID; }
    // The bytes of a scan.
    virtual uint32_t getRawDataWidth() const { return _wordBytes(); }
    virtual void addControlOperations(tStep, tControlList&, tStatus2&) {}

protected:
    void _initialize(const nKVDGX100::tDigDeviceParts&, tStatus2&) override;

    const tExpertContext& _context() const { return _parts.context(); }
    uint32_t _wordBytes() const { return _parts.capabilities->streamCaps().dataWidth; }

    tCDIOParts _parts;
    tTMX5CDIOTimingExpert* _timing = nullptr;
    uint32_t _singlePointID = noRuntimePrimitiveID;
    // Where the task reads or writes a stream without a buffer.
    nKVEXS200::tTerminal _terminal;
};

// The stream of samples that an engine paces. They go by DMA over USB or the network, by the timing chip's own transfer
// in a controller, or as single points.
class tTMX5CDIOStreamSettingsBuilder : public tTMX5StreamBuilder
{
public:
    tTMX5CDIOStreamSettingsBuilder();
    ~tTMX5CDIOStreamSettingsBuilder() override;

    void addControlOperations(tStep, tControlList&, tStatus2&) override;

    uint32_t getTransferID() const override { return _transfer->getSettingsID(); }
    uint32_t getDataID() const override;

protected:
    // What tells input from output: attributes, and the places by which users know the errors.
    struct tDirection
    {
        bool isInput;
        uint32_t blockSizeID, bufferSizeID, waitModeID;
        const char* sourceFile;
        uint32_t noBufferLine, blockSizeLine, waitModeLine;
    };

    void _compile(tStatus2&) override;
    void _addTerminals(tTerminals&, tStatus2&) override;

    // Takes the record of the transfer over USB or the network, which the derived builder owns.
    void _initializeTransfer(const tDirection&, tSettingsRegistration&, nKVRTL100::iPrimitiveSettings&,
                             nKVMRX100::tDMAChannelRecord&, tStatus2&);
    // Tells the DMA expert of a link what only this direction has.
    virtual void _configureLink(tStatus2&) = 0;
    // Tells the DMA expert of a controller what only this direction has.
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
    // Takes the edges to watch on each port, for a task that samples when lines change.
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
    // The memory that the chip has for outgoing samples.
    virtual uint32_t _fifoSizeInBytes() const { return _wordBytes() * _parts.capabilities->streamCaps().outputFIFO; }

private:
    void _configureLink(tStatus2&) override;
    void _configureTimingChip(tStatus2&) override;
    void tellLinkAcquisition(tStatus2&);

    tSettingsManager<nKVMRX100::tOutputDMATransferSettings> _record;
    // Reads the lines of the task back.
    tReadBackStream _readBack;
};

// Change detection without an engine: the host reads the ports at each change. This only checks the lines to watch. The
// builder of a chassis with slots has the records.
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
