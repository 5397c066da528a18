// An analog-output module in a task, as its records have set it up. The catalogue tells only what the hardware is.
#pragma once

#include "analogOutputs.h"
#include "engines/outputController.h"
#include "simulatedProducts.h"

namespace nSimulation
{

class tOutputModule
{
public:
    // Its records are those of the primitives that hold its converters and the blocks of its slot.
    tOutputModule(tDevice& chassis, tDevice& module, nKVRTL100::iDriverProxyProvider&);

    tDevice& device() const { return *_device; }
    const tSlotPlace& place() const { return _place; }
    uint32_t sampleBytes() const { return _sampleBytes; }

    // Both are null when it will convert these channels. A clocked task sends their samples in that order.
    const char* whyDeafOnDemand(const std::vector<uint32_t>& channels, bool isUpdatedByController) const;
    const char* whyDeaf(const std::vector<uint32_t>& channels, const tOutputStart&) const;

    // A delta-sigma module makes the sample clock while the holds are kept, and goes idle after that.
    void start(std::vector<tTerminalHold>&) const;

private:
    void _readBlocks(nKVRTL100::iDriverProxyProvider&);
    void _readStream(nKVRTL100::iDriverProxyProvider&);
    const char* _whyNotSetUp(const std::vector<uint32_t>& channels, uint32_t routeMode) const;
    const char* _whyNotClocked(const tOutputStart&) const;
    bool _convertsOn(const tSimulatedTerminal& pulse) const;
    long double _timebaseRate() const;
    tSimulatedTerminal& _slotTerminal(const char* name) const;

    tDevice* _chassis;
    tDevice* _device;
    const nKVMRX100::tModuleAOCaps* _caps;
    tSlotPlace _place;

    std::vector<const tSimulatedPrimitive*> _blocks; // null for one that has no record
    std::map<uint32_t, uint32_t> _routeModes;        // by channel
    uint32_t _resolution = 0;
    bool _expectsStream = false;

    const tSimulatedPrimitive* _fifo = nullptr;
    uint32_t _sampleBytes = 0;
    uint32_t _frameBytes = 0;
    const tSimulatedPrimitive* _scanList = nullptr;
    std::vector<uint32_t> _scanOrder;
    const tSimulatedPrimitive* _deltaSigmaController = nullptr;
    nKVMRX100::tKMODCartridgeDSA_AOTimingControllerSettings::tTimingRecord _deltaSigma;
};

// Records know a converter by its slot's position and its channel.
constexpr uint32_t slotOfAddress(uint32_t address)
{
    return address >> 5;
}
constexpr uint32_t channelOfAddress(uint32_t address)
{
    return address % 32;
}

}
