// A runtime of the library's own for one module. Whatever is done with a module outside a task, the same few blocks of
// its digital engine have to be there. This adds them, and takes them up and down.
#pragma once

#include "kvmior/records/moduleBlocks.h"
#include "kvmior/tModulePlace.h"
#include "kvmior/tPrivateRuntime.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "kvrte2u/tRouteSpecifier.h"

namespace nKVMRX100
{

// A task that finds the module taken meanwhile reports this to its user.
inline constexpr tInterfaceOwner calibrationAsOwner{ownerCode::calibration, u"KMOD Calibration"};

// It can only be made for a place that was found. When its construction has failed, nothing but the destructor may be
// used.
class tModuleRuntime : public tPrivateRuntime
{
public:
    tModuleRuntime(const tModulePlace&, tStatus2&);

    const tModulePlace& place() const { return _place; }
    const tModuleSupervisors& supervisors() const { return *_place.product->moduleCaps->supervisors; }
    // The module as the fillBlock functions take it.
    tSlottedModule module() const;
    // The product's name, for jobs that name themselves as the owner of the interface after it.
    tCaseInsensitiveWString productName() const;

    // Each of these adds one block, and the runtime takes them up in the order of adding. A record that differs with
    // the job comes filled in.
    void addBatch(tStatus2&);
    void addMisc(tKMODCartridgeMiscSettings&, tStatus2&);
    void addProcessor(const tModuleFirmware*, tStatus2&);
    // The processor gets the firmware for timed work in this chassis.
    void addProcessor(tStatus2&);
    void addInterface(tKMODCartridgeSPISettings&, tStatus2&);
    void addInterface(tKMODCartridgeHSISettings&, tStatus2&);
    void addSPI(const tInterfaceOwner&, tStatus2&);
    // This does nothing in a chassis without a watchdog.
    void addWatchdogManager(tStatus2&);
    // The source is a terminal of the chassis. The route has to end before the runtime.
    void addRoute(nKVRTE220::tRouteSpecifier&, tNarrowView source, const tGUID& device, tNarrowView destination,
                  tStatus2&);

    uint32_t batchID() const { return _batchID; }
    uint32_t miscID() const { return _miscID; }
    uint32_t processorID() const { return _processorID; }
    uint32_t interfaceID() const { return _interfaceID; }

    // Sends the same code to each block, in one batch.
    void sendBatch(uint32_t code, std::initializer_list<uint32_t> blocks, tStatus2&);
    // Takes up the interface, the misc block and the processor, in one batch.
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
