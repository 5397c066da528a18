// The command "read". It makes a task of the options, feeds its channels, and shows what comes back beside what was fed
// in.
#include "analogSignals.h"
#include "attributeOptions.h"
#include "counterChannels.h"
#include "kvaqxfu/channelNames.h"
#include "kvaqxfu/tTask.h"
#include "lineChannels.h"
#include "numbers/attributes.h"
#include "numbers/values.h"
#include "tInputChannel.h"
#include "tSession.h"
#include "taskTerminals.h"
#include "texts.h"

#include <cmath>

using namespace nKVEXL200;
using namespace nSimulation;

namespace
{

// The most scans that are read at once.
constexpr uint64_t scansPerRead = 4096;
// How long a read may take beyond the duration of its scans, in simulated time.
constexpr double patienceSeconds = 60;
// How many steps the lines make in a second while no sample clock sets their pace.
constexpr double unclockedSteps = 1000;

// The range and the mean of some values.
struct tStatistics
{
    void add(double value)
    {
        lowest = std::min(lowest, value);
        highest = std::max(highest, value);
        sum += value;
        ++count;
    }

    std::string text() const
    {
        if (count == 1) return shown(sum, 7);
        return shown(lowest, 6) + " to " + shown(highest, 6) + ", mean " +
               shown(std::abs(sum) < 1e-9 * (highest - lowest) ? 0 : sum / static_cast<double>(count), 6);
    }

    // Counts and the values of wide ports are shown with all their digits.
    static std::string shown(double value, int digits)
    {
        return rounded(value, std::abs(value) < std::pow(10, digits) ? digits : 10);
    }

    double lowest = HUGE_VAL, highest = -HUGE_VAL, sum = 0;
    uint64_t count = 0;
};

// A channel of the task. It has exactly one of `input`, `lines` and `counter`.
struct tChannel
{
    std::string name;
    std::optional<tInputChannel> input{};
    std::optional<tLineChannel> lines{};
    std::optional<tCounterChannel> counter{};
    // Answers what the channel was fed at the moment of a sample. A counter has none.
    std::function<double(tTime)> fedAt{};
    tStatistics fed{}, measured{};
};

// Answers the first channels of two modules, or the first two of one.
std::string exampleChannels(tSimulation& simulation)
{
    std::vector<std::pair<size_t, std::string>> inputs;
    for (tDevice& device : simulation.devices())
        if (const auto* product = productOf(device); product && product->aiCaps.module)
            for (size_t i = 0; i < product->channelCaps->analogInput.size(); ++i)
                inputs.emplace_back(i, device.name + "/" + nameOf(product->channelCaps->analogInput[i]));
    if (inputs.empty()) throw tWrongArguments{"no module has analog inputs: give a command"};
    std::ranges::stable_sort(inputs, {}, &std::pair<size_t, std::string>::first);
    return inputs[0].second + (inputs.size() > 1 ? ", " + inputs[1].second : "");
}

// Answers the rate of the example: 10 kHz, or the next power of ten that the modules can do.
double exampleRate(tOptions options)
{
    constexpr double lowest = 1;
    for (options.rate = 10'000; *options.rate > lowest; *options.rate /= 10)
    {
        tTask task;
        tStatus2 refusal;
        task.createChannels(widened(options.channels), refusal);
        applySets(task, options, refusal);
        task.verify(refusal);
        if (refusal.code() != statuses::sampleClockRateTooHigh) break;
    }
    return *options.rate;
}

// One run of the command.
class tReading
{
public:
    tReading(tSession& session, const tOptions& options, tStatus2& status)
        : _session(session), _options(options), _status(status)
    {}

    std::string configure();
    std::string acquire();
    void printGets() { _session.print(linesOfGets(_task, _options, _status)); }
    void end() { _task.unreserve(_status); }

private:
    template <class T> T get(const tAttributeScope& scope, uint32_t id)
    {
        return _task.getAttribute(scope, id, _status).template convertTo<T>(_status);
    }
    std::pair<tDevice*, const nKVMRX100::tChannelCaps*> findInput(tWideView name);
    void addAnalogInputs(const std::string& names);
    void addCounters(const std::string& names);
    void makeTask();
    void verify();
    void feedSignals();
    void feedLines();
    void feedCounters();
    double stepRate() const { return _rate > 0 ? _rate : unclockedSteps; }
    void start();
    void skipTicksBeforeFirstScan();
    void feedLinesAhead(uint64_t done, uint64_t wanted);
    void readScans();
    void take(std::span<double> scan, double seconds, tTime sampled);
    void printColumnNames() const;
    std::string tabulate() const;

    tSession& _session;
    const tOptions& _options;
    tStatus2& _status;
    tTask _task;
    std::vector<tChannel> _channels;
    tLineFeed _lineFeed;
    bool _isOnDemand = false;
    // Without a sample clock the task is on demand, or its signal sets the pace. Then there are no ticks, and the rate
    // is 0.
    std::optional<tSampleTicks> _ticks;
    double _rate = 0;
    uint64_t _scans = 1;
    // How far the lines are fed while no clock tells how long that will do.
    uint64_t _fedSteps = 0;
};

void tReading::addAnalogInputs(const std::string& names)
{
    _task.createChannels(widened(names), _status);
    if (_status.isError()) return;
    for (const auto* channel : _task.channels().subspan(_channels.size()))
    {
        const auto [device, caps] = findInput(channel->name);
        _channels.push_back({narrowed(channel->name),
                             tInputChannel(_task, channel->name, *productOf(*device)->aiCaps.module, *caps, _status)});
        _channels.back().input->chooseUsageType();
    }
}

void tReading::addCounters(const std::string& names)
{
    _task.createChannels(widened(names), {.type = values::channelType::counterInput}, _status);
    if (_status.isError()) return;
    for (const auto* channel : _task.channels().subspan(_channels.size()))
        _channels.push_back({.name = narrowed(channel->name), .counter = tCounterChannel{channel->name}});
}

void tReading::makeTask()
{
    for (std::string names : splitAtCommas(_options.channels))
    {
        names.erase(0, names.find_first_not_of(' '));
        if (const std::optional<tLineChannel> lines = findLines(_session.simulation, names))
        {
            lines->addTo(_task, values::channelType::digitalInput, _status);
            _channels.push_back({.name = names, .lines = lines});
        }
        else if (namesCounters(names))
            addCounters(names);
        else
            addAnalogInputs(names);
    }
    applySets(_task, _options, _status);
    for (const tChannel& channel : _channels)
        if (channel.counter) channel.counter->chooseDefaults(_task, _status);
}

void tReading::verify()
{
    for (tChannel& channel : _channels)
        if (channel.input) channel.input->chooseExcitation();
    _task.verify(_status);
    for (tChannel& channel : _channels)
        if (channel.input) channel.input->learnRange();
}

std::string tReading::configure()
{
    makeTask();
    verify();

    std::string rows;
    const auto timingType = get<int32_t>(onTiming(), attributes::sampleTimingType);
    _isOnDemand = timingType == values::sampleTimingType::onDemand;
    if (_isOnDemand)
        rows += row("timing", "one scan, on demand");
    else
    {
        const auto* rate =
            castTo<tAttribute<double>>(_task.findAttribute(onTiming(), attributes::sampleClockRate, _status));
        if (timingType == values::sampleTimingType::sampleClock)
            _rate = get<double>(onTiming(), attributes::sampleClockRate);
        _scans = get<uint64_t>(onTiming(), attributes::samplesPerChannel);
        if (!_status.isError() && _rate > 0)
        {
            checkDuration(_scans, _rate);
            rows +=
                row("rate", "asked " + rounded(rate->userDesiredValue) + " Hz, coerced to " + rounded(_rate) + " Hz");
        }
        rows += row("samples per channel", std::to_string(_scans));
    }
    rows += rowsOfChoices(_task, _options, _status);
    for (tChannel& channel : _channels)
        rows += row(channel.name, channel.input     ? channel.input->describe()
                                  : channel.counter ? channel.counter->describe(_task, _status)
                                                    : "lines, from 0 to " + std::to_string(channel.lines->largest()));
    return rows;
}

std::pair<tDevice*, const nKVMRX100::tChannelCaps*> tReading::findInput(tWideView name)
{
    tCaseInsensitiveWString deviceName, input;
    tStatus2 parsing;
    nKVTAI100::parseNameToComponentsW(name, deviceName, input, parsing);
    tDevice* device = _session.simulation.findDevice("", deviceName.units());
    const nKVMRX100::tChannelCapsBlock channels =
        device && productOf(*device)->aiCaps.module ? *productOf(*device)->channelCaps : nKVMRX100::tChannelCapsBlock{};
    for (const nKVMRX100::tChannelList& list : {channels.analogInput, channels.internalInput})
        for (const nKVMRX100::tChannelCaps& channel : list)
            if (input == channel.name) return {device, &channel};
    throw tWrongArguments{'"' + narrowed(name) + "\" is not an analog input"};
}

// Answers the time of the latest conversion by that tick. The converters of some modules run freely, so it may be
// earlier.
tTime conversionBy(tTime tick, tDevice& module)
{
    const nKVMRX100::tTimebaseCaps* caps = productOf(module)->timebaseCaps;
    if (!caps || !caps->deltaSigma) return tick;
    const iDigitalSignal& conversions = terminalOf(module, "ai/SampleClock").signal();
    tTime span = std::chrono::microseconds(10);
    for (; span < std::chrono::seconds(1); span *= 10)
        if (const tEdges found = conversions.countEdges(tEdge::rising, tick - span, tick, countless); found.count != 0)
            return found.last;
    return tick;
}

// The signals begin with the first conversion, so that the times of the scans tell their phase. When a trigger looks at
// them before that, they begin then.
void tReading::feedSignals()
{
    std::map<tAnalogInput*, tAnalogSignal> signals;
    const auto start = std::make_shared<std::optional<double>>();
    const auto inputOf = [&](tWideView name) {
        const auto [device, input] = findInput(name);
        return &analogInputOf(*device, nameOf(*input));
    };
    for (const tSignalOption& option : _options.signals)
    {
        if (findLines(_session.simulation, option.channels) || namesCounters(option.channels)) continue;
        tStatus2 parsing;
        const auto names = nKVTAI100::parseColonSyntaxStringToVectorW(widened(option.channels), parsing);
        if (names.empty()) throw tWrongArguments{'"' + option.channels + "\" is not a channel"};
        for (const tCaseInsensitiveWString& name : names)
            signals[inputOf(name)] = sine(option.offset, option.amplitude, option.frequency);
    }
    double frequency = 0;
    for (tChannel& channel : _channels)
    {
        if (!channel.input) continue;
        frequency += _rate / 100;
        const tAnalogSignal unasked =
            sine(channel.input->at(0.6), channel.input->at(0.75) - channel.input->at(0.5), frequency);
        const tAnalogSignal& signal = signals.try_emplace(inputOf(widened(channel.name)), unasked).first->second;
        channel.fedAt = [=, module = findInput(widened(channel.name)).first](tTime tick) {
            return signal(start->has_value() ? secondsOf(conversionBy(tick, *module)) - **start : 0);
        };
    }
    for (const auto& entry : signals)
        entry.first->continueWith([start, signal = entry.second](double seconds) {
            if (!*start) *start = seconds;
            return signal(seconds - **start);
        });
}

// Lines that were given no signal count up from a pattern of alternating bits.
void tReading::feedLines()
{
    for (tChannel& channel : _channels)
    {
        if (!channel.lines || channel.lines->onlyPutsOut) continue;
        const tLineChannel& lines = *channel.lines;
        _lineFeed.add(lines, [&](double seconds) {
            return static_cast<double>((0x55555555 + std::llround(seconds * stepRate())) & lines.largest());
        });
        channel.fedAt = [&](tTime tick) { return _lineFeed.valueAt(lines, tick); };
    }
    for (const tSignalOption& option : _options.signals)
        if (const std::optional<tLineChannel> lines = findLines(_session.simulation, option.channels))
        {
            if (!lines->missing.empty()) throw tWrongArguments{'"' + lines->missing + "\" is not a line"};
            if (lines->onlyPutsOut) throw tWrongArguments{'"' + lines->name + "\" only puts out"};
            _lineFeed.add(*lines, sine(option.offset, option.amplitude, option.frequency));
        }
}

// The signal of a counter is a frequency, which may be given as the only number or in the place of a sine's frequency.
void tReading::feedCounters()
{
    constexpr double highestFrequency = 1e9;
    for (const tSignalOption& option : _options.signals)
    {
        if (!namesCounters(option.channels)) continue;
        const double frequency = option.frequency != 0 ? option.frequency : option.offset;
        if (!(frequency >= 0 && frequency <= highestFrequency))
            throw tWrongArguments{"the signal of a counter is a frequency from 0 to 1 GHz"};
        tStatus2 parsing;
        for (const auto& name : nKVTAI100::parseColonSyntaxStringToVectorW(widened(option.channels), parsing))
        {
            const auto found = std::ranges::find_if(
                _channels, [&](const tChannel& channel) { return channel.counter && channel.counter->name == name; });
            if (found == _channels.end())
                throw tWrongArguments{'"' + narrowed(name) + "\" is not a counter of the task"};
            found->counter->frequency = frequency;
            found->counter->isChosen = true;
        }
    }
    std::vector<tCounterChannel*> counters;
    for (tChannel& channel : _channels)
        if (channel.counter) counters.push_back(&*channel.counter);
    ::feedCounters(counters, _task, _session.simulation, _status);
}

// The lines change with the scans. That holds also when these begin later, because chassis that keep time agree on a
// moment ahead.
void tReading::start()
{
    if (_isOnDemand) return _task.start(_status);
    _task.commit(_status);
    if (_status.isError()) return;
    _lineFeed.begin(now(), 1 / stepRate());
    feedLinesAhead(0, std::min(scansPerRead, _scans));
    if (_rate == 0) return _task.start(_status);
    _ticks.emplace(_task, _session.simulation, _status);
    _task.start(_status);
    if (_status.isError()) return;

    const tTime halfAScan = timeOf(0.5 / _rate);
    const tEdges first = _ticks->count(now() + timeOf(patienceSeconds), 1);
    if (first.count != 0 && first.last - halfAScan > now()) _lineFeed.begin(first.last - halfAScan, 1 / _rate);
}

// Skips the ticks that came too early for the reference trigger, whose samples the task has dropped.
void tReading::skipTicksBeforeFirstScan()
{
    const iAttribute* trigger = withDroppedStatus(
        [&](tStatus2& dropped) { return _task.findAttribute(onTiming(), attributes::referenceTriggerType, dropped); });
    if (!_ticks || !trigger || get<int32_t>(onTiming(), attributes::referenceTriggerType) == values::triggerType::none)
        return;
    const uint64_t all = _ticks->count(never).count;
    if (all < countless) _ticks->skip(all - std::min(all, _scans));
}

std::string tReading::acquire()
{
    feedSignals();
    feedLines();
    start();
    feedCounters();
    // A counter has nothing to tell at the moment that it starts.
    if (_isOnDemand && !_status.isError() && _channels.front().counter) waitUntil(now() + std::chrono::seconds(1));
    if (_options.csv && !_status.isError()) printColumnNames();
    readScans();
    return tabulate();
}

void tReading::printColumnNames() const
{
    std::fputs("time", stdout);
    for (const tChannel& channel : _channels) std::printf(",%s", channel.name.c_str());
    std::fputs("\n", stdout);
}

// Feeds the lines for as long as it may take to read the next scans.
void tReading::feedLinesAhead(uint64_t done, uint64_t wanted)
{
    if (_rate > 0 || _isOnDemand) return _lineFeed.apply(done, wanted);
    constexpr auto stepsOfARead = static_cast<uint64_t>(patienceSeconds * unclockedSteps);
    const uint64_t step = _lineFeed.stepAt(now());
    if (step + stepsOfARead <= _fedSteps) return;
    // Twice as many, so that not every read has to do this.
    _lineFeed.apply(step, 2 * stepsOfARead);
    _fedSteps = step + 2 * stepsOfARead;
}

void tReading::readScans()
{
    const auto secondsFor = [&](uint64_t scans) { return _rate > 0 ? static_cast<double>(scans) / _rate : 0; };
    std::optional<tTime> first;
    std::vector<double> values;
    for (uint64_t done = 0; done < _scans && !_status.isError();)
    {
        // Without a clock nobody knows how long several scans take.
        const uint64_t wanted = _rate > 0 ? std::min(scansPerRead, _scans - done) : 1;
        values.resize(wanted * _channels.size());
        feedLinesAhead(done, wanted);
        const size_t scans = _task.read(values, secondsFor(wanted) + patienceSeconds, _status);
        if (done == 0 && scans != 0) skipTicksBeforeFirstScan();
        if (!first) first = now();
        for (size_t scan = 0; scan < scans; ++scan, ++done)
            take(std::span(values).subspan(scan * _channels.size(), _channels.size()),
                 _rate > 0 ? secondsFor(done) : secondsOf(now() - *first),
                 _ticks ? _ticks->next(now()).value_or(now()) : now());
    }
}

// Answers a row for each channel: what was fed in, and what came back.
std::string tReading::tabulate() const
{
    const auto fedInto = [](const tChannel& channel) -> std::string {
        if (channel.counter) return "square wave of " + rounded(channel.counter->frequency) + " Hz";
        return channel.fedAt ? channel.fed.text() : "nothing: it only puts out";
    };
    constexpr size_t columnWidth = 44;
    const auto columns = [=](std::string left, const std::string& right) {
        left.resize(std::max(left.size() + 1, columnWidth), ' ');
        return left + right;
    };
    std::string rows = row("", columns("fed in", "came back"));
    for (const tChannel& channel : _channels)
        rows += row(channel.name, columns(fedInto(channel), channel.measured.text()));
    return rows;
}

// Adds a scan to the statistics of its channels, and prints it for --csv.
void tReading::take(std::span<double> scan, double seconds, tTime sampled)
{
    for (size_t i = 0; i < scan.size(); ++i)
    {
        if (_channels[i].input) scan[i] = _channels[i].input->fromVolts(scan[i]);
        if (_channels[i].fedAt) _channels[i].fed.add(_channels[i].fedAt(sampled));
        _channels[i].measured.add(scan[i]);
    }
    if (!_options.csv) return;
    std::string line = inFull(seconds);
    for (const double value : scan) line += "," + inFull(value);
    std::puts(line.c_str());
}

}

void read(tSession& session, tOptions options, tStatus2& status)
{
    if (status.isError()) return;
    if (options.command == tOptions::example)
    {
        options.channels = exampleChannels(session.simulation);
        options.samples = options.samples.value_or(1000);
        if (!options.rate) options.rate = exampleRate(options);
    }
    tReading reading(session, options, status);
    session.setSubject("task on", options.channels);
    session.step("Verifying a task on " + options.channels, status, [&] { return reading.configure(); });
    session.step("Reading", status, [&] { return reading.acquire(); });
    reading.printGets();
    session.step("Stopping", status, [&] {
        reading.end();
        return "  done\n";
    });
}
