// The chassis in an analog-output task. It has the timing of its modules verified along with its own, picks the way in
// which the samples reach them, and tells in which order everything is started and stopped.
#pragma once

#include "kvmiox/tWaitForNextSampleClockExpert.h"
#include "kvmiox/talsa/ao/bufferedTransfers.h"
#include "kvmiox/talsa/ao/tOutputSubsystem.h"
#include "kvmiox/talsa/ao/unbufferedTransfers.h"
#include "kvmiox/talsa/tChassisDeviceExpert.h"

namespace nKVMEX100
{

class tKMODChassisAOTimingExpert;

class tKMODChassisAODeviceExpert final : public tChassisDeviceExpert
{
public:
    static inline tClassKey<tKMODChassisAODeviceExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tChassisDeviceExpert>(this, key); }

    tKMODChassisAODeviceExpert();
    ~tKMODChassisAODeviceExpert() override;

    tObject* queryExpertInterface(const tClass&, tStatus2&) override;

    // May be called only once.
    void initialize(nKVEXL200::iTaskFacade&, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2&) override;
    void addChildExpert(iDeviceExpert&, tStatus2&) override;
    nKVEXL200::iChannelExpert* createChannel(const tCaseInsensitiveWString& name,
                                             const nKVEXL200::tPhysicalChannelConfigurationItr&, tStatus2&) override;
    void disableChannel(const tCaseInsensitiveWString& name, tStatus2&) override;
    void analyzeChannels(tStatus2&) override;
    void analyzeTiming(tStatus2&) override;
    void compile(tStatus2&) override;

    void addControlOperations(tStep, tControlList&, tStatus2&) override;

private:
    tChassisTimingExpert* _timingExpert() override;

    const nKVMRX100::tChassisAOCaps& caps() const { return *_context.product->aoCaps.chassis; }
    bool isOnboardOnly() const;
    void addAttributes(tStatus2&);
    void initializeTransfers(tStatus2&);
    const nKVMRX100::tChannelCaps* findChannelCaps(const nKVEXL200::tPhysicalChannelConfigurationItr&, tStatus2&) const;

    // From here on, the functions are in tKMODChassisAODeviceExpert_compile.cpp. This one has all channels agree on how
    // they are transferred.
    void shareTransferWishes(tStatus2&);
    template <class T> bool shareWish(tAttribute<T> tChassisChannelExpert::*, tStatus2&);
    void refuseDifference(const tChassisChannelExpert&, uint32_t attributeID, tStatus2&) const;
    void checkOnboardMemory(tStatus2&);
    // Settles the size of the buffer, and answers the transfer mechanism that goes with it.
    int32_t settleBufferSize(tStatus2&);
    void orderChannelsBySlot(tStatus2&);
    void settleTransferAttributes(int32_t mechanism, tStatus2&);
    // Tells the channels how they are clocked, and lists their converters.
    void describeChannels(tStatus2&);
    void describeModules(tStatus2&);
    // The transfer that fits the task's timing.
    iDataTransferSubExpert& suitedTransfer();
    void selectTransfer(tStatus2&);
    void settleOnboardBufferSize(uint32_t samples, tStatus2&);

    std::unique_ptr<tKMODChassisAOTimingExpert> _timing;
    tWaitForNextSampleClockExpert _waiting;
    tOutputSubsystem _output{_context, _channels};
    // The four ways in which samples can reach the modules. The one in use is _transfer.
    tChassisAOBulkTransferSubExpert _onboard{_output};
    tChassisAOBulkNonRegenTransferSubExpert _streamed{_output};
    tChassisAOHWTSPDataTransferSubExpert _singlePoint{_output, _waiting};
    tChassisAOImmedDataTransferSubExpert _immediate{_output};

    tSettingsManager<nKVMRX100::tMultiAO_DACSettings> _converters;
};

}
