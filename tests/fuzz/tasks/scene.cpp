/*
 * Spends the bytes of a fuzz input on a simulated bench, on faults in it, and on the values and
 * names that later steps ask for. The constructor takes its bytes first, for the products and then
 * for their signals; what is left steers the steps. A choice that is added, dropped or moved
 * therefore gives stored inputs another meaning. Taking back a planted refusal keeps an unplugged
 * device away. Once a request may have been lost, the final check forgives sync domains and
 * correlators that are left, and nothing else.
 */
#include "scene.h"

#include "bench.h"
#include "digitalLines.h"
#include "kvmior/talsa/skmod/exports.h"
#include "os/allocationScript.h"
#include "sim/tSyncService.h"

#include <cstring>
#include <limits>

using namespace nSimulation;
using nKVMRX100::tProductDescriptor;

namespace nTaskFuzzing
{
namespace
{

using tLimits = std::numeric_limits<double>;
using tProducts = std::vector<const tProductDescriptor*>;

// clang-format off
constexpr double numbers[] = {
    0, 1, -1, 2, 3, 4, 5, 10, -10, 100, 120, 350, 1000, 2000, 25600, 1e5, 1e6, 12.8e6, 20e6, 80e6, 0.5, 2.5, 3.3, 0.02,
    1e-3, 1e-6, 1e-9, 65535, 65536, 0x7FFFFFFF, 0x80000000, 0xFFFFFFFF, 0x1p32, 0x1p63, 0x1.fffffffffffffp63,
    tLimits::denorm_min(), tLimits::min(), tLimits::max(), tLimits::lowest(), tLimits::infinity(), tLimits::quiet_NaN()};

// The first entry is what a choice answers when the bytes have run out, so it should stay a plain
// one.
constexpr const char16_t* terminals[] = {
    u"PFI0", u"PFI1", u"/rack1/PFI0", u"/rack1/PFI1", u"/rack2/PFI0", u"/mod1/PFI0", u"/mod1/PFI1", u"/mod2/PFI3",
    u"OnboardClock", u"80MHzTimebase", u"20MHzTimebase", u"100kHzTimebase", u"/rack1/100kHzTimebase", u"12.8MHzTimebase",
    u"/rack1/ai/SampleClock", u"/rack1/ao/StartTrigger", u"/rack1/te0/StartTrigger", u"/rack1/di/SampleClock",
    u"/rack1/do/StartTrigger", u"/mod1/ai/SampleClockTimebase", u"/mod1/SyncPulse", u"ChangeDetectionEvent",
    u"Ctr0InternalOutput", u"/rack1/Ctr1Source", u"FrequencyOutput", u"AnalogComparisonEvent", u"/rack1/Slot99/Timer"};

// Besides names of channels, ports and counters these are malformed ones: empty, slashes alone, a
// range that runs backwards, a device beyond those that a small bench has.
constexpr const char16_t* otherTexts[] = {
    u"", u"/", u"//", u"?", u"\"\\\xFFFF%s", u"mod1/ai0", u"mod1/ai1", u"mod2/ai0", u"ai0", u"_aignd_vs_aignd",
    u"mod1/port0", u"mod2/port0", u"mod1/port0/line0", u"mod1/port0/line1:3", u"mod2/port0/line7", u"mod1/port0/line31",
    u"mod1/line2", u"mod1/port1", u"port0", u"rack1/_port0", u"rack1/_port1/line9", u"rack1/_slot1/port0", u"mod9/port0",
    u"mod1/ao0", u"mod1/ctr0", u"rack1/_ctr0", u"rack1/_slotCtr0", u"mod1/ai3:0"};
// clang-format on

template <class Condition> tProducts productsThat(Condition isMeant)
{
    // Keeps pointers to the descriptors, not copies. The lists below are static, so the
    // descriptors must live as long as the program.
    tProducts found;
    for (const tProductDescriptor& product : nKVMRX100::productDescriptors())
        if (!product.unsupported && isMeant(product)) found.push_back(&product);
    return found;
}

}

// Aborts instead of throwing, so that no handler on the way can swallow it and libFuzzer keeps the
// input as a crash.
void expect(bool promise, const char* what)
{
    if (promise) return;
    std::cerr << "broken promise: " << what << '\n';
    std::abort();
}

bool isTracing()
{
    // Asks the environment once, at the first call; a change after that has no effect. A variable
    // that is set but empty counts as set.
    static const bool isAskedFor = std::getenv("KVMRX_DEBUG_OUTPUT") != nullptr;
    return isAskedFor;
}

size_t tChoices::below(size_t count)
{
    // Takes no more bytes than the count needs, lowest first: none for 1, one for up to 256, two
    // for up to 65536. With a count of 1000 the bytes 0x34 0x12 make 4660, which answers 660. The
    // count must not be 0, so no list to choose from may be empty.
    size_t number = 0;
    for (size_t reach = 1; reach < count && !_bytes.empty(); reach *= 256, _bytes = _bytes.subspan(1))
        number += reach * _bytes.front();
    // Favours small numbers a little: with a count of 200 the bytes 200 to 255 lead to 0 to 55 a
    // second time.
    return number % count;
}

double tChoices::anyNumber()
{
    // May be infinite, no number at all, or too large for an integer, so whoever needs another
    // type has to convert it with a status.
    return oneOf(numbers);
}

const char16_t* tChoices::anyText()
{
    return onceIn(3) ? oneOf(otherTexts) : oneOf(terminals);
}

const char16_t* tChoices::anyTerminal()
{
    return oneOf(terminals);
}

std::u16string nameOn(const tDevice& device, std::u16string_view channel)
{
    // Widens the device's name character by character, which is right for ASCII alone.
    return std::u16string(device.name.begin(), device.name.end()).append(u"/").append(channel);
}

tScene::tScene(std::span<const uint8_t> bytes) : tChoices(bytes)
{
    // The devices must exist before they can be wired. Both draw from the same bytes, so their
    // order is part of what an input means.
    assemble();
    wire();
}

// Most modules of a bench are of one kind, so that they can share a task.
void tScene::assemble()
{
    // These lists are the same for every input, so they are gathered once per process and not once
    // per run.
    static const auto chassis = productsThat([](auto& product) { return product.aiCaps.chassis; });
    static const auto guarded =
        productsThat([](auto& product) { return product.aiCaps.chassis && product.chassisCaps->watchdog; });
    static const auto inputs = productsThat([](auto& product) { return product.aiCaps.module; });
    static const auto outputs = productsThat([](auto& product) { return product.aoCaps.module; });
    static const auto lines = productsThat([](auto& product) { return product.dioCaps.module; });
    // Modules that have counters and lines as well are among the lines already.
    static const auto counters =
        productsThat([](auto& product) { return product.counterCaps.module && !product.dioCaps.module; });
    static const auto any = productsThat([](auto& product) { return product.moduleCaps; });
    static const auto cables = productsThat([](auto& product) { return product.productID == syncModuleProductID; });
    // Repetition is weight: of eight entries three are inputs and two are lines, the others one
    // each.
    const tProducts* const kinds[] = {&inputs, &outputs, &lines, &counters, &inputs, &lines, &inputs, &any};

    const tProducts* usual = oneOf(kinds);
    // One chassis as a rule, two or three once in six.
    const size_t rackCount = onceIn(6) ? 2 + below(2) : 1;
    tProducts products;
    for (size_t rack = 0; rack < rackCount; ++rack)
    {
        products.push_back(oneOf(onceIn(4) ? guarded : chassis));
        const size_t slots = products.back()->chassisCaps->moduleSlots;
        const size_t count = 1 + below(std::min<size_t>(slots, rackCount > 1 ? 2 : 4));
        // With 8 slots and 3 modules this is 0 to 5, so that gaps and modules together never
        // exceed the slots. The chassis needs at least one slot, or the count above would be
        // chosen below 0.
        const size_t empty = below(slots - count + 1);
        // The new entries are null pointers, which stand for empty slots before the modules.
        products.resize(products.size() + empty);
        // Among several chassis the last gap gets the module for synchronization. A chassis
        // without a gap goes without it.
        if (rackCount > 1 && empty > 0) products.back() = cables.front();
        for (size_t i = 0; i < count; ++i) products.push_back(oneOf(*(onceIn(5) ? oneOf(kinds) : usual)));
    }
    tStatus2 status;
    assembleBench(simulation, std::vector<tBenchProduct>(products.begin(), products.end()), status);
    expect(status.code() == 0, "every product can be installed");
}

void tScene::wire()
{
    constexpr uint32_t accessories[] = {0x753E, 0x77B7, 0x7184, 0x7796, 0x7798, 0x779B, 0x7818, 0x77A0, 0x1234};
    // Drawn once, so that all devices of a bench say the same.
    const bool admitIt = onceIn(8);
    for (tDevice& device : simulation.devices())
    {
        const tProductDescriptor& product = *productOf(device);
        trace(device.name, product.productName.c_str(), "at", device.position, admitIt ? "says it is simulated" : "");
        device.saysItIsSimulated = admitIt;
        (product.chassisCaps ? racks : modules).push_back(&device);
        tModuleLines& pins = linesOf(device);
        for (uint32_t line = 0; line < pins.count(); line += 3) pins.pin(line).apply(squareWave(50 + line));
        if (product.chassisCaps || product.counterCaps.module)
            for (const char* line : {"PFI0", "PFI1", "PFI4"}) terminalOf(device, line).apply(squareWave(70));
    }
    // Only 6 and 7 of the eight outcomes add an accessory, at connector 0 or 1, so three modules
    // in four go without.
    for (tDevice* module : modules)
        if (const auto connector = static_cast<uint32_t>(below(8)); connector >= 6)
            addAccessory(simulation, *module, oneOf(accessories), connector - 6);
}

void tScene::plantRefusal()
{
    constexpr tRequest kinds[] = {tRequest::deviceOperation, tRequest::primitiveOperation,
                                  tRequest::runtimeStep,     tRequest::storeLookUp,
                                  tRequest::route,           tRequest::service};
    // The lower half of the outcomes are the six kinds of requests, the upper half all mean
    // memory. The number must not be used as an index before that is told apart.
    const size_t kind = below(2 * std::size(kinds));
    const bool ofMemory = kind >= std::size(kinds);
    // The bound is drawn first, so that early requests are hit more often: it is 4 to 64 for
    // requests and 4 to 2048 for allocations. A shift of 2 gives a number from 1 to 16.
    const auto n = static_cast<uint32_t>(1 + below(size_t{4} << below(ofMemory ? 10 : 5)));
    trace("refuse", ofMemory ? "allocation" : "request", n, "of kind", kind);
    // The first flag ends with the step, the second stays for the life of the scene, since what
    // was lost is not made up for later.
    isRefusing = _hasLostRequests = true;
    ofMemory ? nAllocationScript::refuse(n) : simulation.refuse(kinds[kind], n, -12345);
}

void tScene::endRefusals()
{
    isRefusing = false;
    nAllocationScript::refuse(0);
    simulation.clearScripts();
    // Has to follow the clearing, which would otherwise plug the device in again.
    if (!_unplugged.empty()) simulation.vanish(_unplugged);
}

void tScene::unplugOrPlugIn()
{
    // One device at most is away: a second call finds its name and empties it, which plugs it in.
    // The scripts are then set up anew by endRefusals, so a planted refusal ends here, too.
    _unplugged = _unplugged.empty() ? oneOf(onceIn(3) ? racks : modules)->name : "";
    trace("unplugged:", _unplugged);
    _hasLostRequests = true;
    endRefusals();
}

void tScene::resetADevice()
{
    const tDevice& device = *oneOf(onceIn(2) ? racks : modules);
    tPlainGUID guid;
    // The two types of GUID are copied byte by byte, which needs them to be of one size.
    static_assert(sizeof guid == sizeof device.guid);
    std::memcpy(&guid, &device.guid, sizeof guid);
    tPlainStatus status;
    deviceReset(&guid, &status);
    // The status is traced but not checked, because a reset may well fail while a device is
    // unplugged.
    trace("reset", device.name, status.code);
}

void tScene::expectNothingLeft()
{
    // A task asks only once for its sync domain to be deleted.
    if (_hasLostRequests)
    {
        // Has to come before the leftovers are listed. Whatever else is left still counts, even
        // after lost requests.
        simulation.states.get<tSyncService>().domains.clear();
        simulation.states.get<tSyncService>().correlators.clear();
    }
    // Stops at the first one, as expect doesn't return from a broken promise.
    for (const std::string& leftover : simulation.leftovers()) expect(false, leftover.c_str());
}

}
