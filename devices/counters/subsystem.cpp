// Plays the counter subsystem of a chassis, which puts the samples of its counter modules together into scans. Its
// record lists the modules' counters by the IDs of their primitives. When a module isn't set up to deliver, no scan is
// ever complete; the debug output says why.
#include "counters/tModuleCounter.h"
#include "engines/tInputSubsystem.h"
#include "kvmior/records/moduleRecords.h"
#include "kvmior/records/resourceNames.h"
#include "kvmiorlp/moduleCaps.h"
#include "numbers/controls.h"
#include "os/debugOutput.h"
#include "sim/resources.h"

#include <cstring>

using namespace nKVMRX100;
using namespace controls::supervisor;

namespace nSimulation
{
namespace
{

constexpr size_t sampleBytes = 8;

// A counter module in a task, as its records tell it: which counters it has to run, and the size of its part of a scan.
struct tCounterModule
{
    tDevice* device = nullptr;
    uint32_t position = 0;
    tCounterConfigurationList record{};
    uint32_t frameBytes = 0;
    // The blocks of the module's slot, its FIFO first.
    std::vector<const tSimulatedPrimitive*> blocks{};
    bool hasSubsystem = false;
};

// A module from its start on. Behind its counters it sends a status word, if its part of the scan has room for that.
class tRunningModule
{
public:
    tRunningModule(const tCounterModule& module, const tSimulatedTerminal& software)
        : _armStart(&terminalOf(*module.device, "ci/ArmStartTrigger")),
          _armingEdge(module.record.armStartRisingEdge ? tEdge::rising : tEdge::falling),
          _armsAtOnce(_armStart->isFedBy(software)),
          _sendsStatus(module.frameBytes > sampleBytes * module.record.counters.size())
    {
        for (const tCounterConfiguration& counter : module.record.counters)
            _counters.emplace_back(*module.device, counter,
                                   productOf(*module.device)->counterCaps.module->timebaseRate);
    }

    // Writes the samples of a tick, and answers the place behind them.
    uint8_t* sample(tTime tick, uint8_t* place)
    {
        const std::optional<tTime> armed =
            _armsAtOnce ? _started : _armStart->signal().nextEdge(_armingEdge, _started, tick);
        uint64_t status = 0;
        const auto put = [&](uint32_t word) {
            place = static_cast<uint8_t*>(std::memcpy(place, &word, sizeof word)) + sizeof word;
        };
        for (tModuleCounter& counter : _counters)
        {
            const tModuleCounter::tSample sample = counter.sample(armed, tick);
            put(sample.first);
            put(sample.second);
            if (sample.hasTimedOut && counter.record().reportsStatus)
                status |= uint64_t{0x1000} << 7 * (counter.record().index % 8);
        }
        if (!_sendsStatus) return place;
        put(static_cast<uint32_t>(status >> 32));
        put(static_cast<uint32_t>(status));
        return place;
    }

private:
    const tSimulatedTerminal* _armStart;
    tEdge _armingEdge;
    bool _armsAtOnce, _sendsStatus;
    tTime _started = now();
    std::vector<tModuleCounter> _counters;
};

// The subsystem itself. Modules name this supervisor for a record of their own too, which only claims them: that
// primitive does nothing.
class tCISubsystem : public tInputSubsystem
{
public:
    using tInputSubsystem::tInputSubsystem;

    void reserve(tStatus2& status) override
    {
        _isOfChassis = getSettings()->getClass(status).getName() != "nKVMRX100::tCISubsystemSettings";
        if (_isOfChassis) tInputSubsystem::reserve(status);
    }
    void configure(tStatus2& status) override
    {
        if (_isOfChassis) tInputSubsystem::configure(status);
    }

private:
    tSetup _readSetup(tStatus2& status) override
    {
        readRecord(*this, _record, status);
        return setupOf(_record);
    }
    void _readModules(tStatus2&) override;
    void _forgetModules() override { _modules.clear(); }
    tScans _startModules() override;
    const char* _whySilent(const tCounterModule&) const;

    bool _isOfChassis = false;
    tTalsaCISubsystemSettings _record;
    // In the order of their slots, which is that of their samples in a scan.
    std::vector<tCounterModule> _modules;
};

void tCISubsystem::_readModules(tStatus2& status)
{
    for (const uint32_t id : _record.data.frontEndOrCounterIDs)
    {
        tKMODCartridgeCICounterSettings counters;
        tDevice* device = readRecordOf(*_runtime, id, counters, status)
                              ? tSimulation::inUse()->findDevice(counters.module.resource.getGUID())
                              : nullptr;
        if (!device || device->parent != _chassis->guid || !productOf(*device)->counterCaps.module)
            report(status, statuses::unknownPrimitive);
        if (status.isError()) return;

        tCounterModule& module =
            _modules.emplace_back(tCounterModule{device, slotPlaceOf(*_chassis, *device).position});
        module.record = std::move(counters.configuration);
        const auto holder = [&](std::string_view block) {
            return holderOf(*_chassis, block, static_cast<int32_t>(module.position));
        };
        tKMODCartridgeFIFOSettings fifo;
        module.blocks = {readRecordOf(*_runtime, holder(resourceNames::cartridgeDataMemory), fifo, status)};
        module.frameBytes = fifo.frameBytes;
        for (const uint32_t block :
             {counters.module.miscID, counters.module.processorID, holder(resourceNames::cartridgeHSI)})
            module.blocks.push_back(castTo<tSimulatedPrimitive>(_runtime->getPrimitiveSupervisor(block, status)));
        module.hasSubsystem =
            _runtime->getPrimitiveSupervisor(holderOf(*device, resourceNames::inputSubsystem, 0), status) != nullptr;
    }
    std::ranges::sort(_modules, {}, &tCounterModule::position);
}

const char* tCISubsystem::_whySilent(const tCounterModule& module) const
{
    for (const tSimulatedPrimitive* block : module.blocks)
        if (!block || !block->hasAccepted(commit)) return "a block of its slot isn't committed";
    if (!module.blocks.front()->hasAccepted(prepareStart)) return "its FIFO isn't started";
    if (!module.hasSubsystem) return "its subsystem wasn't claimed";
    const size_t counters = module.record.counters.size();
    if (counters == 0 || !module.record.counters.back().isLast) return "its list of counters has no end";
    if (module.frameBytes != sampleBytes * counters && module.frameBytes != sampleBytes * (counters + 1))
        return "its frame isn't that of its counters";
    if (std::ranges::count(_record.subsystem.counters.counters, module.position, &tCounterConfiguration::index) !=
        std::ssize(module.record.counters))
        return "the chassis expects other counters of its slot";
    return terminalOf(*module.device, "ci/SampleClock").isFedBy(_engine->terminals().sampleClock)
               ? nullptr
               : "the sample clock doesn't reach it";
}

auto tCISubsystem::_startModules() -> tScans
{
    // The trigger that arms the counters can come in on one of the module's own lines. The module then sends it to the
    // chassis.
    constexpr uint32_t ownLines = 8;
    auto running = std::make_shared<std::vector<tRunningModule>>();
    uint32_t bytes = 0;
    for (const tCounterModule& module : _modules)
    {
        if (const char* reason = _whySilent(module))
        {
            outputDebugString((module.device->name + " is silent: " + reason + "\n").c_str());
            return {};
        }
        if (const uint32_t line = module.record.armStartTerminal; line < ownLines)
            _moduleSignals.push_back(terminalOf(*module.device, "ci/TriggerToBp")
                                         .connect(terminalOf(*module.device, "PFI" + std::to_string(line)), false));
        running->emplace_back(module, _engine->terminals().software);
        bytes += module.frameBytes;
    }
    const auto take = [running](tTime tick, std::span<uint8_t> scan) {
        uint8_t* place = scan.data();
        for (tRunningModule& module : *running) place = module.sample(tick, place);
    };
    return {take, bytes};
}

constexpr std::string_view usbName = "nKVMRX100::tTalsaCISubsystemSupervisor";
constexpr std::string_view twoSegmentName = "nKVMRX100::tTovinCISubsystemSupervisor";
constexpr std::string_view baseName = "nKVMRX100::tBaseCISubsystemSupervisor";

const tPrimitiveRegistration<tCISubsystem, usbName> usb;
const tPrimitiveRegistration<tCISubsystem, twoSegmentName> twoSegment;
const tPrimitiveRegistration<tCISubsystem, baseName> base;

}
}
