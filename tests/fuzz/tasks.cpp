// Any bytes, as a bench of products and as what a user does to two tasks on it. Every step succeeds or is refused;
// verifying again changes nothing; and in the end all hardware and memory are back. KVMRX_DEBUG_OUTPUT=1 shows the
// steps.
#include "bench.h"
#include "digitalLines.h"
#include "kvaqxfu/channelNames.h"
#include "kvaqxfu/tTask.h"
#include "kvmiox/ai/aiAttributeHashes.h"
#include "kvmiox/ctr/counterAttributeHashes.h"
#include "kvmiox/talsa/ao/aoAttributeHashes.h"
#include "kvmiox/tmx5/cdio/attributeHashes.h"
#include "kvobxu/byteStreams.h"
#include "numbers/values.h"
#include "os/allocationScript.h"
#include "os/debugOutput.h"

#include <cmath>
#include <cstdio>
#include <limits>
#include <sstream>

using namespace nKVEXL200;
using nKVMRX100::tProductDescriptor;
using nKVVLU100::iValue;

namespace
{

using tLimits = std::numeric_limits<double>;

// clang-format off
constexpr double numbers[] = {
    0, 1, -1, 2, 3, 4, 5, 10, -10, 100, 120, 350, 1000, 2000, 25600, 1e5, 1e6, 12.8e6, 20e6, 80e6, 0.5, 2.5, 3.3, 0.02,
    1e-3, 1e-6, 1e-9, 65535, 65536, 0x7FFFFFFF, 0x80000000, 0xFFFFFFFF, 0x1p32, 0x1p63, 0x1.fffffffffffffp63,
    tLimits::denorm_min(), tLimits::min(), tLimits::max(), tLimits::lowest(), tLimits::infinity(), tLimits::quiet_NaN()};

constexpr const char16_t* texts[] = {
    u"", u"/", u"//", u"?", u"PFI0", u"/rack1/PFI0", u"/rack1/PFI1", u"/rack2/PFI0", u"/mod1/PFI0", u"/mod2/PFI3",
    u"OnboardClock", u"80MHzTimebase", u"20MHzTimebase", u"/rack1/100kHzTimebase", u"12.8MHzTimebase",
    u"/rack1/ai/SampleClock", u"/rack1/te0/StartTrigger", u"/mod1/ai/SampleClockTimebase", u"/mod1/SyncPulse",
    u"mod1/ai0", u"mod1/ai1", u"mod2/ai0", u"ai0", u"_aignd_vs_aignd", u"/rack1/Slot99/Timer", u"\"\\\xFFFF%s"};

constexpr const char16_t* lineTexts[] = {
    u"", u"mod1/port0", u"mod2/port0", u"mod1/port0/line0", u"mod1/port0/line1:3", u"mod2/port0/line7",
    u"mod1/port0/line31", u"mod1/line2", u"mod1/port1", u"port0", u"rack1/_port0", u"rack1/_port1/line9",
    u"rack1/_slot1/port0", u"/mod1/PFI0", u"/mod2/PFI1", u"/rack1/PFI0", u"OnboardClock", u"100kHzTimebase",
    u"ChangeDetectionEvent", u"/rack1/di/SampleClock", u"/rack1/do/StartTrigger", u"mod9/port0"};
// clang-format on

constexpr uint32_t accessories[] = {0x753E, 0x77B7, 0x7184, 0x7796, 0x7798, 0x779B, 0x7818, 0x77A0, 0x1234};

void expect(bool promise, const char* what)
{
    if (promise) return;
    std::fprintf(stderr, "broken promise: %s\n", what);
    std::abort();
}

void trace(const auto&... parts)
{
    std::ostringstream line;
    ((line << parts << ' '), ...) << '\n';
    outputDebugString(line.str().c_str());
}

template <class T> auto shown(const T& value)
{
    if constexpr (std::is_arithmetic_v<T>)
        return value;
    else if constexpr (std::is_convertible_v<T, tWideView>)
        return std::string(tWideView(value).begin(), tWideView(value).end());
    else
        return "...";
}

template <class Condition> std::vector<const tProductDescriptor*> productsThat(Condition isMeant)
{
    std::vector<const tProductDescriptor*> found;
    for (const tProductDescriptor& product : nKVMRX100::productDescriptors())
        if (!product.unsupported && isMeant(product)) found.push_back(&product);
    return found;
}

std::vector<uint32_t> attributesIn(std::initializer_list<nKVMEX100::tAttributeHash> lists)
{
    std::vector<uint32_t> ids;
    for (uint32_t id = 0; id < 0x4000; ++id)
        if (std::ranges::any_of(lists, [&](const auto& list) { return list.indexOf(id) != list.notServed; }))
            ids.push_back(id);
    return ids;
}

bool isAnalogOutput(tTask& task)
{
    return withDroppedStatus([&](tStatus2& dropped) {
        return !task.channels().empty() &&
               task.channels()[0]->expert->queryChannelAttributePtr(attributes::aoMaximum, dropped);
    });
}

int32_t typeOf(tTask& task)
{
    tStatus2 dropped;
    return task.getAttribute(onChannels(), attributes::channelType, dropped).convertTo<int32_t>(dropped);
}

// 0 for a task that isn't digital.
int32_t digitalTypeOf(tTask& task)
{
    using namespace values::channelType;
    const int32_t type = typeOf(task);
    return type == digitalInput || type == digitalOutput ? type : 0;
}

const std::vector<uint32_t>& attributesOf(tTask& task)
{
    using namespace nKVMEX100::hashes;
    using tOfLineChannels = nKVMEX100::tAttributeHashOf<
        channelType, physicalChannelName, dioChannelFlag, tristate, diFilterEnable, diFilterMinimumPulseWidth,
        doLinePeriod, doModuleValueEnable, doModuleValue, diTransferMechanism, diTransferCondition, diUsbRequestCount,
        diUsbRequestSize, doTransferMechanism, doTransferCondition, doUsbRequestCount, doUsbRequestSize,
        doUseOnlyOnboardMemory, diMemoryMapEnable, doMemoryMapEnable, syncUnlockBehavior, slotNumber, dioSPISettingsID,
        dioImmediatePrimitiveID, dioFifoSettingsID, serialModulePosition>;
    static const auto ofLines =
        attributesIn({tOfLineChannels(), tTMX5CDIODeviceExpertAttributeHash(),
                      tTMX5CDIOInputTimingExpertAttributeHash(), tTMX5CDIOOutputTimingExpertAttributeHash()});
    if (digitalTypeOf(task) != 0) return ofLines;
    static const auto ofCounters =
        attributesIn({tKMODCartridgeCIChannelExpertAttributeHash(), tKMODCartridgeCITimingExpertAttributeHash(),
                      tKMODChassisCIChannelExpertAttributeHash(), tKMODChassisCIDeviceExpertAttributeHash(),
                      tKMODChassisCITimingExpertAttributeHash(), tKMODEventCountingExpertAttributeHash(),
                      tKMODFrequencyMeasurementExpertAttributeHash(), tKMODDutyCycleMeasurementExpertAttributeHash(),
                      tKMODPulseWidthMeasurementExpertAttributeHash(), tKMODPositionMeasurementExpertAttributeHash(),
                      tKMODVelocityMeasurementExpertAttributeHash()});
    if (typeOf(task) == values::channelType::counterInput) return ofCounters;
    static const auto ofInputs =
        attributesIn({tAIWiringSubExpertAttributeHash(), tKMODCartridgeAIChannelExpertAttributeHash(),
                      tKMODCartridgeAIDeviceExpertAttributeHash(), tKMODCartridgeAITimingExpertAttributeHash(),
                      tKMODChassisAIChannelExpertAttributeHash(), tKMODChassisAIDeviceExpertAttributeHash(),
                      tKMODChassisAITimingExpertAttributeHash()});
    static const auto ofOutputs =
        attributesIn({tKMODCartridgeAOChannelExpertAttributeHash(), tKMODCartridgeAODeviceExpertAttributeHash(),
                      tKMODCartridgeAOTimingExpertAttributeHash(), tKMODChassisAOChannelExpertAttributeHash(),
                      tKMODChassisAODeviceExpertAttributeHash(), tKMODChassisAOTimingExpertAttributeHash()});
    return isAnalogOutput(task) ? ofOutputs : ofInputs;
}

class tScript
{
public:
    explicit tScript(std::span<const uint8_t> bytes) : _bytes(bytes) {}

    void assemble(nSimulation::tSimulation&);
    void play();

private:
    size_t below(size_t count);
    template <class List> auto oneOf(const List& list) { return list[below(std::size(list))]; }
    template <class T> T anyValue(const tAttribute<T>*);
    template <class T> bool setIfOfType(tTask&, const tAttributeScope&, iAttribute&, tStatus2&);
    tAttributeScope anyScope(tTask&);
    void addChannels(tTask&, tStatus2&);
    void addLines(tTask&, nSimulation::tDevice& module, tStatus2&);
    void addCounters(tTask&, nSimulation::tDevice& module, tStatus2&);
    void detectChanges(tTask&, tStatus2&);
    void writeLines(tTask&, size_t scans, double timeout, tStatus2&);
    void setAnything(tTask&, tStatus2&);
    void write(tTask&, size_t scans, double timeout, tStatus2&);
    void step(tTask&, tStatus2&);

    std::span<const uint8_t> _bytes;
    size_t _racks = 1;
    std::vector<nSimulation::tDevice*> _modules;
    tCaseInsensitiveWString _name;
    bool _hasLines = false;
    bool _hasCounters = false;
};

// 0 once the bytes have run out.
size_t tScript::below(size_t count)
{
    size_t number = 0;
    for (size_t reach = 1; reach < count && !_bytes.empty(); reach *= 256, _bytes = _bytes.subspan(1))
        number += reach * _bytes.front();
    return number % count;
}

void tScript::assemble(nSimulation::tSimulation& simulation)
{
    static const auto chassis = productsThat([](auto& product) { return product.aiCaps.chassis; });
    static const auto inputs = productsThat([](auto& product) { return product.aiCaps.module; });
    static const auto outputs = productsThat([](auto& product) { return product.aoCaps.module; });
    static const auto lines = productsThat([](auto& product) { return product.dioCaps.module; });
    static const auto counters =
        productsThat([](auto& product) { return product.counterCaps.module && !product.dioCaps.module; });
    static const auto modules = productsThat([](auto& product) { return product.moduleCaps; });
    static const auto cables = productsThat([](auto& product) { return product.productID == syncModuleProductID; });
    std::vector<const tProductDescriptor*> products;
    const size_t layout = below(256);
    const bool hasOutputs = layout >= 128;
    _hasLines = layout / 32 == 3;
    _hasCounters = layout >= 40 && layout < 64;
    _racks = layout % 8 == 7 ? 2 + layout / 8 % 2 : 1;
    for (size_t rack = 0; rack < _racks; ++rack)
    {
        products.push_back(oneOf(chassis));
        const size_t slots = products.back()->chassisCaps->moduleSlots;
        const size_t count = 1 + below(std::min<size_t>(slots, 4));
        const size_t empty = below(slots - count + 1);
        products.resize(products.size() + empty);
        if (_racks > 1 && empty > 0) products.back() = cables.front();
        for (size_t i = 0; i < count; ++i)
        {
            const size_t kind = below(16);
            products.push_back(oneOf(kind == 15                  ? modules
                                     : _hasLines && kind < 13    ? lines
                                     : _hasCounters && kind < 13 ? (kind < 9 ? counters : lines)
                                     : hasOutputs && kind < 12   ? outputs
                                                                 : inputs));
        }
    }
    tStatus2 status;
    assembleBench(simulation, products, status);
    expect(status.code() == 0, "every product can be installed");

    const bool admitIt = below(8) == 7;
    for (nSimulation::tDevice& device : simulation.devices())
    {
        trace(device.name, productOf(device)->productName.c_str(), "at", device.position,
              admitIt ? "says it is simulated" : "");
        device.saysItIsSimulated = admitIt;
        if (device.kind == nSimulation::tDeviceKind::module) _modules.push_back(&device);
        nSimulation::tModuleLines& pins = nSimulation::linesOf(device);
        for (uint32_t line = 0; line < pins.count(); line += 3)
            pins.pin(line).apply(nSimulation::squareWave(50 + line));
    }
    for (nSimulation::tDevice* module : _modules)
        if (const size_t connector = below(8); connector >= 6)
            addAccessory(simulation, *module, oneOf(accessories), static_cast<uint32_t>(connector - 6));
}

// Mostly one that the range lists, since few others get past it.
template <class T> T tScript::anyValue(const tAttribute<T>* attribute)
{
    if constexpr (std::is_arithmetic_v<T> || std::is_same_v<T, tCaseInsensitiveWString>)
    {
        if (attribute && attribute->range && attribute->range->kind() == tRangeKind::discrete && below(8) != 7)
            if (const auto allowed = static_cast<const tDiscreteRangeFlyweight<T>*>(attribute->flyweight)->allowed();
                !allowed.empty())
                return oneOf(allowed);
        if constexpr (std::is_arithmetic_v<T>)
            return withDroppedStatus([&](tStatus2& dropped) { return iValue(oneOf(numbers)).convertTo<T>(dropped); });
        else
            return _hasLines ? oneOf(lineTexts) : oneOf(texts);
    }
    else if constexpr (std::is_same_v<T, tSSTimeAbsolute>)
    {
        constexpr int64_t seconds[] = {0, 1, -1, 3'900'000'000, INT64_MAX, INT64_MIN};
        return {anyValue<uint64_t>(nullptr), oneOf(seconds)};
    }
    else
    {
        T list;
        for (size_t count = below(4); count > 0; --count) list.append(anyValue<typename T::value_type>(nullptr));
        return list;
    }
}

template <class T>
bool tScript::setIfOfType(tTask& task, const tAttributeScope& scope, iAttribute& attribute, tStatus2& status)
{
    const auto* typed = castTo<tAttribute<T>>(&attribute);
    if (!typed) return false;
    const T value = anyValue(typed);
    trace("set", shown(scope.names), attribute.getID(), shown(value));
    task.setAttribute(scope, attribute.getID(), value, status);
    return true;
}

tAttributeScope tScript::anyScope(tTask& task)
{
    const size_t kind = below(4);
    if (kind < 2 || task.channels().empty()) return anywhere;
    _name = kind == 2 ? oneOf(task.channels())->name
                      : nKVTAI100::numberedName(u"mod", static_cast<uint32_t>(1 + below(_modules.size())));
    return kind == 2 ? onChannels(_name) : onTiming(_name);
}

void tScript::setAnything(tTask& task, tStatus2& status)
{
    const tAttributeScope scope = anyScope(task);
    iAttribute* attribute = task.findAttribute(scope, oneOf(attributesOf(task)), status);
    if (!attribute) return;
    if (below(8) == 7) return static_cast<void>(getAttributeValue(*attribute, status));
    [&]<class... Types>(const std::variant<Types...>*) {
        expect((setIfOfType<Types>(task, scope, *attribute, status) || ...), "every attribute has a known type");
    }(static_cast<const iValue::tContent*>(nullptr));
}

void tScript::addChannels(tTask& task, tStatus2& status)
{
    nSimulation::tDevice& module = *oneOf(_modules);
    if (_hasCounters && productOf(module)->counterCaps.module) return addCounters(task, module, status);
    if (productOf(module)->dioCaps.module) return addLines(task, module, status);
    const nKVMRX100::tChannelCapsBlock* block = productOf(module)->channelCaps;
    const nKVMRX100::tModuleAOCaps* ao = productOf(module)->aoCaps.module;
    const nKVMRX100::tChannelList list = !block          ? nKVMRX100::tChannelList()
                                         : ao            ? block->analogOutput
                                         : below(8) == 7 ? block->internalInput
                                                         : block->analogInput;
    std::u16string names;
    for (size_t count = 1 + below(4); count > 0; --count)
        names += std::u16string(module.name.begin(), module.name.end()) + u"/" +
                 (list.empty() ? oneOf(texts) : oneOf(list).name) + u",";
    trace("add", shown(names));
    task.createChannels(names, {.name = below(8) == 7 ? oneOf(texts) : u""}, status);
    if (!ao) return;
    task.setAttribute(onChannels(names), attributes::aoMinimum, ao->outputLimits.low, status);
    task.setAttribute(onChannels(names), attributes::aoMaximum, ao->outputLimits.high, status);
}

// Mostly of the type that the task has.
void tScript::addLines(tTask& task, nSimulation::tDevice& module, tStatus2& status)
{
    constexpr int32_t types[] = {values::channelType::digitalInput, values::channelType::digitalOutput};
    const int32_t type = digitalTypeOf(task) != 0 && below(8) != 7 ? digitalTypeOf(task) : oneOf(types);
    const std::u16string device = std::u16string(module.name.begin(), module.name.end()) + u"/";
    std::u16string names = below(16) == 15 ? oneOf(lineTexts) : u"";
    for (size_t count = names.empty() ? 1 + below(3) : 0; count > 0; --count)
        names += device + oneOf(productOf(module)->channelCaps->digital).name + u",";
    trace("add", shown(names), type);
    task.createChannels(names, {.type = type, .asOneChannel = below(2) == 1}, status);
}

void tScript::addCounters(tTask& task, nSimulation::tDevice& module, tStatus2& status)
{
    using namespace values::usageTypeCI;
    constexpr int32_t usages[] = {countEdges,      frequency,      period,          dutyCycle,      pulseWidth,
                                  angularPosition, linearPosition, angularVelocity, linearVelocity, semiPeriod};
    const std::u16string name = std::u16string(module.name.begin(), module.name.end()) + u"/" +
                                oneOf(productOf(module)->channelCaps->counter).name;
    const int32_t usage = oneOf(usages);
    trace("add", shown(name), usage);
    task.createChannels(name, {.type = values::channelType::counterInput, .usage = usage}, status);
    for (const char* line : {"PFI0", "PFI1", "PFI4"}) terminalOf(module, line).apply(nSimulation::squareWave(70));
}

void tScript::detectChanges(tTask& task, tStatus2& status)
{
    task.setAttribute(onTiming(), attributes::sampleTimingType, values::sampleTimingType::changeDetection, status);
    for (const uint32_t id : {attributes::risingEdgeLines, attributes::fallingEdgeLines})
        task.setAttribute(onTiming(), id, tVector<tCaseInsensitiveWString>{oneOf(task.channels())->name}, status);
}

void tScript::writeLines(tTask& task, size_t scans, double timeout, tStatus2& status)
{
    std::vector<double> values(scans * task.channels().size());
    values.back() = oneOf(numbers);
    const size_t taken = task.write(values, timeout, status);
    if (status.isError()) return;
    expect(taken == scans, "a write is whole or says that it isn't");
    expect(values.back() >= 0 && values.back() < 0x1p53 && values.back() == std::floor(values.back()),
           "what lines can't show is refused");
    if (below(4) != 3) task.start(status);
}

void tScript::write(tTask& task, size_t scans, double timeout, tStatus2& status)
{
    std::vector<double> values(scans * task.channels().size());
    values.front() = oneOf(numbers);
    const size_t taken = task.write(values, timeout, status);
    if (status.isError()) return;
    expect(taken == scans, "a write is whole or says that it isn't");
    const auto limit = [&](uint32_t id) {
        return task.getAttribute(onChannels(), id, status).convertTo<double>(status);
    };
    expect(values.front() >= limit(attributes::aoMinimum) && values.front() <= limit(attributes::aoMaximum),
           "a value beyond the limits is refused");
    if (below(4) != 3) task.start(status);
}

// By their IDs: a record that is withdrawn and added again changes its place.
std::map<uint32_t, tVector<uint8_t>> recordsOf(const tTask& task)
{
    tStatus2 status;
    std::map<uint32_t, tVector<uint8_t>> streams;
    for (const nKVRTL100::tPrimitiveSpecification& record : task.records())
    {
        nKVOBX100::tByteWriter writer(streams[record.id]);
        record.settings->writeExternal(writer, status);
    }
    return streams;
}

void verifyTwice(tTask& task, tStatus2& status)
{
    task.verify(status);
    auto before = recordsOf(task);
    tStatus2 again;
    task.verify(again);
    trace("verified twice:", status.code(), again.code(), again.path(), again.line());
    expect(again.isError() == status.isError(), "a second verification comes to the same end");
    if (status.isError()) return;

    auto after = recordsOf(task);
    for (const nKVRTL100::tPrimitiveSpecification& record : task.records())
        if (const tVector<uint8_t>& was = before[record.id], &is = after[record.id]; was != is)
            trace(record.supervisorClassName.c_str(), "changed at byte",
                  std::ranges::mismatch(was, is).in1 - was.begin());
    expect(before == after, "a second verification changes no record");
}

void tScript::step(tTask& task, tStatus2& status)
{
    constexpr int32_t acquisitions[] = {values::acquisitionType::finite, values::acquisitionType::continuous,
                                        values::acquisitionType::hardwareTimedSinglePoint};
    constexpr double timeouts[] = {0.01, 0, 0.1};
    constexpr const char* names[] = {"add", "clock", "verify", "commit", "stop", "unreserve", "read or write"};
    const size_t kind = below(16);
    if (kind != 0 && kind < std::size(names)) trace(names[kind]);
    switch (kind)
    {
    case 0: return addChannels(task, status);
    case 1:
        if (const size_t choice = digitalTypeOf(task) != 0 ? below(4) : 0; choice == 2)
            return detectChanges(task, status);
        else if (choice == 3)
            return task.setAttribute(onTiming(), attributes::sampleTimingType, values::sampleTimingType::onDemand,
                                     status);
        task.setAttribute(onTiming(), attributes::sampleTimingType, values::sampleTimingType::sampleClock, status);
        task.setAttribute(onTiming(), attributes::acquisitionType, oneOf(acquisitions), status);
        return task.setAttribute(onTiming(), attributes::sampleClockRate, oneOf(numbers), status);
    case 2: return verifyTwice(task, status);
    case 3: return task.commit(status);
    case 4: return task.stop(status);
    case 5: return task.unreserve(status);
    case 6:
    {
        const size_t scans = 1 + below(8);
        if (isAnalogOutput(task)) return write(task, scans, oneOf(timeouts), status);
        if (digitalTypeOf(task) == values::channelType::digitalOutput && below(4) != 3)
            return writeLines(task, scans, oneOf(timeouts), status);
        std::vector<double> values(scans * task.channels().size());
        const size_t got = task.read(values, oneOf(timeouts), status);
        return expect(got == scans || status.isError(), "a read is whole or says that it isn't");
    }
    default: return setAnything(task, status);
    }
}

void tScript::play()
{
    constexpr size_t mostSteps = 60;
    tTask tasks[2];
    for (size_t i = 0; i < _racks * _racks; ++i)
        withDroppedStatus([&](tStatus2& dropped) { addChannels(tasks[0], dropped); });
    for (size_t steps = 0; !_bytes.empty() && steps < mostSteps; ++steps)
    {
        tStatus2 status;
        const bool isSecond = below(8) == 7;
        if (isSecond) trace("on the second task:");
        step(tasks[isSecond], status);
        if (status.code() != 0) trace("   ", status.code(), status.path(), status.line());
    }
    for (tTask& task : tasks)
    {
        withDroppedStatus([&](tStatus2& dropped) { verifyTwice(task, dropped); });
        withDroppedStatus([&](tStatus2& dropped) { task.start(dropped); });
    }
}

void run(std::span<const uint8_t> bytes)
{
    nSimulation::tSimulation simulation;
    tScript script(bytes);
    script.assemble(simulation);
    script.play();
    for (const std::string& leftover : simulation.leftovers()) expect(false, leftover.c_str());
}

}

void fuzzTasks(std::span<const uint8_t> bytes)
{
    // The library keeps a driver parameter once it has read it, so only a run that has been made before must be clean.
    for (const bool isRepeated : {false, true})
    {
        const int64_t blocksBefore = nAllocationScript::blocksInUse();
        run(bytes);
        if (nAllocationScript::blocksInUse() == blocksBefore) return;
        expect(!isRepeated, "all memory is given back");
    }
}
