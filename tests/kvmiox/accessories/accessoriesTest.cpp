/*
 * Checks how an accessory, such as a terminal block, changes what a module reports and measures.
 * The first test looks up rows of the accessory table directly. The others set up a simulated
 * bench, attach the accessory before creating the task, and then read wiring, sensor and
 * calibration attributes or samples. Attributes that the accessory does not own are passed on to
 * the module, and the last tests check that hand-over and the cleanup after a refused allocation.
 */
#include "analogSignals.h"
#include "fixtures/products.h"
#include "fixtures/tasks.h"
#include "kvaqxfu/channelNames.h"
#include "kvmiorlp/tKMODCartridgeCaps.h"
#include "kvmiox/accessories/accessoryTable.h"
#include "kvobxu/byteStreams.h"
#include "os/allocationScript.h"

using namespace nKVMEX100;
using namespace attributes;

namespace
{

constexpr uint32_t tbQ154 = 0x753E, tbQ152 = 0x77B7, tbQ152Mini = 0x781B;

std::u16string inMod1(tWideView channel)
{
    return u"mod1/" + std::u16string(channel.units());
}

}

TEST(Accessories, areFoundByProductElseByTheNameOfTheModulesConnector)
{
    constexpr uint32_t plain = 0x72C5;
    tStatus2 status;
    const uint32_t withTwoConnectors = nKVMRX100::findProductDescriptorByName("kMOD-Q158", status)->productID;
    // A key in the table decides first, and 0x781A needs no connector name at all. The unknown key
    // 0x1234 falls back to the connector's name, read without regard to case, and only if the
    // connector's last field is true. For key 0 the module counts as well: the one with two
    // connectors finds nothing.
    const struct
    {
        uint32_t key, module;
        nKVMRX100::tConnectorCaps connector;
        std::string found;
    } cases[] = {
        {0x7184, plain, {"2PinCombicon", 0, true}, "TJ-37F-LP"},
        {0x7184, plain, {"2PinCombicon", 3, true}, "TJ-37F-LP"},
        {0x7184, plain, {"2PinCombicon", 2, true}, ""},
        {0x71B3, plain, {"tj-37fv", 3, true}, "TJ-37FV"},
        {0x1234, plain, {"36PINWEIDMULLER", 0, true}, "36PinWeidmuller"},
        {0x1234, plain, {"36PinWeidmuller", 0, false}, ""},
        {0, plain, {"36PinWeidmuller", 0, true}, "12PinCombicon"},
        {0, withTwoConnectors, {"36PinWeidmuller", 0, true}, ""},
        {0x781A, withTwoConnectors, {}, "KV Q233F"},
    };
    for (const auto& c : cases)
    {
        const tAccessory* row = findAccessoryTableRow(c.key, &productWithID(c.module), &c.connector, status);
        EXPECT_EQ(row ? asciiOf(row->name) : "", c.found) << &c - cases;
    }
    // One status served all rows, so finding no accessory is an answer and not an error.
    EXPECT_EQ(status.code(), 0);

    for (const auto& [name, connector] : {std::pair(u"ai1", 1), {u"ai2", 0}, {u"ai10", 2}, {u"ai121", 1}, {u"ai", 0}})
        EXPECT_EQ(connectorOfChannel(name), connector);
    // Without the leading "ai" there is no answer, whereas "ai" alone gives connector 0.
    EXPECT_EQ(connectorOfChannel(u"10"), std::nullopt);
}

TEST(Accessories, tellTheWiringInTheirOwnTerms)
{
    // Accessory 0 stands for the bare module. The same input has different pins on different
    // connectors: ai5 of kMOD-Q145 is measured against 17 on one and 10 on the other.
    const struct
    {
        const char* module;
        uint32_t accessory;
        tWideView channel;
        std::string connector, negative;
    } cases[] = {
        {"kMOD-Q142", 0, u"ai7", "10PinCombicon", "9"},
        {"kMOD-Q142 (DSUB)", 0, u"ai0", "25PinDSub", "1"},
        {"kMOD-Q145", 0, u"ai5", "36PinWeidmuller", "17"},
        {"kMOD-Q145 (DSUB)", 0, u"ai5", "37PinDSub", "10"},
        {"kMOD-Q145", 0x7185, u"ai7", "TJ-37FH", "10"},
        {"kMOD-Q145", 0x7185, u"ai8", "TJ-37FH", "29"},
        // These know no ground for the channel.
        {"kMOD-Q145", 0x71A1, u"ai8", "25PinDSub", "AIGND/8"},
        {"kMOD-Q142", 0x7796, u"ai1", "KV Q228L", "AIGND/1"},
    };
    for (const auto& c : cases)
    {
        tTestBench bench{c.module};
        if (c.accessory != 0) addAccessory(bench, bench.device("mod1"), c.accessory);
        tTestTask task(inMod1(c.channel));
        // Measured single-ended, the negative input is a ground pin and not a second input.
        task.set(aiTerminalConfiguration, values::terminalConfiguration::referencedSingleEnded);
        EXPECT_EQ(task.get<std::string>(wiringConnectorName), c.connector);
        EXPECT_EQ(task.get<std::string>(wiringNegativeInput), c.negative);
        // Cutting off "ai" leaves the number, so ai7 has the positive input "7" and the label
        // "AI7".
        EXPECT_EQ(task.get<std::string>(wiringPositiveInput), asciiOf(c.channel.substr(2)));
        EXPECT_EQ(task.get<std::string>(wiringLabel), "AI" + asciiOf(c.channel.substr(2)));
        for (const uint32_t id : {wiringConnectorName, wiringNegativeInput, wiringPositiveInput, wiringLabel})
            EXPECT_EQ(task.set(id, u"elsewhere").takeCode(), statuses::attributeReadOnly);
    }
}

TEST(Accessories, aModuleThatIsSoldWithADSubTellsItAlsoWhereItIsAProductOfItsOwn)
{
    // The second name is a product of its own in the catalogue, not a variant, and still has to
    // name the DSub connector.
    for (const auto& [module, connector] : {std::pair("kMOD-Q158", "10PinCombicon"), {"kMOD-Q158 (DSUB)", "25PinDSub"}})
    {
        tTestBench bench{module};
        tTestTask task(u"mod1/ai0");
        EXPECT_EQ(task.clock(10e3).get<std::string>(wiringConnectorName), connector);
    }
}

TEST(Accessories, aTerminalBlockLabelsEachInputAndNamesItsNearestSensor)
{
    // Each digit of sensors is the number of the sensor for the input at that position, and the
    // length is the number of inputs. For kMOD-Q154, "22000..." assigns inputs 0 and 1 to _cjtemp2
    // and input 2 to _cjtemp0. The gap makes the label "CH0 +" instead of "CH0+".
    const struct
    {
        const char* module;
        uint32_t block;
        std::string gap, sensors;
    } cases[] = {{"kMOD-Q154", tbQ154, " ", "2200022000111111"},
                 {"kMOD-Q152", tbQ152, "", "00001111"},
                 {"kMOD-Q152", tbQ152Mini, "", "00001111"}};
    for (const auto& c : cases)
    {
        tTestBench bench{c.module};
        addAccessory(bench, bench.device("mod1"), c.block);
        for (uint32_t input = 0; input < c.sensors.size(); ++input)
        {
            tTestTask task(nKVTAI100::numberedName(u"mod1/ai", input));
            const std::string label = "CH" + std::to_string(input) + c.gap;
            EXPECT_EQ(task.get<std::string>(wiringPositiveInput), label + "+");
            EXPECT_EQ(task.get<std::string>(wiringNegativeInput), label + "-");
            EXPECT_EQ(task.get<std::string>(cjcChannelName), std::string("_cjtemp") + c.sensors[input]);
            EXPECT_EQ(task.get<int32_t>(cjcCapability), 11458);
            EXPECT_EQ(task.get<int32_t>(sensorScaleKind), 15952);
            EXPECT_TRUE(task.get<tVector<double>>(sensorValues).empty());
        }
    }
}

TEST(Accessories, aSensorOfATerminalBlockHasItsCurve)
{
    const struct
    {
        std::string model;
        uint32_t block;
        double coldest, first, last;
    } cases[] = {{"Q154", tbQ154, -55, 2.449179, 0.023048}, {"Q152", tbQ152, -55.0706, 2.429424, 0.016506}};
    for (const auto& c : cases)
    {
        tTestBench bench{"kMOD-" + c.model};
        addAccessory(bench, bench.device("mod1"), c.block);
        // Written in capitals to show that the sensor is found whatever the case.
        tTestTask task(u"mod1/_CJTEMP1");
        EXPECT_EQ(task.get<std::string>(sensorRangeInitializerClass),
                  "nKVMEX100::nKFPX" + c.model + "CJTempSensor::tSensorChannelARI");
        EXPECT_EQ(task.get<int32_t>(cjcSensorType), 10444);
        EXPECT_EQ(task.get<int32_t>(sensorScaleKind), 10450);
        const auto degrees = task.get<tVector<double>>(sensorTemperatures),
                   volts = task.get<tVector<double>>(sensorValues);
        ASSERT_EQ(degrees.size(), 206u);
        ASSERT_EQ(volts.size(), 206u);
        EXPECT_DOUBLE_EQ(degrees.front(), c.coldest);
        // 206 points span 205 degrees, both ends included: -55 to 150 for the first block.
        EXPECT_DOUBLE_EQ(degrees.back(), c.coldest + 205);
        EXPECT_EQ(std::pair(volts.front(), volts.back()), std::pair(c.first, c.last));
        // No voltage may be less than or equal to the next, so the curve falls strictly and each
        // voltage belongs to one temperature.
        EXPECT_EQ(std::ranges::adjacent_find(volts, std::less_equal()), volts.end());
    }
}

TEST(Accessories, aChannelReadsThroughItsTerminalBlockAlsoAfterAChange)
{
    using namespace values::autoZeroMode;
    tTestBench bench{"kMOD-Q154"};
    nSimulation::tDevice& module = bench.device("mod1");
    addAccessory(bench, module, tbQ154);
    setSignal(module, "ai3", nSimulation::constant(0.03));
    setSignal(module, "_aignd_vs_aignd", nSimulation::constant(0.01));
    tTestTask task(u"mod1/ai3");
    // With autoZeroMode2 the 0.01 V on the ground channel is subtracted from the 0.03 V on the
    // input, giving 0.02. Going back to none must drop the correction again, without a new task.
    for (const auto& [mode, expected] : {std::pair(none, 0.03), {autoZeroMode2, 0.02}, {none, 0.03}})
        EXPECT_NEAR(task.stop().set(attributes::autoZeroMode, mode).read().at(0).at(0), expected, 1e-7);
    // After the reset the default applies, and with this terminal block the default corrects too.
    EXPECT_NEAR(task.stop().reset(attributes::autoZeroMode).read().at(0).at(0), 0.02, 1e-7);

    task.stop().set(attributes::autoZeroMode, autoZeroMode2);
    EXPECT_EQ(task.get<int32_t>(onChannels(u"_mod1/_aignd_vs_aignd"), cjcCapability), 11456);
}

TEST(Accessories, leaveToTheModuleWhatIsNotTheirOwn)
{
    tTestBench bench{"kMOD-Q154"};
    addAccessory(bench, bench.device("mod1"), tbQ154);
    tTestTask task(u"mod1/ai3");
    task.set(cjcChannelName, u"_cjtemp0").set(aiMaximum, 0.05).verify();
    // The positions matter: the second node belongs to the module and the fourth to the sensors of
    // the terminal block.
    const auto nodes = task.task.experts().nodes();
    ASSERT_EQ(nodes.size(), 4u);
    nKVEXL200::iDeviceExpert &module = *nodes[1].expert, &sensors = *nodes[3].expert;

    nKVEXL200::iAttribute* ofModule = module.queryDeviceAttributePtr(aiStatus11Channels, task.status);
    ASSERT_NE(ofModule, nullptr);
    // The same pointer is expected, not an equal value: the sensors hand out the module's
    // attribute itself, with and without a channel name.
    EXPECT_EQ(sensors.queryDeviceAttributePtr(aiStatus11Channels, task.status), ofModule);
    EXPECT_EQ(sensors.queryDeviceAttributePtr(aiStatus11Channels, u"mod1/ai3", task.status), ofModule);

    // What the user has set on the terminal block comes first, and then what they have set on the module.
    tVector<uint8_t> exported, expected;
    nKVOBX100::tByteWriter out(exported), expectedOut(expected);
    task.task.channels()[0]->expert->exportChannelAttributes(out, task.status);
    // The order of this list is the order expected in the stream: the sensor name belongs to the
    // terminal block, the maximum to the module.
    for (const uint32_t id : {cjcChannelName, aiMaximum})
        task.attribute(nKVEXL200::anywhere, id)->exportUserDesiredValue(expectedOut, task.status);
    // Two empty streams would be equal and prove nothing.
    EXPECT_FALSE(expected.empty());
    EXPECT_EQ(exported, expected);

    // These experts ask their parent for the product. Placed under the sensors, which cannot name
    // one, they must report the error when the parent is set.
    for (const char* name : {"nKVMEX100::tConnectionDeviceExpert", "nKVMEX100::tCJCAccessoryDeviceExpert"})
    {
        const auto orphan = newInstanceOf<nKVEXL200::iDeviceExpert>(name, task.status);
        ASSERT_TRUE(orphan);
        orphan->setParentExpert(sensors, task.status);
        EXPECT_EQ(task.takeCode(), -89000) << "the sensors tell no product";
    }
}

TEST(Accessories, aChannelThatIsRefusedHalfWayLeavesNoLinkBehind)
{
    tTestBench bench{"kMOD-Q152"};
    addAccessory(bench, bench.device("mod1"), tbQ152);
    setSignal(bench.device("mod1"), "ai0", nSimulation::constant(0.03));
    // Refuses the first allocation, then the second, and so on, until adding the channel succeeds
    // before the refusal is reached. Each step of the adding is thus interrupted once, with a new
    // task every time.
    for (uint32_t n = 1;; ++n)
    {
        SCOPED_TRACE(n);
        tTestTask task(u"mod1/ai0");
        nAllocationScript::refuse(n);
        const int32_t code = task.add(u"mod1/_cjtemp0").takeCode();
        // Has to be read before the next line, which disarms the refusal so that the checks
        // themselves can allocate.
        const bool wasRefused = !nAllocationScript::isRefusalPending();
        nAllocationScript::refuse(0);
        ASSERT_EQ(code, wasRefused ? statuses::outOfMemory : 0);
        if (!wasRefused) break;

        // The module would refuse the same input twice.
        ASSERT_NEAR(task.add(u"mod1/_cjtemp0").read().at(0).at(0), 0.03, 1e-7);
    }
}
