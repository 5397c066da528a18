#include "kvmiox/talsa/ai/moduleClocks/tModuleSampleClock.h"

#include "kvkiwano/numbers.h"
#include "kvmiorlp/timingModes.h"
#include "kvmiox/talsa/ai/moduleClocks/deltaSigmaClocks.h"
#include "kvmiox/talsa/ai/moduleClocks/multiplexedClocks.h"
#include "kvmiox/talsa/ai/moduleClocks/tKMOD_SMIOCartridgeAISampleClockSubExpert.h"
#include "kvmiox/talsa/ai/tKMODCartridgeAIChannelExpert.h"
#include "kvmiox/talsa/input/inputModuleInterfaces.h"

using namespace nKVMRX100;

namespace nKVMEX100
{
namespace
{

tModuleSampleClock* newClockFor(tModuleTiming& module)
{
    if (module.caps().multiplexed) return new tKMOD_MIOCartridgeAISampleClockSubExpert(module);
    if (!module.timebase().deltaSigma) return new tKMOD_SMIOCartridgeAISampleClockSubExpert(module);
    if (module.timebase().singleReference) return new tKMOD_DSARefClockCartridgeAISampleClockSubExpert(module);
    return new tKMOD_DSACartridgeAISampleClockSubExpert(module);
}

}

iKMODCartridgeAITimingParent* tModuleTiming::chassis(tStatus2& status) const
{
    return castTo<iKMODCartridgeAITimingParent>(parent, status);
}

std::unique_ptr<tModuleSampleClock> tModuleSampleClock::create(tModuleTiming& module, tStatus2& status)
{
    if (status.isError()) return nullptr;
    std::unique_ptr<tModuleSampleClock> clock = takeNew(newClockFor(module), status);
    if (clock) clock->initialize(status);
    return clock;
}

void tModuleSampleClock::initialize(tStatus2& status)
{
    _module.attributes.addAttributes(listOf(&_activeEdge, &_highestRate, &_rate, &_timingType, &_source), status);
}

void tModuleSampleClock::setCollectors(tDeferredRoutingSettings& clock, tDeferredRoutingSettings&)
{
    _routes.setCollector(clock);
}

void tModuleSampleClock::addControlOperations(tStep step, tControlList& list, tStatus2& status) const
{
    _routes.addControlOperations(step, list, status);
}

void tModuleSampleClock::_qualifySource(tStatus2& status)
{
    const tExpertContext& context = *_module.context;
    _source.setValueIfChanged(fullTerminalName(context, context.device, _source.userDesiredValue, status), status);
}

void tModuleSampleClock::_setChannelOffset(tChannel& channel, double seconds, tStatus2& status)
{
    tDoubleAttribute* offset = typedAttribute<double>(channel, attributes::aiChannelOffset, status);
    if (offset && !offset->isSetByUser()) offset->set(attributeState::setByExpert, seconds, status);
}

uint32_t tModuleSampleClock::_ticksUntilConverted(tChannel& channel) const
{
    const auto index = static_cast<uint32_t>(channel.getTerminalSubExpert().getChannelCaps().index);
    return index < _module.caps().channelCount ? (index + 1) * _module.caps().channelTicks.value_or(0) : 0;
}

int32_t tADCTimingModes::desiredCode(tStatus2& status) const
{
    return _scanlist.getADCTimingModeCode(_modes, tAIScanlist::tValue::desired, status);
}

int32_t tADCTimingModes::currentCode(tStatus2& status) const
{
    return _scanlist.getADCTimingModeCode(_modes, tAIScanlist::tValue::current, status);
}

bool tADCTimingModes::isLeftOpen(tStatus2& status) const
{
    return !_scanlist.hasADCTimingMode(status) || desiredCode(status) == adcModeCode::automatic;
}

const tTimingMode* tADCTimingModes::find(int32_t code, tStatus2& status) const
{
    return findCapsEntryByID(entries(), code, status);
}

const tTimingMode* tADCTimingModes::fastest(tStatus2& status) const
{
    return findEntryWithSmallestDivisor(entries(), status);
}

const tTimingMode* tADCTimingModes::slowestWithin(uint32_t ticks, uint32_t leastTicks, tStatus2& status) const
{
    if (status.isError()) return nullptr;
    const tMode* fitting = withDroppedStatus(
        [&](tStatus2& noneFits) { return findEntryForDivisor(entries(), ticks, leastTicks, noneFits); });
    return fitting ? fitting : fastest(status);
}

void tADCTimingModes::select(const tMode* mode, tStatus2& status) const
{
    if (mode) _scanlist.setADCTimingMode(mode->mode, static_cast<uint32_t>(mode - entries().data()) + 1, status);
}

void tTriggeredConverterClock::initialize(tStatus2& status)
{
    tModuleSampleClock::initialize(status);
    _module.attributes.addAttribute(_singleConvert, status);
}

bool tTriggeredConverterClock::_isOnDemand() const
{
    return _timingType.userDesiredValue == values::sampleTimingType::onDemand;
}

bool tTriggeredConverterClock::_wantsSingleConvert() const
{
    if (_singleConvert.isSetByUser()) return _singleConvert.userDesiredValue != 0;
    return !_isOnDemand() && _module.caps().isSlow;
}

bool tTriggeredConverterClock::_runsAtOwnPace(tStatus2& status) const
{
    const iKMODCartridgeAITimingParent* chassis = _wantsSingleConvert() ? _module.chassis(status) : nullptr;
    return chassis && chassis->allowsSlowModules();
}

void tTriggeredConverterClock::_selectADCTimingMode(uint32_t ticks, tStatus2& status)
{
    iKMODCartridgeAITimingParent* chassis = _module.chassis(status);
    if (!chassis) return;
    const tADCTimingModes modes(_module);
    if (_isOnDemand() && modes.isLeftOpen(status))
        return modes.select(modes.find(adcModeCode::fastest, status), status);

    // A module that has to keep up with the sample clock takes the slowest mode that does, unless the user has named
    // one. On a controller, and beside one, every module has to keep up.
    const bool isNamed = _module.scanlist->hasADCTimingMode(status);
    const bool mustKeepUp = (_wantsSingleConvert() && !chassis->allowsSlowModules()) ||
                            _module.context->numbersEngines() || chassis->isAnyDeviceAController(status);
    const int32_t desired = modes.desiredCode(status);
    if (desired == adcModeCode::automatic || (!isNamed && mustKeepUp))
        modes.select(modes.slowestWithin(ticks, 1, status), status);
    else
        modes.select(modes.find(isNamed ? desired : _module.caps().timingModes->defaultMode, status), status);
}

void tTriggeredConverterClock::_warnOfRateAboveSingleConvert(const char* sourceFile, uint32_t line,
                                                             tStatus2& status) const
{
    if (tTolerantDouble{_rate.userDesiredValue} > _module.timebase().baseRate / _module.caps().singleConvertDivisor)
        report(status, statuses::rateAboveSingleConvertRate, sourceFile, line)
            .attributeWithValue(_rate.getID(), _rate.userDesiredValue)
            .item(reportItem::deviceGUID, _module.context->device);
}

}
