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

    void addCommitControlOperations(tControlList&, tStatus2&) override;
    void addStartControlOperations(tControlList&, tStatus2&) override;
    void addStopControlOperations(tControlList&, tStatus2&) override;
    void addUncommitControlOperations(tControlList&, tStatus2&) override;

protected:
    tChassisInputDeviceExpert()
        : tChassisDeviceExpert(attributes::inputSyncUnlocked, attributes::inputSyncUnlockedChannels)
    {}

    tChassisInputTimingExpert* _timingExpert() override = 0;
    virtual const tSettingsRegistration& _subsystemRecord() const = 0;
    virtual bool _isStreamed() const = 0;
    // What the subsystem needs before its timing starts.
    virtual void _addArmingOperations(tControlList&, tStatus2&) {}

    void _addAttributes(tAttributeHash, std::span<const tStatusIDs>, tStatus2&);
    // Once its record has an ID.
    void _initializeSubsystem(nKVMRX100::tTalsaAISubsystemData&, uint32_t engineMask, tStatus2&);

    // The steps of a compile, in their order. The first claims the engine, lists the records that the modules name in
    // that attribute, and has the channels follow what the user has said of the transfer.
    void _beginCompile(nKVMRX100::tTalsaAISubsystemData&, std::string_view subsystemName, uint32_t engineCount,
                       uint32_t moduleRecordID, tStatus2&);
    // Into the transfer's parameters. Answers the timing type.
    int32_t _readAcquisition(tInputSampleClock&, tStatus2&);
    // For a wait mode that the user has set.
    void _checkWaitMode(bool canSleep, bool canSpinOnBuffer, uint32_t mechanismID, int32_t mechanism, tStatus2&);
    void _compileTransfer(const tTransferValues&, tStatus2&);
    void _commitCompanionRecords(tStatus2&);

    tFilterLines _filterLines;
    tInputTransferParameters _parameters;

    tU64Attribute _bufferSize{attributes::inputBufferSize};
    tU64Attribute _onboardBufferSize{attributes::inputOnboardBufferSize};
    tEnumAttribute _overwriteMode{attributes::overwriteMode};
    tEnumAttribute _waitMode{attributes::inputWaitMode};

private:
    // A controller's stream has to find the engine running.
    bool transferStartsAfterTiming() const { return _isStreamed() && _context.numbersEngines(); }

    tInputRoutableResource _routableResource;
    tDoubleAttribute _waitTime{attributes::inputWaitTime};
};

}
