// Random tasks over two chassis whose clocks run apart, and that have different signals on terminals of one name: each
// task is refused, or its chassis take every scan together. Another --gtest_random_seed makes other tasks.
#include "fixtures/digitalTasks.h"
#include "fixtures/tCabledBench.h"
#include "fixtures/taskComparison.h"
#include "fixtures/taskSettings.h"
#include "fixtures/traces.h"
#include "fixtures/triggeredTasks.h"
#include "numberNames.h"
#include "oscillators.h"
#include "sim/terminals.h"

#include <random>

using namespace attributes;
using namespace nSimulation;
using namespace std::chrono_literals;

namespace
{

// Read as a fraction of the rate: over the 5 s that run() lets a task go on, 50e-6 adds up to 250
// us, five hundred times the tolerance. Two chassis that merely start together therefore fail at
// the later ticks.
constexpr double clockError = 50e-6;
constexpr tTime tolerance = 500ns; // an engine's own latency, and what starts by time are rounded to

const std::string chassis[] = {"kMOD-Q123", "kMOD-Q135", "kMOD-Q136", "kMOD-Q140", "kFPX-Q108"};

// What may be drawn as the substance of a task. products() picks two entries of modules, and the
// channels then name one module in each chassis.
struct tKind
{
    int32_t channelType;
    // One channel on either module, thus two in all; write() counts on that when it sizes its
    // buffer.
    const char16_t* channels;
    std::vector<std::string> modules; // those with delta-sigma converters first, for only they can be mixed masters
};

// Analog input stands here twice on purpose of the odds: the first row pairs kMOD-Q169 with
// kMOD-Q142 in 2 of 16 draws, the second in 2 of 4, so that mixed pair comes up far more often.
const tKind kinds[] = {
    {values::channelType::analogInput, u"mod1/ai0, mod2/ai0", {"kMOD-Q169", "kMOD-Q179", "kMOD-Q142", "kMOD-Q145"}},
    {values::channelType::analogInput, u"mod1/ai0, mod2/ai0", {"kMOD-Q169", "kMOD-Q142"}},
    {values::channelType::analogOutput, u"mod1/ao0, mod2/ao0", {"kMOD-Q188", "kMOD-Q190"}},
    {values::channelType::digitalInput, u"mod1/port0/line0, mod2/port0/line0", {"kMOD-Q199"}},
    {values::channelType::digitalOutput, u"mod1/port0/line0, mod2/port0/line0", {"kMOD-Q199"}}};

// Names with and without a chassis. A bare PFI0 could be taken for that of either rack, and the
// two carry different signals, so a task that lets each chassis resolve it for itself is found
// out.
constexpr const char16_t* terminals[] = {u"PFI0",
                                         u"PFI1",
                                         u"/rack1/PFI0",
                                         u"/rack2/PFI1",
                                         u"OnboardClock",
                                         u"20MHzTimebase",
                                         u"100kHzTimebase",
                                         u"12.8MHzTimebase",
                                         u"13.1072MHzTimebase",
                                         u"10MHzTimebase",
                                         u"/rack1/20MHzTimebase",
                                         u"/rack1/12.8MHzTimebase",
                                         u"SyncPulse0",
                                         u"SyncPulse1"};

// What only makes sense together.
const tSettings groups[] = {
    {{startTriggerType, values::triggerType::digitalEdge}, {startTriggerDigitalSource, u"PFI1"}},
    {{startTriggerType, values::triggerType::digitalEdge}, {startTriggerDigitalSource, u"/rack2/PFI1"}},
    {{referenceTriggerType, values::triggerType::digitalEdge},
     {referenceTriggerDigitalSource, u"PFI1"},
     {pretriggerSamples, 10}},
    {{pauseTriggerType, values::triggerType::digitalLevel}, {pauseTriggerDigitalSource, u"PFI1"}},
    {{sampleClockSource, u"PFI0"}},
    {{addedModuleDelay, 1e-4}},
    {{startTriggerExportTerminals, nameList(u"PFI2")}, {sampleClockExportTerminals, nameList(u"/rack1/PFI2")}},
    {{sampleClockSource, u"/rack1/PFI0"}},
    {{sampleClockTimebaseSource, u"12.8MHzTimebase"}},
    {{sampleClockTimebaseSource, u"20MHzTimebase"}},
    {{sampleClockTimebaseSource, u"PFI0"}, {sampleClockTimebaseRate, 1e6}},
    {{sampleClockTimebaseSource, u"/rack1/PFI0"}, {sampleClockTimebaseRate, 1e6}},
    {{startTriggerType, values::triggerType::time}, {startTriggerTimescale, values::timescale::domainTime}}};

// What experts and strategies tell one another, and not the user's to set.
constexpr uint32_t betweenExperts[] = {anyDeviceIsController,
                                       changeDetectionFlag,
                                       chosenTimebaseRate,
                                       chosenTimebaseSource,
                                       controllerTransferValue,
                                       domainTimescaleName,
                                       exportedSignal,
                                       exportedSignalLine,
                                       moduleDelay,
                                       multiTaskSampleClockRate,
                                       multiTaskTimebaseRate,
                                       multiTaskTimebaseSource,
                                       sampleClockTimestampControlCode,
                                       sampleClockTimestampIsExternal,
                                       sampleClockTimestampSettingsID,
                                       segmentIndex,
                                       anyDeviceHasFastModule,
                                       sourceSyncPulseGeneratorSettingsID,
                                       sourceTimingControllerSettingsID,
                                       syncDomainName,
                                       syncDomainStarted,
                                       syncDomainSuppressed,
                                       syncPulseCoordinatorSettingsID,
                                       syncPulseGeneratorSettingsID,
                                       syncRole,
                                       systemTimescaleName,
                                       timingControllerSettingsID,
                                       timingEngineInUse,
                                       transferValue1,
                                       transferValue2,
                                       triggerCoordinatorSettingsID};

// One task made from one seed. The constructor draws the kind and the products and cables the
// bench; run() draws the settings, has them verified, starts the task and compares the sample
// clocks of both racks. All draws come from _random, so one more or one fewer shifts what follows
// and a seed then stands for another task. The private methods share _status, _story and the two
// flags, which makes an object good for a single run().
class tRandomTask
{
    // The remainder picks the entry, so the list must not be empty. One number is drawn per call,
    // and the entry is returned as a copy.
    template <class List> auto oneOf(const List& list) { return std::data(list)[_random() % std::size(list)]; }
    // A braced list cannot be deduced as List above, hence this overload. Its entries must share
    // one type, and repeating an entry raises its odds.
    template <class T> T oneOf(std::initializer_list<T> list) { return list.begin()[_random() % list.size()]; }

public:
    explicit tRandomTask(uint32_t seed) : _random(seed), _kind(oneOf(kinds)), _bench(products())
    {
        _bench.delay("nKVMRX100::tOutputTimingControllerSupervisor", 310us);
        for (const char* each : {"rack1", "rack2"})
        {
            tDevice& rack = _bench.device(each);
            const bool isSecond = rack.name == "rack2";
            // 10 kHz against 11 kHz: racks that each sampled on their own PFI0 would count ten
            // ticks for eleven.
            terminalOf(rack, "PFI0").apply(squareWave(isSecond ? 1.1e4 : 1e4, isSecond ? 3us : 0us));
            // Slow enough to tell the edges of the racks apart by far more than the tolerance, yet
            // at 2 and 3 Hz several come within the seconds that run() waits.
            terminalOf(rack, "PFI1").apply(squareWave(isSecond ? 3 : 2, isSecond ? 170ms : 90ms));
        }
    }

    // Empty when all is well.
    std::string run()
    {
        tTask task;
        task.createChannels(_kind.channels, {.type = _kind.channelType}, _status);
        if (_kind.channelType == values::channelType::analogOutput)
            for (const auto& [id, volts] : {std::pair(aoMinimum, -4), {aoMaximum, 4}})
                task.setAttribute(onChannels(), id, volts, _status);
        chooseSettings(task);
        task.verify(_status);
        // A refusal is one of the two good outcomes, so there is nothing to report.
        if (_status.isError()) return "";
        _story += std::string(" by ") + std::string(task.synchronizationStrategy());

        task.commit(_status);
        // After the commit, because which chassis are steered is read from the domains that the
        // service holds by then.
        letClocksRun();
        // Taken before the start, so the first tick of both clocks falls into the window that
        // compareTicks() counts.
        const tTime committed = now();
        if (isOutput()) write(task);
        // A start time is set 4 s ahead, so waiting a minute makes the task miss it. Without such
        // a time a late start must work like a prompt one.
        const bool isLate = oneOf({true, false});
        if (isLate) waitUntil(now() + 1min);
        task.start(_status);
        if (isLate && _hasTime && _status.code() == statuses::triggerTimePast) return "";
        // What verify() accepted must also commit, take its data and start; an error from any of
        // these steps is a failure of the test.
        if (_status.isError()) return "verified, but then refused with " + std::to_string(_status.code());
        // A start time lies 4 s after it was set, so it has come by the end of this wait, and the
        // further second shows whether the ticks stay together afterwards.
        waitUntil(now() + 4s);
        if (oneOf({true, false})) changeRate(task);
        waitUntil(now() + 1s);
        // Compared before the task gives up what it has reserved.
        const std::string difference = compareTicks(committed);
        task.unreserve(_status);
        return difference;
    }

    // For the failure message: products, settings in the order they were set, strategy and tick
    // counts, as far as run() got.
    const std::string& story() const { return _story; }

private:
    using tTask = nKVEXL200::tTask;

    bool isOutput() const
    {
        return _kind.channelType == values::channelType::analogOutput ||
               _kind.channelType == values::channelType::digitalOutput;
    }

    // Runs while the members are still being initialised and gives the bench its list of chassis,
    // module, chassis, module. Both places may be the same, for instance two kMOD-Q199.
    std::vector<std::string> products()
    {
        size_t places[] = {_random() % _kind.modules.size(), _random() % _kind.modules.size()};
        // Puts the module listed earlier into the first chassis: places 3 and 0 of the first kind
        // become 0 and 3, so kMOD-Q169 lands in rack1 and kMOD-Q145 in rack2.
        std::ranges::sort(places);
        std::vector<std::string> chosen;
        for (const size_t place : places)
        {
            chosen.push_back(oneOf(chassis));
            chosen.push_back(_kind.modules[place]);
        }
        for (const std::string& name : chosen) _story += name + " ";
        return chosen;
    }

    // Notes a setting in the story and in the flags before handing it to the task, so a refused
    // one is told as well. The flags are never taken back, even if a later setting undoes the
    // earlier one.
    void set(tTask& task, uint32_t id, const nKVVLU100::iValue& value)
    {
        std::ostringstream text;
        std::visit(
            [&]<class T>(const T& content) {
                if constexpr (std::is_arithmetic_v<T>)
                    text << content;
                else if constexpr (std::is_same_v<T, tCaseInsensitiveWString>)
                    text << asciiOf(content.units());
                else if constexpr (std::is_same_v<T, tVector<tCaseInsensitiveWString>>)
                    for (const auto& each : content) text << asciiOf(each.units()) << ",";
                else
                    text << "...";
            },
            value.content());
        _story.append(nameOf("attributes", id)).append("=" + text.str() + " ");
        // The ID is compared first, so a value is converted to a number only if it belongs to a
        // trigger type; a terminal name never gets that far and cannot spoil _status.
        const auto isTrigger = [&](uint32_t type) {
            return id == type && value.convertTo<int32_t>(_status) != values::triggerType::none;
        };
        // Any single string counts as the name of a terminal. Lists of names, such as export
        // terminals, do not, since they keep no clock waiting.
        _mayWait |= std::holds_alternative<tCaseInsensitiveWString>(value.content()) || isTrigger(startTriggerType) ||
                    isTrigger(pauseTriggerType) || id == startDelayUnits;
        _hasTime |= std::holds_alternative<tSSTimeAbsolute>(value.content());
        task.setAttribute(onTiming(), id, value, _status);
    }

    // Starts from a plain sample clock, then adds up to one group and up to two arbitrary
    // attributes. Later settings may override earlier ones.
    void chooseSettings(tTask& task)
    {
        // A finite task of 1000 samples at 1000 Hz is over after 1 s, before run() changes the
        // rate; a continuous one is still going then.
        const bool isFinite = oneOf({true, false});
        set(task, sampleTimingType, values::sampleTimingType::sampleClock);
        set(task, acquisitionType, isFinite ? values::acquisitionType::finite : values::acquisitionType::continuous);
        set(task, samplesPerChannel, 1000);
        // Three in four tasks give a rate; the rest give a divisor and leave the rate to follow
        // from the timebase.
        if (oneOf({0, 1, 2, 3}) != 0)
            set(task, sampleClockRate, oneOf({1000.0, 2000.0, 10240.0}));
        else
            set(task, sampleClockTimebaseDivisor, oneOf({100, 768, 8000}));
        if (oneOf({true, false}))
            for (const tSetting& setting : oneOf(groups)) set(task, setting.id, setting.value);
        // With 1 listed twice, half of the tasks get one such attribute, a quarter none and a
        // quarter two.
        for (int count = oneOf({0, 1, 1, 2}); count > 0; --count) setAnything(task);
    }

    // Draws IDs until one can be looked up, is writable and has a type that anyValueFor() knows.
    // After 200 misses, or once the task has an error, it leaves the settings as they are.
    void setAnything(tTask& task)
    {
        // Built on the first call and shared by all tasks of the process.
        static const std::vector<uint32_t> ids = [] {
            std::vector<uint32_t> found = attributeIDs();
            std::erase_if(found, [](uint32_t id) { return std::ranges::count(betweenExperts, id) != 0; });
            return found;
        }();
        for (int tries = 0; tries < 200 && !_status.isError(); ++tries)
        {
            const uint32_t id = oneOf(ids);
            // A fresh status for each try: an ID that this task does not have is no error of the
            // task.
            tStatus2 dropped;
            nKVEXL200::iAttribute* attribute = task.findAttribute(onTiming(), id, dropped);
            if (dropped.isError() || !attribute || attribute->readOnly) continue;
            if (const auto value = anyValueFor(*attribute)) return set(task, id, *value);
        }
    }

    // Finds the type of the attribute by trying casts and makes a value of that type. The result
    // stays empty for a type not tried here, and the caller then draws another ID.
    std::optional<nKVVLU100::iValue> anyValueFor(nKVEXL200::iAttribute& attribute)
    {
        std::optional<nKVVLU100::iValue> value;
        const auto tryAs = [&]<class T>(std::type_identity<T>) {
            if (const auto* typed = castTo<nKVEXL200::tAttribute<T>>(&attribute)) value = anyValue(*typed);
        };
        tryAs(std::type_identity<int32_t>());
        tryAs(std::type_identity<uint32_t>());
        tryAs(std::type_identity<uint64_t>());
        tryAs(std::type_identity<double>());
        tryAs(std::type_identity<tCaseInsensitiveWString>());
        // Ahead of a prompt start, but long past for one that is a minute late.
        if (castTo<nKVEXL200::tAttribute<tSSTimeAbsolute>>(&attribute)) value = hostTimeOf(now() + 4s);
        if (castTo<nKVEXL200::tAttribute<tVector<tCaseInsensitiveWString>>>(&attribute))
            value = nameList(oneOf({u"PFI2", u"/rack1/PFI2", u"/rack2/PFI2"}));
        return value;
    }

    // Prefers what the attribute itself allows; otherwise takes a terminal name or a number near
    // the present value, which may well be one that verify() refuses.
    template <class T> T anyValue(const nKVEXL200::tAttribute<T>& attribute)
    {
        using namespace nKVEXL200;
        // The cast of the flyweight holds only for a discrete range, so the kind must be checked
        // first. An empty list of allowed values falls through to the guesses below, as oneOf()
        // could not draw from it.
        if (attribute.range && attribute.range->kind() == tRangeKind::discrete)
            if (const auto allowed = static_cast<const tDiscreteRangeFlyweight<T>*>(attribute.flyweight)->allowed();
                !allowed.empty())
                return oneOf(allowed);
        if constexpr (std::is_same_v<T, tCaseInsensitiveWString>)
            return oneOf(terminals);
        else
        {
            const auto present = attribute.currentValue;
            // A present value of 1000 gives 2000, 500, 1001, 1, 5, 100 or 1000. The casts keep the
            // entries of one type, which oneOf() needs.
            return static_cast<T>(oneOf({present * 2, present / 2, present + 1, T(1), T(5), T(100), T(1000)}));
        }
    }

    // Chassis in one domain keep its pace, whatever their oscillators do.
    void letClocksRun()
    {
        // A domain with a single host ties the chassis to no other, so it does not count, nor does
        // one that has lost coherence.
        const auto isSteered = [&](tDevice& device) {
            return std::ranges::any_of(_bench.service().domains, [&](const auto& domain) {
                return domain.second.isCoherent && domain.second.hosts.size() > 1 &&
                       std::ranges::count(domain.second.hosts, networkAddressOf(_bench, device)) != 0;
            });
        };
        for (tDevice& device : _bench.devices())
        {
            // Modules are devices of their own and must go with their chassis, hence the look at
            // the parent.
            const bool isOfSecond = &device == &_bench.device("rack2") || device.parent == _bench.device("rack2").guid;
            // Every other device gets 0, so the whole error lies between the two racks.
            setClockError(device, isOfSecond && !isSteered(device) ? clockError : 0);
        }
    }

    // Fills the buffer with zeros, as only the clocks matter here. For 500 samples per channel it
    // writes 1000 values, for 5000 it stops at 1000 scans, or 2000 values.
    void write(tTask& task)
    {
        constexpr uint32_t bufferScans = 1000;
        const auto scans = std::min(
            bufferScans, task.getAttribute(onTiming(), samplesPerChannel, _status).convertTo<uint32_t>(_status));
        task.write(std::vector<double>(2 * scans), 10, _status);
    }

    // Tries 0.7 times the rate on the running task, say 700 Hz after 1000. The refusal has a
    // status of its own because a task may decline this and go on; either way both chassis must
    // still agree.
    void changeRate(tTask& task)
    {
        tStatus2 refusal;
        const double rate = task.getAttribute(onTiming(), sampleClockRate, refusal).convertTo<double>(refusal);
        if (!refusal.isError()) task.setAttribute(onTiming(), sampleClockRate, rate * 0.7, refusal);
        if (!refusal.isError()) _story += ", then another rate ";
    }

    // Of the one engine that has run.
    const iDigitalSignal& clockOf(const char* rack, tTime since)
    {
        const iDigitalSignal* clock = nullptr;
        for (const char* segment : {"", "Segment1/", "Segment2/"})
            for (const char* engine : {"ai",  "te0", "te1", "di",  "ao",  "do",  "it0", "it1", "it2", "it3", "it4",
                                       "it5", "it6", "it7", "ot0", "ot1", "ot2", "ot3", "ot4", "ot5", "ot6", "ot7"})
            {
                clock = &terminalOf(_bench.device(rack), std::string(segment) + engine + "/SampleClock").signal();
                if (clock->nextEdge(tEdge::rising, since, now())) return *clock;
            }
        return *clock;
    }

    // Compares the two clocks over the same window, first by whether they ticked, then by when,
    // then by how often. An empty result means that they are in step.
    std::string compareTicks(tTime since)
    {
        const iDigitalSignal* clocks[] = {&clockOf("rack1", since), &clockOf("rack2", since)};
        const uint64_t counts[] = {clocks[0]->countEdges(tEdge::rising, since, now(), countless).count,
                                   clocks[1]->countEdges(tEdge::rising, since, now(), countless).count};
        const std::string both = std::to_string(counts[0]) + " and " + std::to_string(counts[1]) + " ticks";
        const uint64_t common = std::min(counts[0], counts[1]);
        // Silence is a failure unless the task may be waiting for a trigger or for a terminal
        // without a signal.
        if (common == 0 && !_mayWait) return both;
        _story += ", " + both;
        // First, middle and last common tick, which shows both an offset at the start and a drift:
        // 1, 1000 and 2001 for 2001 ticks. With one common tick the middle is 0 and is skipped.
        for (const uint64_t n : {uint64_t{1}, common / 2, common})
        {
            if (n == 0) continue;
            // Limited to n edges, the count ends at the nth, whose time is then the last.
            const tTime apart = clocks[1]->countEdges(tEdge::rising, since, now(), n).last -
                                clocks[0]->countEdges(tEdge::rising, since, now(), n).last;
            if (std::chrono::abs(apart) > tolerance)
                return "tick " + std::to_string(n) + " is apart by " + std::to_string(secondsOf(apart) * 1e6) + " us";
        }
        // One tick more is allowed, since the window may close between the two edges: 5000 and
        // 5001 pass, 5000 and 5002 do not. A waiting task with 0 and 5 ticks fails here too.
        return std::max(counts[0], counts[1]) > common + 1 ? both : "";
    }

    // Members are initialised in this order, and the order matters: products() draws from _random,
    // reads _kind and writes to _story, all of which must exist before _bench.
    std::mt19937 _random;
    std::string _story;
    // Whether the user wants a trigger or names a terminal, which may be silent.
    bool _mayWait = false;
    // Whether the user gives a time, which a late start misses.
    bool _hasTime = false;
    const tKind _kind;
    tCabledBench _bench;
    tStatus2 _status;
};

}

// Each --gtest_random_seed has a block of 400 seeds of its own: 0 gives 0 to 399, 3 gives 1200 to
// 1599. A failure names its seed, which makes the same task again, and does not keep the remaining
// seeds from running.
TEST(SeveralChassis, stayInStepWhateverTheUserSets)
{
    constexpr uint32_t count = 400;
    const uint32_t first = static_cast<uint32_t>(GTEST_FLAG_GET(random_seed)) * count;
    for (uint32_t seed = first; seed < first + count; ++seed)
    {
        tRandomTask task(seed);
        EXPECT_EQ(task.run(), "") << "seed " << seed << ": " << task.story();
    }
}
