// What only a serial digital module has, whose processor shifts its lines out and in at each convert pulse: the routes
// that bring that pulse, from software or from the task's engine.
#pragma once

#include "kvmiox/tRoute.h"

namespace nKVDGX100
{
class iDigControlProviderExpert;
}

namespace nKVMEX100
{

class tModuleBlocks;

// Where the samples of a module get their pace from.
struct tModuleClock
{
    nKVMRX100::tDeferredRoutingSettings& routes; // of the chassis's timing expert
    tWideView sampleClock;
    // Tells the module that its next value is there: for single points that is when the host has written it.
    tWideView valueIsReady;
    bool isOutput;
};

class tKMODCartridgeSerialDIOSubExpert
{
public:
    void initialize(const tExpertContext&, const tModuleBlocks&, tStatus2&);
    // Without a clock the module is served on demand.
    void compile(const tModuleClock*, tStatus2&);
    // Once the blocks are committed.
    void collectOperations(bool isTimed, nKVDGX100::iDigControlProviderExpert&, tStatus2&);

private:
    void followClock(const tModuleClock&, tStatus2&);

    const tExpertContext* _context = nullptr;
    const tModuleBlocks* _blocks = nullptr;
    tRouteSet _routes;
};

}
