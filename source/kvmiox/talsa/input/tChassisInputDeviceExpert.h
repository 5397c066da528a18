// The chassis in an analog or counter input task. It keeps the host's buffer and the records that accompany every
// subsystem, has the steps that their compiles share, and tells in which order everything is started and stopped.
#pragma once

#include "kvmiox/expertInterfaces.h"
#include "kvmiox/talsa/input/iKMODChassisInputDeviceExpert.h"
#include "kvmiox/talsa/input/inputSubsystem.h"
#include "kvmiox/talsa/input/tChassisInputTimingExpert.h"
#include "kvmiox/talsa/tChassisDeviceExpert.h"
#include "kvmiox/terminalFilters.h"

namespace nKVMEX100
{

struct tTransferValues;

class tChassisInputDeviceExpert : public tChassisDeviceExpert,
                                  public virtual iKMODChassisInputDeviceExpert,
                                  public virtual iCapsProvider
{
public:
    static inline tClassKey<tChassisInputDeviceExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override;

    tObject* queryExpertInterface(const tClass&, tStatus2&) override;
    void addChildExpert(iDeviceExpert&, tStatus2&) override;

    uint16_t getSlotMask(tStatus2&) override;
    const nKVMRX100::tProductDescriptor* getProductDescriptor(tStatus2&) override;
    const nKVMRX100::tConnectorCaps* getCapabilityRecord(tStatus2&) override { return nullptr; }

    void addControlOperations(tStep, tControlList&, tStatus2&) override;

protected:
    tChassisInputDeviceExpert()
        : tChassisDeviceExpert(attributes::inputSyncUnlocked, attributes::inputSyncUnlockedChannels)
    {}

    tChassisInputTimingExpert* _timingExpert() override = 0;
    virtual const tSettingsRegistration& _subsystemRecord() const = 0;
    virtual bool _isStreamed() const = 0;
    // Adds the commands that the subsystem needs before its timing starts.
    virtual void _addArmingOperations(tControlList&, tStatus2&) {}

    void _addAttributes(tAttributeHash, std::span<const tStatusIDs>, tStatus2&);
    // Called once the subsystem's record has its ID, because the records that accompany it refer to it by that.
    void _initializeSubsystem(nKVMRX100::tTalsaAISubsystemData&, uint32_t engineMask, tStatus2&);

    // The first step of a compile. It claims the engine, lists the records that the modules name in the attribute
    // `moduleRecordID`, and has all channels follow what the user has told some of them about the transfer. Only its
    // condition is left to the device expert, since that of analog inputs is settled with their timing.
    void _beginCompile(nKVMRX100::tTalsaAISubsystemData&, std::string_view subsystemName, uint32_t engineCount,
                       uint32_t moduleRecordID, tStatus2&);
    // The second step. It copies what the task acquires into the transfer's parameters, and answers the timing type.
    int32_t _readAcquisition(tInputSampleClock&, tStatus2&);
    // Refuses a wait mode of the user that the chosen transfer can't do. The mechanism is only named in the refusal.
    void _checkWaitMode(bool canSleep, bool canSpinOnBuffer, uint32_t mechanismID, int32_t mechanism, tStatus2&);
    void _compileTransfer(const tTransferValues&, tStatus2&);
    // The last step, which hands over the records of filters, watchdog link, watchers and routable signals.
    void _commitCompanionRecords(tStatus2&);

    tFilterLines _filterLines;
    tInputTransferParameters _parameters;

    tU64Attribute _bufferSize{attributes::inputBufferSize};
    tU64Attribute _onboardBufferSize{attributes::inputOnboardBufferSize};
    tEnumAttribute _overwriteMode{attributes::overwriteMode};
    tEnumAttribute _waitMode{attributes::inputWaitMode};

private:
    // The stream of a controller has to find the engine running. Every other transfer is ready before its engine
    // starts.
    bool transferStartsAfterTiming() const { return _isStreamed() && _context.numbersEngines(); }

    tInputRoutableResource _routableResource;
    tDoubleAttribute _waitTime{attributes::inputWaitTime}; // seconds
};

}
