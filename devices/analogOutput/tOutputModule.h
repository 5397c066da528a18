// Plays an analog-output module in a task: whether it is set up to convert what it is sent, and on which clock.
//
// The records of the task's primitives tell that. Those of its converters have the kind of timing; those of the slot's
// blocks have the resolution and the size of a sample; the scan list has the order of the channels; and a delta-sigma
// module has a timing controller of its own. The catalogue only tells what the hardware is.
#pragma once

#include "analogOutputs.h"
#include "engines/outputController.h"
#include "simulatedProducts.h"

namespace nSimulation
{

// A module from the time its task is configured on.
class tOutputModule
{
public:
    // Finds the records by who holds the module's converters and the blocks of its slot.
    tOutputModule(tDevice& chassis, tDevice& module, nKVRTL100::iDriverProxyProvider&);

    tDevice& device() const { return *_device; }
    const tSlotPlace& place() const { return _place; }
    uint32_t sampleBytes() const { return _sampleBytes; }

    // Answers what keeps the module from converting these channels without a clock, or null.
    const char* whyDeafOnDemand(const std::vector<uint32_t>& channels, bool isUpdatedByController) const;
    // Answers what keeps the module from converting these channels in a clocked task, or null. Their samples come in
    // that order.
    const char* whyDeaf(const std::vector<uint32_t>& channels, const tOutputStart&) const;

    // Starts the converters. A delta-sigma module makes its sample clock while the holds are kept, and goes idle after
    // that.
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

    // The converters and the blocks of the module's slot. One without a record is null.
    std::vector<const tSimulatedPrimitive*> _blocks;
    // For which kind of timing each channel is set up.
    std::map<uint32_t, uint32_t> _routeModes;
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

// Records know a converter by an address, made of its slot's position and its channel. This answers the position.
constexpr uint32_t slotOfAddress(uint32_t address)
{
    return address >> 5;
}
// Answers the channel in the address of a converter.
constexpr uint32_t channelOfAddress(uint32_t address)
{
    return address % 32;
}

}
