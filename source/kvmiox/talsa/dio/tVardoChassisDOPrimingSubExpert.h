// Before an output task drives its lines, the hardware that is to drive them gets their first values, so that they
// don't jump. A clocked task has the dynamic record for that, any other the static one.
#pragma once

#include "kvmior/records/digitalLineRecords.h"
#include "kvmiox/talsa/chassisChannels.h"

namespace nKVMEX100
{

struct tCDIOParts;

// Which way the first values take to the lines.
struct tPrimingPlan
{
    // Whether the task is clocked.
    bool isDynamic = false;
    // The timing chip's own FIFO drives the lines, and not that of their module.
    bool isDirect = false;
    uint32_t adaptorID = noRuntimePrimitiveID;
    uint32_t timingControllerID = noRuntimePrimitiveID;
};

class tVardoChassisDOPrimingSubExpert final : public tControlProvider
{
public:
    static inline tClassKey<tVardoChassisDOPrimingSubExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iControlProviderExpert>(this, key); }

    // The device expert owns both arguments.
    void initialize(const tCDIOParts&, const tModuleExperts&, tStatus2&);
    // Needs the records of the ports, which tell the lines of each slot.
    void configure(const tPrimingPlan&, tStatus2&);
    void withdraw(tStatus2&);

    uint32_t getDynamicID() const { return _dynamic.getSettingsID(); }

    // Adds the commands that bring the first values to the lines. It is asked for them after the modules have compiled,
    // since it needs their FIFOs.
    void addControlOperations(tStep, tControlList&, tStatus2&) override;

private:
    using tRecord = nKVMRX100::tVardoChassisDOPrimingSettings;

    void listLines(tRecord::tPrimingRecord&, tStatus2&) const;
    void primeThroughModules(tControlList&, tStatus2&) const;

    const tCDIOParts* _parts = nullptr;
    const tModuleExperts* _modules = nullptr;
    tSettingsManager<tRecord> _dynamic;
    tSettingsManager<tRecord> _static;
};

}
