// Drives the outputs of a module outside any task, to where they put out nothing. A module names the class that knows
// its converters. Its operations are called in the order in which they stand here.
#pragma once

#include "kvmior/tModuleRuntime.h"
#include "kvobxu/tClass.h"

namespace nKVMRX100
{

class tKMODCartridgeBaseAORuntimeManager : public tObject
{
public:
    static inline tClassKey<tKMODCartridgeBaseAORuntimeManager> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    void configure(tNarrowView host, const tGUID& module, const tProductDescriptor&, tStatus2&);
    // These four are notSupported here. The constants begin at the address in the EEPROM's image.
    virtual void readCalibrationData(uint32_t address, std::span<const uint8_t> image, tStatus2&);
    virtual void startRuntime(tStatus2&);
    virtual void updateOutputs(tStatus2&);
    // Also under an error. It has to be configured anew afterwards.
    virtual void stopRuntime(tStatus2&);

protected:
    const tModuleAOCaps& _caps() const { return *_runtime->place().product->aoCaps.module; }
    const tOutputConstantsFormat& _constantsFormat() const;
    // Most significant byte first. One beyond the end is eepromUnreadable.
    uint32_t _constantAt(uint64_t address, size_t size, std::span<const uint8_t> image, tStatus2&) const;
    // False, with internalFault, before configure.
    bool _checkConfigured(tStatus2&) const;

    // Fills the new runtime.
    virtual void _addPrimitives(tStatus2&) {}
    // Those that every output module needs.
    void _addBlocks(bool usesSPI, tStatus2&);
    void _addConvertRoutes(tStatus2&);
    // To a terminal of the module's slot.
    void _addRoute(tNarrowView source, tNarrowView destination, tStatus2&);

    // Both do only what is still to do.
    void _bringUp(tStatus2&);
    void _connectRoutes(tStatus2&);
    // Undoes what startRuntime has sent to the primitives, if that succeeded. Each step has a status of its own.
    virtual void _uncommit(tStatus2&) {}
    // All the way down. A derived class calls it as it ends.
    void _stop(tStatus2&);

    std::optional<tModuleRuntime> _runtime;
    uint32_t _dataMemoryID = noRuntimePrimitiveID;
    bool _isCommitted = false;

private:
    void _addHSI(tStatus2&);

    std::array<std::optional<nKVRTE220::tRouteSpecifier>, 3> _routes;
    size_t _routeCount = 0;
    bool _isApplied = false;
    bool _routesAreConnected = false;
};

}
