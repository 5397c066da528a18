// Plays the timing controller of clocked output tasks. It takes one of the chassis's timing engines, and runs it over
// the scans of the task's transfer.
//
// What those scans mean is up to the hardware of each kind of output. That registers a function here, which connects
// its outputs to the scans when the task starts:
//
//     const tOutputRegistration lines{resourceNames::cdoTiming, connectLines};
#pragma once

#include "engines/tOutputRun.h"
#include "kvmior/records/timingRecords.h"
#include "records.h"

namespace nSimulation
{

// What such a function learns of the task that starts.
struct tOutputStart
{
    tDevice& chassis;
    nKVRTL100::iDriverProxyProvider& runtime;
    const nKVMRX100::tOutputTimingControllerSettings& record;
    const tEngineTerminals& engine;
    // The scans of the task, by the time at which each goes out.
    std::shared_ptr<const tOutputRun> run;
    // What is put here lasts until the engine has stopped.
    std::vector<tTerminalHold>& whileRunning;
};

// Registers a function for one kind of output.
struct tOutputRegistration
{
    // The kind is told by the name of the resource in the controller's record. The function is called at each start,
    // under the simulation's lock.
    tOutputRegistration(std::string_view resourceName, void (*connect)(const tOutputStart&));
};

}
