#include "kvtmx5ru/counterExperts.h"

#include "kvaqxfu/tTaskChannels.h"
#include "kvrte2u/tTerminalUtilities.h"
#include "numbers/attributes.h"
#include "numbers/controls.h"
#include "numbers/values.h"

#include <cmath>
#include <cstdio>
#include <numbers>

using namespace nKVEXL200;
using namespace nKVTMX5R100;

namespace nKVTMX5X100
{

PLATFORM_CLASS_KEY(tCounterChannelExpert);

namespace
{

using namespace attributes;
using tText = tCaseInsensitiveWString;
namespace usageCI = values::usageTypeCI;
namespace usageCO = values::counterOutputUsageType;

constexpr tCounterNameTable::tNames forAll(const char* name)
{
    return {name, name, name, name, name, name, name, name};
}

// An output stays within the chip unless its user names a terminal.
constexpr tCounterNameTable defaultTerminals{.measured = forAll("PFI1"),
                                             .counted = forAll("PFI0"),
                                             .output = {"ctr0/Output", "ctr1/Output", "ctr2/Output", "ctr3/Output",
                                                        "ctr4/Output", "ctr5/Output", "ctr6/Output", "ctr7/Output"},
                                             .auxiliary = forAll("PFI2")};
constexpr const char* frequencyOutputs[] = {"ctr8/Output", "ctr9/Output"};

constexpr std::pair<tWideView, double> chipTimebases[] = {
    {u"/80MHzTimebase", 80e6}, {u"/20MHzTimebase", 20e6}, {u"/100kHzTimebase", 100e3}};

constexpr int32_t unitOfScale = 10065;
constexpr int32_t radians = 10273;

bool isOfEveryUsage(uint32_t id)
{
    return id == channelType || id == ciUsageType || id == coUsageType;
}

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

void* tCounterChannelExpert::___CPPKRLDynamicCast(const void* key)
{
    return castByKey<iChannelExpert, iInputProviderExpert>(this, key);
}

tCounterChannelExpert::~tCounterChannelExpert()
{
    if (getPrimitiveID() == noRuntimePrimitiveID) return;
    withDroppedStatus([&](tStatus2& dropped) { _chip.task->freeRuntimePrimitiveID(getPrimitiveID(), dropped); });
}

void tCounterChannelExpert::initialize(const tText& name, iTaskFacade& task, iChannelExpert*, tStatus2& status)
{
    _name = name;
    if (!checkAllocation(_name, status)) return;
    const uint32_t id = task.allocateRuntimePrimitiveID(status);
    if (status.isError()) return;
    _terminal = {nKVRTL100::tEnvironmentID::kernelMode(), sizeof(uint32_t), id, nKVEXS200::tStreamFlavor::input};
    addAttributes(status);

    if (isFrequencyOutput())
    {
        // It has no other timebase, and no choice of usage.
        const tFREQOUTChannelParameters parameters{frequencyOutputs[_counter - tCounterNameTable::counterCount]};
        _chip.counterValues->initializePulseOutputChannel(0, pulseSpecification::frequency, defaultTerminals,
                                                          _attributes, status);
        _chip.frequencyOutputValues->initializeChannelAttributes(&parameters, _attributes, status);
        _installedUsage = usageCO::pulseFrequency;
    }
    else
        _chip.counterValues->initializeChannelAttributes(nullptr, nullptr, *this, status);
    _isInitialized = !status.isError();
}

void tCounterChannelExpert::addAttributes(tStatus2& status)
{
    iTaskFacade& task = *_chip.task;
    _attributes.add<int32_t>(task,
                             {channelType,
                              ciUsageType,
                              coUsageType,
                              countDirection,
                              countInputActiveEdge,
                              countResetActiveEdge,
                              frequencyUnits,
                              frequencyActiveEdge,
                              frequencyMethod,
                              periodUnits,
                              periodActiveEdge,
                              periodMethod,
                              pulseWidthUnits,
                              pulseWidthActiveEdge,
                              semiPeriodUnits,
                              semiPeriodActiveEdge,
                              twoEdgeSeparationUnits,
                              twoEdgeSeparationFirstActiveEdge,
                              twoEdgeSeparationSecondActiveEdge,
                              positionEncoderType,
                              angleUnits,
                              lengthUnits,
                              pulseOutputIdleLevel,
                              pulseOutputFrequencyUnits},
                             status);
    _attributes.add<uint32_t>(task,
                              {initialCount, countResetEnable, countResetValue, frequencyDivisor, periodDivisor,
                               positionPulsesPerRevolution, pulseOutputDelayTicks, pulseOutputHighTicks,
                               pulseOutputLowTicks},
                              status);
    _attributes.add<double>(task,
                            {counterTimebaseRate, frequencyMeasurementTime, periodMeasurementTime, initialAngle,
                             initialPosition, positionDistancePerPulse, counterOutputTimebaseRate, pulseOutputFrequency,
                             pulseOutputDutyCycle, pulseOutputFrequencyDelay, pulseOutputHighTime, pulseOutputLowTime,
                             pulseOutputTimeDelay},
                            status);
    _attributes.add<tText>(task,
                           {counterTimebaseSource, countInputTerminal, countDirectionTerminal, countResetTerminal,
                            frequencyTerminal, periodTerminal, pulseWidthTerminal, semiPeriodTerminal,
                            twoEdgeSeparationFirstTerminal, twoEdgeSeparationSecondTerminal, positionATerminal,
                            positionBTerminal, positionIndexTerminal, counterOutputTimebaseSource,
                            counterOutputTerminal},
                           status);
}

bool tCounterChannelExpert::isInput()
{
    return _attributes.at<int32_t>(channelType).currentValue == values::channelType::counterInput;
}

int32_t tCounterChannelExpert::usage()
{
    return _attributes.at<int32_t>(isInput() ? ciUsageType : coUsageType).currentValue;
}

void tCounterChannelExpert::installUsage(tStatus2& status)
{
    const int32_t wanted = usage();
    if (status.isError() || wanted == _installedUsage) return;
    _installedUsage = 0;
    _attributes.forEach([](iAttribute& attribute) {
        if (!isOfEveryUsage(attribute.getID())) attribute.state = attributeState::untouched;
    });

    using tInitializer = iCounterRVIInitializer;
    const auto input = [&](auto install) {
        (*_chip.counterValues.*install)(_counter, defaultTerminals, _attributes, status);
    };
    const auto output = [&](uint32_t kind) {
        _chip.counterValues->initializePulseOutputChannel(_counter, kind, defaultTerminals, _attributes, status);
    };
    switch (wanted)
    {
    case usageCI::countEdges: input(&tInitializer::initializeCountEdgesChannel); break;
    case usageCI::frequency: input(&tInitializer::initializeFrequencyChannel); break;
    case usageCI::period: input(&tInitializer::initializePeriodChannel); break;
    case usageCI::pulseWidth: input(&tInitializer::initializePulseWidthChannel); break;
    case usageCI::semiPeriod: input(&tInitializer::initializeSemiPeriodChannel); break;
    case usageCI::twoEdgeSeparation: input(&tInitializer::initializeTwoEdgeSeparationChannel); break;
    case usageCI::angularPosition: input(&tInitializer::initializeAngularEncoderChannel); break;
    case usageCI::linearPosition: input(&tInitializer::initializeLinearEncoderChannel); break;
    case usageCO::pulseTicks: output(pulseSpecification::ticks); break;
    case usageCO::pulseTime: output(pulseSpecification::time); break;
    case usageCO::pulseFrequency: output(pulseSpecification::frequency); break;
    // The others give two values for each sample, which a task can't read.
    default: report(status, statuses::notSupported).attributeWithValue(ciUsageType, wanted);
    }
    if (!status.isError()) _installedUsage = wanted;
}

iAttribute* tCounterChannelExpert::queryChannelAttributePtr(uint32_t id, tStatus2& status)
{
    iAttribute* attribute = _attributes.getAttributePtr(id, status);
    if (!attribute || !_isInitialized) return attribute;
    if (!isOfEveryUsage(id)) installUsage(status);
    return status.isError() || attribute->state == attributeState::untouched ? nullptr : attribute;
}

tObject* tCounterChannelExpert::queryChannelExpertInterfaceChainToParent(const tClass& wanted, tStatus2& status)
{
    return !status.isError() && wanted == staticGetClass<iInputProviderExpert>() ? this : nullptr;
}

tObject* tCounterChannelExpert::queryChannelExpertInterfaceChainToChild(const tClass& wanted, tStatus2& status)
{
    tObject* own = queryChannelExpertInterfaceChainToParent(wanted, status);
    return own || !_child ? own : _child->queryChannelExpertInterfaceChainToChild(wanted, status);
}

void tCounterChannelExpert::exportChannelAttributes(iObjectWriter& out, tStatus2& status)
{
    _attributes.exportUserDesiredValues(out, status);
}

const nKVEXS200::iInputExpression* tCounterChannelExpert::getInputExpression(bool& changed, tStatus2& status)
{
    if (status.isError() || !_isAdded || !isInput()) return nullptr;
    changed = true;
    return &_scale;
}

tText tCounterChannelExpert::getTerminal(const char* name, tStatus2& status) const
{
    char local[32];
    std::snprintf(local, sizeof local, "ctr%u/%s", _counter, name);
    tText full;
    if (const auto terminals = nKVRTE220::tTerminalUtilitiesFactory::createTerminalUtilities(*_chip.task, status))
        terminals->makeTerminalName(_chip.device, local, full, status);
    return full;
}

// Turns the attributes of one usage into the record, the routes and the scale.
class tCounterChannelExpert::tCompilation
{
public:
    tCompilation(tCounterChannelExpert& expert, tStatus2& itsStatus) : e(expert), status(itsStatus) {}

    void run();

    tCounterProgram program;

private:
    struct tPeriodIDs
    {
        uint32_t terminal, edge, method, measurementTime, divisor, units;
    };

    template <class T> T value(uint32_t id) { return e._attributes.at<T>(id).currentValue; }
    // An edge ID of 0 takes the signal as it is.
    void leadIn(uint32_t sourceID, uint32_t edgeID, const char* terminal);
    double leadInTimebase(uint32_t sourceID, uint32_t rateID);
    bool wantsTicks(uint32_t unitsID);
    uint32_t ticksOf(uint32_t id, double ticks, uint32_t least);
    void refuse(uint32_t id) { report(status, statuses::attributeNotSupported).attribute(reportItem::attributeID, id); }

    void countEdges();
    void decodeEncoder(bool isAngular);
    void timeSpan(uint32_t function, uint32_t terminalID, uint32_t edgeID, uint32_t unitsID);
    void measurePeriod(const tPeriodIDs&, bool asFrequency);
    void makePulses(int32_t usage);

    tCounterChannelExpert& e;
    tStatus2& status;
    size_t _routesUsed = 0;
};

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

// Answers its rate, which the user has to tell unless the timebase is the chip's own.
double tCounterChannelExpert::tCompilation::leadInTimebase(uint32_t sourceID, uint32_t rateID)
{
    leadIn(sourceID, 0, counterTerminal::timebase);
    tAttribute<double>& rate = e._attributes.at<double>(rateID);
    const tText& source = e._attributes.at<tText>(sourceID).currentValue;
    const auto* own =
        std::ranges::find_if(chipTimebases, [&](const auto& each) { return source.endsWith(each.first); });
    const bool isOwn = own != std::end(chipTimebases);
    if (isOwn ? rate.isSetByUser() && rate.userDesiredValue != own->second
              : !rate.isSetByUser() || !(rate.userDesiredValue > 0))
        report(status, statuses::timebaseMismatch)
            .conflictingAttribute(sourceID, source)
            .conflictingAttribute(rateID, rate.userDesiredValue);
    rate.setValueIfChanged(isOwn ? own->second : rate.userDesiredValue, status);
    return status.isError() ? 1 : rate.currentValue;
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

void tCounterChannelExpert::tCompilation::makePulses(int32_t usage)
{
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

void tCounterChannelExpert::addCommitControlOperations(tOperations& list, tStatus2& status) const
{
    for (const tCounterRoute& route : _routes) route.addCommitControlOperations(list, status);
    if (_isAdded && !status.isError()) list.add({getPrimitiveID(), controls::supervisor::commit}, status);
}

void tCounterChannelExpert::addUncommitControlOperations(tOperations& list, tStatus2& status) const
{
    if (_isAdded && !status.isError()) list.add({getPrimitiveID(), controls::supervisor::uncommit}, status);
    for (size_t i = _routes.size(); i-- > 0;) _routes[i].addUncommitControlOperations(list, status);
}

}
