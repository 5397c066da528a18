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
    // The record of the chassis's timing expert that collects the routes.
    nKVMRX100::tDeferredRoutingSettings& routes;
    tWideView sampleClock;
    // The terminal that tells the module that its next value is there. For single points that is when the host has
    // written it.
    tWideView valueIsReady;
    bool isOutput;
};

class tKMODCartridgeSerialDIOSubExpert
{
public:
    void initialize(const tExpertContext&, const tModuleBlocks&, tStatus2&);
    // Chooses the routes. Without a clock the module is served on demand.
    void compile(const tModuleClock*, tStatus2&);
    // Needs the blocks to be committed.
    void collectOperations(bool isTimed, nKVDGX100::iDigControlProviderExpert&, tStatus2&);
    void release(tStatus2& status) { _routes.release(status); }

private:
    void followClock(const tModuleClock&, tStatus2&);

    const tExpertContext* _context = nullptr;
    const tModuleBlocks* _blocks = nullptr;
    tRouteSet _routes;
};

}
