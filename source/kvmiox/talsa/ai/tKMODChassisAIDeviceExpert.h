// The chassis in an analog-input task. It has the timing of its modules verified along with its own, and picks the way
// in which the samples reach the host.
#pragma once

#include "kvmiox/tWaitForNextSampleClockExpert.h"
#include "kvmiox/talsa/ai/tKMODChassisAIDigitizerSubExpert.h"
#include "kvmiox/talsa/ai/tKMODChassisAITimingExpert.h"
#include "kvmiox/talsa/input/tChassisInputDeviceExpert.h"
#include "kvmiox/talsa/input/tKMODChassisInputDMADataTransferSubExpert.h"
#include "kvmiox/talsa/input/tKMODChassisInputHWTSPDataTransferSubExpert.h"
#include "kvmiox/talsa/input/tKMODChassisInputPolledDataTransferSubExpert.h"

namespace nKVMEX100
{

// Owns the timing, the subsystem's settings and three transfers, of which a compile picks one. The
// members are built in the order of their declaration, and _input and the transfers take
// references to members above them, so moving a declaration up can hand out a reference to
// something not yet built.
class tKMODChassisAIDeviceExpert final : public tChassisInputDeviceExpert
{
public:
    static inline tClassKey<tKMODChassisAIDeviceExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tChassisInputDeviceExpert>(this, key); }

    tObject* queryExpertInterface(const tClass&, tStatus2&) override;

    // A second call gives back all that the first took, but modules and channels stay.
    void initialize(nKVEXL200::iTaskFacade&, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2&) override;
    nKVEXL200::iChannelExpert* createChannel(const tCaseInsensitiveWString& name,
                                             const nKVEXL200::tPhysicalChannelConfigurationItr&, tStatus2&) override;
    void disableChannel(const tCaseInsensitiveWString& name, tStatus2&) override;
    void analyzeChannels(tStatus2&) override;
    void analyzeTiming(tStatus2&) override;
    void compile(tStatus2&) override;
    void addControlOperations(tStep, tControlList&, tStatus2&) override;

private:
    // Defined beside compile, and lives for one call of it, so that nothing found out in one
    // compile leaks into the next.
    class tCompilation;

    tChassisInputTimingExpert* _timingExpert() override { return &_timing; }
    const tSettingsRegistration& _subsystemRecord() const override { return _subsystem; }
    // Compares addresses, so it answers false as long as no transfer is picked, as after
    // forgetEarlierTask.
    bool _isStreamed() const override { return _transfer == &_dma; }
    void _addArmingOperations(tControlList&, tStatus2&) override;

    // Needs a context whose product has chassis capabilities. initialize checks that before its
    // first use.
    const nKVMRX100::tChassisAICaps& caps() const { return *_context.product->aiCaps.chassis; }
    void forgetEarlierTask();

    tKMODChassisAIDigitizerSubExpert _digitizer{_context, _channels};
    tSettingsManager<nKVMRX100::tTalsaAISubsystemSettings> _subsystem;
    tKMODChassisAITimingExpert _timing;
    tWaitForNextSampleClockExpert _waiting;

    // Bundles the references that the three transfers share. It must stay below _timing and
    // _subsystem and above the transfers.
    tInputSubsystem _input = tInputSubsystem::of(_context, *this, _timing, _subsystem, _parameters);
    tKMODChassisInputDMADataTransferSubExpert _dma{_input};
    tKMODChassisInputPolledDataTransferSubExpert _polled{_input};
    tKMODChassisInputHWTSPDataTransferSubExpert _singlePoint{_input, _waiting};

    // Added to the attributes only if the chassis supports single-point input.
    tU32Attribute _singlePointSetting{attributes::singlePointInputSetting};
};

}
