// How a channel of the timing chip turns its attributes into a counter's program, and its samples into values.
#include "kvaqxfu/tTaskChannels.h"
#include "kvtmx5ru/chipTimebases.h"
#include "kvtmx5ru/counterExperts.h"
#include "numbers/attributes.h"
#include "numbers/values.h"

#include <cmath>
#include <numbers>

using namespace nKVEXL200;
using namespace nKVTMX5R100;

namespace nKVTMX5X100
{
namespace
{

using namespace attributes;
using tText = tCaseInsensitiveWString;
namespace usageCI = values::usageTypeCI;
namespace usageCO = values::counterOutputUsageType;

constexpr int32_t unitOfScale = 10065;
constexpr int32_t radians = 10273;

// Computes the values of a channel by its tScale. A counter that has measured nothing has 0 for a sample, and the value
// is 0 then.
class tCounterScaler final : public nKVSCL100::iInputScaler
{
public:
    tCounterScaler(nKVEXS200::tScalerPtr samples, double factor, double offset, bool isReciprocal)
        : _samples(std::move(samples)), _factor(factor), _offset(offset), _isReciprocal(isReciprocal)
    {}

    double scale(const uint8_t* scan) override
    {
        const double sample = _samples->scale(scan);
        if (!_isReciprocal) return sample * _factor + _offset;
        return sample == 0 ? 0 : _factor / sample;
    }

private:
    nKVEXS200::tScalerPtr _samples;
    double _factor, _offset;
    bool _isReciprocal;
};

}

nKVEXS200::tScalerPtr tCounterChannelExpert::tScale::createScaler(const nKVSCL100::iScalerContext& context,
                                                                  tStatus2& status) const
{
    nKVEXS200::tScalerPtr raw = samples.createScaler(context, status);
    return raw ? takeNew(new tCounterScaler(std::move(raw), factor, offset, isReciprocal), status) : nullptr;
}

// Turns the attributes of one usage into the record, the routes and the scale.
class tCounterChannelExpert::tCompilation
{
public:
    tCompilation(tCounterChannelExpert& expert, tStatus2& itsStatus) : e(expert), status(itsStatus) {}

    void run();

    tCounterProgram program;

private:
    // The attributes of a frequency or a period, which are measured alike.
    struct tPeriodIDs
    {
        uint32_t terminal, edge, method, measurementTime, divisor, units;
    };

    // The current value of an attribute of the channel.
    template <class T> T value(uint32_t id) { return e._attributes.at<T>(id).currentValue; }
    // Leads a signal to a terminal of the counter. An edge ID of 0 takes the signal as it is.
    void leadIn(uint32_t sourceID, uint32_t edgeID, const char* terminal);
    // Leads a timebase to the counter, and answers its rate in hertz.
    double leadInTimebase(uint32_t sourceID, uint32_t rateID);
    // Whether the user wants ticks in place of a physical unit.
    bool wantsTicks(uint32_t unitsID);
    // Rounds to whole ticks. valueOutOfRange for fewer than the least, and for more than a counter has.
    uint32_t ticksOf(uint32_t id, double ticks, uint32_t least);
    void refuse(uint32_t id) { report(status, statuses::attributeNotSupported).attribute(reportItem::attributeID, id); }

    void countEdges();
    void decodeEncoder(bool isAngular);
    // Sets the counter to time something by a timebase. What it times is the function.
    void timeSpan(uint32_t function, uint32_t terminalID, uint32_t edgeID, uint32_t unitsID);
    void measurePeriod(const tPeriodIDs&, bool asFrequency);
    void makePulses(int32_t usage);

    tCounterChannelExpert& e;
    tStatus2& status;
    size_t _routesUsed = 0;
};

// Fills the program by the channel's usage, and refuses the timing that it can't have.
void tCounterChannelExpert::tCompilation::run()
{
    e._scale = {};
    e._scale.samples.streamID = e.getPrimitiveID();
    e._scale.samples.format = rawSampleFormat::unsigned32;
    switch (e._installedUsage)
    {
    case usageCI::countEdges: countEdges(); break;
    case usageCI::angularPosition: decodeEncoder(true); break;
    case usageCI::linearPosition: decodeEncoder(false); break;
    case usageCI::frequency:
        measurePeriod({frequencyTerminal, frequencyActiveEdge, frequencyMethod, frequencyMeasurementTime,
                       frequencyDivisor, frequencyUnits},
                      true);
        break;
    case usageCI::period:
        measurePeriod(
            {periodTerminal, periodActiveEdge, periodMethod, periodMeasurementTime, periodDivisor, periodUnits}, false);
        break;
    case usageCI::pulseWidth:
        timeSpan(counterFunction::timePulse, pulseWidthTerminal, pulseWidthActiveEdge, pulseWidthUnits);
        break;
    case usageCI::semiPeriod:
        timeSpan(counterFunction::timeHalfPeriods, semiPeriodTerminal, semiPeriodActiveEdge, semiPeriodUnits);
        break;
    case usageCI::twoEdgeSeparation:
        leadIn(twoEdgeSeparationFirstTerminal, twoEdgeSeparationFirstActiveEdge, counterTerminal::auxiliary);
        timeSpan(counterFunction::timeTwoEdges, twoEdgeSeparationSecondTerminal, twoEdgeSeparationSecondActiveEdge,
                 twoEdgeSeparationUnits);
        break;
    default: makePulses(e._installedUsage);
    }
    for (size_t i = _routesUsed; i < e._routes.size(); ++i) e._routes[i].release(status);

    const bool keepsCount =
        program.function == counterFunction::countEdges || program.function == counterFunction::decodeEncoder;
    if (program.timing.pace == (keepsCount ? counterPace::bySignal : counterPace::byClock) &&
        (keepsCount || !e.isInput()))
        refuse(sampleTimingType);
    if (program.timing.canPause && program.function != counterFunction::countEdges) refuse(pauseTriggerType);
    if (program.timing.waitsForStart && e.isInput()) refuse(startTriggerType);
}

void tCounterChannelExpert::tCompilation::leadIn(uint32_t sourceID, uint32_t edgeID, const char* terminal)
{
    const tText input = e.getTerminal(terminal, status);
    const bool inverted = edgeID != 0 && value<int32_t>(edgeID) == values::edge::falling;
    e._routes[_routesUsed++].leadIn(e._chip, e._attributes.at<tText>(sourceID), inverted, {&input, 1}, status);
}

double tCounterChannelExpert::tCompilation::leadInTimebase(uint32_t sourceID, uint32_t rateID)
{
    leadIn(sourceID, 0, counterTerminal::timebase);
    return settleTimebaseRate(e._attributes.at<tText>(sourceID), e._attributes.at<double>(rateID), status);
}

bool tCounterChannelExpert::tCompilation::wantsTicks(uint32_t unitsID)
{
    if (value<int32_t>(unitsID) == unitOfScale) refuse(unitsID);
    return value<int32_t>(unitsID) == values::timeUnits::ticks;
}

uint32_t tCounterChannelExpert::tCompilation::ticksOf(uint32_t id, double ticks, uint32_t least)
{
    const double whole = std::round(ticks);
    if (whole >= least && whole <= UINT32_MAX) return static_cast<uint32_t>(whole);
    report(status, statuses::valueOutOfRange).attributeWithValue(id, value<double>(id));
    return least;
}

void tCounterChannelExpert::tCompilation::countEdges()
{
    const int32_t direction = value<int32_t>(countDirection);
    program.direction = direction == values::countDirection::up     ? 1
                        : direction == values::countDirection::down ? -1
                                                                    : 0;
    program.initialCount = value<uint32_t>(initialCount);
    program.resets = value<uint32_t>(countResetEnable);
    program.resetCount = value<uint32_t>(countResetValue);

    leadIn(countInputTerminal, countInputActiveEdge, counterTerminal::counted);
    if (program.direction == 0) leadIn(countDirectionTerminal, 0, counterTerminal::auxiliary);
    if (program.resets) leadIn(countResetTerminal, countResetActiveEdge, counterTerminal::measured);
}

// A value is counts / countsPerPulse times the way between two pulses, plus the start position.
void tCounterChannelExpert::tCompilation::decodeEncoder(bool isAngular)
{
    using namespace values::encoderType;
    const int32_t type = value<int32_t>(positionEncoderType);
    program.function = counterFunction::decodeEncoder;
    program.countsPerPulse = type == x1 ? 1 : type == x2 ? 2 : type == x4 ? 4 : 0;
    leadIn(positionATerminal, 0, counterTerminal::counted);
    leadIn(positionBTerminal, 0, counterTerminal::auxiliary);

    e._scale.samples.format = rawSampleFormat::signed32;
    e._scale.offset = value<double>(isAngular ? initialAngle : initialPosition);
    if (wantsTicks(isAngular ? angleUnits : lengthUnits)) return;
    const double revolution = value<int32_t>(angleUnits) == radians ? 2 * std::numbers::pi : 360;
    const double perPulse =
        isAngular ? revolution / value<uint32_t>(positionPulsesPerRevolution) : value<double>(positionDistancePerPulse);
    e._scale.factor = perPulse / std::max(program.countsPerPulse, 1u);
}

void tCounterChannelExpert::tCompilation::timeSpan(uint32_t function, uint32_t terminalID, uint32_t edgeID,
                                                   uint32_t unitsID)
{
    program.function = function;
    leadIn(terminalID, edgeID, counterTerminal::measured);
    const double timebase = leadInTimebase(counterTimebaseSource, counterTimebaseRate);
    e._scale.factor = wantsTicks(unitsID) ? 1 : 1 / timebase;
}

// The counter times periods in ticks, or counts them within a gate. The scale turns either into seconds or hertz.
void tCounterChannelExpert::tCompilation::measurePeriod(const tPeriodIDs& ids, bool asFrequency)
{
    timeSpan(counterFunction::timePeriods, ids.terminal, ids.edge, ids.units);
    tScale& scale = e._scale;
    const int32_t method = value<int32_t>(ids.method);
    if (method == values::frequencyMethod::timesSeveralPeriods) program.periods = value<uint32_t>(ids.divisor);
    scale.factor /= program.periods;
    if (method == values::frequencyMethod::countsInGate)
    {
        program.function = counterFunction::countInGate;
        program.gateTicks =
            ticksOf(ids.measurementTime, value<double>(ids.measurementTime) * value<double>(counterTimebaseRate), 1);
        scale.factor *= program.gateTicks;
        scale.isReciprocal = true;
    }
    // In ticks, a frequency is told by its period.
    if (!asFrequency || wantsTicks(ids.units)) return;
    scale.factor = 1 / scale.factor;
    scale.isReciprocal = !scale.isReciprocal;
}

// Turns the pulses that the user has given by ticks, times or frequency into ticks. The attributes get what the whole
// ticks make of them.
void tCounterChannelExpert::tCompilation::makePulses(int32_t usage)
{
    // A level of the output lasts at least this long.
    constexpr uint32_t fewestTicks = 2;
    program.function = counterFunction::makePulses;
    program.idlesHigh = value<int32_t>(pulseOutputIdleLevel) == values::level::high;
    const double timebase = leadInTimebase(counterOutputTimebaseSource, counterOutputTimebaseRate);
    e._routes[_routesUsed++].leadOut(e._chip, e.getTerminal(counterTerminal::output, status),
                                     e._attributes.at<tText>(counterOutputTerminal), status);

    const auto fromSeconds = [&](uint32_t id, uint32_t least) {
        const uint32_t ticks = ticksOf(id, e._attributes.at<double>(id).userDesiredValue * timebase, least);
        e._attributes.at<double>(id).setValueIfChanged(ticks / timebase, status);
        return ticks;
    };
    if (usage == usageCO::pulseTicks)
    {
        program.delayTicks = value<uint32_t>(pulseOutputDelayTicks);
        program.highTicks = value<uint32_t>(pulseOutputHighTicks);
        program.lowTicks = value<uint32_t>(pulseOutputLowTicks);
    }
    else if (usage == usageCO::pulseTime)
    {
        program.delayTicks = fromSeconds(pulseOutputTimeDelay, 0);
        program.highTicks = fromSeconds(pulseOutputHighTime, fewestTicks);
        program.lowTicks = fromSeconds(pulseOutputLowTime, fewestTicks);
    }
    else
    {
        tAttribute<double>& frequency = e._attributes.at<double>(pulseOutputFrequency);
        tAttribute<double>& dutyCycle = e._attributes.at<double>(pulseOutputDutyCycle);
        const uint32_t period = ticksOf(pulseOutputFrequency, timebase / frequency.userDesiredValue, 2 * fewestTicks);
        program.delayTicks = fromSeconds(pulseOutputFrequencyDelay, 0);
        program.highTicks = std::clamp(ticksOf(pulseOutputDutyCycle, period * dutyCycle.userDesiredValue, 0),
                                       fewestTicks, period - fewestTicks);
        program.lowTicks = period - program.highTicks;
        frequency.setValueIfChanged(timebase / period, status);
        dutyCycle.setValueIfChanged(static_cast<double>(program.highTicks) / period, status);
    }
}

void tCounterChannelExpert::compile(const tCounterTiming& timing, tStatus2& status)
{
    if (status.isError()) return;
    installUsage(status);
    tCompilation compilation(*this, status);
    compilation.program.timing = timing;
    if (!status.isError()) compilation.run();

    tCounterSettings record;
    record.program = compilation.program;
    record.resource.assign(_chip.device, counterResourceName, static_cast<int32_t>(_counter), status);
    record.setRuntimePrimitiveID(getPrimitiveID(), status);

    if (_isAdded)
        _chip.task->updatePrimitiveSettings(record, _terminal.environment, 1, status);
    else
        _chip.task->addPrimitiveSettings(record, counterSupervisorClassName, _terminal.environment, status);
    _isAdded |= !status.isError();
    addChannelNameToStatusDescription(_name, status);
}

}
