/*
 * Checks how an analog input task gets its samples from the chassis to the host, on simulated USB,
 * network and controller chassis. Tasks are set up and verified or read, and the records they
 * produce are then compared with the settings: the DMA stream, the input subsystem and the
 * controllers of single-point transfers. Many checks follow the links between these records, which
 * refer to one another by runtime ID or by name. Where samples are read, known constant signals
 * show that the data reaches the right channel.
 */
#include "analogSignals.h"
#include "fixtures/chassisKinds.h"
#include "fixtures/taskRecords.h"
#include "fixtures/tasks.h"
#include "kvmior/records/inputSubsystemRecords.h"
#include "kvmior/records/transferRecords.h"
#include "kvmiox/talsa/input/tKMODChassisInputHWTSPDataTransferSubExpert.h"
#include "kvukpu/tDMAStreamSettings.h"

#include <cmath>

using namespace nKVMRX100;
using namespace nSimulation;
using nKVUKPRL100::tDMASetting;
using nKVUKPRL100::tDMAStreamSettings;
namespace id = attributes;

namespace
{

constexpr char narrow[] = "kMOD-Q142"; // samples of 2 bytes
// One step of a 20 V span divided into 4096 codes, about 4.9 mV, serves as the tolerance for
// voltages that are read back.
constexpr double oneCode = 20.0 / 4096;

// USB and network chassis share nearly all stream settings. They differ in that only the network
// stream has an address and only the USB stream has a request count.
TEST(InputTransfers, theStreamOverALinkIsToldTheTask)
{
    for (const char* chassis : {usb, network})
    {
        SCOPED_TRACE(chassis);
        tTestBench bench{chassis, narrow};
        tTestTask task(u"mod1/ai0:2");
        task.clock(10e3, 600).set(id::inputWaitTime, 0.0125).verify();

        const auto& stream = theRecord<tDMAStreamSettings>(task);
        EXPECT_EQ(stream.device, bench.device("rack1").guid);
        // Three samples of 2 bytes make 6 bytes, which are rounded up to 8. The subsystem must be
        // told the same 8 bytes per scan, as checked at the end.
        EXPECT_EQ(stream.scanBytes(), 8u) << "three samples are padded to whole words";
        EXPECT_EQ(stream.number(tDMASetting::sampleBytes), 2u);
        EXPECT_EQ(stream.bufferScans(), 600u);
        EXPECT_EQ(stream.number(tDMASetting::samplesPerChannel), 600u);
        EXPECT_EQ(stream.real(tDMASetting::sampleRate), 10e3);
        EXPECT_FALSE(stream.isEndless() || stream.overwrites());
        EXPECT_EQ(stream.overflowError(), -200361);
        EXPECT_EQ(stream.number(tDMASetting::waitKind), 3u);
        // The wait time of 0.0125 s is 12.5 ms, and the fraction is cut off.
        EXPECT_EQ(stream.number(tDMASetting::sleepMilliseconds), 12u);
        EXPECT_EQ(stream.address.empty(), chassis == usb);
        EXPECT_EQ(stream.number(tDMASetting::requestCount).has_value(), chassis == usb);

        const auto& subsystem = theRecord<tTalsaAISubsystemSettings>(task);
        // The subsystem finds its stream by this ID. Over a link the ID is held in dmaBufferID, on
        // a controller in dataID.
        EXPECT_EQ(subsystem.data.dmaBufferID, stream.getRuntimePrimitiveID(task.status));
        EXPECT_EQ(subsystem.data.endpoint.getName(), "TandemEndpointManager");
        EXPECT_EQ(subsystem.subsystem.control.bytesPerScan, 8u);
    }
}

// Here the records point at each other: the subsystem holds the ID of the stream, and the stream
// holds that of the subsystem as its engine, along with the ID of the adaptor.
TEST(InputTransfers, aControllerStreamsThroughTheTimingChipAndItsAdaptor)
{
    tTestBench bench{controller, narrow};
    tTestTask task(u"mod1/ai0");
    task.clock(20e3).verify();

    const auto& stream = theRecord<tDMAStreamSettings>(task);
    const auto& subsystem = theRecord<tTalsaAISubsystemSettings>(task);
    // The clock was given no number of samples, which makes the task continuous, so its stream
    // neither ends nor stops at a full buffer.
    EXPECT_TRUE(stream.isEndless() && stream.overwrites());
    EXPECT_EQ(subsystem.data.dataID, stream.getRuntimePrimitiveID(task.status));
    EXPECT_EQ(stream.number(tDMASetting::engineID), subsystem.getRuntimePrimitiveID(task.status));
    EXPECT_EQ(stream.number(tDMASetting::adaptorID),
              theRecord<tKMOD_DMAAdaptorSettings>(task).getRuntimePrimitiveID(task.status));
    EXPECT_NE(stream.number(tDMASetting::timestampID), noRuntimePrimitiveID);

    task.set(id::sampleClockTimestampEnable, 0).verify();
    // The record is fetched again after the verification, so the check does not depend on the
    // earlier reference still naming the current one.
    EXPECT_EQ(theRecord<tDMAStreamSettings>(task).number(tDMASetting::timestampID), noRuntimePrimitiveID);
}

// A reference trigger overrides the request count that was set: 7 is reported without the trigger
// and 16 with it. The subsystem's own count for the time before the trigger goes from 0 to 16.
TEST(InputTransfers, usbKeepsSixteenRequestsPendingBeforeAReferenceTrigger)
{
    tTestBench bench{narrow};
    tTestTask task(u"mod1/ai0");
    task.clock(10e3, 100).set(id::aiUsbRequestCount, 7);
    EXPECT_EQ(task.get<uint32_t>(id::aiUsbRequestCount), 7u);
    EXPECT_EQ(theRecord<tTalsaAISubsystemSettings>(task).subsystem.usbPretriggerRequests, 0u);

    task.set(id::referenceTriggerType, values::triggerType::digitalEdge).set(id::pretriggerSamples, 30);
    EXPECT_EQ(task.get<uint32_t>(id::aiUsbRequestCount), 16u);
    EXPECT_EQ(theRecord<tTalsaAISubsystemSettings>(task).subsystem.usbPretriggerRequests, 16u);
    EXPECT_EQ(theRecord<tDMAStreamSettings>(task).number(tDMASetting::pretriggerSamples), 30u);
    // The task is finite, yet it has to overwrite, since it cannot know how many samples pass
    // before the trigger comes.
    EXPECT_EQ(task.get<int32_t>(id::overwriteMode), values::overwriteMode::overwrite);
}

// The buffer of 1000 scans holds three blocks of 300 with 100 left over, so that is refused; four
// blocks of 250 fill it exactly.
TEST(InputTransfers, theBufferHasToHoldWholeBlocksAndFit32Bits)
{
    tTestBench bench{narrow};
    tTestTask task(u"mod1/ai0");
    task.clock(10e3, 1000).set(id::inputBlockSize, 300).verify();
    const tStatus2 refusal = task.takeStatus();
    EXPECT_EQ(refusal.code(), -200877);
    // The text must begin with the attribute concerned, the block size asked for and the size of
    // the buffer.
    EXPECT_TRUE(descriptionText(refusal).starts_with("166:attribute 8980 | 36:300 | 84:1000"))
        << descriptionText(refusal);

    task.set(id::inputBlockSize, 250).verify();
    EXPECT_EQ(theRecord<tDMAStreamSettings>(task).number(tDMASetting::blockScans), 250u);
    EXPECT_FALSE(theRecord<tDMAStreamSettings>(task).isEndless());
    EXPECT_EQ(theRecord<tDMAStreamSettings>(task).overflowError(), -200361);
    // This size is a multiple of the block size 250, so the check for whole blocks cannot be what
    // refuses it. It fails because it needs more than 32 bits.
    EXPECT_EQ(task.set(id::inputBufferSize, uint64_t{250} << 32).verify().takeCode(), -50175);
}

// One firing of 100 samples has an end, but five records make the stream endless although the task
// has a fixed sample count. Going back to one record must undo this.
TEST(InputTransfers, aStartTriggerThatFiresAgainMakesTheStreamEndless)
{
    for (const char* chassis : {usb, controller})
    {
        SCOPED_TRACE(chassis);
        tTestBench bench{chassis, "kMOD-Q227"};
        tTestTask task(u"mod1/ai0");
        task.clock(100e3, 100).set(id::startTriggerType, values::triggerType::digitalEdge).verify();
        EXPECT_FALSE(theRecord<tDMAStreamSettings>(task).isEndless());
        task.set(id::startTriggerRecordCount, 5).verify();
        EXPECT_TRUE(theRecord<tDMAStreamSettings>(task).isEndless());
        if (chassis == usb)
        {
            // With repeated records an overflow on USB is reported by another code than the
            // -200361 of a plain finite task.
            EXPECT_EQ(theRecord<tDMAStreamSettings>(task).overflowError(), -209829);
        }
        task.set(id::startTriggerRecordCount, 1).verify();
        EXPECT_FALSE(theRecord<tDMAStreamSettings>(task).isEndless());
    }
}

// Each segment's samples are padded to whole words of 4 bytes separately before they are merged
// into one scan.
TEST(InputTransfers, eachSegmentHasItsStreamAndItsWordsInTheScan)
{
    struct tCase
    {
        const char16_t* channels; // mod1 and mod2 are in the first segment, mod3 in the second
        std::vector<double> signals;
        // The masks have one bit per slot, counted within a segment. If both segments are used,
        // "own" is the first; if only one is used, it is that one. A divisor is 0 for an unused
        // segment.
        uint32_t scanBytes, ownSlots, otherSlots, firstDivisor, secondDivisor;
    };
    // In the last case, mod1 and mod2 give three samples, 6 bytes padded to two words, and mod3
    // gives one sample padded to one word. That makes 12 bytes and the divisors 2 and 1. A segment
    // that is used alone has the divisor 128 instead.
    for (const tCase& c :
         {tCase{u"mod2/ai0:2", {2, 2.25, 2.5}, 8, 0b100, 0, 128, 0}, tCase{u"mod3/ai0", {3}, 4, 0b10, 0, 0, 128},
          tCase{u"mod3/ai0, mod1/ai0", {3, 1}, 8, 0b1, 0b10, 1, 1},
          tCase{u"mod1/ai0:1, mod3/ai1, mod2/ai0", {1, 1.25, 3.25, 2}, 12, 0b101, 0b10, 2, 1}})
    {
        SCOPED_TRACE(asciiOf(c.channels));
        tTestBench bench(chassisWith(twoSegments, narrow, {0, 2, 8}));
        // Every input gets its own voltage, such as 3.25 for mod3/ai1, so a sample delivered to
        // the wrong channel shows up.
        for (int module = 1; module <= 3; ++module)
            for (int channel = 0; channel < 3; ++channel)
                setSignal(bench.device("mod" + std::to_string(module)), "ai" + std::to_string(channel),
                          constant(module + channel / 4.0));
        tTestTask task(c.channels);
        const tSamples samples = task.clock(1e3, 5).read(5);
        // The signals are listed in the order of the task's channels, which must survive even
        // where the segments alternate, as with mod3/ai1 before mod2/ai0.
        for (size_t i = 0; i < c.signals.size(); ++i) EXPECT_NEAR(samples.at(i).at(4), c.signals[i], oneCode);

        const auto& subsystem = theRecord<tTalsaAISubsystemSettings>(task).subsystem;
        EXPECT_EQ(subsystem.control.bytesPerScan, c.scanBytes);
        EXPECT_EQ(subsystem.ownSegmentStream.slotMask, c.ownSlots);
        EXPECT_EQ(subsystem.otherSegmentStream.slotMask, c.otherSlots);
        const auto& merger = theRecord<tStreamFpgaSettings>(task);
        EXPECT_EQ(merger.firstStreamDivisor, c.firstDivisor);
        EXPECT_EQ(merger.secondStreamDivisor, c.secondDivisor);
        EXPECT_EQ(merger.firstStreamOff, c.firstDivisor == 0);
    }
}

TEST(InputTransfers, aTaskGoesFromEachTransferToEachOtherAndLeavesNoRecordOfTheOldOne)
{
    struct tTransfer
    {
        // The transfer kind is 3 for both clocked transfers, so only the numbers of streams and of
        // single-point controllers tell them apart.
        int32_t timingType, acquisitionType, kind;
        size_t streams, singlePointControllers;
    };
    using namespace values::sampleTimingType;
    const tTransfer polled{onDemand, values::acquisitionType::finite, 0, 0, 0};
    const tTransfer dma{sampleClock, values::acquisitionType::continuous, 3, 1, 0};
    const tTransfer singlePoint{sampleClock, values::acquisitionType::hardwareTimedSinglePoint, 3, 0, 1};

    tTestBench bench{controller, narrow};
    tTestTask task(u"mod1/ai0:2");
    double volts = 0;
    // These seven steps contain each of the six ordered changes between two different transfers
    // exactly once. Reordering them would lose some.
    for (const tTransfer& next : {polled, dma, singlePoint, polled, singlePoint, dma, polled})
    {
        // The voltage rises with every step, so a sample left over from the previous transfer
        // cannot pass.
        SCOPED_TRACE(++volts);
        setSignal(bench.device("mod1"), "ai2", constant(volts));
        task.set(id::sampleTimingType, next.timingType).set(id::acquisitionType, next.acquisitionType);
        EXPECT_NEAR(task.read().at(2).at(0), volts, oneCode);
        EXPECT_EQ(theRecord<tTalsaAISubsystemSettings>(task).subsystem.mode.transferKind, next.kind);
        EXPECT_EQ(task.records<tDMAStreamSettings>().size(), next.streams);
        EXPECT_EQ(task.records<tInputHWTSPControllerSettings>().size(), next.singlePointControllers);
        EXPECT_EQ(task.records<tHWTSPUserControllerSettings>().size(), next.singlePointControllers);
        task.stop();
    }
}

// Driver and user side hold the same two names and find each other through them. Two tasks with
// two names each must leave four different entries in the set.
TEST(InputTransfers, bothSidesOfASinglePointTransferMeetByNamesThatNoOtherTaskHas)
{
    tTestBench bench{controller, narrow, narrow};
    std::set<std::string> names;
    for (const char16_t* channel : {u"mod1/ai0", u"mod2/ai0"})
    {
        tTestTask task(channel);
        task.clock(1000).set(id::acquisitionType, values::acquisitionType::hardwareTimedSinglePoint).verify();
        const auto& driver = theRecord<tInputHWTSPControllerSettings>(task);
        const auto& user = theRecord<tHWTSPUserControllerSettings>(task);
        EXPECT_TRUE(user.waitObjectName == driver.link.waitSupervisorName);
        EXPECT_TRUE(user.inputStreamName == driver.link.streamSupervisorName);
        EXPECT_TRUE(user.waitObjectName.startsWith("nKVMRX100::tWFNSCSupervisor//"));
        EXPECT_TRUE(user.inputStreamName.startsWith("nKVMRX100::tInputSupervisor//"));
        // The texts are copied into strings, because the records end with the task of this round.
        names.emplace(user.waitObjectName.units());
        names.emplace(user.inputStreamName.units());

        EXPECT_EQ(driver.controller.rawDataWidth, 4u);
        EXPECT_EQ(driver.controller.readWaitMode, 0);
        // The period of 0.001 s is a fixed-point number with the lowest word first: two words of
        // fraction, then two words of whole seconds. 0.001 times 2^64 is about 0x004189374BC6A7F0.
        EXPECT_EQ(driver.controller.samplePeriod.words, (std::array<uint32_t, 4>{0x4BC6A7F0, 0x00418937, 0, 0}));
    }
    EXPECT_EQ(names.size(), 4u);
}

// The format is a signed two's complement number with 64 bits before the point and 64 after it.
TEST(InputTransfers, aPeriodBecomesFixedPointOrStopsAtItsEnds)
{
    using tWords = std::array<uint32_t, 4>;
    constexpr uint32_t ones = 0xFFFFFFFF;
    constexpr tWords largest{ones, ones, ones, ones >> 1};
    // The smallest step is 2^-64, and half of it becomes 0. -1.5 is stored as -2 plus a half,
    // hence ones - 1 in the third word. From 2^63 upwards, and for NaN, the result is the largest
    // value; far below the range it is -2^63.
    for (const auto& [seconds, expected] :
         std::initializer_list<std::pair<double, tWords>>{{0, {}},
                                                          {1e-310, {}},
                                                          {0x1p-65, {}},
                                                          {0x1p-64, {1}},
                                                          {1.5, {0, 1u << 31, 1, 0}},
                                                          {-1.5, {0, 1u << 31, ones - 1, ones}},
                                                          {0x1p62, {0, 0, 0, 1u << 30}},
                                                          {0x1p63, largest},
                                                          {INFINITY, largest},
                                                          {NAN, largest},
                                                          {-1e300, {0, 0, 0, 1u << 31}}})
        EXPECT_EQ(nKVMEX100::convertDoubleToFixed128(seconds).words, expected) << seconds;
}

}
