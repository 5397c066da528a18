// What the timing experts of analog and counter input have in common: the acquisition and the triggers of an input
// engine, and the answers about the attributes of the chassis and its modules.
#pragma once

#include "kvaqxfu/tContainerlessTimingExpert.h"
#include "kvmiox/talsa/input/iKMODChassisInputTimingExpert.h"
#include "kvmiox/talsa/input/tChassisTriggers.h"
#include "kvmiox/talsa/input/tInputAcquisition.h"
#include "kvmiox/talsa/tChassisTimingExpert.h"

namespace nKVMRX100
{
struct tTalsaAISubsystemData;
struct tScanFormat;
}

namespace nKVMEX100
{

class tInputSampleClock;

class tChassisInputTimingExpert : public iKMODChassisInputTimingExpert,
                                  public nKVEXL200::tContainerlessTimingExpert,
                                  public tChassisTimingExpert
{
public:
    static inline tClassKey<tChassisInputTimingExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override;

    virtual void addModuleTimingExpert(nKVEXL200::iTimingExpert&, tStatus2&) = 0;

    virtual void addControlOperations(tStep, tControlList&, tStatus2&) = 0;

    uint32_t getPretriggerSampleCount(tStatus2&);
    bool isUntriggeredSampleClockTiming(tStatus2&);
    // Holds all attributes as they stand, also those that queryTimingAttributePtr would hide or bring up to date first.
    tMIOAttributeMap& attributeMap() { return _attributes; }

    using tContainerlessTimingExpert::queryTimingAttributePtr;
    // Looks only at the chassis or module that has this name.
    iAttribute* queryTimingAttributePtr(uint32_t id, const tCaseInsensitiveWString& device, tStatus2&) override;
    // Looks at the chassis. An attribute that only a module has is an error, because it could mean any of the modules.
    iAttribute* queryTimingAttributePtr(uint32_t id, tStatus2&) override;
    void exportTimingAttributes(iObjectWriter&, tStatus2&) override;

    uint64_t getInputBlockSize(tStatus2&) override;
    bool isEndless(tStatus2&) override;
    uint32_t getTimingEngineIndex(tStatus2&) override;
    uint8_t getSegmentIndex() const override { return _segment; }
    int32_t getReferenceTriggerType(tStatus2&) override;

protected:
    // The places of the reports by which users know these errors.
    struct tPlaces
    {
        nKVEXL200::tContainerRefusals containers{};
        tReportPlace unknownTimestamp{};
        tReportPlace attributeOfModules{};
        tReportPlace twoModulesOfOneName{};
    };

    explicit tChassisInputTimingExpert(const tPlaces&);

    // The derived expert goes on with the triggers and the time synchronisation, and then installs.
    void _initialize(const tExpertContext&, tAttributeHash, uint32_t subsystemID, tFilterLines&, tStatus2&);
    bool _checkInitialized(tStatus2&) const;
    // Adds the commands of the triggers and timestamps, which analog and counter input start alike.
    void _addStartOfTriggers(tStep, tControlList&, tStatus2&);
    void _addModule(iTimingExpert&, tStatus2&);

    bool _isAvailable(uint32_t id, tStatus2&) const override;

    // Tells _segment to all that depend on it.
    void _followSegment(tInputSampleClock&, nKVMRX100::tTimingEngineRecord&, nKVMRX100::tScanFormat&, bool bothSegments,
                        tStatus2&);
    // Makes the task clocked when a rate is asked for, and else on demand, unless somebody has set the timing type.
    void _defaultTimingType(f64k requestedRate, tStatus2&);
    // Refuses all triggers of a task on demand.
    void _verifyTriggersHaveClock(tStatus2&);
    // Fills in what the engine and the subsystem have to know of any input task.
    void _fillRecord(nKVMRX100::tTimingEngineRecord&, nKVMRX100::tTalsaAISubsystemData&, tStatus2&);

    tFilterLines* _filterLines = nullptr;
    tInputAcquisition _acquisition;
    tChassisTriggers _triggers;

private:
    const tPlaces _places;
    tVector<iTimingExpert*> _moduleExperts;
    tU32Attribute _exportedSignalLine{attributes::exportedSignalLine};
    tEnumAttribute _exportedSignal{attributes::exportedSignal};
};

}
