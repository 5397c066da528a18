// Drives the outputs of a module outside any task, to where they put out nothing. Converters differ in how they are
// brought there, so each product names the class that knows its own. The public operations are called in the order in
// which they stand here.
#pragma once

#include "kvmior/tModuleRuntime.h"
#include "kvmiorlp/moduleCaps.h"
#include "kvobxu/tClass.h"

namespace nKVMRX100
{

class tKMODCartridgeBaseAORuntimeManager : public tObject
{
public:
    static inline tClassKey<tKMODCartridgeBaseAORuntimeManager> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Makes the runtime for a module.
    void configure(tNarrowView host, const tGUID& module, const tProductDescriptor&, tStatus2&);
    // This class only has the order of the operations: here these four are notSupported. The constants begin at the
    // address in the EEPROM's image.
    virtual void readCalibrationData(uint32_t address, std::span<const uint8_t> image, tStatus2&);
    virtual void startRuntime(tStatus2&);
    virtual void updateOutputs(tStatus2&);
    // This works under an error too. Afterwards the manager has to be configured anew.
    virtual void stopRuntime(tStatus2&);

protected:
    const tModuleAOCaps& _caps() const { return *_runtime->place().product->aoCaps.module; }
    const tOutputConstantsFormat& _constantsFormat() const;
    // Reads a number of `size` bytes, the most significant first. One beyond the end is eepromUnreadable.
    uint32_t _constantAt(uint64_t address, size_t size, std::span<const uint8_t> image, tStatus2&) const;
    // False, with internalFault, before configure.
    bool _checkConfigured(tStatus2&) const;

    // A derived class fills the new runtime here.
    virtual void _addPrimitives(tStatus2&) {}
    // Adds the blocks that every output module needs.
    void _addBlocks(bool usesSPI, tStatus2&);
    // Lets the software give the pulse at which the converters take their new values.
    void _addConvertRoutes(tStatus2&);
    // The destination is a terminal of the module's slot.
    void _addRoute(tNarrowView source, tNarrowView destination, tStatus2&);

    // These two do only what is still to do, because startRuntime may be called more than once.
    void _bringUp(tStatus2&);
    void _connectRoutes(tStatus2&);
    // Undoes what startRuntime has sent to the primitives, if that succeeded. Each step has a status of its own.
    virtual void _uncommit(tStatus2&) {}
    // Goes all the way down. A derived class calls it as it ends, while its own _uncommit is still there.
    void _stop(tStatus2&);

    std::optional<tModuleRuntime> _runtime;
    uint32_t _dataMemoryID = noRuntimePrimitiveID;
    bool _isCommitted = false;

private:
    void _addHSI(tStatus2&);

    std::array<std::optional<nKVRTE220::tRouteSpecifier>, 3> _routes; // No manager needs more routes.
    size_t _routeCount = 0;
    bool _isApplied = false;
    bool _routesAreConnected = false;
};

}
