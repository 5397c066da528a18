// What a digital module's expert hands on: to the runtime, to the framework's scalers, and into a stored task.
#include "kvmior/records/moduleRecords.h"
#include "fixtures/digitalTasks.h"
#include "fixtures/genericDigital.h"
#include "fixtures/traces.h"
#include "kvaqxfu/digitalExpressions.h"
#include "kvaqxfu/streamProviders.h"
#include "kvmior/records/digitalLineRecords.h"
#include "kvmior/records/tDeferredRoutingSettings.h"
#include "kvmiox/talsa/dio/parallelLines.h"
#include "sim/routing.h"

#include <set>

using namespace nKVMRX100;
namespace id = attributes;

namespace
{

using tTexts = std::vector<std::string>;

// "SampleClock > DIConvert", for each route from or to the second slot.
std::set<std::string> routesOfSecondSlot()
{
    // A name without a slash comes back whole, because rfind then gives npos and npos + 1 wraps
    // round to 0.
    const auto leaf = [](const std::string& terminal) { return terminal.substr(terminal.rfind('/') + 1); };
    std::set<std::string> routes;
    // A connection reads "source -> destination". The last slash of the whole text lies in the
    // destination, so leaf(route) yields the destination, while the source has to be cut off at
    // the arrow first. The set merges equal pairs, so a route made twice looks like one made once.
    for (const std::string& route : nSimulation::connections())
        if (route.find("lot2/") != std::string::npos)
            routes.insert(leaf(route.substr(0, route.find(" -> "))) + " > " + leaf(route));
    return routes;
}

// Compares the complete set of routes after the commit, so one route too many fails just as one
// too few does.
TEST(DigitalModuleRecords, theClockReachesTheTerminalsOfItsSlot)
{
    using values::acquisitionType::finite, values::acquisitionType::hardwareTimedSinglePoint;
    using tRoutes = std::set<std::string>;
    // Takes the set by value so that it can add the three routes shared by the kMOD-Q201 cases and
    // hand back the result.
    const auto serial = [](tRoutes more) {
        more.insert({"SampleClock > ConvertPulse", "ConvertPulse > SampleClock", "PicoBlaze > Timer"});
        return more;
    };
    // Hardware-timed single-point output moves one action bit from SampleClock to OutputWriteTC.
    // On the kMOD-Q199 that is bit one; on the kMOD-Q201 it is bit zero, while bit one stays with
    // SampleClock.
    const std::tuple<const char*, nKVEXL200::tChannelOptions, int32_t, tRoutes> cases[] = {
        {"kMOD-Q199", lineInputs, finite, {"SampleClock > DIConvert", "SampleClock > ActionBitZero"}},
        {"kMOD-Q199",
         lineOutputs,
         finite,
         {"SampleClock > DOUpdate", "SampleClock > ActionBitOne", "TalsaDigitalFifo > line5"}},
        {"kMOD-Q199",
         lineOutputs,
         hardwareTimedSinglePoint,
         {"SampleClock > DOUpdate", "OutputWriteTC > ActionBitOne", "TalsaDigitalFifo > line5"}},
        {"kMOD-Q201", lineInputs, hardwareTimedSinglePoint, serial({"SampleClock > ActionBitZero"})},
        {"kMOD-Q201", lineOutputs, finite, serial({"SampleClock > ActionBitZero", "SampleClock > ActionBitOne"})},
        {"kMOD-Q201", lineOutputs, hardwareTimedSinglePoint,
         serial({"OutputWriteTC > ActionBitZero", "SampleClock > ActionBitOne"})},
    };
    for (const auto& [module, type, acquisition, routes] : cases)
    {
        // Locals are destroyed in reverse order, so the task goes before the bench it runs on.
        // Keep the bench declared first.
        tTestBench bench{"kFPX-Q108", "", module};
        tTestTask task(u"mod1/port0/line5", type);
        task.clock(1000, 2).set(id::acquisitionType, acquisition).commit();
        EXPECT_EQ(routesOfSecondSlot(), routes) << module << " " << type.type << " " << acquisition;
    }
}

// Width and kind of interface depend on the module alone, whatever the direction. The batch ID
// depends on the direction alone: an input's FIFO carries the ID of the task's own batch record,
// an output's carries noRuntimePrimitiveID.
TEST(DigitalModuleRecords, theFIFOIsAsWideAsTheModuleAndOnlyThatOfAnInputJoinsTheBatch)
{
    // The columns are module, output or not, interface kind and bits per sample.
    const std::tuple<const char*, bool, int, int> cases[] = {
        {"kMOD-Q199", false, 1, 8}, {"kMOD-Q199", true, 1, 8}, {"kMOD-Q201", false, 2, 32}, {"kMOD-Q201", true, 2, 32}};
    for (const auto& [module, isOutput, interfaceKind, bits] : cases)
    {
        SCOPED_TRACE(testing::Message() << module << " " << isOutput);
        tTestBench bench{"kFPX-Q108", module};
        tTestTask task(u"mod1/port0/line1", isOutput ? lineOutputs : lineInputs);
        // The vector of records is a temporary, but fifo refers to the record behind its pointer,
        // which belongs to the task and not to the vector.
        const auto& fifo = *task.clock(1000, 2).verify().records<tKMODCartridgeFIFOSettings>().at(0);
        const uint32_t batch = task.records<tTandemBatchSettings>().at(0)->getRuntimePrimitiveID(task.status);
        EXPECT_EQ(static_cast<int>(fifo.interfaceKind), interfaceKind);
        EXPECT_EQ(fifo.sampleBits, bits);
        EXPECT_EQ(fifo.runtimeData.batchID, isOutput ? noRuntimePrimitiveID : batch);
    }
}

// Looks for the module's GUID among the devices of the deferred routing records. Only the serial
// module used as an output is named there, and exactly once.
TEST(DigitalModuleRecords, onlyTheRemovalOfASerialOutputEndsTheRoutesOfItsClock)
{
    const std::tuple<const char*, nKVEXL200::tChannelOptions, long> cases[] = {
        {"kMOD-Q201", lineOutputs, 1}, {"kMOD-Q201", lineInputs, 0}, {"kMOD-Q199", lineOutputs, 0}};
    for (const auto& [module, type, expected] : cases)
    {
        tTestBench bench{"kFPX-Q108", module};
        tTestTask task(u"mod1/port0", type);
        // Sums over all the deferred routing records, so records that name only other devices add
        // 0 and do not disturb the result.
        long named = 0;
        for (const auto* routes : task.clock(1000, 2).verify().records<tDeferredRoutingSettings>())
            named += std::ranges::count(routes->devices, bench.device("mod1").guid);
        EXPECT_EQ(named, expected) << module << " " << type.type;
    }
}

// Each line is one bit of a port-wide mask, and the record merges the channels of the task into
// these masks.
TEST(DigitalModuleRecords, theDirectionRecordHoldsTheLinesOfAllChannelsAndComesBeforeTheBlocks)
{
    tTestBench bench{"", "kMOD-Q199"};
    // Verifies first, so the words reflect the attributes set just before the call. Their order is
    // input, output, tristated, undriven, driven, channel flag.
    const auto linesIn = [](tTestTask& task) {
        const auto& record = task.verify().records<tKMODCartridgeDIODirectionSettings>().at(0)->direction;
        return std::array{record.inputLines,    record.outputLines, record.tristatedLines,
                          record.undrivenLines, record.drivenLines, record.channelFlag};
    };
    using tWords = std::array<uint32_t, 6>;
    tTestTask output(u"mod1/port0/line0:1, mod1/port0/line6", eachAnOutput);
    output.set(onChannels(u"mod1/port0/line1"), id::tristate, 1);
    EXPECT_EQ(linesIn(output), (tWords{0, 0x43, 0x02, 0x02, 0x41, 1}));

    tTestTask input(u"mod1/port0/line2:3", eachAnInput);
    input.set(onChannels(u"mod1/port0/line3"), id::dioChannelFlag, 1);
    EXPECT_EQ(linesIn(input), (tWords{0x0C, 0, 0x0C, 0x0C, 0, 1}));
    EXPECT_EQ(linesIn(input.set(id::dioChannelFlag, 1)), (tWords{0x0C, 0, 0x0C, 0x0C, 0, 0}));

    tTexts ofModule;
    // Collects the words in the order of the records and skips records that match none. The
    // comparison below therefore checks the order and that no word turns up twice, while unrelated
    // records may lie in between.
    for (const auto& record : input.task.records())
        for (const char* word : {"Direction", "Misc", "Processor", "SPI", "Batch"})
            if (record.supervisorClassName.units().find(word) != std::string_view::npos) ofModule.push_back(word);
    EXPECT_EQ(ofModule, (tTexts{"Direction", "Misc", "Processor", "SPI", "Batch"}));
}

// Notes in which way the record of the directions is updated.
struct tTaskWithUpdateModes final : tWithKeptExperts<nKVEXL200::tTask>
{
    // Passes the call on to the base class after noting the mode, so the task still performs its
    // updates as usual.
    void updatePrimitiveSettings(const nKVRTL100::iPrimitiveSettings& record,
                                 const nKVRTL100::tEnvironmentID& environment, uint32_t mode, tStatus2& status) override
    {
        if (castTo<tKMODCartridgeDIODirectionSettings>(&record)) modes.push_back(mode);
        tTask::updatePrimitiveSettings(record, environment, mode, status);
    }

    std::vector<uint32_t> modes;
};

TEST(DigitalModuleRecords, theDirectionRecordIsUpdatedPlainlyWhenOnlyTristatedLinesChange)
{
    tTestBench bench{"", "kMOD-Q199"};
    tStatus2 status;
    tTaskWithUpdateModes task;
    task.keepsExperts = true;
    task.createChannels(u"mod1/port0/line0:1", eachAnOutput, status);
    task.verify(status);
    task.setAttribute(onChannels(u"mod1/port0/line1"), id::tristate, 1, status);
    task.verify(status);
    task.createChannels(u"mod1/port0/line2", eachAnOutput, status);
    task.verify(status);
    EXPECT_EQ(status.code(), 0);
    EXPECT_EQ(task.modes, (std::vector<uint32_t>{0, 1}));
}

// The operations must nest: the filter's operation 1 comes before that of the lines, and its
// operation 4 after theirs.
TEST(DigitalModuleRecords, theFilterIsOnFromBeforeTheLinesAreReadUntilAfter)
{
    tTestBench bench{"", "kMOD-Q196"};
    tTestTask task(u"mod1/port0", lineInputs);
    task.clock(1000).set(id::diFilterEnable, 1).set(id::diFilterMinimumPulseWidth, 100e-9).commit();
    const tKMODCartridgeLineFilterSettings& filter = *task.records<tKMODCartridgeLineFilterSettings>().at(0);
    EXPECT_EQ(filter.filterCount, 3u);
    EXPECT_EQ(filter.resource.getIndex(), 1);

    // The closing operations take place on unreserving, so the list is compared only afterwards.
    task.unreserve();
    EXPECT_EQ(operationsOn(bench, {"LineFilter", "ChassisDig"}),
              "LineFilter 1, ChassisDig 1, ChassisDig 4, LineFilter 4, ");
}

// The bit offsets run upwards from 0 when the channel was made line by line, and downwards to 0
// once it names the whole port.
TEST(DigitalModuleRecords, aWaveformShowsTheHighestLineOfAPortFirst)
{
    using nKVEXS200::iInputProviderExpert;
    using tSerial = nKVEXS200::tInputDigitalDataSpecification;
    using tParallel = nKVMEX100::tKMODCartridgeParallelDIScaleExpression;
    for (const auto& [module, highest] : {std::pair{"kMOD-Q201", 31u}, {"kMOD-Q199", 7u}})
    {
        SCOPED_TRACE(module);
        tTestBench bench{module};
        tTestTask task(u"mod1/port0", lineInputs);
        const auto places = [&]() -> std::array<uint32_t, 2> {
            bool changed = false;
            const auto* expression = castTo<iInputProviderExpert>(task.verify().task.channels()[0]->expert)
                                         ->getInputExpression(changed, task.status);
            // The serial and the parallel module deliver different expression classes, so both
            // casts are tried and one of them gives null.
            const auto* serial = dynamic_cast<const tSerial*>(expression);
            const auto* parallel = dynamic_cast<const tParallel*>(expression);
            // An unknown expression yields {0, 0}, which matches neither expectation because the
            // highest line is 31 or 7.
            if (!serial && !parallel) return {};
            const tVector<uint32_t>& all = serial ? serial->waveformBitOffsets : parallel->waveformBitOffsets;
            return {all.front(), all.back()};
        };
        EXPECT_EQ(places(), (std::array{0u, highest})) << "it was made line by line";
        task.set(id::physicalChannelName, tVector<tCaseInsensitiveWString>{u"port0"});
        EXPECT_EQ(places(), (std::array{highest, 0u}));
    }
}

// The vectors are compared as they stand, so the order of storing counts as well as the set of
// attributes.
TEST(DigitalModuleRecords, aStoredChannelHasTheModulesSettingsAndThenThoseOfTheChassis)
{
    tTestBench bench{"kMOD-Q217"};
    tTestTask task(u"mod1/port0/line0:1", lineOutputs);
    const auto stored = [&] {
        return storedAttributes(
            [&](iObjectWriter& out) { task.task.channels()[0]->expert->exportChannelAttributes(out, task.status); });
    };
    task.set(id::doTransferCondition, values::outputDataTransferCondition::halfDepth).set(id::doLinePeriod, 0.1);
    EXPECT_EQ(stored(), (std::vector{id::doLinePeriod, id::doTransferCondition, id::channelType}));
    // Verifying adds doModuleValueEnable at the front, although the test never sets it; before
    // that only the two set attributes and the channel type are stored.
    task.verify();
    EXPECT_EQ(stored(),
              (std::vector{id::doModuleValueEnable, id::doLinePeriod, id::doTransferCondition, id::channelType}));
}

}
