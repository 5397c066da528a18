// The timing controller of clocked output tasks takes an engine, and runs it over the scans of the task's transfer.
// What those scans mean is up to the hardware of each kind of output, which registers here:
//
//     const tOutputRegistration lines{resourceNames::cdoTiming, connectLines};
#pragma once

#include "engines/tOutputRun.h"
#include "kvmior/records/timingRecords.h"
#include "records.h"

namespace nSimulation
{

struct tOutputStart
{
    tDevice& chassis;
    nKVRTL100::iDriverProxyProvider& runtime;
    const nKVMRX100::tOutputTimingControllerSettings& record;
    const tEngineTerminals& engine;
    std::shared_ptr<const tOutputRun> run;
    // Let go when the engine has stopped.
    std::vector<tTerminalHold>& whileRunning;
};

struct tOutputRegistration
{
    // By the name of the resource in the controller's record. Called at each start, under the simulation's lock.
    tOutputRegistration(std::string_view resourceName, void (*connect)(const tOutputStart&));
};

}
