// Rules of the analog-input channel that the catalogue calls on little or never, each with a product changed to have
// it.
#include "channelCases.h"
#include "kvmiox/expertInterfaces.h"
#include "kvmiox/tExpertContext.h"
#include "kvmiox/talsa/ai/tKMODCartridgeAIChannelExpert.h"
#include "kvmiox/talsa/input/inputModuleInterfaces.h"

#include "kvaqxfu/physicalChannels.h"
#include "kvmiorlp/moduleCaps.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"

using namespace channelCases;
using namespace nKVMEX100;
using namespace nKVMRX100;

namespace
{

// Channels of a changed copy of the product, under the chassis channel of a real task.
struct tAltered
{
    // Builds the bench and a real task on mod1/ai0 first, then borrows from that task what a
    // channel expert needs: its parent, name, task and configuration. The product alone is
    // replaced by a changeable copy.
    explicit tAltered(const char* module) : bench{module}
    {
        const auto& channel = *task.task.channels()[0];
        real = castTo<tKMODCartridgeAIChannelExpert>(
            channel.expert->queryChannelExpertInterfaceChainToParent(staticGetClass<iKMODAIChannelQueries>(), status));
        const tExpertContext& original =
            castTo<iKMODCartridgeAITimingExpert>(task.task.experts().nodes()[1].expert->queryExpertInterface(
                                                     staticGetClass<nKVEXL200::iTimingExpert>(), status))
                ->getContext();
        // The copied product still points to the capabilities of the original, so these are copied
        // as well and the pointers are turned to the copies. Without that, a test's change would
        // reach the original's data and could show in other tests.
        product = *original.product;
        ai = *product.aiCaps.module;
        moduleCaps = *product.moduleCaps;
        calibration = *product.calibrationCaps;
        product.aiCaps.module = &ai;
        product.moduleCaps = &moduleCaps;
        product.calibrationCaps = &calibration;
        context.task = original.task;
        context.configuration = original.configuration;
        // The context holds a pointer, so changes made to product, ai, moduleCaps or calibration
        // after construction are still seen by channels added later.
        context.product = &product;
    }

    // Sets up one more channel on the changed product and then applies the settings to it. The
    // reference stays valid when further channels are added, because the vector holds pointers.
    // Failures are left in status for the test to examine.
    tKMODCartridgeAIChannelExpert& add(const char16_t* input, const tSettings& settings = {})
    {
        channels.push_back(std::make_unique<tKMODCartridgeAIChannelExpert>());
        // The retriever is handed over as it is now: null unless useDefaultRetriever was called
        // before.
        channels.back()->setUp(context, real->getParent(), real->getName(), {.names = {input}}, retriever.get(), 0,
                               status);
        set(settings);
        return *channels.back();
    }

    // Acts on the last channel added, so at least one must exist. An id that the channel does not
    // serve fails the test, and the remaining settings are still applied.
    void set(const tSettings& settings)
    {
        for (const tSetting& setting : settings)
            if (iAttribute* attribute = channels.back()->queryChannelAttributePtr(setting.id, status))
                setAttributeByUser(*attribute, setting.value, status);
            else
                ADD_FAILURE() << "no attribute " << setting.id;
    }

    // The entry of the last channel.
    tFrontEndChannel fill(double rate = 1000)
    {
        tScanlistContext module{channels};
        tAIScanningFrontEndSettings::tPowerOutput power;
        tFrontEndChannel record;
        // All channels are filled in order, since a check may concern the whole scan list, but the
        // record is emptied for each one. What remains is the entry of the last.
        for (const auto& channel : channels) channel->fillFrontEndRecord(module, record = {}, power, rate, status);
        return record;
    }

    template <class T> T get(uint32_t id) { return valueOfAttribute<T>(*channels.back(), id, status); }
    // Hands over the status and resets it, so that one test can provoke several refusals in a row
    // without an earlier one hiding the next.
    tStatus2 takeStatus() { return std::exchange(status, {}); }

    // Must run before add, which passes the retriever on, and after the changes to calibration
    // that initialize is meant to find in the product.
    void useDefaultRetriever()
    {
        retriever = newInstanceOf<iCalibrationDataRetriever>("nKVMEX100::tDummyAICalibrationDataRetriever", status);
        retriever->initialize(context.configuration, &product, status);
    }

    // The order of the members matters: the bench exists before the task that needs its module,
    // and destruction runs backwards, so the channels go before the retriever, context and copied
    // product that they were given pointers to.
    tTestBench bench;
    tTestTask task{u"mod1/ai0"};
    tStatus2 status;
    tKMODCartridgeAIChannelExpert* real;
    tProductDescriptor product;
    tModuleAICaps ai;
    tKMODCartridgeCaps moduleCaps;
    tCalibrationCaps calibration;
    tExpertContext context;
    std::unique_ptr<iCalibrationDataRetriever> retriever;
    std::vector<std::unique_ptr<tKMODCartridgeAIChannelExpert>> channels;
};

}

TEST(AlteredProducts, aChannelThatTheModuleLacksIsRefused)
{
    tAltered module("kMOD-Q145");
    module.add(u"ai99");
    expectRefusal(module.status, -200170, "30:\"ai99\"");
}

TEST(AlteredProducts, codesAndValuesConvertWithinTheRange)
{
    tAltered module("kMOD-Q145");
    // Limits of -2 and 2 lead to the range of plus and minus 5 V, as the values below show: code
    // 16384 of 32768 is half of 5 V.
    auto& channel = module.add(u"ai0", {{aiMinimum, -2}, {aiMaximum, 2}});
    bool inverted = false;
    EXPECT_EQ(channel.scaleForward(16384, 1, 0, inverted, module.status), 2.5);
    EXPECT_EQ(channel.scaleInverse(-5, 1, 0, inverted, module.status), -32768);
    // With 1 as the third argument a value beyond the range is held at its end: -40000 gives -5,
    // and 6 V gives 32768. With 0 the same 6 V is refused further down.
    EXPECT_EQ(channel.scaleForward(-40000, 1, 1, inverted, module.status), -5);
    EXPECT_EQ(channel.scaleInverse(6, 1, 1, inverted, module.status), 32768);
    EXPECT_EQ(module.status.code(), 0);
    channel.scaleInverse(6, 1, 0, inverted, module.status);
    expectRefusal(module.status, -200077, "0:\"mod1/ai0\"");
    EXPECT_FALSE(inverted);
}

TEST(AlteredProducts, currentsFromAThresholdOnAreRoundedUp)
{
    using excitations::amperes;
    tAltered module("kMOD-Q179");
    // 0.004 A stays in the supported list but is forbidden for voltage measurement, so it can be
    // neither chosen nor offered in the refusal.
    const tExcitationRestriction notForVoltage[] = {
        {tExcitationRestriction::tKind::forUsageType, amperes(0.004), usagePosition::voltage}};
    const tExcitationCaps caps{.supported = {amperes(0.004), amperes(0.001), amperes(0.0005), amperes(0.0001)},
                               .currentThreshold = amperes(0.0005),
                               .restrictions = notForVoltage};
    module.ai.excitation = &caps;
    module.add(u"ai0");
    auto& source = *typedAttribute<int32_t>(*module.channels[0], excitationSource, module.status);
    // Without a range the attribute no longer limits which source the settings below may choose.
    source.range = nullptr;
    module.set({{excitationSource, values::excitationSource::internal},
                {excitationVoltageOrCurrent, values::excitationVoltageOrCurrent::current}});

    // The threshold is 0.0005 A. Below it 0.0003 goes to 0.0001, at it 0.0005 stays, and above it
    // 0.0006 goes up to 0.001.
    for (const auto& [requested, chosen] : {std::pair{0.0003, 0.0001}, {0.0005, 0.0005}, {0.0006, 0.001}})
    {
        module.set({{excitationValue, requested}});
        EXPECT_DOUBLE_EQ(valueToDouble(module.fill().excitation), chosen);
    }
    // One request lies below the smallest current, and the other asks for the restricted one. Both
    // refusals list the three currents that remain, in ascending order.
    for (const double requested : {0.00005, 0.004})
    {
        module.set({{excitationValue, requested}});
        module.fill();
        expectRefusal(module.takeStatus(), -200077, "19:[0.0001, 0.0005, 0.001]");
    }
}

TEST(AlteredProducts, whenNoRangeIsLeftTheSettingThatTookThemIsBlamed)
{
    using enum tRangeRule::tKind;
    {
        tAltered module("kMOD-Q177");
        const tKFPXScaledRange other = plusMinus(1, rangeUnit::volts);
        // The first rule removes the module's range at 2.5 V. The second concerns another range
        // and supplies the 5 V that the refusal suggests instead.
        const tRangeRule rules[] = {
            {.kind = removeForExcitation, .range = &module.ai.ranges[0], .excitation = excitations::volts(2.5)},
            {.kind = removeForExcitation, .range = &other, .excitation = excitations::volts(5)}};
        module.ai.rangeRules = rules;
        module.add(u"ai0");
        module.fill();
        expectRefusal(module.status, -200077, "43:attribute 6133 | 36:2.5 | 19:5");
    }
    tAltered module("kMOD-Q179");
    const tKFPXScaledRange other = plusMinus(1, rangeUnit::volts);
    // The same pattern for terminals: the refusal names the differential setting that removed the
    // range and offers the referenced one, which occurs only in the rule for the other range.
    const tRangeRule rules[] = {{removeForTerminals, &module.ai.ranges[0], terminalPosition::differential},
                                {removeForTerminals, &other, terminalPosition::referenced}};
    module.ai.rangeRules = rules;
    module.add(u"ai0");
    module.fill();
    expectRefusal(module.takeStatus(), -200077, "36:enum of 4247 10106 | 19:enum of 4247 10083");

    // With no ranges to begin with, no setting can be blamed, and the code is a different one.
    module.ai.ranges = {};
    module.fill();
    EXPECT_EQ(module.status.code(), -50150);
}

TEST(AlteredProducts, thresholdsAreRoundedUpToTheStepsOfTheComparator)
{
    // Eight bits for 0 to 10 V: a step is 10 / 256 V.
    tAltered module("kMOD-Q179");
    module.ai.thresholdBits = 8;
    module.ai.channelOption = 1;
    module.ai.thresholdDefault = 10;
    module.add(u"ai0", {{lowerThreshold, 1}});
    const tFrontEndChannel record = module.fill();
    // 1 V is 25.6 steps and becomes 26. The default of 10 V would be step 256, one more than eight
    // bits can hold, so it ends at 255.
    EXPECT_EQ(std::tuple(record.lowerThresholdCode, record.upperThresholdCode, record.channelOption),
              std::tuple(26u, 255u, 1u));
    EXPECT_DOUBLE_EQ(module.get<double>(lowerThreshold), 26 * 10. / 256);

    // While errors are not reported, 11 V is silently held at 10 V and the status stays clear.
    module.set({{upperThreshold, 11}});
    module.fill();
    EXPECT_EQ(module.get<double>(upperThreshold), 10);
    EXPECT_EQ(module.status.code(), 0);

    // The threshold is not set again here, yet the refusal names 11: holding the value at 10 did
    // not overwrite what the user had asked for.
    module.set({{thresholdErrorsReported, 1}});
    module.fill();
    expectRefusal(module.takeStatus(), -200077, "166:attribute 12684 | 36:11 | 152:-10 | 153:10");
    // 1.01 V is 25.856 steps and also rounds up to 26, the step of the lower threshold, so nothing
    // is left between the two.
    module.set({{upperThreshold, 1.01}});
    module.fill();
    expectRefusal(module.takeStatus(), -200082, "43:attribute 12685");
}

TEST(AlteredProducts, aShortScanCannotSpanBothChainsOfConverters)
{
    // Only the third channel differs between the cases. Each round builds its own module, because
    // channels added to one would stay in its scan list.
    for (const auto& [last, code] : {std::pair{u"ai20", 0}, {u"ai21", -209866}, {u"ai2", 0}})
    {
        tAltered module("kMOD-Q145");
        module.ai.chainedConverters = true;
        for (const char16_t* input : {u"ai0", u"ai1", last}) module.add(input);
        module.fill();
        expectRefusal(module.status, code, code == 0 ? "" : R"(109:["ai0", "ai1", "ai21"] | 435:"Q160scanlist")");
    }
}

TEST(AlteredProducts, aFilterTellsItsValuesAtTheChosenCutoff)
{
    constexpr double divisors[] = {2, 4, 8}, first[] = {1, 2, 3}, fourth[] = {7, 8, 9};
    // Both rows have the same response and differ in order, so the order alone decides between
    // them. The second row has values for its first and fourth places and leaves the middle two
    // empty.
    const tFilterCaps rows[] = {
        {.response = 16152, .order = 1, .divisors = divisors},
        {.response = 16152, .order = 4, .divisors = divisors, .valuesAtCutoff = {first, {}, {}, fourth}}};
    tAltered module("kMOD-Q186");
    module.ai.filters = rows;
    module.ai.filterPerChannel = true;
    module.add(u"ai0");
    // The first channel keeps its defaults. Since fill returns the last channel's entry, the block
    // below belongs to ai1.
    module.add(u"ai1", {{digitalFilterOrder, 4}, {digitalFilterCutoff, 7000}});
    const tFilterSettingsBlock block = module.fill(51200).filter;
    // At 51200 samples per second the divisors give cutoffs of 25600, 12800 and 6400. The
    // requested 7000 goes up to 12800, the second divisor.
    EXPECT_EQ(module.get<double>(digitalFilterCutoff), 12800);
    // The second divisor picks the second number of each list, 2 and 8, and the empty lists give
    // 0. Row index 1 is the row of order 4.
    EXPECT_EQ(std::tuple(block.rowIndex, block.order, block.valuesAtCutoff),
              std::tuple(1, 4u, std::array{2., 0., 0., 8.}));

    // No row has this response, so the refusal blames the response and not the order or the
    // cutoff.
    module.set({{digitalFilterResponse, 16076}});
    module.fill();
    expectRefusal(module.status, -200077, "43:attribute 12661");
}

TEST(AlteredProducts, theDefaultRetrieverTakesTheConverterForIdeal)
{
    // The range spans 20 V. Hardware divides it into 65536 codes and a simulated device into
    // 65534, while four left-justified bytes divide each of the 65536 steps by another 65536.
    for (const auto& [isSimulated, bytes, weight] :
         {std::tuple{false, 0u, 20. / 65536}, {true, 0u, 20. / 65534}, {false, 4u, 20. / 65536 / 65536}})
    {
        tAltered module("kMOD-Q145");
        module.bench.device("mod1").saysItIsSimulated = isSimulated;
        module.ai.leftJustifiedBytes = bytes;
        // The calibration and the device flag are changed before the retriever is initialized and
        // the channel is added.
        module.calibration.retrieverSetupWord = 1;
        module.useDefaultRetriever();
        auto& channel = module.add(u"ai0");
        EXPECT_TRUE(module.fill().calibrationWords == (tVector<uint32_t>{0, 0}));
        channel.commitInputExpression(3, module.status);
        // The offset is 0, and the slope is the weight of one code times the 3 that was committed:
        // 60 / 65536 in the first case.
        EXPECT_TRUE(module.get<tVector<double>>(aiCalibrationCoefficients) == (tVector<double>{0, weight * 3}));
        EXPECT_EQ(module.status.code(), 0);
    }
}

TEST(AlteredProducts, coldJunctionConstantsAreReadFromTheModule)
{
    tAltered module("kMOD-Q153");
    module.ai.autoZeroCount = 0;
    module.calibration.coldJunctionConstants = 2;
    // An ordinary input does not serve the constants at all, which a null attribute shows. The
    // cold junction channel added next does serve them, and there the read itself fails.
    EXPECT_EQ(module.add(u"ai0").queryChannelAttributePtr(aiSelfCalibrationConstants, module.status), nullptr);
    module.add(u"_cjtemp");
    module.fill();
    module.get<tVector<int32_t>>(aiSelfCalibrationConstants);
    EXPECT_EQ(module.status.code(), -200479);
}

TEST(AlteredProducts, wiringNamesTheTerminalsOfEachKindOfConnector)
{
    // The pin of a key is its last two digits, and 50 more from 400 on.
    static constexpr tConnectorTerminal terminals[] = {{0, u"A", 0},   {1, u"B", 1},   {8, u"", 8},
                                                       {9, u"N", 9},   {257, u"", 99}, {401, u"", 51},
                                                       {421, u"", 71}, {441, u"", 91}, {447, u"", 97}};
    // Positions 1 and 9 are those that ai1 uses for plus and minus, which is why every case below
    // adds ai1.
    static constexpr tConnectorTerminal lugs[] = {{1, u"", 0}, {9, u"", 1}};
    using tNames = std::vector<std::pair<uint32_t, const char*>>;
    constexpr uint32_t plus = wiringPositiveInput, minus = wiringNegativeInput, fifth = wiringBridgeCompletionOrSense,
                       voltsOut = wiringPositiveVoltageExcitation, voltsBack = wiringNegativeVoltageExcitation,
                       amperesOut = wiringPositiveCurrentExcitation, amperesBack = wiringNegativeCurrentExcitation,
                       supply = wiringPositiveExternalExcitation;
    // A small bridge signal with 2.5 V of excitation, used for the row that expects the full
    // bridge accessory.
    const tSettings bridge{
        {aiUsageType, excitedVoltage}, {excitationValue, 2.5}, {aiMinimum, -0.01}, {aiMaximum, 0.01}};
    // An expected empty string differs from null: the attribute exists, but the wiring has no such
    // terminal. The second row, for instance, changes only the terminal configuration, and minus
    // moves from "9" to "AIGND/1".
    const struct
    {
        const char* module;
        const char* connector;
        tSettings settings;
        tNames expected; // null: not served
    } cases[] = {
        {"kMOD-Q145", "", {}, {{plus, "1"}, {minus, "9"}, {wiringLabel, "B"}, {fifth, nullptr}, {supply, nullptr}}},
        {"kMOD-Q145",
         "",
         {{aiTerminalConfiguration, values::terminalConfiguration::referencedSingleEnded}},
         {{minus, "AIGND/1"}}},
        {"kMOD-Q156", "", {}, {{amperesOut, "51"}, {amperesBack, "71"}, {voltsOut, ""}}},
        {"kMOD-Q157", "", {{resistanceConfiguration, 3}}, {{plus, ""}, {minus, "AIGND/1"}, {amperesOut, "1"}}},
        {"kMOD-Q175", "", {}, {{voltsOut, "51"}, {amperesOut, ""}, {fifth, "97"}}},
        {"kMOD-Q177",
         "37PinDSub",
         {{excitationSource, values::excitationSource::external}},
         {{supply, "10"}, {wiringNegativeExternalExcitation, "29"}}},
        {"kMOD-Q177", "KV-Q177", {}, {{plus, "CH1/1"}, {minus, "CH1/9"}, {voltsBack, "CH1/71"}, {supply, ""}}},
        {"kMOD-Q177",
         "KV-Q177",
         {{bridgeConfiguration, values::bridgeConfiguration::quarterBridge},
          {excitationSource, values::excitationSource::external}},
         {{plus, "CH1/IN+"}, {minus, ""}, {fifth, "CH1/QTR"}, {wiringConnectorName, "KV-Q177_qtr"}, {supply, "EX+"}}},
        {"kMOD-Q179", "DoubleRingLug", {}, {{plus, "AI+"}, {minus, "AI-"}}},
        {"kMOD-Q159",
         "",
         bridge,
         {{plus, "1"}, {minus, "91"}, {voltsOut, "51"}, {voltsBack, "9"}, {bridgeAccessoryName, "Full Bridge NoSC"}}},
        {"kMOD-Q159",
         "",
         {{aiUsageType, usageTypeAI::current}, {aiMinimum, 0}, {aiMaximum, 0.1}},
         {{plus, "51"}, {minus, "9"}, {voltsOut, ""}}},
    };
    for (const auto& row : cases)
    {
        SCOPED_TRACE(std::string(row.module) + " " + row.connector);
        tAltered module(row.module);
        // Each module gets the same table under the row's connector name, before the channel is
        // added, so differences in the result come from the name, the module and the settings.
        module.moduleCaps.connector = {.name = row.connector, .terminals = terminals};
        if (row.connector == std::string_view("DoubleRingLug")) module.moduleCaps.connector->terminals = lugs;
        auto& channel = module.add(u"ai1", row.settings);
        module.fill();
        for (const auto& [id, name] : row.expected)
            if (name)
                EXPECT_EQ(asciiOf(module.get<tCaseInsensitiveWString>(id)), name) << id;
            else
                EXPECT_EQ(channel.queryChannelAttributePtr(id, module.status), nullptr) << id;
        // Also shows that asking for an attribute that is not served leaves no error behind.
        EXPECT_EQ(module.status.code(), 0);
    }

    // A product without any connector description is another matter: merely asking for the wiring
    // attribute reports an error.
    tAltered module("kMOD-Q145");
    module.moduleCaps.connector.reset();
    module.add(u"ai0").queryChannelAttributePtr(plus, module.status);
    EXPECT_EQ(module.status.code(), -201380);
}
