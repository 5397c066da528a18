// The records, routes and control operations of a digital module. A clocked task has a data path: through the module's
// own FIFO, or for output through a lane of the timing chip's.
#include "kvmiox/talsa/dio/tKMODCartridgeDIODeviceExpert.h"

#include "kvdgxu/iDigControlProviderExpert.h"
#include "kvkiwano/format.h"
#include "kvmiox/tmx5/cdio/tTMX5CDIOTimingExpert.h"

using namespace nKVMRX100;
using nKVDGX100::tPlacement;
using nKVEXL200::iTimingExpert;
using values::sampleTimingType::changeDetection, values::sampleTimingType::onDemand;

namespace nKVMEX100
{

void tKMODCartridgeDIODeviceExpert::_compile(tStatus2& status)
{
    if (!hasParent(status)) return;
    if (_channels.empty()) return withdraw(status);
    auto* timing = castTo<tTMX5CDIOTimingExpert>(_timingOfParent(status), status);
    if (!timing) return;
    const int32_t timingType = timing->timingType.getValue(status);
    if (timingType == changeDetection && isSerial())
        report(status, statuses::lineWithoutChangeDetection, sourceFile, 939);

    const bool isOutput = _channels.front()->isOutput(status);
    const tLineDirections lines = compileChannels(timingType == onDemand, status);
    const bool hasDataPath = needsDataPath(*timing, isOutput, status);
    if (hasDataPath) checkRate(*timing, isOutput, status);
    const auto sampleClock = hasDataPath ? sampleClockOf(*timing, isOutput, status) : tCaseInsensitiveWString();
    const bool waitsForHost = isOutput && timing->isSinglePoint();
    const tModuleClock clock{timing->timebaseRoutes(), sampleClock,
                             waitsForHost ? terminalNames::outputWriteTC : tWideView(sampleClock), isOutput};

    if (!hasDataPath)
        withdrawDataPath(status);
    else if (isOutput)
        compileOutputPath(clock, status);
    else
        compileInputPath(clock, status);
    _blocks.loadFirmware(hasDataPath, status);
    if (isSerial())
        _serial.compile(hasDataPath ? &clock : nullptr, status);
    else
        _directions.configure(lines, status);
    // The routes of the module's clock stand in records of the chassis's timing expert, which hands them over only now.
    if (hasDataPath) timing->commitDeferredRoutes(status);
    _blocks.commit(status);
    if (isSerial())
        _serial.collectOperations(hasDataPath, *_collector, status);
    else
        _directions.collectOperations(*_collector, status);
    commitFilter(status);
}

// A module that has lost its channels is free for other tasks.
void tKMODCartridgeDIODeviceExpert::withdraw(tStatus2& status)
{
    withdrawDataPath(status);
    _serial.release(status);
    _directions.configure({}, status);
    _filter.uncommit(status);
    _blocks.uncommit(status);
}

void tKMODCartridgeDIODeviceExpert::withdrawDataPath(tStatus2& status)
{
    withdrawFIFO(status);
    for (const auto& channel : _channels) channel->releaseLineRoutes(status);
}

void tKMODCartridgeDIODeviceExpert::withdrawFIFO(tStatus2& status)
{
    _clockRoutes.release(status);
    _blocks.fifo.uncommit(status);
}

tCaseInsensitiveWString tKMODCartridgeDIODeviceExpert::sampleClockOf(iTimingExpert& timing, bool isOutput,
                                                                     tStatus2& status) const
{
    const auto engine = valueOfAttribute<uint32_t>(timing, attributes::timingEngineInUse, status);
    const auto terminalOf = isOutput ? outputEngineTerminal : inputEngineTerminal;
    const tWideView terminal =
        terminalOf(tEngineSignal::sampleClock, _context.chassisCaps().engineScheme, engine, status);
    return fullTerminalName(_context, _context.chassis, terminal, status);
}

tLineDirections tKMODCartridgeDIODeviceExpert::compileChannels(bool isOnDemand, tStatus2& status)
{
    if (const auto* width = isSerial() ? optionalAttribute<uint32_t>(*_parent, attributes::portWidth, status) : nullptr)
        _forChannels.wordBits = width->currentValue;
    _forChannels.position = _position.currentValue;
    tLineDirections lines;
    for (const auto& channel : _channels) channel->compile(isOnDemand, lines, status);
    return lines;
}

// Changes that are detected without a buffer are read on demand, unless they are single points.
bool tKMODCartridgeDIODeviceExpert::needsDataPath(tTMX5CDIOTimingExpert& timing, bool isOutput, tStatus2& status)
{
    const int32_t type = timing.timingType.currentValue;
    if (type == changeDetection && !isOutput && !timing.isSinglePoint())
        return valueOfAttribute<uint64_t>(*_parent, attributes::inputBufferSize, status) != 0;
    return type == changeDetection || type == values::sampleTimingType::sampleClock;
}

void tKMODCartridgeDIODeviceExpert::checkRate(tTMX5CDIOTimingExpert& timing, bool isOutput, tStatus2& status) const
{
    if (timing.getRate() <= (isOutput ? caps().rates.output : caps().rates.input)) return;
    if (isOutput)
    {
        iTimingExpert& holder = timing;
        auto* allowsDefault = optionalAttribute<uint32_t>(holder, attributes::allowDefaultSampleClockRate, status);
        if (!allowsDefault) report(status, statuses::internalFault, sourceFile, 1543);
        if (!allowsDefault || (!timing.getChosenRate().isSet() && allowsDefault->getValue(status) != 0)) return;
    }
    report(status, statuses::rateAboveModuleLimit, sourceFile, isOutput ? 1554 : 1536);
}

void tKMODCartridgeDIODeviceExpert::compileInputPath(const tModuleClock& clock, tStatus2& status)
{
    commitFIFO(false, isSerial() ? 32 : 8, status);
    if (isSerial()) return;
    routeClock(parallelClockRoutes::convert, clock.sampleClock, clock, status);
    routeClock(parallelClockRoutes::actionBitZero, clock.sampleClock, clock, status);
}

void tKMODCartridgeDIODeviceExpert::compileOutputPath(const tModuleClock& clock, tStatus2& status)
{
    nKVEXL200::iChannelExpert& first = *_channels.front();
    const bool staysOnBoard = valueOfAttribute<uint32_t>(first, attributes::doUseOnlyOnboardMemory, status) != 0;
    // The lines take their levels from a lane of the timing chip's FIFO, or from the chassis's FIFO for modules.
    char16_t fifo[32] = u"TalsaDigitalFifo";
    if (staysOnBoard || (!_context.numbersEngines() && !isSerial()))
    {
        withdrawFIFO(status);
        nKVKIWANO_1_0::formatWide(fifo, "TMX5DigitalFifoLane%u", _context.slotNumber() - 1);
    }
    else
    {
        commitFIFO(true, isSerial() ? _forChannels.wordBits : 8, status);
        if (isSerial()) return;
        routeClock(parallelClockRoutes::update, clock.sampleClock, clock, status);
        routeClock(parallelClockRoutes::actionBitOne, clock.valueIsReady, clock, status);
    }
    const tCaseInsensitiveWString source = fullTerminalName(_context, _context.chassis, +fifo, status);
    for (const auto& channel : _channels) channel->routeLines(source, *_collector, status);
}

void tKMODCartridgeDIODeviceExpert::commitFIFO(bool isOutput, uint32_t bits, tStatus2& status)
{
    using namespace controls::supervisor;
    tKMODCartridgeFIFOSettings& fifo = _blocks.fifo.settings;
    fifo.isOutput = isOutput;
    fifo.interfaceKind = isSerial() ? fifoInterface::serial : fifoInterface::parallel;
    fifo.sampleBits = static_cast<uint8_t>(bits);
    fifo.frameBytes = static_cast<uint16_t>(bits / 8);
    fifo.runtimeData.batchID = isOutput ? noRuntimePrimitiveID : _blocks.batch.getSettingsID();

    const uint32_t id = _blocks.fifo.getSettingsID();
    _collector->addCommit({id, controls::supervisor::commit}, tPlacement::front, status);
    _collector->addStart({id, prepareStart}, tPlacement::end, status);
    _collector->addStop({id, finishStop}, tPlacement::end, status);
    _fifoID.set(attributeState::setByExpert, id, status);
    _blocks.fifo.commit(status);
}

void tKMODCartridgeDIODeviceExpert::routeClock(size_t route, tWideView source, const tModuleClock& clock,
                                               tStatus2& status)
{
    _clockRoutes[route].setCollector(clock.routes);
    _clockRoutes[route].setSource(source, status);
    _clockRoutes[route].compile(status);
}

void tKMODCartridgeDIODeviceExpert::commitFilter(tStatus2& status)
{
    if (_filterTicks == 0) return _filter.uncommit(status);
    _filter.settings.filterCount = _filterTicks / 2 - 1;
    _collector->addCommit({_filter.getSettingsID(), controls::supervisor::commit}, tPlacement::front, status);
    _collector->addUncommit({_filter.getSettingsID(), controls::supervisor::uncommit}, tPlacement::end, status);
    _filter.commit(status);
}

}
