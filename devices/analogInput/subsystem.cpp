// Plays the analog-input subsystem of a chassis, which puts the samples of its modules together into scans. Its record
// lists the modules' front ends and timing controllers by their IDs, and the slots that take part in the stream. When a
// module isn't set up to convert, no scan is ever complete; the debug output says why.
#include "analogInput/tInputModule.h"
#include "engines/tInputSubsystem.h"
#include "kvmior/records/inputSubsystemRecords.h"
#include "os/debugOutput.h"

using namespace nKVMRX100;

namespace nSimulation
{
namespace
{

// Which module's samples stand where in a scan. Each segment's part of a scan starts on a word of four bytes.
struct tScanLayout
{
    void append(tModuleSampler sampler, bool startsSegment)
    {
        if (startsSegment) bytes = (bytes + 3) / 4 * 4;
        const size_t offset = std::exchange(bytes, bytes + sampler.bytes());
        modules.emplace_back(offset, std::move(sampler));
    }

    void operator()(tTime tick, std::span<uint8_t> scan) const
    {
        for (const auto& [offset, sampler] : modules) sampler.sample(tick, scan.subspan(offset, sampler.bytes()));
    }

    std::vector<std::pair<size_t, tModuleSampler>> modules;
    size_t bytes = 0;
};

class tAISubsystem : public tInputSubsystem
{
public:
    using tInputSubsystem::tInputSubsystem;

private:
    tSetup _readSetup(tStatus2& status) override
    {
        readRecord(*this, _record, status);
        return setupOf(_record);
    }
    void _readModules(tStatus2&) override;
    void _forgetModules() override { _modules.clear(); }
    tScans _startModules() override;
    // Answers what keeps a module from converting, or null.
    const char* _whySilent(const tInputModule&) const;
    std::optional<tScanLayout> _layOutScan();

    tTalsaAISubsystemSettings _record;
    // In the order of their slots, which is that of their samples in a scan.
    std::vector<tInputModule> _modules;
};

void tAISubsystem::_readModules(tStatus2& status)
{
    for (const uint32_t id : _record.data.frontEndOrCounterIDs) _modules.emplace_back(*_chassis, *_runtime, id, status);
    for (const uint32_t id : _record.data.moduleTimingControllerIDs)
    {
        tInputTimingControllerSettings timing;
        if (!readRecordOf(*_runtime, id, timing, status)) continue;
        for (tInputModule& module : _modules) module.takeTiming(timing);
    }
    std::ranges::sort(_modules, {}, [](const tInputModule& module) { return module.place().position; });
}

const char* tAISubsystem::_whySilent(const tInputModule& module) const
{
    const tTalsaAISubsystemSettings::tSubsystemRecord& subsystem = _record.subsystem;
    const tSlotPlace& place = module.place();
    const auto& stream =
        place.segment == subsystem.mode.segment ? subsystem.ownSegmentStream : subsystem.otherSegmentStream;
    if ((stream.slotMask >> place.withinSegment & 1) == 0) return "its slot isn't in the stream";
    return module.whySilent(_engine->terminals(), subsystem.control.widestSampleBytes);
}

std::optional<tScanLayout> tAISubsystem::_layOutScan()
{
    // All modules wait for the one that settles last, so that they convert together.
    uint32_t syncDelayTicks = 0;
    for (const tInputModule& module : _modules) syncDelayTicks = std::max(syncDelayTicks, module.syncDelayTicks());

    tScanLayout layout;
    uint32_t segment = 0;
    for (const tInputModule& module : _modules)
    {
        if (const char* reason = _whySilent(module))
        {
            outputDebugString((module.device().name + " is silent: " + reason + "\n").c_str());
            return {};
        }
        const bool startsSegment = module.place().segment != segment;
        segment = module.place().segment;
        layout.append(module.start(syncDelayTicks, _moduleSignals), startsSegment);
    }
    return layout;
}

auto tAISubsystem::_startModules() -> tScans
{
    const std::optional<tScanLayout> layout = _layOutScan();
    // A task can be paced by the timer of its module, in place of the chassis's engine. The engine then follows the
    // module's sample clock, and the module counts its samples itself.
    const bool usesTimer = _record.subsystem.timing.engine.usesTimerTimebase && !_modules.empty();
    const std::optional<tRunPlan> ofModules = usesTimer ? _modules.front().ownPlan() : std::nullopt;
    if (ofModules)
        _moduleSignals.push_back(_engine->terminals().sampleClock.connect(_modules.front().ownSampleClock(), false));
    return {layout ? tScanTaker(*layout) : nullptr, static_cast<uint32_t>(layout ? layout->bytes : 0), ofModules};
}

constexpr std::string_view usbName = "nKVMRX100::tTalsaAISubsystemSupervisor";
constexpr std::string_view twoSegmentName = "nKVMRX100::tTovinAISubsystemSupervisor";
constexpr std::string_view networkName = "nKVMRX100::tOrlenAISubsystemSupervisor";
constexpr std::string_view controllerName = "nKVMRX100::tBrimcoAISubsystemSupervisor";

const tPrimitiveRegistration<tAISubsystem, usbName> usb;
const tPrimitiveRegistration<tAISubsystem, twoSegmentName> twoSegment;
const tPrimitiveRegistration<tAISubsystem, networkName> network;
const tPrimitiveRegistration<tAISubsystem, controllerName> controller;

}
}
