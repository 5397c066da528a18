// What the driver's side of a clocked digital task is told: the records, and the order of the commands.
#include "digitalCases.h"
#include "fixtures/taskRecords.h"
#include "fixtures/traces.h"
#include "kvmior/records/digitalLineRecords.h"
#include "kvmior/records/timingRecords.h"

using namespace attributes;
using namespace digitalCases;
using namespace nKVMRX100;
using namespace nSimulation;

namespace
{

// Those to the primitives on the way of the samples. Empties the log.
std::string takeCommands(tTestBench& bench)
{
    // Commands to primitives that are not named here do not reach the string, so the tables below
    // cannot notice a new one on the way of the samples until it is added.
    std::string commands = commandsTo(bench, {"Timing", "Adaptor", "FPGA", "Transfer", "putStream", "HWTSP",
                                              "MultiCartridge", "KMODCartridgeChange"});
    // Without this the next call would return the same commands again, and those of a stop would
    // be mixed with those of the start.
    bench.clearLog();
    return commands;
}

// Compares the commands of start and of stop separately. For buffered input, Timing 4100 follows
// the stream on the usb and two-segment chassis but comes first on the network and controller
// chassis; in the output rows it comes first. Stopping is not starting reversed: on usb Timing
// 4100 comes late in the start, yet Timing 4101 is the last command of the stop.
TEST(DigitalCommands, streamAndEngineGoUpAndDownInTheOrderOfTheirBus)
{
    const struct
    {
        const char* chassis;
        bool isInput;
        tSettings settings;
        const char *start, *stop;
    } cases[] = {
        {usb,
         true,
         {},
         "Adaptor 4100, Transfer 4100, putStream 2, Transfer 2, Timing 4100, Timing 2, ",
         "Timing 3, Transfer 3, putStream 3, Transfer 4101, Adaptor 4101, Timing 4101, "},
        {network,
         true,
         {},
         "Timing 4100, Adaptor 4100, Transfer 4100, putStream 2, Transfer 2, Timing 2, ",
         "Timing 3, Transfer 3, putStream 3, Transfer 4101, Adaptor 4101, Timing 4101, "},
        {twoSegments,
         true,
         {},
         "FPGA 4100, Adaptor 4100, Transfer 4100, putStream 2, Transfer 2, Timing 4100, Timing 2, ",
         "Timing 3, Transfer 3, putStream 3, FPGA 4101, Transfer 4101, Adaptor 4101, Timing 4101, "},
        {controller, true, {}, "Timing 4100, Adaptor 4100, putStream 2, ", "putStream 3, Adaptor 4101, Timing 4101, "},
        {controller, true, singlePoint, "Timing 4100, Adaptor 4100, HWTSP 2, Timing 2, ",
         "Timing 3, HWTSP 3, Adaptor 4101, Timing 4101, "},
        {usb, true, changeDetection + unbuffered, "MultiCartridge 2, KMODCartridgeChange 2, ",
         "KMODCartridgeChange 3, MultiCartridge 3, "},
        {twoSegments,
         false,
         {},
         "Timing 4100, FPGA 4100, Transfer 4100, putStream 2, Transfer 2, Timing 2, ",
         "Timing 3, Transfer 3, putStream 3, Transfer 4101, FPGA 4101, Timing 4101, "},
        {controller, false, {}, "Timing 4100, Adaptor 4100, putStream 2, ", "putStream 3, Adaptor 4101, Timing 4101, "},
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE(&c - cases);
        tTestBench bench{c.chassis, parallel};
        tTestTask task(u"mod1/port0", c.isInput ? lineInputs : lineOutputs);
        // The settings follow the clock, so a row can replace what the clock has set, as change
        // detection does with the timing. Committing here, ahead of clearLog, keeps the commands
        // of the commit out of the start string.
        setAll(task.clock(1000, 2), c.settings).commit();
        // One channel with two samples, as many as the clock was told to expect.
        if (!c.isInput) task.write({{1, 2}});
        bench.clearLog();
        task.start();
        EXPECT_EQ(takeCommands(bench), c.start);
        task.stop();
        EXPECT_EQ(takeCommands(bench), c.stop);
    }
}

// In each row the uncommit string is the commit string read backwards, with 4 in place of 1. A
// primitive that is added to one has to appear at the mirrored place in the other.
TEST(DigitalCommands, theEngineIsCommittedAfterItsStreamAndUncommittedBeforeIt)
{
    const struct
    {
        const char* chassis;
        bool isInput;
        tSettings settings;
        const char *commit, *uncommit;
    } cases[] = {
        {twoSegments, true, changeDetection,
         "Adaptor 1, MultiCartridge 1, KMODCartridgeChange 1, KMODCartridgeChange 1, FPGA 1, Transfer 1, putStream 1, "
         "Timing 1, ",
         "Timing 4, putStream 4, Transfer 4, FPGA 4, KMODCartridgeChange 4, KMODCartridgeChange 4, MultiCartridge 4, "
         "Adaptor 4, "},
        {controller, true, singlePoint, "Adaptor 1, HWTSP 1, HWTSP 1, Timing 1, ",
         "Timing 4, HWTSP 4, HWTSP 4, Adaptor 4, "},
        {twoSegments,
         false,
         {},
         "FPGA 1, Transfer 1, putStream 1, Timing 1, ",
         "Timing 4, putStream 4, Transfer 4, FPGA 4, "},
        {controller, false, singlePoint, "Adaptor 1, HWTSP 1, HWTSP 1, Timing 1, ",
         "Timing 4, HWTSP 4, HWTSP 4, Adaptor 4, "},
    };
    for (const auto& c : cases)
    {
        SCOPED_TRACE(&c - cases);
        tTestBench bench{c.chassis, parallel};
        tTestTask task(u"mod1/port0", c.isInput ? lineInputs : lineOutputs);
        setAll(task.clock(1000, 2), c.settings).commit();
        // The log has not been emptied since the bench was built, so this would also show a
        // command that went to one of these primitives before the commit.
        EXPECT_EQ(takeCommands(bench), c.commit);
        task.unreserve();
        EXPECT_EQ(takeCommands(bench), c.uncommit);
    }
}

// Verifies a reading and a writing task over the same two modules and compares the records of
// their engines. With slots 8 and 9 the engine index is 1. With slots 1 and 9 it stays 0,
// bothSegments is set and the raw input grows from 4 to 8 bytes. Serial modules need 8 bytes too,
// and their output does not bypass the adaptor; on a controller the output does not bypass it even
// with parallel modules.
TEST(DigitalCommands, anEngineIsToldWhereItsModulesStandAndHowTheSamplesReachThem)
{
    const struct
    {
        const char *chassis, *module;
        std::vector<size_t> slots;
        uint32_t segment, bothSegments, inputBytes, outputBypassesAdaptor;
    } cases[] = {{usb, parallel, {0, 5}, 0, 0, 4, 1},
                 {usb, serialOutput, {0, 5}, 0, 0, 8, 0},
                 {twoSegments, parallel, {1, 9}, 0, 1, 8, 1},
                 {twoSegments, parallel, {8, 9}, 1, 0, 4, 1},
                 {controller, parallel, {0, 5}, 0, 0, 4, 0}};
    for (const auto& c : cases)
    {
        SCOPED_TRACE(&c - cases);
        tTestBench bench(chassisWith(c.chassis, c.module, c.slots));
        tTestTask reading(u"mod1/port0, mod2/port0", eachAnInput), writing(u"mod1/port0, mod2/port0", eachAnOutput);
        const auto& input = theRecord<tTMX5InputTimingControllerSettings>(reading.clock(1000).verify()).timing;
        EXPECT_EQ(std::tuple(input.engineIndex, input.bothSegments, input.clock.rawDataWidth),
                  std::tuple(c.segment, c.bothSegments, c.inputBytes));
        const auto& output = theRecord<tOutputTimingControllerSettings>(writing.clock(1000).verify()).output;
        EXPECT_EQ(std::tuple(output.engineIndex, output.bothSegments, output.bypassesAdaptor),
                  std::tuple(c.segment, c.bothSegments, c.outputBypassesAdaptor));
    }
}

// Verifies the same task twice with different settings, so what the first pass left behind must be
// taken back by the second.
TEST(DigitalCommands, anOutputThatTurnsToSinglePointsIsNoLongerPrimed)
{
    tTestBench bench{controller, parallel};
    tTestTask task(u"mod1/port0", lineOutputs);
    EXPECT_EQ(task.clock(1000).verify().records<tVardoChassisDOPrimingSettings>().size(), 1u);
    EXPECT_TRUE(setAll(task, singlePoint).verify().records<tVardoChassisDOPrimingSettings>().empty());
    // The engine's own record has to let go of the priming as well, or it would still refer to a
    // primitive whose record is gone.
    EXPECT_EQ(theRecord<tOutputTimingControllerSettings>(task).controller.primingID, noRuntimePrimitiveID);
}

// The slots behind the fourth are in the first of the chassis's own ports.
TEST(DigitalCommands, primingListsTheLinesInTheOrderOfTheirSlots)
{
    // Slots count from 0, so these two modules set bits 1 and 6 of the mask.
    tTestBench bench(chassisWith(usb, parallel, {1, 6}));
    tTestTask task(u"mod1/port0/line0:1, mod2/port0/line7", eachAnOutput);
    const auto& priming = theRecord<tVardoChassisDOPrimingSettings>(task.clock(1000).verify()).priming;
    EXPECT_EQ(priming.slotMask, 0b100'0010u);
    EXPECT_EQ(priming.slotLines, (tVector<uint32_t>{0x03, 0x80}));
}

}
