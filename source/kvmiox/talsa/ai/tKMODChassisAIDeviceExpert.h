// The chassis in an analog-input task. It is the parent of the modules' experts, has their timing verified along with
// its own, picks the way in which the samples reach the host, and tells in which order everything is started and
// stopped.
#pragma once

#include "kvmiox/expertInterfaces.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/tWaitForNextSampleClockExpert.h"
#include "kvmiox/talsa/ai/tKMODChassisAIDigitizerSubExpert.h"
#include "kvmiox/talsa/ai/tKMODChassisAITimingExpert.h"
#include "kvmiox/talsa/input/iKMODChassisInputDeviceExpert.h"
#include "kvmiox/talsa/input/inputSubsystem.h"
#include "kvmiox/talsa/input/tKMODChassisInputDMADataTransferSubExpert.h"
#include "kvmiox/talsa/input/tKMODChassisInputHWTSPDataTransferSubExpert.h"
#include "kvmiox/talsa/input/tKMODChassisInputPolledDataTransferSubExpert.h"
#include "kvmiox/talsa/tChassisLink.h"
#include "kvmiox/talsa/tKMODChassisStatusCollectorSubExpert.h"
#include "kvmiox/talsa/tSyncMonitor.h"
#include "kvmiox/talsa/watchdog/tWatchdogTaskInteractionSubExpert.h"
#include "kvmiox/terminalFilters.h"

namespace nKVMEX100
{

class tKMODChassisAIDeviceExpert final : public virtual iKMODChassisInputDeviceExpert,
                                         public virtual nKVEXS200::iTerminalProviderExpert,
                                         public virtual nKVEXL200::iControlProviderExpert,
                                         public virtual iCapsProvider
{
public:
    static inline tClassKey<tKMODChassisAIDeviceExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override;

    tKMODChassisAIDeviceExpert();
    ~tKMODChassisAIDeviceExpert() override;

    tObject* queryExpertInterface(const tClass&, tStatus2&) override;
    iAttribute* queryDeviceAttributePtr(uint32_t, const tCaseInsensitiveWString&, tStatus2&) override
    {
        return nullptr;
    }
    iAttribute* queryDeviceAttributePtr(uint32_t id, tStatus2&) override;

    // A second call gives back all that the first took. Modules and channels stay.
    void initialize(nKVEXL200::iTaskFacade&, nKVDVC100::IcfsObjectEZPtr configuration, tStatus2&) override;
    void setParentExpert(iDeviceExpert&, tStatus2&) override;
    void addChildExpert(iDeviceExpert&, tStatus2&) override;
    nKVEXL200::iChannelExpert* createChannel(const tCaseInsensitiveWString& name,
                                             const nKVEXL200::tPhysicalChannelConfigurationItr&, tStatus2&) override;
    void disableChannel(const tCaseInsensitiveWString& name, tStatus2&) override;
    void exportDeviceAttributes(iObjectWriter&, tStatus2&) override;
    void analyzeChannels(tStatus2&) override;
    void analyzeTiming(tStatus2&) override;
    void compile(tStatus2&) override;

    uint16_t getSlotMask(tStatus2&) override;
    const nKVMRX100::tProductDescriptor* getProductDescriptor(tStatus2&) override;
    const nKVMRX100::tConnectorCaps* getCapabilityRecord(tStatus2&) override { return nullptr; }

    // Before the first compile these add nothing.
    void addTerminals(tTerminalList&, bool& handled, tStatus2&) override;
    void addCommitControlOperations(tControlList&, tStatus2&) override;
    void addStartControlOperations(tControlList&, tStatus2&) override;
    void addStopControlOperations(tControlList&, tStatus2&) override;
    void addUncommitControlOperations(tControlList&, tStatus2&) override;

private:
    class tCompilation;

    const nKVMRX100::tChassisAICaps& caps() const { return *_context.product->aiCaps.chassis; }
    // False under an error, and with one when initialize hasn't succeeded.
    bool isReady(tStatus2&) const;
    void forgetEarlierTask();
    void addAttributes(tStatus2&);
    void initializeSubsystem(tStatus2&);
    // A controller's stream has to find the engine running.
    bool transferStartsAfterTiming() const { return _transfer == &_dma && _context.numbersEngines(); }

    tExpertContext _context;
    bool _initialized = false;
    iDeviceExpert* _parent = nullptr;
    tModuleExperts _modules;
    tKMODChassisAIDigitizerSubExpert _digitizer{_context};

    tSettingsManager<nKVMRX100::tTalsaAISubsystemSettings> _subsystem;
    tFilterLines _filterLines;
    tKMODChassisAITimingExpert _timing;
    tWaitForNextSampleClockExpert _waiting;

    tInputTransferParameters _parameters;
    tInputSubsystem _input = tInputSubsystem::of(_context, *this, _timing, _subsystem, _parameters);
    tKMODChassisInputDMADataTransferSubExpert _dma{_input};
    tKMODChassisInputPolledDataTransferSubExpert _polled{_input};
    tKMODChassisInputHWTSPDataTransferSubExpert _singlePoint{_input, _waiting};
    iDataTransferSubExpert* _transfer = nullptr;

    tInputRoutableResource _routableResource;
    tChassisLink _link;
    tSyncMonitor _syncMonitor;
    tWatchdogTaskInteractionSubExpert _watchdog;

    tMIOAttributeMap _attributes;
    tU64Attribute _bufferSize{attributes::inputBufferSize};
    tU64Attribute _onboardBufferSize{attributes::inputOnboardBufferSize};
    tEnumAttribute _overwriteMode{attributes::overwriteMode};
    tEnumAttribute _waitMode{attributes::inputWaitMode};
    tDoubleAttribute _waitTime{attributes::inputWaitTime};
    tU32Attribute _singlePointSetting{attributes::singlePointInputSetting};
    tSyncUnlockAttributes _syncUnlock{attributes::inputSyncUnlocked, attributes::inputSyncUnlockedChannels};
    tKMODChassisStatusCollectorSubExpert _collectors[12];
};

}
