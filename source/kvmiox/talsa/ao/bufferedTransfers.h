// Buffered output: the user writes scans into a buffer of the host, and the chassis puts them out at its sample clock.
#pragma once

#include "kvmiox/talsa/iDataTransferSubExpert.h"
#include "kvmiox/talsa/tSegmentAdaptors.h"
#include "kvmiox/talsa/tStreamFpgaSettingsBlock.h"

namespace nKVUKPDX100
{
class tDMAExpert;
}

namespace nKVMEX100
{

struct tOutputSubsystem;

// Sends the buffer once into the chassis's memory, from where the chassis repeats it without the host.
class tChassisAOBulkTransferSubExpert : public iDataTransferSubExpert
{
public:
    explicit tChassisAOBulkTransferSubExpert(tOutputSubsystem&);
    ~tChassisAOBulkTransferSubExpert() override;

    void initialize(tStatus2&);
    void compile(tStatus2&) override;
    void commit(tStatus2&) override;
    void release(tStatus2&) override;
    void addTerminals(tTerminalList&, bool& handled, tStatus2&) override;
    void addControlOperations(tStep, tControlList&, tStatus2&) override;

protected:
    // The kind is one of chipTransferKind, and only counts on a controller.
    void _initialize(uint32_t transferKind, tStatus2&);
    // The samples of each segment fill whole units of that many bytes.
    void _compile(uint32_t unitBytes, tStatus2&);

    tOutputSubsystem& _subsystem;
    std::unique_ptr<nKVUKPDX100::tDMAExpert> _dma;
    // The record of a stream over USB or the network. Others have none.
    tSettingsManager<nKVMRX100::tOutputDMATransferSettings> _link;

private:
    uint32_t mergeSegments(uint32_t unitBytes, tStatus2&);
    void checkSettings(tStatus2&);
    void checkRequestSetting(uint32_t id, tStatus2&);
    // How many bytes the chassis holds of the task's samples.
    uint32_t fifoBytes(tStatus2&) const;
    void compileOverLink(uint32_t scanBytes, tStatus2&);
    void compileOnTimingChip(uint32_t scanBytes, tStatus2&);
    void fillRecords(uint32_t unitBytes, tStatus2&);

    tStreamFpgaSettingsBlock _merger;
};

// Streams scans from the host for as long as the task runs. If any are repeated, it is the host that does it.
class tChassisAOBulkNonRegenTransferSubExpert final : public tChassisAOBulkTransferSubExpert
{
public:
    using tChassisAOBulkTransferSubExpert::tChassisAOBulkTransferSubExpert;

    void initialize(tStatus2&);
    void compile(tStatus2&) override;
    void commit(tStatus2&) override;
    void release(tStatus2&) override;
    void addControlOperations(tStep, tControlList&, tStatus2&) override;

private:
    tSettingsManager<nKVMRX100::tKMOD_DMAAdaptorSettings> _chipAdaptor;
    tSegmentAdaptors _adaptors;
};

}
