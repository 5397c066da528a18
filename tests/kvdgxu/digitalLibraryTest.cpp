#include "fixtures/genericDigital.h"
#include "kvaqxfu/digitalExpressions.h"
#include "kvaqxfu/physicalChannels.h"
#include "kvaqxfu/tItemList.h"
#include "kvdgru/digitalStreams.h"
#include "kvdgru/tImmedDigSettings.h"
#include "kvdgxu/iDigControlProviderExpert.h"

#include <cmath>

using namespace nKVDGX100;
using namespace nKVEXS200;
using nKVDGR110::tImmedDigSettings;
using nSimulation::tBytes;
namespace portOperation = nKVDGR100::portOperation;

namespace
{

tBytes wordsOf(uint32_t first, uint32_t second)
{
    return bytesOf(uint64_t{second} << 32 | first);
}

// The ports' records are the chassis's, as the simulated ports need them.
struct DigitalLibrary : testing::Test
{
    DigitalLibrary()
    {
        useCorrelatedDigitalExpert(bench.device("rack1"));
        for (const uint32_t code : {portOperation::write, portOperation::drive}) bench.answer(portSupervisor, code, {});
    }

    std::vector<tBytes> sent(uint32_t code) const
    {
        std::vector<tBytes> blocks;
        for (const nSimulation::tLogEntry& entry : bench.log(tRequest::primitiveOperation))
            if (entry.code == code) blocks.push_back(entry.in);
        return blocks;
    }

    tTestBench bench{"kMOD-Q123"};
};

TEST_F(DigitalLibrary, aChannelReadsItsLinesAsOneNumberWithoutGaps)
{
    bench.answerInTurn(portSupervisor, portOperation::read,
                       {{bytesOf(uint32_t{0x80FF0A00})}, {bytesOf(uint32_t{0b1011'0110})}, {bytesOf(uint32_t{0x5A})}});
    tTestTask task(u"rack1/_slot3/port0", lineInputs);
    task.add(u"rack1/_slot1/port0/line7:4", lineInputs);
    task.add(u"rack1/_slot1/port0/line2, rack1/_slot1/port0/line0", lineInputs);
    task.add(u"rack1/_port1/line9:11, rack1/_port1/line31, rack1/_slot1/port0/line1", lineInputs);

    EXPECT_EQ(task.read(), (tSamples{{0x5A}, {0b1011}, {0b10}, {0b1'1'101}}));
}

TEST_F(DigitalLibrary, aWriteNamesOnlyTheLinesOfItsTask)
{
    tTestTask task(u"rack1/_slot2/port0/line4:6", lineOutputs);
    task.add(u"rack1/_slot2/port0/line0", lineOutputs).add(u"rack1/_port0/line14:17", lineOutputs);
    task.write({{0b101}, {1}, {0b0110}});
    EXPECT_EQ(sent(portOperation::write), (std::vector{wordsOf(0x3C000, 0x18000), wordsOf(0x71, 0x51)}));

    for (const double wrong : {8.0, -1.0, 0.5, std::nan("")})
        EXPECT_EQ(task.write({{wrong}, {0}, {0}}).takeCode(), statuses::valueOutOfRange) << wrong;
    EXPECT_EQ(sent(portOperation::write).size(), 2u);

    bench.answer(portSupervisor, portOperation::read, bytesOf(uint32_t{0x24030}));
    EXPECT_EQ(task.read(), (tSamples{{0b011}, {0}, {0b1001}}));
}

TEST_F(DigitalLibrary, aLineIsInATaskOnlyOnceAndARefusedChannelLeavesNoLineBehind)
{
    tTestTask task(u"rack1/_slot1/port0/line3", lineInputs);
    const tStatus2 refusal = task.add(u"rack1/_slot2/port0/line0, rack1/_slot1/port0/line2:3", lineInputs).takeStatus();
    EXPECT_EQ(refusal.code(), statuses::lineCreationRefused);
    EXPECT_TRUE(mentions(refusal, "_slot1/port0/line3"));

    const auto ports = task.verify().records<tImmedDigSettings>();
    ASSERT_EQ(ports.size(), 1u);
    EXPECT_EQ(ports[0]->lines, 0b1000u);
}

TEST_F(DigitalLibrary, tristateGoesIntoTheRecordAndLaterToThePortInOneOperation)
{
    tTestTask task(u"rack1/_slot1/port0/line0:3", lineOutputs);
    task.set(onChannels(u"rack1/_slot1/port0/line1"), attributes::tristate, 1).start();
    EXPECT_EQ(task.records<tImmedDigSettings>().at(0)->outputLines, 0b1101u);
    EXPECT_EQ(task.peek<int>(onChannels(u"rack1/_slot1/port0/line2"), attributes::tristate), 0);
    EXPECT_TRUE(sent(portOperation::drive).empty());

    task.set(attributes::tristate, 1).set(onChannels(u"rack1/_slot1/port0/line3"), attributes::tristate, 0);
    EXPECT_EQ(sent(portOperation::drive), (std::vector{wordsOf(0b1111, 0), wordsOf(0b1000, 0b1000)}));
    EXPECT_EQ(task.set(onChannels(u"rack1/_slot1/port0/line4"), attributes::tristate, 1).takeCode(),
              statuses::channelNotInTask);
    EXPECT_EQ(tTestTask(u"rack1/_slot2/port0", lineInputs).set(attributes::tristate, 1).takeCode(),
              statuses::attributeNotSupported);
}

TEST_F(DigitalLibrary, theStaticExpertNamesEachPortAndItsSupervisor)
{
    useStaticDigitalExpert(bench.device("rack1"));
    tTestTask onChassis(u"rack1/_slot2/port0/line1:2", lineOutputs);
    const tImmedDigSettings& port = *onChassis.verify().records<tImmedDigSettings>().at(0);
    EXPECT_EQ(port.outputLines, 0b110u);
    EXPECT_EQ(port.resource.getIndex(), 3);
    EXPECT_EQ(onChassis.task.records().front().supervisorClassName.units(), portSupervisor);
}

TEST(DigitalExpertBase, anOutputOnLinesThatCannotDriveNamesTheFirst)
{
    tTestBench bench{"kMOD-Q196"};
    useStaticDigitalExpert(bench.device("mod1"));
    EXPECT_EQ(tTestTask(u"mod1/port0/line5:2", lineInputs).verify().takeCode(), 0);

    const tStatus2 refusal = tTestTask(u"mod1/port0/line5:2", lineOutputs).verify().takeStatus();
    EXPECT_EQ(refusal.code(), -200012);
    EXPECT_EQ(refusal.line(), 86u);
    EXPECT_TRUE(mentions(refusal, "port0/line2"));
}

// The clocked outputs of the fourth slot are the last byte of the chassis's second port.
TEST(DigitalExpertBase, aLineKeepsItsTristateWhenItIsMovedToAnotherPortAndBack)
{
    tTestBench bench{"kMOD-Q123", "", "", "", "kMOD-Q199"};
    tTestTask task(u"mod1/port0/line0:3", lineOutputs);
    task.set(onChannels(u"mod1/port0/line1"), attributes::tristate, 1).clock(1000).commit();
    EXPECT_EQ(task.records<tImmedDigSettings>().at(0)->outputLines, 0b1101u << 24);

    bench.clearLog();
    task.set(onChannels(u"mod1/port0/line2"), attributes::tristate, 1);
    const auto log = bench.log(tRequest::primitiveOperation);
    const auto told = std::ranges::find(log, portOperation::drive, &nSimulation::tLogEntry::code);
    ASSERT_NE(told, log.end());
    EXPECT_EQ(told->in, wordsOf(0b100 << 24, 0));

    task.set(attributes::sampleTimingType, values::sampleTimingType::onDemand).verify();
    ASSERT_EQ(task.records<tImmedDigSettings>().size(), 1u);
    EXPECT_EQ(task.records<tImmedDigSettings>()[0]->outputLines, 0b1001u);
}

// Two streams of eight bytes, side by side.
struct tTwoStreams final : nKVSCL100::iScalerContext
{
    size_t locate(uint32_t streamID, size_t offset, size_t, tStatus2&) const override { return 8 * streamID + offset; }
};

TEST(DigitalScalers, portSplittingPicksTheModulesByteOutOfAWidePort)
{
    using namespace nKVSCL100::tScalerFactory;
    const tDigitalDataSpecification port{1, {4, 5, 6, 7}, {49, 51}, {}};
    tInputDigitalDataSpecification input;
    tOutputDigitalDataSpecification output;
    static_cast<tDigitalDataSpecification&>(input) = static_cast<tDigitalDataSpecification&>(output) = port;
    const uint32_t third[] = {2}, fifth[] = {4};
    const uint8_t lines[] = {0b1010}, byFour[] = {4}, byFive[] = {5};
    const tTwoStreams streams;
    tStatus2 status;

    std::array<uint8_t, 16> scan{}, expected{};
    createPortSplittingDOScaler(third, lines, {}, output.createScaler(streams, status), status)
        ->scale(0b10, scan.data(), status);
    createPortSplittingShiftingDOScaler(third, lines, {}, byFour, output.createScaler(streams, status), status)
        ->scale(0b01, scan.data(), status);
    expected[14] = 0b0010'1000;
    EXPECT_EQ(scan, expected);
    EXPECT_EQ(
        createPortSplittingDIScaler(third, lines, {}, input.createScaler(streams, status), status)->scale(scan.data()),
        0b10);
    ASSERT_EQ(status.code(), 0);

    tStatus2 pastThePort, pastTheByte;
    EXPECT_FALSE(createPortSplittingDIScaler(fifth, lines, {}, input.createScaler(streams, status), pastThePort));
    EXPECT_FALSE(createPortSplittingShiftingDOScaler(third, lines, {}, byFive, output.createScaler(streams, status),
                                                     pastTheByte));
}

struct tProvider final : nKVEXL200::iControlProviderExpert
{
    using tList = iDigControlProviderExpert::tOperations;

    explicit tProvider(uint32_t itsID) : id(itsID) {}
    void addCommitControlOperations(tList& list, tStatus2& status) override { list.add({id, 1}, status); }
    void addStartControlOperations(tList& list, tStatus2& status) override { list.add({id, 2}, status); }
    void addStopControlOperations(tList& list, tStatus2& status) override { list.add({id, 3}, status); }
    void addUncommitControlOperations(tList& list, tStatus2& status) override { list.add({id, 4}, status); }

    uint32_t id;
};

TEST(DigitalCollector, providersNestAroundTheOperationsAndBlocksKeepTheirOrder)
{
    using tCollector = iDigControlProviderExpert;
    tCollector collector;
    tProvider engine(10), priming(20), watchdog(30);
    tStatus2 status;
    collector.addCommit({99, 1}, tPlacement::end, status);
    collector.clear(status);

    collector.registerProvider(engine, tNesting::inner, tNesting::inner, status);
    collector.registerProvider(priming, tNesting::outer, tNesting::inner, status);
    collector.registerProvider(watchdog, tNesting::outer, tNesting::outer, status);
    collector.addCommit({5, 1}, tPlacement::end, status);
    collector.addCommit({4, 1}, tPlacement::front, status);
    collector.addCommit({3, 1}, tPlacement::front, status);
    auto route = collector.commitBlock(tPlacement::front);
    route.add({1, 1}, status);
    route.add({2, 1}, status);
    collector.addStart({6, 2}, tPlacement::end, status);
    collector.addStop({7, 3}, tPlacement::end, status);
    collector.addUncommit({8, 4}, tPlacement::end, status);

    const auto gathered = [&](auto phase) {
        nKVEXL200::tItemList<nKVRTL100::tControlOperation> list;
        (collector.*phase)(list, status);
        std::vector<uint32_t> ids;
        for (const auto& operation : list.items) ids.push_back(operation.runtimePrimitiveID);
        return ids;
    };
    using tIDs = std::vector<uint32_t>;
    EXPECT_EQ(gathered(&tCollector::addCommitControlOperations), (tIDs{20, 30, 1, 2, 3, 4, 5, 10}));
    EXPECT_EQ(gathered(&tCollector::addStartControlOperations), (tIDs{30, 6, 10, 20}));
    EXPECT_EQ(gathered(&tCollector::addStopControlOperations), (tIDs{20, 10, 7, 30}));
    EXPECT_EQ(gathered(&tCollector::addUncommitControlOperations), (tIDs{10, 8, 30, 20}));
}

}
