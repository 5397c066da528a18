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
#include "kvmiox/talsa/tKMODChassisStatusCollectorSubExpert.h"

namespace nKVMEX100
{

class tKMODChassisAIDeviceExpert final : public tChassisInputDeviceExpert
{
public:
    static inline tClassKey<tKMODChassisAIDeviceExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tChassisInputDeviceExpert>(this, key); }

    tKMODChassisAIDeviceExpert();
    ~tKMODChassisAIDeviceExpert() override;

    tObject* queryExpertInterface(const tClass&, tStatus2&) override;
    using tChassisInputDeviceExpert::queryDeviceAttributePtr;
    iAttribute* queryDeviceAttributePtr(uint32_t id, tStatus2&) override;

    // A second call gives back all that the first took. Modules and channels stay.
    void initialize(nKVEXL200::iTaskFacade&, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2&) override;
    void disableChannel(const tCaseInsensitiveWString& name, tStatus2&) override;
    void analyzeChannels(tStatus2&) override;
    void analyzeTiming(tStatus2&) override;
    void compile(tStatus2&) override;

private:
    class tCompilation;

    tChassisInputTimingExpert& _timingExpert() override { return _timing; }
    const tChassisChannels& _channelList() const override { return _digitizer.channels; }
    const tSettingsRegistration& _subsystemRecord() const override { return _subsystem; }
    bool _isStreamed() const override { return _transfer == &_dma; }
    nKVEXL200::iChannelExpert* _createOwnChannel(const tCaseInsensitiveWString& name,
                                                 const nKVEXL200::tPhysicalChannelConfiguration&,
                                                 nKVEXL200::iChannelExpert* parent, tStatus2&) override;
    void _addArmingOperations(tControlList&, tStatus2&) override;

    const nKVMRX100::tChassisAICaps& caps() const { return *_context.product->aiCaps.chassis; }
    void forgetEarlierTask();
    void addAttributes(tStatus2&);

    tKMODChassisAIDigitizerSubExpert _digitizer{_context};
    tSettingsManager<nKVMRX100::tTalsaAISubsystemSettings> _subsystem;
    tKMODChassisAITimingExpert _timing;
    tWaitForNextSampleClockExpert _waiting;

    tInputSubsystem _input = tInputSubsystem::of(_context, *this, _timing, _subsystem, _parameters);
    tKMODChassisInputDMADataTransferSubExpert _dma{_input};
    tKMODChassisInputPolledDataTransferSubExpert _polled{_input};
    tKMODChassisInputHWTSPDataTransferSubExpert _singlePoint{_input, _waiting};

    tU32Attribute _singlePointSetting{attributes::singlePointInputSetting};
    tKMODChassisStatusCollectorSubExpert _collectors[12];
};

}
