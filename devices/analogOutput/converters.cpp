// How scans reach the converters of output modules: at the ticks of an engine, or as soon as they are written. A module
// that isn't set up for that keeps its codes; the debug output says why.
#include "analogOutput/tOutputModule.h"
#include "engines/tScanReader.h"
#include "kvmior/records/analogOutputRecords.h"
#include "kvmior/records/resourceNames.h"
#include "kvmiorlp/moduleCaps.h"
#include "numbers/controls.h"
#include "os/debugOutput.h"
#include "os/tUnscriptedAllocations.h"
#include "watchdog.h"

using namespace nKVMRX100;
using nKVRTL100::iDriverProxyProvider;
using nKVSCL100::iOutputStream;
using nKVSCL100::iOutputStreamPrimitiveSupervisor;

namespace nSimulation
{
namespace
{

// A module with those of its channels that a task has.
struct tModuleShare
{
    tOutputModule module;
    std::vector<uint32_t> channels{};
};

tDevice* outputModuleAt(tDevice& chassis, uint32_t position)
{
    for (tDevice& device : tSimulation::inUse()->devices())
        if (device.parent == chassis.guid && productOf(device) && productOf(device)->aoCaps.module &&
            slotPlaceOf(chassis, device).position == position)
            return &device;
    return nullptr;
}

// Finds the modules of a list of converter addresses, in the order of the scan. The answer is empty when an address is
// that of no module.
std::vector<tModuleShare> shareOut(std::span<const uint32_t> addresses, tDevice& chassis, iDriverProxyProvider& runtime)
{
    const nAllocationScript::tUnscriptedAllocations unscripted;
    std::vector<tModuleShare> shares;
    for (const uint32_t address : addresses)
    {
        tDevice* module = outputModuleAt(chassis, slotOfAddress(address));
        if (!module) return {};
        if (shares.empty() || &shares.back().module.device() != module) shares.push_back({{chassis, *module, runtime}});
        shares.back().channels.push_back(channelOfAddress(address));
    }
    return shares;
}

// Tells whether there is a reason why the module won't convert, and writes it to the debug output.
bool isDeaf(const tOutputModule& module, const char* reason)
{
    if (reason) outputDebugString((module.device().name + " is deaf: " + reason + "\n").c_str());
    return reason;
}

uint32_t sampleOf(std::span<const uint8_t> littleEndian)
{
    uint32_t sample = 0;
    for (size_t i = littleEndian.size(); i-- > 0;) sample = sample << 8 | littleEndian[i];
    return sample;
}

// Connects the converters of a clocked task: each follows its sample within the scan that is out. The controller's
// record lists the converters' addresses in the order of their samples.
void connectConverters(const tOutputStart& task)
{
    const auto& record = task.record.output;
    // In a stream from the host, each segment's part of a scan starts on a word of four bytes.
    const size_t alignment = record.usesBulkTransfer && !record.onboardMemoryOnly ? 4 : 1;
    size_t offset = 0;
    uint32_t segment = 0;
    for (const tModuleShare& share : shareOut(record.channelAddresses, task.chassis, task.runtime))
    {
        const tOutputModule& module = share.module;
        if (std::exchange(segment, module.place().segment) != module.place().segment)
            offset = (offset + alignment - 1) / alignment * alignment;
        const size_t bytes = module.sampleBytes();
        size_t place = std::exchange(offset, offset + bytes * share.channels.size());
        if (isDeaf(module, offset > task.run->scanBytes() ? "the scans end before its samples"
                                                          : module.whyDeaf(share.channels, task)))
            continue;

        module.start(task.whileRunning);
        for (const uint32_t channel : share.channels)
        {
            tAnalogOutput& output = analogOutputOf(module.device(), channel);
            output.follow([&output, run = task.run, place, bytes](tTime time) -> std::optional<int32_t> {
                const std::span<const uint8_t> scan = run->scanAt(time);
                if (scan.empty()) return {};
                return output.codeOf(sampleOf(scan.subspan(place, bytes)));
            });
            place += bytes;
        }
    }
}

// Plays the converters of one module, as far as they answer questions while a task runs. None of them ever has a fault.
class tModuleConverters : public tSimulatedPrimitive
{
public:
    static inline tClassKey<tModuleConverters> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tSimulatedPrimitive>(this, key); }

    using tSimulatedPrimitive::tSimulatedPrimitive;

private:
    tAnswer _answer(tSimulation& simulation, uint32_t code, const tBytes& in) override
    {
        using namespace controls::primitive;
        for (const uint32_t query : {readOutputStatus1, readOutputStatus2, readOutputStatus3, readOutputStatus4})
            if (code == query) return {bytesOf(uint32_t{0})};
        return tSimulatedPrimitive::_answer(simulation, code, in);
    }
};

// Plays the transfer of output without a clock, which puts out each scan as soon as it is written. Its record names the
// converters: those of a whole task, or those of one module that is brought to its start-up values.
class tImmediateTransfer : public tSimulatedPrimitive, public iOutputStreamPrimitiveSupervisor, public iOutputStream
{
public:
    static inline tClassKey<tImmediateTransfer> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<tSimulatedPrimitive, iOutputStreamPrimitiveSupervisor, iOutputStream>(this, key);
    }

    using tSimulatedPrimitive::tSimulatedPrimitive;

    void bind(iDriverProxyProvider& runtime, tStatus2&) override { _runtime = &runtime; }
    void configure(tStatus2&) override;
    void unconfigure(tStatus2& status) override
    {
        tSimulatedPrimitive::unconfigure(status);
        _shares.clear();
    }

    iOutputStream* getOutputStream(tStatus2& status) override { return status.isError() ? nullptr : this; }
    uint32_t write(uint32_t scans, uint32_t timeoutMs, std::span<const uint8_t> buffer, tStatus2&) override;
    uint32_t getRoomInScans(tStatus2& status) override { return status.isError() ? 0 : 1; }

private:
    static constexpr size_t sampleBytes = 2;
    // How long a scan takes to go out.
    static constexpr tTime scanTime = std::chrono::microseconds(10);

    bool _isReady() const;

    iDriverProxyProvider* _runtime = nullptr;
    bool _isUpdatedByController = false;
    const tSimulatedPrimitive* _converters = nullptr;
    std::vector<tModuleShare> _shares;
    size_t _scanBytes = 0;
    bool _isInTheirFormat = false;
};

void tImmediateTransfer::configure(tStatus2& status)
{
    tAOImmedTransferSettings record;
    readRecord(*this, record, status);
    if (status.isError() || !tSimulation::inUse()) return;
    _isUpdatedByController = record.usesTimingController != 0;
    const uint32_t id = record.transfer.dacID;
    const bool isOneModule = castTo<tModuleConverters>(_runtime->getPrimitiveSupervisor(id, status)) != nullptr;

    tMultiAO_DACSettings ofTask;
    tAORefactorDACSettings ofModule;
    if (!isOneModule) _converters = readRecordOf(*_runtime, id, ofTask, status);
    const auto* first = readRecordOf(*_runtime, ofTask.dacIDs.empty() ? id : ofTask.dacIDs[0], ofModule, status);
    std::vector<uint32_t> addresses(ofTask.addresses.begin(), ofTask.addresses.end());
    if (isOneModule)
    {
        _converters = first;
        for (const auto& channel : ofModule.channels) addresses.push_back(channel.address);
    }

    const auto guard = tSimulation::inUse()->lock();
    const tDevice* module =
        ofModule.channels.empty() ? nullptr : tSimulation::inUse()->findDevice(ofModule.channels[0].resource.getGUID());
    tDevice* chassis = module ? tSimulation::inUse()->findDevice(module->parent) : nullptr;
    if (chassis && !status.isError()) _shares = shareOut(addresses, *chassis, *_runtime);
    _scanBytes = addresses.size() * sampleBytes;
    // A module that is brought to its start-up values gets them in its own format. Tasks convert to that of the
    // chassis.
    _isInTheirFormat = std::ranges::all_of(_shares, [&](const tModuleShare& share) {
        constexpr uint32_t ofChassis = 2;
        return record.format == (isOneModule && record.usesTimingController
                                     ? productOf(share.module.device())->aoCaps.module->format
                                     : ofChassis);
    });
}

bool tImmediateTransfer::_isReady() const
{
    if (_shares.empty() || !_isInTheirFormat || !_converters || !_converters->hasAccepted(controls::supervisor::commit))
        return false;
    return std::ranges::none_of(_shares, [&](const tModuleShare& share) {
        return isDeaf(share.module, share.module.whyDeafOnDemand(share.channels, _isUpdatedByController));
    });
}

uint32_t tImmediateTransfer::write(uint32_t scans, uint32_t, std::span<const uint8_t> buffer, tStatus2& status)
{
    if (!tSimulation::inUse()) report(status, statuses::connectionLost50405);
    if (buffer.size() != scans * _scanBytes) report(status, statuses::internalFault);
    if (status.isError()) return 0;
    const auto guard = tSimulation::inUse()->lock();
    if (!_isReady()) return 0;

    while (!buffer.empty())
    {
        for (const tModuleShare& share : _shares)
            for (const uint32_t channel : share.channels)
            {
                sendSample(share.module.device(), channel, sampleOf(buffer.first(sampleBytes)));
                buffer = buffer.subspan(sampleBytes);
            }
        runOut(now() + scanTime);
    }
    return scans;
}

constexpr std::string_view convertersName = "nKVMRX100::tKMODCartridgeDACSupervisor";
constexpr std::string_view immediateName = "nKVMRX100::tAOImmedTransferSupervisor";

const tPrimitiveRegistration<tModuleConverters, convertersName> converters;
const tPrimitiveRegistration<tImmediateTransfer, immediateName> immediate;
const tOutputRegistration clocked{resourceNames::aoTiming, connectConverters};

}
}
