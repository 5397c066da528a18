// The stream builders of the generic correlated expert. They make the records of what moves the samples of a task that
// isn't on demand.
#pragma once

#include "kvdgxu/settingsBuilders.h"
#include "kvmior/records/digitalLineRecords.h"
#include "kvmior/records/digitalTransferRecords.h"
#include "kvmiox/cdio/streamParts.h"
#include "kvmiox/controlLists.h"
#include "kvukpu/tDMAExpert.h"

namespace nKVMEX100
{

class tCDIOStreamSettingsBuilder : public nKVDGX100::iDigStreamBuilder, public tControlProvider
{
public:
    static inline tClassKey<tCDIOStreamSettingsBuilder> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<iDigStreamBuilder, iControlProviderExpert>(this, key);
    }

    void addControlOperations(tStep, tControlList&, tStatus2&) final;

protected:
    virtual void _addControlOperations(tStep, tControlList&, tStatus2&) = 0;

    // Answers whether the mechanism is one that a DMA expert serves, and refuses any other.
    static bool _checkIsDMA(int32_t mechanism, const char* path, uint32_t lineOfProgrammedIO, uint32_t lineOfUnknown,
                            tStatus2&);
    void _registerAsProvider(tStatus2&);
    // Has the DMA expert publish its stream, and tells a transfer record of it.
    template <class Record> void _compileStreamOf(Record&, tStatus2&);

    tCDIOParts _parts;
    std::unique_ptr<nKVUKPDX100::tDMAExpert> _dma;
};

// Moves inputs by DMA. Only change detection without a buffer reads the ports itself, at each change.
class tCDIOInputStreamSettingsBuilder : public tCDIOStreamSettingsBuilder
{
public:
    static inline tClassKey<tCDIOInputStreamSettingsBuilder> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tCDIOStreamSettingsBuilder>(this, key); }

protected:
    void _initialize(const nKVDGX100::tDigDeviceParts&, tStatus2&) override;
    void _compile(tStatus2&) override;
    void _addTerminals(tTerminals&, tStatus2&) override;
    void _addControlOperations(tStep, tControlList&, tStatus2&) override;
    // Lines that are watched for changes without being in the task need a record, to be inputs. A derived builder can
    // make one of another class, and complete it.
    virtual std::unique_ptr<nKVDGR110::tImmedDigSettings> _createImmedDigSettings(tStatus2&);
    virtual void _completeImmedDigSettings(nKVDGR110::tImmedDigSettings&, tStatus2&) {}

private:
    void compileReaders(tStatus2&);
    void compileChangeDetection(tStatus2&);
    void compileDMA(tStatus2&);

    tSettingsManager<nKVMRX100::tCDI_DMATransferSettings> _transfer;
    tSettingsManager<nKVMRX100::tChangeDetectionSettings> _changeDetection;
    std::unique_ptr<nKVDGR110::tImmedDigSettings> _outsideLinesRecord;
    tSettingsRegistration _outsideLines;
    tPortReaders _readers;
    nKVEXS200::tTerminal _terminal;
};

// Moves outputs by DMA.
class tCDIOOutputStreamSettingsBuilder : public tCDIOStreamSettingsBuilder
{
public:
    static inline tClassKey<tCDIOOutputStreamSettingsBuilder> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tCDIOStreamSettingsBuilder>(this, key); }

protected:
    void _initialize(const nKVDGX100::tDigDeviceParts&, tStatus2&) override;
    void _compile(tStatus2&) override;
    void _addTerminals(tTerminals&, tStatus2&) override;
    void _addControlOperations(tStep, tControlList&, tStatus2&) override;

private:
    void tellDMAExpert(tStatus2&);
    // Tells the transfer's record when the output ends.
    void describeEnd(tStatus2&);

    tSettingsManager<nKVMRX100::tCDO_DMATransferSettings> _transfer;
    tReadBackStream _readBack;
};

}
