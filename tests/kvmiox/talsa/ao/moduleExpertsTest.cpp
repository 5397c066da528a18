// The experts of analog-output modules: the ranges that they choose, the timing of delta-sigma modules, and their
// records.
#include "analogOutputs.h"
#include "fixtures/tContextBench.h"
#include "kvmior/records/moduleRecords.h"
#include "kvmior/records/timingRecords.h"
#include "kvmiox/talsa/ao/tKMODCartridgeAOChannelExpert.h"
#include "sim/routing.h"
#include "sim/terminals.h"

using namespace attributes;
using namespace nKVMEX100;
using namespace nKVMRX100;
using namespace nSimulation;

namespace
{

using tSettings = std::vector<std::pair<uint32_t, double>>;

tTestTask& apply(tTestTask& task, const tSettings& settings)
{
    for (const auto& [id, value] : settings) task.set(id, value);
    return task;
}

bool mentions(const tStatus2& status, const std::string& text)
{
    return descriptionText(status).find(text) != std::string::npos;
}

bool isConnected(const std::string& route)
{
    return std::ranges::count(connections(), route) != 0;
}

constexpr double references[] = {2, 5, 10}, offsets[] = {0, 5};
constexpr const char* externalTerminals[] = {"APFI0", "ao0", "ao1"};
constexpr tExternalSourceCaps externalSource{{-11, 11}, externalTerminals};

// The range of channel 1 of a module that has more to choose from than any product.
struct tRichModule
{
    tRichModule()
    {
        range.initialize(caps);
        range.reference.internalValues = references;
        range.offset.internalValues = offsets;
    }

    void set(uint32_t id, const nKVVLU100::iValue& value)
    {
        for (iAttribute* attribute : range.attributeList())
            if (attribute->getID() == id) setAttributeByUser(*attribute, value, status);
    }

    tStatus2 choose(tLimits wanted, const tSettings& settings)
    {
        for (const auto& [id, value] : settings) set(id, value);
        set(aoMinimum, wanted.low);
        set(aoMaximum, wanted.high);
        task.range(wanted.low, wanted.high);
        range.choose(context, *castTo<tScalingChannelExpert>(task.task.channels()[0]->expert), 1, status);
        return std::exchange(status, {});
    }

    tContextBench bench{"kMOD-Q190", "kMOD-Q190"};
    tTestTask task{u"mod1/ao1"};
    const tExpertContext& context = bench.contextOf("mod1");
    tModuleAOCaps caps = *context.product->aoCaps.module;
    tAOOutputRange range;
    tStatus2 status;
};

using tDeltaSigmaRecord = tKMODCartridgeDSA_AOTimingControllerSettings;

}

TEST(OutputRange, isTheModulesOwnWhateverPartOfItIsAskedFor)
{
    const struct
    {
        const char* module;
        tLimits wanted;
        tSettings settings;
        tLimits span;
        int32_t bipolar, referenceCode;
    } cases[] = {{"kMOD-Q190", {-2, 3}, {}, {-10, 10}, 1, 0},
                 {"kMOD-Q190", {0, 3}, {{dacRangeHigh, 4}, {dacRangeLow, -1}}, {-10, 10}, 1, 0},
                 {"kMOD-Q190", {0, 3}, {{aoReferenceValue, 10}, {dacRangeHigh, 4}, {dacRangeLow, 0}}, {-10, 10}, 1, 0},
                 {"kMOD-Q192", {0.004, 0.02}, {}, {0, 0.02}, 0, 0},
                 {"kMOD-Q192", {0, 0.01}, {{dacRangeHigh, 0.01}}, {0, 0.02}, 0, 0},
                 {"kMOD-Q192", {0, 0.01}, {{dacRangeLow, 0}}, {0, 0.02}, 0, 0},
                 {"kMOD-Q192", {0, 0.01}, {{aoReferenceValue, 10}}, {0, 0.02}, 0, 0},
                 {"kMOD-Q192", {0.004, 0.02}, {{dacRangeLow, 0.004}}, {0, 0.02}, 0, 0},
                 {"kMOD-Q192", {0.004, 0.02}, {{aoReferenceValue, 10}, {dacRangeLow, 0.004}}, {0, 0.02}, 0, 0},
                 {"kMOD-Q188", {-1, 1}, {}, {-4.24264068712, 4.24264068712}, 1, 13}};
    for (const auto& row : cases)
    {
        SCOPED_TRACE(&row - cases);
        tTestBench bench{"", "", "", row.module};
        tTestTask task(u"mod1/ao1");
        apply(task.range(row.wanted.low, row.wanted.high).clock(2000), row.settings).verify();
        EXPECT_EQ(task.get<double>(dacRangeLow), row.span.low);
        EXPECT_EQ(task.get<double>(dacRangeHigh), row.span.high);
        EXPECT_EQ(task.get<double>(aoMinimum), row.wanted.low);
        EXPECT_EQ(task.get<double>(aoMaximum), row.wanted.high);
        const auto& converter = task.records<tAORefactorDACSettings>().at(0)->channels[0];
        EXPECT_EQ(converter.address, 3u * 32 + 1);
        EXPECT_EQ(converter.bipolar, row.bipolar);
        EXPECT_EQ(converter.referenceCode, row.referenceCode);
        EXPECT_EQ(converter.offsetCode, 7);
    }
}

TEST(OutputRange, thatTheModuleLacksIsRefusedWithTheChannelsName)
{
    const struct
    {
        const char* module;
        tSettings settings;
        int32_t code;
        uint32_t culprit;
    } cases[] = {
        {"kMOD-Q190", {{aoMaximum, 10.001}}, statuses::valueOutOfRange, aoMaximum},
        {"kMOD-Q192", {{aoMinimum, -0.001}}, statuses::valueOutOfRange, aoMinimum},
        {"kMOD-Q190", {{aoMinimum, 2}, {aoMaximum, 1}}, statuses::minimumNotBelowMaximum, aoMinimum},
        {"kMOD-Q190", {{aoReferenceValue, 7}}, statuses::valueOutOfRange, aoReferenceValue},
        {"kMOD-Q192", {{dacRangeLow, 0.004}, {dacRangeHigh, 0.02}}, statuses::valueOutOfRange, dacRangeLow},
        {"kMOD-Q190", {{aoMinimum, 10}, {aoMaximum, 10}, {dacRangeHigh, 10}}, statuses::outsideDacRange, dacRangeHigh}};
    for (const auto& row : cases)
    {
        SCOPED_TRACE(&row - cases);
        tTestBench bench{row.module};
        tTestTask task(u"mod1/ao1");
        const tStatus2 refusal = apply(task, row.settings).verify().takeStatus();
        EXPECT_EQ(refusal.code(), row.code);
        EXPECT_TRUE(mentions(refusal, std::to_string(row.culprit)) && mentions(refusal, "mod1/ao1"))
            << descriptionText(refusal);
        EXPECT_EQ(task.verify().takeCode(), row.code);
    }
}

TEST(OutputRange, isTheNarrowestThatHoldsTheLimitsAndKeepsToTheUsersSettings)
{
    const struct
    {
        bool allowsUnipolar;
        tLimits wanted;
        tSettings settings;
        tLimits span;
        bool isBipolar;
        int32_t referenceCode, offsetCode;
    } cases[] = {{false, {0, 1.5}, {}, {-2, 2}, true, 5, 7},
                 {false, {-3, 1}, {}, {-5, 5}, true, 1, 7},
                 {true, {0, 4}, {}, {0, 5}, false, 1, 7},
                 {true, {-1, 4}, {}, {-5, 5}, true, 1, 7},
                 {false, {4, 6.5}, {{aoOffsetValue, 5}}, {3, 7}, true, 5, 1},
                 {true, {5, 9}, {{aoOffsetValue, 5}}, {5, 10}, false, 1, 1},
                 {false, {-1, 3}, {{aoReferenceValue, 2}}, {-2, 2}, true, 5, 7},
                 {true, {0, 3}, {{aoReferenceValue, 10}}, {0, 10}, false, 0, 7},
                 {true, {-1, 3}, {{aoReferenceValue, 10}}, {-10, 10}, true, 0, 7},
                 {false, {1, 6}, {{aoReferenceValue, 2}, {aoOffsetValue, 5}}, {3, 7}, true, 5, 1},
                 {true, {5, 6}, {{aoReferenceValue, 2}, {aoOffsetValue, 5}}, {5, 7}, false, 5, 1},
                 {false, {0, 1}, {{dacRangeLow, -4}}, {-5, 5}, true, 1, 7},
                 {false, {0, 1}, {{dacRangeHigh, 6}}, {-10, 10}, true, 0, 7},
                 {true, {0, 1}, {{dacRangeLow, 0}}, {0, 2}, false, 5, 7},
                 {true, {0, 1}, {{dacRangeLow, 0}, {dacRangeHigh, 3}}, {0, 5}, false, 1, 7}};
    for (const auto& row : cases)
    {
        SCOPED_TRACE(&row - cases);
        tRichModule module;
        module.caps.unipolarAllowed = row.allowsUnipolar;
        ASSERT_EQ(module.choose(row.wanted, row.settings).code(), 0);
        const tLimits span = module.range.dacSpan(module.status), limits = module.range.outputLimits(module.status);
        EXPECT_EQ(std::pair(span.low, span.high), std::pair(row.span.low, row.span.high));
        EXPECT_EQ(limits.low, std::max(row.wanted.low, row.span.low));
        EXPECT_EQ(limits.high, std::min(row.wanted.high, row.span.high));
        EXPECT_EQ(module.range.isBipolar(), row.isBipolar);
        EXPECT_EQ(module.range.reference.code(), row.referenceCode);
        EXPECT_EQ(module.range.offset.code(), row.offsetCode);
    }
}

TEST(OutputRange, settingsThatLeaveNothingOfTheLimitsAreRefusedByWhatCouldHelp)
{
    const struct
    {
        tLimits wanted;
        tSettings settings;
        int32_t code, codeWithExternalSources;
    } cases[] = {{{-8, 0}, {{aoOffsetValue, 5}}, -200870, -200869},
                 {{4, 6}, {{aoReferenceValue, 2}}, -200867, -200867},
                 {{4, 6}, {{dacRangeHigh, 2}, {dacRangeLow, -2}}, -200872, -200872},
                 {{8, 9}, {{aoReferenceValue, 2}}, -200868, -200867},
                 {{-9, -8}, {{dacRangeHigh, 2}}, -200873, -200872},
                 {{8, 9}, {{aoReferenceValue, 2}, {aoOffsetValue, 5}}, -200866, -200866},
                 {{8, 9}, {{dacRangeHigh, 2}, {aoOffsetValue, 5}}, -200871, -200871},
                 {{0, 1}, {{aoReferenceValue, 2}, {dacRangeHigh, 3}}, -200077, -200077},
                 {{0, 1}, {{aoReferenceValue, 2}, {dacRangeLow, -3}}, -200077, -200077},
                 {{0, 1}, {{dacRangeHigh, 10.5}}, -200077, -200077},
                 {{0, 1}, {{aoOffsetValue, 1}}, -200077, -200077}};
    for (const auto& row : cases)
        for (const bool hasExternalSources : {false, true})
        {
            SCOPED_TRACE(&row - cases);
            tRichModule module;
            if (hasExternalSources) module.range.reference.external = module.range.offset.external = &externalSource;
            EXPECT_EQ(module.choose(row.wanted, row.settings).code(),
                      hasExternalSources ? row.codeWithExternalSources : row.code);
        }
}

TEST(ExternalReference, isOneOfTheModulesTerminalsButNotTheChannelsOwnOutput)
{
    const struct
    {
        const char16_t *given, *shown;
        int32_t code;
    } cases[] = {{u"apfi0", u"/mod1/APFI0", 3},
                 {u"/mod1/APFI0", u"/mod1/APFI0", 3},
                 {u"ao0", u"mod1/ao0", 8},
                 {u"mod1/ao0", u"mod1/ao0", 8},
                 {u"ao1", nullptr, 0},
                 {u"mod2/ao0", nullptr, 0},
                 {u"/mod2/APFI0", nullptr, 0},
                 {u"APFI1", nullptr, 0},
                 {u"", nullptr, 0}};
    for (const auto& row : cases)
    {
        SCOPED_TRACE(asciiOf(row.given));
        tRichModule module;
        module.range.reference.external = &externalSource;
        module.set(aoExternalReferenceTerminal, tCaseInsensitiveWString(row.given));
        const tStatus2 outcome = module.choose({-10.5, 10.5}, {{aoReferenceSource, 10167}, {aoReferenceValue, 10.75}});
        if (!row.shown)
        {
            EXPECT_EQ(outcome.code(), statuses::valueOutOfRange);
            EXPECT_TRUE(mentions(outcome, "/mod1/APFI0") && mentions(outcome, "mod1/ao0") &&
                        !mentions(outcome, "mod1/ao1"))
                << descriptionText(outcome);
            continue;
        }
        ASSERT_EQ(outcome.code(), 0) << descriptionText(outcome);
        EXPECT_EQ(module.range.reference.terminal.currentValue, row.shown);
        EXPECT_EQ(module.range.reference.code(), row.code);
        EXPECT_EQ(module.range.dacSpan(module.status).low, -10.75);
    }
}

TEST(ExternalReference, needsAValueThatItsInputTakesAndAModuleThatHasOne)
{
    tRichModule module;
    module.set(aoExternalReferenceTerminal, tCaseInsensitiveWString(u"APFI0"));
    EXPECT_EQ(module.choose({0, 1}, {{aoReferenceSource, 10167}}).code(), statuses::externalSourceNeedsValue);
    EXPECT_EQ(module.choose({0, 1}, {{aoReferenceValue, 3}}).code(), statuses::valueOutOfRange);
    module.range.reference.external = &externalSource;
    EXPECT_EQ(module.choose({0, 1}, {}).code(), 0);
    EXPECT_EQ(module.choose({0, 1}, {{aoReferenceValue, 12}}).code(), statuses::valueOutOfRange);

    // Without an input for a reference, the module's own limits hold.
    tRichModule other;
    other.range.offset.external = &externalSource;
    other.set(aoExternalOffsetTerminal, tCaseInsensitiveWString(u"ao0"));
    EXPECT_EQ(other.choose({2, 4}, {{aoOffsetSource, 10167}, {aoOffsetValue, 3}}).code(), 0);
    EXPECT_EQ(other.range.offset.code(), 8);
    EXPECT_EQ(other.range.dacSpan(other.status).low, 1);
    EXPECT_EQ(other.choose({2, 10.5}, {}).code(), statuses::valueOutOfRange);
}

TEST(OutputChannel, isTakenOnceAndServesOnlyTheAttributesOfItsModule)
{
    tTestBench bench{"kMOD-Q190", "kMOD-Q188"};
    tTestTask task(u"mod1/ao2, mod2/ao0");
    const tStatus2 refusal = task.add(u"mod1/ao1:2", {.name = u"again"}).takeStatus();
    EXPECT_EQ(refusal.code(), statuses::aoChannelUsedTwice);
    EXPECT_TRUE(mentions(refusal, "mod1/ao2") && mentions(refusal, "again1")) << descriptionText(refusal);
    task.clock(2000).verify();
    EXPECT_EQ(task.records<tMultiAO_DACSettings>().at(0)->addresses.size(), 2u);

    EXPECT_EQ(task.get<std::string>(physicalChannelName), "mod1/ao2");
    EXPECT_FALSE(task.attribute(onChannels(u"mod1/ao2"), aoIdleOutputBehavior));
    EXPECT_TRUE(task.attribute(onChannels(u"mod2/ao0"), aoIdleOutputBehavior));
    EXPECT_FALSE(task.attribute(onChannels(), aoOffsetValue));

    auto* channel = castTo<tKMODCartridgeAOChannelExpert>(task.task.channels()[0]->expert);
    bool inverted = false;
    EXPECT_EQ(channel->scaleForward(-16384, 0, 0, inverted, task.status), -5);
    EXPECT_EQ(channel->scaleInverse(2.5, 0, 0, inverted, task.status), 8192);
}

TEST(OutputModule, namesTheChannelsOfItsTaskThatReportAFault)
{
    const std::tuple<uint32_t, uint32_t, uint32_t> queries[] = {
        {259, 10730, 10731}, {260, 10732, 10733}, {261, 10728, 10729}, {262, 12475, 12476}};
    for (const auto& [code, flag, list] : queries)
    {
        tTestBench bench{"kMOD-Q192"};
        tTestTask task(u"mod1/ao3:1");
        EXPECT_EQ(task.commit().get<uint32_t>(flag), 0u);
        bench.answer("nKVMRX100::tKMODCartridgeDACSupervisor", code, bytesOf(uint32_t{0b1011}));
        EXPECT_EQ(task.get<uint32_t>(flag), 1u);
        EXPECT_EQ(task.get<tVector<tCaseInsensitiveWString>>(list),
                  (tVector<tCaseInsensitiveWString>{u"mod1/ao3", u"mod1/ao1"}));
    }
}

TEST(OutputModule, hasTheRecordsOfItsPresentTimingAlone)
{
    for (const char* chassis : {"kMOD-Q123", "kFPX-Q108"})
    {
        tTestBench bench{chassis, "kMOD-Q190"};
        tTestTask task(u"mod1/ao0:2");
        task.range(-10, 10);
        const struct
        {
            int32_t timing;
            uint32_t updatesTogether, scanLists, fifos;
        } steps[] = {{10388, 0, 1, 1}, {10390, 1, 1, 0}, {10390, 0, 0, 0}, {10388, 0, 1, 1}, {10390, 0, 0, 0}};
        double value = 0;
        for (const auto& step : steps)
        {
            SCOPED_TRACE(chassis + (", step " + std::to_string(&step - steps)));
            task.set(sampleTimingType, step.timing).set(useOutputControllerOnDemand, step.updatesTogether);
            task.write({{0}, {0}, {++value}}).start();
            waitUntil(now() + timeOf(0.01));
            task.stop();
            ASSERT_FALSE(task.status.isError());
            EXPECT_NEAR(analogOutputOf(bench.device("mod1"), "ao2").valueAt(now()), value, 1e-3);
            EXPECT_EQ(task.records<tKMODCartridgeAOScanlistSettings>().size(), step.scanLists);
            EXPECT_EQ(task.records<tKMODCartridgeFIFOSettings>().size(), step.fifos);
        }
    }
}

TEST(OutputModule, setsUpItsBlocksInOneBatchWhenItIsClocked)
{
    tTestBench bench{"kMOD-Q190"};
    tTestTask task(u"mod1/ao0");
    task.clock(1000).write({{0}}).start().unreserve();
    std::string order;
    for (const tLogEntry& entry : bench.log(tRequest::primitiveOperation))
        for (const char* block : {"CartridgeDAC", "FIFO", "Scanlist", "Batch", "Misc", "SPI", "Processor"})
            if (entry.target.find(block) != std::string::npos)
                order += block + (":" + std::to_string(entry.code)) + " ";
    EXPECT_TRUE(order.starts_with("CartridgeDAC:1 FIFO:1 Scanlist:1 Batch:490 Misc:1 SPI:1 Processor:1 Batch:491 "
                                  "FIFO:4100 FIFO:4101 Batch:490 Processor:4 SPI:4 Misc:4 Batch:491 CartridgeDAC:4 "))
        << order;
}

TEST(DeltaSigmaOutput, runsAtTheSlowestOfItsRatesThatIsFastEnough)
{
    const struct
    {
        tSettings settings;
        double rate; // 0: too fast
    } cases[] = {{{{sampleClockRate, 3000}}, 51200.0 / 17},  {{{sampleClockRate, 1}}, 1600},
                 {{{sampleClockRate, 25600 + 5e-8}}, 25600}, {{{sampleClockRate, 25600.001}}, 51200},
                 {{{sampleClockRate, 51200.001}}, 0},        {{{sampleClockTimebaseDivisor, 600}}, 25600},
                 {{{sampleClockTimebaseDivisor, 255}}, 0}};
    for (const auto& row : cases)
    {
        SCOPED_TRACE(&row - cases);
        tTestBench bench{"kMOD-Q188"};
        tTestTask task(u"mod1/ao0");
        apply(task.set(sampleTimingType, values::sampleTimingType::sampleClock), row.settings).verify().verify();
        if (row.rate == 0)
        {
            EXPECT_EQ(task.takeCode(), statuses::sampleClockRateTooHigh);
            continue;
        }
        EXPECT_DOUBLE_EQ(task.get<double>(sampleClockRate), row.rate);
        EXPECT_DOUBLE_EQ(task.get<uint32_t>(sampleClockTimebaseDivisor) * row.rate, 13107200);
        EXPECT_DOUBLE_EQ(task.set(aoPulseWidthUnits, 10364).get<double>(aoPulseWidth), 0.5 / row.rate);
        EXPECT_EQ(task.set(aoPulseWidthUnits, 10286).get<double>(aoPulseWidth), 0.5);
    }
}

TEST(DeltaSigmaOutput, getsItsFastestRateBackWithAFasterTimebase)
{
    tTestBench bench{"kFPX-Q108", "kMOD-Q188"};
    tTestTask task(u"mod1/ao0");
    task.clock(1).set(sampleClockTimebaseRate, 12.8e6);
    EXPECT_DOUBLE_EQ(task.get<double>(sampleClockRate), 50000.0 / 31);
    EXPECT_EQ(task.clock(51200).verify().takeCode(), statuses::sampleClockRateTooHigh);
    EXPECT_EQ(task.set(sampleClockTimebaseRate, 13107200).get<double>(sampleClockRate), 51200);
}

TEST(DeltaSigmaOutput, waitsOutTheDelayOfItsTask)
{
    // A period of its timebase takes seven ticks of the chassis, two of which it needs anyway.
    tTestBench bench{"kMOD-Q188"};
    tTestTask task(u"mod1/ao0");
    const auto delayCount = [&] {
        return task.verify().verify().records<tDeltaSigmaRecord>().at(0)->timing.delayCount;
    };
    task.clock(25600);
    EXPECT_EQ(delayCount(), 5u);
    EXPECT_DOUBLE_EQ(task.get<double>(moduleDelay), 34 / 25600.0 + 5 / 80e6);
    task.set(addedModuleDelay, 1e-4);
    EXPECT_EQ(delayCount(), 8005u);
    for (const double tooLong : {1e-3, 0x1p32 / 80e6})
        EXPECT_EQ(task.set(addedModuleDelay, tooLong).verify().takeCode(), statuses::delayTooLongForChassis);
}

TEST(DeltaSigmaOutput, takesItsTimebaseOverThePathThatItsSourceNeeds)
{
    const struct
    {
        const char* chassis;
        const char16_t* source;
        int32_t role;
        std::vector<std::string> routes;
    } cases[] = {{"kMOD-Q123",
                  u"/mod1/ao/SampleClockTimebase",
                  15861,
                  {"/mod1/ao/SampleClockTimebase -> /rack1/Slot2/ExportOversample (2)",
                   "/rack1/Slot2/ExportOversampleHF -> /mod2/ao/SampleClockTimebaseHF"}},
                 {"kMOD-Q123",
                  u"/mod1/ao/SampleClockTimebase",
                  14831,
                  {"/mod1/OversampleHF -> /rack1/Slot2/ExportOversampleHF (2)"}},
                 {"kMOD-Q123",
                  u"/mod3/ao/SampleClockTimebase",
                  15861,
                  {"/mod3/OversampleHF -> /rack1/Slot2/ExportOversampleHF (2)"}},
                 {"kMOD-Q123", u"/rack1/PFI0", 14831, {"/rack1/PFI0HF -> /rack1/Slot2/ExportOversampleHF (2)"}},
                 {"kMOD-Q123",
                  u"/rack1/13.1072MHzTimebase",
                  15861,
                  {"/rack1/13.1072MHzTimebase -> /rack1/Slot2/ExportOversampleHF (2)"}},
                 {"kFPX-Q108",
                  u"/rack1/13.1072MHzTimebase",
                  15861,
                  {"/rack1/13.1072MHzTimebase -> /mod2/ao/SampleClockTimebaseHF"}}};
    for (const auto& row : cases)
    {
        SCOPED_TRACE(&row - cases);
        tTestBench bench{row.chassis, "kMOD-Q188", "kMOD-Q188", "kMOD-Q123", "kMOD-Q188"};
        terminalOf(bench.device("rack1"), "PFI0").apply(squareWave(13107200));
        tTestTask task(u"mod1/ao0, mod2/ao0");
        task.range(-4, 4).clock(25600).set(syncRole, row.role);
        task.set(sampleClockTimebaseSource, tCaseInsensitiveWString(row.source)).set(sampleClockTimebaseRate, 13107200);
        task.write({{0, 0}, {1, 2}}).start();
        for (const std::string& route : row.routes)
            EXPECT_TRUE(isConnected(route)) << testing::PrintToString(connections());
        EXPECT_NEAR(analogOutputOf(bench.device("mod2"), "ao0").valueAt(now() + timeOf(1.5 / 25600)), 2, 1e-6);
    }

    tTestBench bench{"kMOD-Q188"};
    tTestTask task(u"mod1/ao0");
    task.clock(2000).set(sampleClockTimebaseSource, tCaseInsensitiveWString(u"PFI0")).set(sampleClockTimebaseRate, 5e6);
    EXPECT_EQ(task.verify().takeCode(), 0);
    const tStatus2 tooSlow = task.set(syncRole, 14831).verify().takeStatus();
    EXPECT_EQ(tooSlow.code(), statuses::valueOutOfRange);
    EXPECT_TRUE(mentions(tooSlow, "4867")) << descriptionText(tooSlow);
}

TEST(DeltaSigmaOutput, goesOffAfterATaskOverSeveralDevices)
{
    tTestBench bench{"kMOD-Q188"};
    tTestTask task(u"mod1/ao1");
    const auto idleCodes = [&] { return task.verify().records<tDeltaSigmaRecord>().at(0)->timing.idleOutputCodes; };
    task.clock(2000);
    EXPECT_EQ(idleCodes(), (tVector<uint32_t>{3, 0}));
    task.set(syncRole, 14831);
    EXPECT_EQ(idleCodes(), (tVector<uint32_t>{3, 1}));
    EXPECT_EQ(task.set(aoIdleOutputBehavior, 12528).verify().takeCode(), statuses::valueOutOfRange);
}
