#include "analogOutput/tOutputModule.h"

#include "kvmior/records/analogOutputRecords.h"
#include "kvmior/records/moduleRecords.h"
#include "kvmior/records/resourceNames.h"
#include "kvmiorlp/moduleCaps.h"
#include "numbers/controls.h"
#include "oscillators.h"
#include "sim/resources.h"
#include "tConversions.h"

using namespace nKVMRX100;
using nKVRTL100::iDriverProxyProvider;

namespace nSimulation
{
namespace
{

constexpr int32_t outputStreamMode = 3;
constexpr uint32_t idleAtZero = 1;
constexpr uint32_t ownTimebase = 1;

// Answers null for a primitive that isn't there or has another kind of record.
const tSimulatedPrimitive* tryRecordOf(iDriverProxyProvider& runtime, uint32_t id, nKVRTL100::iPrimitiveSettings& copy)
{
    return withDroppedStatus([&](tStatus2& dropped) { return readRecordOf(runtime, id, copy, dropped); });
}

bool isCommitted(const tSimulatedPrimitive* primitive)
{
    return primitive && primitive->hasAccepted(controls::supervisor::commit);
}

}

tOutputModule::tOutputModule(tDevice& chassis, tDevice& module, iDriverProxyProvider& runtime)
    : _chassis(&chassis), _device(&module), _caps(productOf(module)->aoCaps.module),
      _place(slotPlaceOf(chassis, module))
{
    _readBlocks(runtime);
    _readStream(runtime);
}

void tOutputModule::_readBlocks(iDriverProxyProvider& runtime)
{
    using namespace resourceNames;
    uint32_t dacID = noRuntimePrimitiveID;
    for (uint32_t channel = 0; channel < _caps->channelCount && dacID == noRuntimePrimitiveID; ++channel)
        dacID = holderOf(*_device, aoDAC, static_cast<int32_t>(channel));
    tAORefactorDACSettings dac;
    _blocks = {tryRecordOf(runtime, dacID, dac)};
    for (const auto& channel : dac.channels)
        if (slotOfAddress(channel.address) == _place.position)
            _routeModes[channelOfAddress(channel.address)] = static_cast<uint32_t>(channel.timingMode);

    const auto holder = [&](std::string_view block) {
        return holderOf(*_chassis, block, static_cast<int32_t>(_place.position));
    };
    const auto addIfHolder = [&](uint32_t id, std::string_view block, auto record) {
        _blocks.push_back(id == holder(block) ? tryRecordOf(runtime, id, record) : nullptr);
        return record;
    };
    const auto misc = addIfHolder(dac.miscID, cartridgeMiscellaneous, tKMODCartridgeMiscSettings());
    addIfHolder(dac.processorID, cartridgeProcessor, tKMODCartridgeProcessorSettings());
    if (dac.usesSPI)
        addIfHolder(dac.spiID, cartridgeSPI, tKMODCartridgeSPISettings());
    else
        addIfHolder(holder(cartridgeHSI), cartridgeHSI, tKMODCartridgeHSISettings());
    _resolution = misc.resolutionBits;
    _expectsStream = misc.streamMode == outputStreamMode;
}

void tOutputModule::_readStream(iDriverProxyProvider& runtime)
{
    using namespace resourceNames;
    tKMODCartridgeFIFOSettings fifo;
    _fifo = tryRecordOf(runtime, holderOf(*_chassis, cartridgeDataMemory, static_cast<int32_t>(_place.position)), fifo);
    _sampleBytes = fifo.isOutput ? fifo.sampleBits / 8u : 0;
    _frameBytes = fifo.frameBytes;

    tKMODCartridgeAOScanlistSettings scanList;
    _scanList = tryRecordOf(runtime, holderOf(*_device, aoScanlist, 0), scanList);
    for (const uint32_t address : scanList.scanList) _scanOrder.push_back(channelOfAddress(address));
    if (!_caps->soundAndVibration) return;

    // A delta-sigma module converts all channels at once, and takes their samples by number.
    std::ranges::sort(_scanOrder);
    tKMODCartridgeDSA_AOTimingControllerSettings controller;
    _deltaSigmaController = tryRecordOf(runtime, holderOf(*_device, aoTiming, 0), controller);
    _deltaSigma = controller.timing;
}

tSimulatedTerminal& tOutputModule::_slotTerminal(const char* name) const
{
    return terminalOf(*_chassis, _place.name + "/" + name);
}

const char* tOutputModule::_whyNotSetUp(const std::vector<uint32_t>& channels, uint32_t routeMode) const
{
    if (!std::ranges::all_of(_blocks, isCommitted)) return "its converters or a block of its slot aren't committed";
    if (_resolution != _caps->resolution) return "it was told another resolution";
    for (const uint32_t channel : channels)
        if (const auto found = _routeModes.find(channel); found == _routeModes.end() || found->second != routeMode)
            return "a converter isn't set up for this kind of timing";
    return _expectsStream == (routeMode == outputRouteMode::streamed) ? nullptr : "it is in the wrong stream mode";
}

bool tOutputModule::_convertsOn(const tSimulatedTerminal& pulse) const
{
    return _slotTerminal("Convert").isFedBy(pulse);
}

const char* tOutputModule::whyDeafOnDemand(const std::vector<uint32_t>& channels, bool isUpdatedByController) const
{
    const uint32_t routeMode = isUpdatedByController ? outputRouteMode::actionBit : outputRouteMode::none;
    if (const char* reason = _whyNotSetUp(channels, routeMode)) return reason;
    const tSimulatedTerminal* update = _slotTerminal("ActionBitZero").source();
    if (isUpdatedByController && (!update || !isCommitted(_scanList))) return "it doesn't hear of the update";
    const bool converts =
        _convertsOn(terminalOf(*_chassis, "Software")) || (isUpdatedByController && _convertsOn(*update));
    return converts ? nullptr : "no pulse reaches its converters";
}

const char* tOutputModule::whyDeaf(const std::vector<uint32_t>& channels, const tOutputStart& task) const
{
    if (const char* reason = _whyNotSetUp(channels, outputRouteMode::streamed)) return reason;
    if (!isCommitted(_fifo) || !_fifo->hasAccepted(controls::supervisor::prepareStart)) return "its FIFO isn't started";
    if (!isCommitted(_scanList) || _scanOrder != channels) return "its scan list isn't that of the task";
    if (_sampleBytes * 8 < _resolution || _sampleBytes > sizeof(uint32_t) ||
        _frameBytes != channels.size() * _sampleBytes)
        return "its frame isn't that of its channels";
    return _whyNotClocked(task);
}

const char* tOutputModule::_whyNotClocked(const tOutputStart& task) const
{
    const tSimulatedTerminal& sampleClock = task.engine.sampleClock;
    // Single points are fetched when they are written; all others at the sample clock.
    const tSimulatedTerminal& fetch =
        task.record.output.singlePoint ? terminalOf(*_chassis, "OutputWriteTC") : sampleClock;
    if (!_slotTerminal("ActionBitZero").isFedBy(fetch)) return "nothing has it fetch its samples";
    if (!_caps->soundAndVibration) return _convertsOn(sampleClock) ? nullptr : "no pulse reaches its converters";

    if (!isCommitted(_deltaSigmaController)) return "it has no timing controller";
    if (!_slotTerminal("Interrupt").isFedBy(sampleClock)) return "the sample clock doesn't reach its slot";
    const tSimulatedTerminal& line = _slotTerminal("ConvertPulse");
    if (!line.source() || !terminalOf(*_device, "SyncPulse").isFedBy(line)) return "no sync pulse is routed to it";
    return _timebaseRate() > 0 && _deltaSigma.divisor != 0 ? nullptr : "its converters have no clock";
}

long double tOutputModule::_timebaseRate() const
{
    if (_deltaSigma.timebaseSource == ownTimebase)
        return productOf(*_device)->timebaseCaps->baseRate * (1 + clockErrorOf(*_device));
    const tSimulatedTerminal& timebase = terminalOf(*_device, "ao/SampleClockTimebase");
    return timebase.source() ? timebase.signal().frequencyAt(now()) : 0;
}

void tOutputModule::start(std::vector<tTerminalHold>& holds) const
{
    if (!_caps->soundAndVibration) return;
    const long double rate = _timebaseRate() / _deltaSigma.divisor / _caps->soundAndVibration->factor;
    const long double chassisRate = productOf(*_chassis)->timebaseCaps->baseRate;
    const auto clock = std::make_shared<tConversions>(terminalOf(*_device, "SyncPulse").signal(), rate,
                                                      timeOf(_deltaSigma.delayCount / chassisRate));
    holds.push_back(terminalOf(*_device, "ao/SampleClock").drive(clock));
    // When the task ends, this brings the outputs to zero that are to idle there. After a reset of the module, they may
    // be those of another task.
    holds.emplace_back(
        _device, [guid = _device->guid, timing = _deltaSigma, id = _deltaSigmaController->getID()](void*) {
            tDevice* module = tSimulation::inUse() ? tSimulation::inUse()->findDevice(guid) : nullptr;
            if (!module || holderOf(*module, resourceNames::aoTiming, 0) != id) return;
            const size_t known = std::min(timing.idleOutputCodes.size(), timing.zeroCodes.size());
            for (const uint32_t channel : timing.channelIndices)
                if (channel < known && timing.idleOutputCodes[channel] == idleAtZero)
                    analogOutputOf(*module, channel).put(static_cast<uint32_t>(timing.zeroCodes[channel]));
        });
}

}
