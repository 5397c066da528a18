// A runtime of the library's own for one module. Whatever is done with a module outside a task, the same few blocks of
// its digital engine have to be there: this adds them, and takes them up and down.
#pragma once

#include "kvmior/records/moduleBlocks.h"
#include "kvmior/tModulePlace.h"
#include "kvmior/tPrivateRuntime.h"
#include "kvrte2u/tRouteSpecifier.h"

namespace nKVMRX100
{

inline constexpr tInterfaceOwner calibrationAsOwner{ownerCode::calibration, u"KMOD Calibration"};

// Only for a place that was found. Nothing but the destructor may be used when the construction has failed.
class tModuleRuntime : public tPrivateRuntime
{
public:
    tModuleRuntime(const tModulePlace&, tStatus2&);

    const tModulePlace& place() const { return _place; }
    const tModuleSupervisors& supervisors() const { return *_place.product->moduleCaps->supervisors; }
    // For fillBlock.
    tSlottedModule module() const;
    // For the name of an owner.
    tCaseInsensitiveWString productName() const;

    // They go up in the order of adding. Records that differ with the job come filled in.
    void addBatch(tStatus2&);
    void addMisc(tKMODCartridgeMiscSettings&, tStatus2&);
    void addProcessor(const tModuleFirmware*, tStatus2&);
    // With the firmware for timed work in this chassis.
    void addProcessor(tStatus2&);
    void addInterface(tKMODCartridgeSPISettings&, tStatus2&);
    void addInterface(tKMODCartridgeHSISettings&, tStatus2&);
    void addSPI(const tInterfaceOwner&, tStatus2&);
    // Nothing in a chassis without a watchdog.
    void addWatchdogManager(tStatus2&);
    // From a terminal of the chassis. The route has to end before the runtime.
    void addRoute(nKVRTE220::tRouteSpecifier&, tNarrowView source, const tGUID& device, tNarrowView destination,
                  tStatus2&);

    uint32_t batchID() const { return _batchID; }
    uint32_t miscID() const { return _miscID; }
    uint32_t processorID() const { return _processorID; }
    uint32_t interfaceID() const { return _interfaceID; }

    // The same code to each, in one batch.
    void sendBatch(uint32_t code, std::initializer_list<uint32_t> blocks, tStatus2&);
    void commitBlocks(tStatus2&);
    void uncommitBlocks(tStatus2&);

private:
    const tModulePlace _place;
    uint32_t _batchID = noRuntimePrimitiveID;
    uint32_t _miscID = noRuntimePrimitiveID;
    uint32_t _processorID = noRuntimePrimitiveID;
    uint32_t _interfaceID = noRuntimePrimitiveID;
};

}
