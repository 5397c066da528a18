#include "kvmiox/talsa/ai/moduleClocks/tKMOD_SMIOCartridgeAISampleClockSubExpert.h"

#include "kvkiwano/numbers.h"
#include "kvmiox/talsa/ai/tKMODCartridgeAIChannelExpert.h"

using namespace nKVMRX100;

namespace nKVMEX100
{
namespace
{

constexpr const char* sourceFile = "source\\kvmiox\\talsa\\ai\\tKMOD_SMIOCartridgeAISampleClockSubExpert";

// What starts a conversion differs from one kind of module to another.
tRouteRow convertPulseRow(uint32_t sourceKind, tStatus2& status)
{
    tRouteRow row{.deferred = true, .destination = inSlot(u"ConvertPulse"), .polarity = alwaysInverted};
    switch (sourceKind)
    {
    case convertSourceKind::slotTimer: row.source = inSlot(u"Timer"); break;
    case convertSourceKind::software: row.source = onChassis(terminalNames::software); break;
    case convertSourceKind::sampleClock:
        row.source = valueOf(attributes::sampleClockSource);
        row.polarity = invertedUnlessFalling(attributes::sampleClockActiveEdge);
        break;
    default: report(status, statuses::internalFault, sourceFile, 237);
    }
    return row;
}

}

void tKMOD_SMIOCartridgeAISampleClockSubExpert::initialize(tStatus2& status)
{
    tTriggeredConverterClock::initialize(status);
    _module.attributes.addAttribute(_delay, status);
    const tRouteRow rows[] = {
        timerToInterrupt,
        timerTimebase,
        convertPulseRow(_module.caps().convertSource, status),
        {.deferred = true, .source = inSlot(u"ConvertPulse"), .destination = onDevice(terminalNames::aiSampleClock)},
        clockToTimer};
    _routes.initialize(*_module.context, rows, &_module.attributes, status);
}

void tKMOD_SMIOCartridgeAISampleClockSubExpert::coerce(tStatus2& status)
{
    if (status.isError()) return;
    const double timebase = _module.timebase().baseRate;
    const uint32_t added = addedTicks(status);
    if (_module.caps().timingModes)
    {
        const uint32_t period = floorToUInt32(timebase / _rate.userDesiredValue);
        _selectADCTimingMode(period - std::min(added, period), status);
    }

    // It stays unknown when the user has set the offsets of all channels.
    _scanMilliseconds = 0;
    const bool isUnpaced = _runsAtOwnPace(status);
    if (isUnpaced) planOwnPace(added, status);
    double highestRate = std::numeric_limits<double>::infinity();
    _module.scanlist->forEach(status, [&](tChannel& channel) {
        tDoubleAttribute* offset = typedAttribute<double>(channel, attributes::aiChannelOffset, status);
        if (offset && !offset->isSetByUser())
        {
            const tConversion conversion = isUnpaced ? tConversion() : planConversion(channel, added, status);
            highestRate = std::min(highestRate, conversion.highestRate);
            offset->set(attributeState::setByExpert, conversion.delay, status);
        }
        channel.setChannelClockValue(0, status);
    });
    sortChannelsByPhysicalChannel(status);

    _highestRate.setValueIfChanged(highestRate, status);
    _singleConvert.setValueIfChanged(_wantsSingleConvert(), status);
    _qualifySource(status);
    _delay.setValueIfChanged(std::ceil(timebase * _delay.userDesiredValue - defaultTolerance) / timebase, status);
}

// Answers the ticks that a scan takes longer because one of its temperatures needs a second conversion.
uint32_t tKMOD_SMIOCartridgeAISampleClockSubExpert::addedTicks(tStatus2& status) const
{
    const auto takesLonger = [&](const auto& channel) {
        const uint32_t measurement = channel->getMeasurementTypeIndex(status);
        return measurement == usagePosition::builtInSensor || measurement == 6 ||
               measurement == usagePosition::thermocouple;
    };
    return std::ranges::any_of(*_module.scanlist, takesLonger) ? _module.caps().temperatureTicks : 0;
}

tKMOD_SMIOCartridgeAISampleClockSubExpert::tConversion tKMOD_SMIOCartridgeAISampleClockSubExpert::planConversion(
    tChannel& channel, uint32_t added, tStatus2& status)
{
    const tModuleAICaps& caps = _module.caps();
    if (caps.channelTicks)
    {
        const uint32_t ticks = _ticksUntilConverted(channel);
        return ticks != 0 ? conversionOf(ticks) : tConversion();
    }
    if (caps.timingModes) return conversionInMode(added, status);
    const tConvertTicks& least = caps.leastConvertTicks;
    return conversionOf(_module.scanlist->size() == 1 ? least.oneChannel : least.severalChannels);
}

// Tells at which rate a module that runs at its own pace repeats its scans. Ticks are those of its timebase.
void tKMOD_SMIOCartridgeAISampleClockSubExpert::planOwnPace(uint32_t added, tStatus2& status)
{
    const tTimingMode* mode = tADCTimingModes(_module).current(status);
    if (!mode) return;
    const double timebase = _module.timebase().baseRate;
    const double ticks = static_cast<double>(mode->divisor) + added;
    _scanMilliseconds = ceilToUInt32(ticks / timebase * 1000);
    setCurrentValue<double>(_module.attributes, attributes::moduleScanRate, timebase / ticks, status);
    _warnOfRateAboveSingleConvert(sourceFile, 547, status);
}

// While the ADC timing mode is left open, a higher rate would only choose a faster mode. So the fastest one then limits
// the rate, and not the present one.
tKMOD_SMIOCartridgeAISampleClockSubExpert::tConversion tKMOD_SMIOCartridgeAISampleClockSubExpert::conversionInMode(
    uint32_t added, tStatus2& status)
{
    const tADCTimingModes modes(_module);
    const tTimingMode* current = modes.current(status);
    const tTimingMode* limiting = modes.isLeftOpen(status) ? modes.fastest(status) : current;
    if (status.isError()) return {};
    const double timebase = _module.timebase().baseRate;
    const double extra = added;
    _scanMilliseconds = ceilToUInt32((current->divisor + extra) / timebase * 1000);
    return {.delay = ((_isOnDemand() ? current : limiting)->conversionDelayTicks + extra) / timebase,
            .highestRate = timebase / (limiting->divisor + extra)};
}

// Answers the delay and highest rate of a module whose conversions always take these ticks. On demand, the chassis and
// its overhead limit the rate.
tKMOD_SMIOCartridgeAISampleClockSubExpert::tConversion tKMOD_SMIOCartridgeAISampleClockSubExpert::conversionOf(
    uint32_t ticks) const
{
    const double timebase = _module.timebase().baseRate;
    const double delay = ticks / timebase;
    if (!_isOnDemand()) return {delay, timebase / ticks};

    const tProductDescriptor& chassis = *_module.context->chassisProduct;
    const double overhead = chassis.chassisCaps->conversionOverhead;
    const double wholeTicks = std::ceil((overhead + delay) * timebase - defaultTolerance);
    const double chassisLimit =
        chassis.timebaseCaps->baseRate / chassis.aiCaps.chassis->leastConvertTicks.severalChannels;
    return {delay, std::min(chassisLimit,
                            1 / (wholeTicks / timebase - overhead + chassis.chassisCaps->firstConversionOffset))};
}

// The module sends its results in the order of its converters, whatever the order in which the user has listed the
// channels. They mostly come sorted, so inserting is quickest.
void tKMOD_SMIOCartridgeAISampleClockSubExpert::sortChannelsByPhysicalChannel(tStatus2& status)
{
    auto& channels = _module.scanlist->channels;
    tVector<int32_t> keys;
    keys.reserve(channels.size());
    for (const auto& channel : channels)
        keys.append(channel->getTerminalSubExpert().getScanlistChannelCodes(status).physicalChannel);
    if (!checkAllocation(keys, status)) return;
    for (size_t next = 1; next < keys.size(); ++next)
        for (size_t i = next; i > 0 && keys[i] < keys[i - 1]; --i)
        {
            std::swap(keys[i], keys[i - 1]);
            std::swap(channels[i], channels[i - 1]);
        }
}

// Answers by how much the slot's timer divides its 80 MHz for a module that paces itself, or 0 for any other.
uint32_t tKMOD_SMIOCartridgeAISampleClockSubExpert::timerDivisor(tStatus2& status)
{
    const tADCTimingModes modes(_module);
    const tTimingMode* mode = modes ? modes.current(status) : nullptr;
    if (mode && mode->timerDivisor) return *mode->timerDivisor;
    return _singleConvert.getValue(status) ? 40800000 : 0;
}

void tKMOD_SMIOCartridgeAISampleClockSubExpert::commit(tStatus2& status)
{
    const uint32_t delayTicks = floorToInteger(_module.timebase().baseRate * _delay.getValue(status) + 0.5);
    const uint32_t divisor = timerDivisor(status);
    _routes.compile(status);
    if (status.isError()) return;
    _module.record->convertDelayTicks = delayTicks;
    _module.record->convertDivisor = divisor;
    _module.record->ratePeriodMilliseconds = _scanMilliseconds;
}

}
