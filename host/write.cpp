// The command "write". It puts out one value on each channel, and shows what the simulated outputs make of them.
#include "analogOutputs.h"
#include "attributeOptions.h"
#include "kvaqxfu/channelNames.h"
#include "kvmiorlp/moduleCaps.h"
#include "lineChannels.h"
#include "numbers/attributes.h"
#include "numbers/values.h"
#include "tSession.h"
#include "taskTerminals.h"
#include "texts.h"

using namespace nKVEXL200;
using namespace nSimulation;

namespace
{

// How long a task may take beyond the duration of its samples, in simulated time.
constexpr double patienceSeconds = 60;

class tWriting
{
public:
    tWriting(tSession& session, const tOptions& options, tStatus2& status)
        : _session(session), _options(options), _status(status)
    {}

    std::string configure();
    std::string putOut();
    void printGets() { _session.print(linesOfGets(_task, _options, _status)); }
    void end() { _task.unreserve(_status); }

private:
    struct tChannel
    {
        std::string name;
        double value;
        const char* unit;
        std::function<double()> shown;
    };

    void addAnalogOutput(tWideView name, double value);
    void addLines(const tLineChannel&, double value);
    template <class T> T ofTiming(uint32_t id)
    {
        return _task.getAttribute(onTiming(), id, _status).template convertTo<T>(_status);
    }
    void runToTheEnd();

    tSession& _session;
    const tOptions& _options;
    tStatus2& _status;
    tTask _task;
    std::vector<tChannel> _channels;
    bool _isOnDemand = false;
    // 0 also for a clock from outside whose rate nobody has told.
    double _rate = 0;
};

// Allows the channel all that its module can put out.
void tWriting::addAnalogOutput(tWideView name, double value)
{
    tCaseInsensitiveWString deviceName, output;
    nKVTAI100::parseNameToComponentsW(name, deviceName, output, _status);
    tDevice* device = _session.simulation.findDevice("", deviceName.units());
    const nKVMRX100::tModuleAOCaps* ao = device ? productOf(*device)->aoCaps.module : nullptr;
    if (!ao) throw tWrongArguments{'"' + narrowed(name) + "\" is not an analog output"};

    _task.setAttribute(onChannels(name), attributes::aoMinimum, ao->outputLimits.low, _status);
    _task.setAttribute(onChannels(name), attributes::aoMaximum, ao->outputLimits.high, _status);
    const tAnalogOutput* converter = &analogOutputOf(*device, narrowed(output));
    _channels.push_back(
        {narrowed(name), value, ao->currentOutput ? " A" : " V", [=] { return converter->valueAt(now()); }});
}

void tWriting::addLines(const tLineChannel& lines, double value)
{
    lines.addTo(_task, values::channelType::digitalOutput, _status);
    _channels.push_back({lines.name, value, "", [=] { return lines.valueOf(lines.module->levelsAt()); }});
}

std::string tWriting::configure()
{
    for (const tWriteOption& write : _options.writes)
    {
        if (const std::optional<tLineChannel> lines = findLines(_session.simulation, write.channels))
            addLines(*lines, write.value);
        else
            _task.createChannels(widened(write.channels), _status);
        if (_status.isError()) return {};
        for (const auto* channel : _task.channels().subspan(_channels.size()))
            addAnalogOutput(channel->name, write.value);
    }
    applySets(_task, _options, _status);
    _task.verify(_status);

    std::string rows;
    _isOnDemand = ofTiming<int32_t>(attributes::sampleTimingType) == values::sampleTimingType::onDemand;
    if (_isOnDemand)
        rows = row("timing", "one scan, on demand");
    else
    {
        _rate = ofTiming<double>(attributes::sampleClockRate);
        const std::string asked = _options.rate ? "asked " + rounded(*_options.rate) + " Hz, coerced to " : "";
        rows = row("rate", asked + rounded(_rate) + " Hz");
    }
    rows += rowsOfChoices(_task, _options, _status);
    for (const tChannel& channel : _channels)
        rows += row(channel.name, "asked " + rounded(channel.value) + channel.unit);
    return rows;
}

// Waits until the last sample is out, or the first one of a task that has no last.
void tWriting::runToTheEnd()
{
    const bool isFinite = ofTiming<int32_t>(attributes::acquisitionType) == values::acquisitionType::finite;
    const uint64_t samples = isFinite ? ofTiming<uint64_t>(attributes::samplesPerChannel) : 1;
    if (_rate > 0) checkDuration(samples, _rate);
    _task.commit(_status);
    const tSampleTicks ticks(_task, _session.simulation, _status);
    _task.start(_status);
    if (_status.isError()) return;

    const double timeout = (_rate > 0 ? static_cast<double>(samples) / _rate : 0) + patienceSeconds;
    const tTime deadline = now() + timeOf(timeout);
    const tEdges gone = ticks.count(deadline, samples);
    waitUntil(gone.count == samples ? gone.last : deadline);
    if (gone.count < samples)
        report(_status, statuses::sampleMissing)
            .item(reportItem::requestedValue, samples)
            .item(reportItem::sampleCount, gone.count)
            .item(reportItem::timeout, timeout);
}

std::string tWriting::putOut()
{
    std::vector<double> scan;
    for (const tChannel& channel : _channels) scan.push_back(channel.value);
    _task.write(scan, patienceSeconds, _status);
    if (!_isOnDemand) runToTheEnd();

    std::string lines;
    for (const tChannel& channel : _channels) lines += channel.name + " = " + inFull(channel.shown()) + "\n";
    return lines;
}

}

void write(tSession& session, const tOptions& options, tStatus2& status)
{
    if (status.isError()) return;
    tWriting writing(session, options, status);
    session.setSubject("task on", options.channels);
    session.step("Verifying a task on " + options.channels, status, [&] { return writing.configure(); });
    session.step("Writing", status, [&] { return writing.putOut(); });
    writing.printGets();
    session.step("Stopping", status, [&] {
        writing.end();
        return "  done\n";
    });
}
