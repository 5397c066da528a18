// Buffered input: scans stream from the chassis into a buffer of the host, from which the user reads. USB and network
// chassis stream over their link, controllers through the timing chip.
#pragma once

#include "kvmiox/talsa/iDataTransferSubExpert.h"
#include "kvmiox/talsa/tStreamFpgaSettingsBlock.h"

namespace nKVUKPDX100
{
class tDMAExpert;
}

namespace nKVMEX100
{

struct tInputSubsystem;

class tKMODChassisInputDMADataTransferSubExpert final : public iDataTransferSubExpert
{
public:
    explicit tKMODChassisInputDMADataTransferSubExpert(tInputSubsystem&);
    ~tKMODChassisInputDMADataTransferSubExpert() override;

    void initialize(tStatus2&);

    void compile(tStatus2&) override;
    void release(tStatus2&) override;
    void addTerminals(tTerminalList&, bool& handled, tStatus2&) override;
    void addControlOperations(tStep, tControlList&, tStatus2&) override;

private:
    void tellWaiting(tStatus2&);
    void compileOverLink(tStatus2&);
    void tellUsbRequestCount(tStatus2&);
    void compileOnTimingChip(tStatus2&);
    void tellTimestampQuery(tStatus2&);

    tInputSubsystem& _subsystem;
    std::unique_ptr<nKVUKPDX100::tDMAExpert> _dma;
    tStreamFpgaSettingsBlock _merger;                                   // joins the streams of two segments
    tSettingsManager<nKVMRX100::tKMOD_DMAAdaptorSettings> _chipAdaptor; // only used with the timing chip
};

}
