// Output of one scan at a time: at a tick of the sample clock, or at once.
#pragma once

#include "kvmior/records/analogOutputRecords.h"
#include "kvmiox/talsa/iDataTransferSubExpert.h"
#include "kvmiox/talsa/tSegmentAdaptors.h"
#include "kvmiox/talsa/tSinglePointRecords.h"

namespace nKVMEX100
{

class tWaitForNextSampleClockExpert;
struct tOutputSubsystem;

// Puts out at each tick of the sample clock the scan that was written last. Only controllers can do that.
class tChassisAOHWTSPDataTransferSubExpert final : public tNonDMADataTransferSubExpert
{
public:
    tChassisAOHWTSPDataTransferSubExpert(tOutputSubsystem& subsystem, tWaitForNextSampleClockExpert& waiting)
        : _subsystem(subsystem), _waiting(waiting)
    {}

    void initialize(tStatus2&);
    void compile(tStatus2&) override;
    void commit(tStatus2&) override;
    void release(tStatus2&) override;
    void addControlOperations(tStep, tControlList&, tStatus2&) override;

private:
    void checkSettings(tStatus2&);

    tOutputSubsystem& _subsystem;
    tWaitForNextSampleClockExpert& _waiting;
    tOutputSinglePointRecords _records;
    tSegmentAdaptors _adaptors;
};

// Hands each write to the modules at once.
class tChassisAOImmedDataTransferSubExpert final : public tNonDMADataTransferSubExpert
{
public:
    explicit tChassisAOImmedDataTransferSubExpert(tOutputSubsystem& subsystem) : _subsystem(subsystem) {}

    void initialize(uint32_t dacSettingsID, tStatus2&);
    void compile(tStatus2&) override;
    void commit(tStatus2& status) override { _transfer.commit(status); }
    void release(tStatus2& status) override { _transfer.uncommit(status); }
    void addControlOperations(tStep, tControlList&, tStatus2&) override;

private:
    tOutputSubsystem& _subsystem;
    tSettingsManager<nKVMRX100::tAOImmedTransferSettings> _transfer;
};

}
