// The chassis in an analog or counter input task. It is the parent of the modules' experts, keeps the host's buffer and
// the records that accompany every subsystem, and tells in which order everything is started and stopped.
#pragma once

#include "kvaqxfu/streamProviders.h"
#include "kvmiox/expertInterfaces.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/talsa/iDataTransferSubExpert.h"
#include "kvmiox/talsa/input/iKMODChassisInputDeviceExpert.h"
#include "kvmiox/talsa/input/inputSubsystem.h"
#include "kvmiox/talsa/tChassisLink.h"
#include "kvmiox/talsa/tSyncMonitor.h"
#include "kvmiox/talsa/watchdog/tWatchdogTaskInteractionSubExpert.h"
#include "kvmiox/terminalFilters.h"
#include "numbers/attributes.h"

namespace nKVEXL200
{
struct tPhysicalChannelConfiguration;
}

namespace nKVMEX100
{

class tChassisInputTimingExpert;

class tChassisInputDeviceExpert : public virtual iKMODChassisInputDeviceExpert,
                                  public virtual nKVEXS200::iTerminalProviderExpert,
                                  public virtual nKVEXL200::iControlProviderExpert,
                                  public virtual iCapsProvider
{
public:
    static inline tClassKey<tChassisInputDeviceExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override;

    tObject* queryExpertInterface(const tClass&, tStatus2&) override;
    iAttribute* queryDeviceAttributePtr(uint32_t, const tCaseInsensitiveWString&, tStatus2&) override
    {
        return nullptr;
    }
    iAttribute* queryDeviceAttributePtr(uint32_t id, tStatus2&) override;

    void setParentExpert(iDeviceExpert&, tStatus2&) override;
    void addChildExpert(iDeviceExpert&, tStatus2&) override;
    nKVEXL200::iChannelExpert* createChannel(const tCaseInsensitiveWString& name,
                                             const nKVEXL200::tPhysicalChannelConfigurationItr&, tStatus2&) override;
    void exportDeviceAttributes(iObjectWriter&, tStatus2&) override;

    uint16_t getSlotMask(tStatus2&) override;
    const nKVMRX100::tProductDescriptor* getProductDescriptor(tStatus2&) override;
    const nKVMRX100::tConnectorCaps* getCapabilityRecord(tStatus2&) override { return nullptr; }

    // Before the first compile these add nothing.
    void addTerminals(tTerminalList&, bool& handled, tStatus2&) override;
    void addCommitControlOperations(tControlList&, tStatus2&) override;
    void addStartControlOperations(tControlList&, tStatus2&) override;
    void addStopControlOperations(tControlList&, tStatus2&) override;
    void addUncommitControlOperations(tControlList&, tStatus2&) override;

protected:
    // The code is that of an operation before a successful initialize.
    explicit tChassisInputDeviceExpert(int32_t uninitializedError) : _uninitializedError(uninitializedError) {}

    virtual tChassisInputTimingExpert& _timingExpert() = 0;
    virtual const tChassisChannels& _channelList() const = 0;
    virtual const tSettingsRegistration& _subsystemRecord() const = 0;
    virtual bool _isStreamed() const = 0;
    // Null after an error, and then in no list.
    virtual nKVEXL200::iChannelExpert* _createOwnChannel(const tCaseInsensitiveWString& name,
                                                         const nKVEXL200::tPhysicalChannelConfiguration&,
                                                         nKVEXL200::iChannelExpert* parent, tStatus2&) = 0;
    // What the subsystem needs before its timing starts.
    virtual void _addArmingOperations(tControlList&, tStatus2&) {}

    // False under an error, and with one when initialize hasn't succeeded.
    bool _isReady(tStatus2&) const;
    void _addAttributes(tAttributeHash, tStatus2&);
    // Once its record has an ID.
    void _initializeSubsystem(nKVMRX100::tTalsaAISubsystemData&, uint32_t engineMask, tStatus2&);
    void _verifySyncMonitor(tStatus2&);
    // For a wait mode that the user has set.
    void _checkWaitMode(bool canSleep, bool canSpinOnBuffer, uint32_t mechanismID, int32_t mechanism, tStatus2&);
    void _commitCompanionRecords(tStatus2&);

    tExpertContext _context;
    bool _initialized = false;
    iDeviceExpert* _parent = nullptr;
    tModuleExperts _modules;
    tFilterLines _filterLines;
    tInputTransferParameters _parameters;
    iDataTransferSubExpert* _transfer = nullptr;

    tMIOAttributeMap _attributes;
    tU64Attribute _bufferSize{attributes::inputBufferSize};
    tU64Attribute _onboardBufferSize{attributes::inputOnboardBufferSize};
    tEnumAttribute _overwriteMode{attributes::overwriteMode};
    tEnumAttribute _waitMode{attributes::inputWaitMode};

private:
    // A controller's stream has to find the engine running.
    bool transferStartsAfterTiming() const { return _isStreamed() && _context.numbersEngines(); }

    const int32_t _uninitializedError;
    tInputRoutableResource _routableResource;
    tChassisLink _link;
    tSyncMonitor _syncMonitor;
    tWatchdogTaskInteractionSubExpert _watchdog;
    tDoubleAttribute _waitTime{attributes::inputWaitTime};
    tSyncUnlockAttributes _syncUnlock{attributes::inputSyncUnlocked, attributes::inputSyncUnlockedChannels};
};

}
