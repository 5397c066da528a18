// The chassis in a task on counter modules. It has their timing verified along with its own, picks the way in which the
// samples reach the host, and lays out the scan.
#pragma once

#include "kvmiox/talsa/ctr/tKMODChassisCITimingExpert.h"
#include "kvmiox/talsa/input/tChassisInputDeviceExpert.h"
#include "kvmiox/talsa/input/tKMODChassisInputDMADataTransferSubExpert.h"
#include "kvmiox/talsa/input/tKMODChassisInputPolledDataTransferSubExpert.h"

namespace nKVMEX100
{

class tKMODChassisCIDeviceExpert final : public tChassisInputDeviceExpert
{
public:
    static inline tClassKey<tKMODChassisCIDeviceExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tChassisInputDeviceExpert>(this, key); }

    // May be called only once.
    void initialize(nKVEXL200::iTaskFacade&, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2&) override;
    nKVEXL200::iChannelExpert* createChannel(const tCaseInsensitiveWString& name,
                                             const nKVEXL200::tPhysicalChannelConfigurationItr&, tStatus2&) override;
    void disableChannel(const tCaseInsensitiveWString& name, tStatus2&) override;
    void analyzeChannels(tStatus2&) override {}
    void analyzeTiming(tStatus2&) override;
    void compile(tStatus2&) override;

private:
    class tCompilation;

    static constexpr char sourceFile[] = "source\\kvmiox\\talsa\\ctr\\tKMODChassisCIDeviceExpert";

    tChassisInputTimingExpert* _timingExpert() override { return &_timing; }
    const tSettingsRegistration& _subsystemRecord() const override { return _subsystem; }
    bool _isStreamed() const override { return _transfer == &_dma; }

    // The timing engines that such a task may get.
    uint32_t engineMask() const;

    // The status channels of the modules. `_channels` has the counters, in the order of their slots once the timing is
    // analysed.
    tChassisChannels _statusChannels;
    tSettingsManager<nKVMRX100::tTalsaCISubsystemSettings> _subsystem;
    tKMODChassisCITimingExpert _timing;

    tInputSubsystem _input = tInputSubsystem::of(_context, *this, _timing, _subsystem, _parameters);
    // The two ways in which samples can reach the host. The one in use is _transfer.
    tKMODChassisInputDMADataTransferSubExpert _dma{_input};
    tKMODChassisInputPolledDataTransferSubExpert _polled{_input};
};

}
