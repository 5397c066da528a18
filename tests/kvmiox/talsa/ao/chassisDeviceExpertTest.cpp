// What the chassis of an analog-output task does besides timing and transfer.
#include "fixtures/tContextBench.h"
#include "fixtures/taskRecords.h"
#include "fixtures/typedStreams.h"
#include "kvaqxfu/iTimingExpert.h"
#include "kvaqxfu/tItemList.h"
#include "kvchcu/chassisControlRecords.h"
#include "kvcnru/tConnectionReestablishingSettings.h"
#include "kvmior/records/tDeferredRoutingSettings.h"
#include "kvmior/records/timingRecords.h"
#include "kvmior/records/userSideRecords.h"
#include "kvmiox/talsa/ao/outputBench.h"
#include "kvobxu/tClass.h"
#include "numbers/controls.h"

using namespace attributes;
using namespace nKVMRX100;

// The order matters in both directions, so each of the four phases is compared as one string. Stop
// is the exact reverse of start: Monitor, Controller, Timestamp after Timestamp, Controller,
// Monitor.
TEST(OutputChassis, takesItsTimingUpAndDownInOrder)
{
    tOutputBench bench{controller, fourOutputs};
    tOutputTask task(u"mod1/ao0");
    setAll(task.clock(1000), startAtPFI0).set(sampleClockTimestampEnable, 1u);
    task.set(startTriggerFilterEnable, 1u).set(startTriggerFilterMinimumPulseWidth, 1e-6);
    task.set(syncUnlockBehavior, values::syncUnlockBehavior::monitor).verify();

    using tProvider = nKVEXL200::iControlProviderExpert;
    // Takes a pointer to one of the provider's member functions, so the same code can ask for any
    // of the four phases and turn the returned operations into comparable text.
    const auto commandsOf = [&](auto phase) {
        nKVEXL200::tItemList<nKVRTL100::tControlOperation> list;
        (task.task.getInterface<tProvider>(task.status)->*phase)(list, task.status);
        // An operation carries only the ID of its primitive, so the ID is looked up among the
        // task's records to find the supervisor's class. Operations of a class that ends in none
        // of the five names leave no trace in the text, so the expected strings are not the full
        // list of operations.
        std::string commands;
        for (const nKVRTL100::tControlOperation& operation : list.items)
            for (const nKVRTL100::tPrimitiveSpecification& record : task.task.records())
                for (const std::string name : {"Resolver", "Timestamp", "Controller", "FilterLine", "Monitor"})
                    if (record.id == operation.runtimePrimitiveID &&
                        std::string_view(record.supervisorClassName.c_str()).ends_with(name + "Supervisor"))
                        commands += name + " " + std::to_string(operation.code) + ", ";
        return commands;
    };
    EXPECT_EQ(commandsOf(&tProvider::addCommitControlOperations),
              "Resolver 1, Timestamp 1, Resolver 1, Resolver 1, Resolver 1, Controller 1, FilterLine 1, ");
    EXPECT_EQ(commandsOf(&tProvider::addStartControlOperations), "Timestamp 4100, Controller 4100, Monitor 2, ");
    EXPECT_EQ(commandsOf(&tProvider::addStopControlOperations), "Monitor 3, Controller 4101, Timestamp 4101, ");
    // This is not quite the mirror of the commit. There one Resolver comes before the Timestamp,
    // while here the Timestamp goes last, after all four Resolvers.
    EXPECT_EQ(commandsOf(&tProvider::addUncommitControlOperations),
              "FilterLine 4, Controller 4, Resolver 4, Resolver 4, Resolver 4, Resolver 4, Timestamp 4, ");
}

TEST(OutputChassis, hasItsTaskToldOfAResetALostConnectionAndARemovedModule)
{
    for (const char* chassis : {usb, network})
    {
        tOutputBench bench{chassis, fourOutputs};
        tOutputTask task(u"mod1/ao0");
        task.clock(1000).verify();
        EXPECT_EQ(theRecord<nKVCHC100::tChassisDeviceResetSentinelSettings>(task).device, bench.device("rack1").guid);
        // Only the chassis on the network gets a record for reestablishing its connection; the one
        // on USB must have none.
        EXPECT_EQ(task.records<nKVCNR100::tConnectionReestablishingSettings>().size(), chassis == usb ? 0u : 1u);
        // The whole device list is compared, so a record that names the module together with other
        // devices would not count.
        const tVector<tGUID> module{bench.device("mod1").guid};
        EXPECT_EQ(
            std::ranges::count(task.records<tDeferredRoutingSettings>(), module, &tDeferredRoutingSettings::devices),
            1);
    }
}

TEST(OutputChassis, asksTheEngineThatItIsGivenForBothItsSampleClockAndItsStartTrigger)
{
    tOutputBench bench{controller, fourOutputs};
    tOutputTask task(u"mod1/ao0");
    constexpr uint32_t ofMaster = 4711;
    task.clock(1000).set(sourceTimingControllerSettingsID, ofMaster).verify();
    // The test sets no start trigger itself, yet two records must carry the ID. The count does not
    // tell which route each of them belongs to.
    EXPECT_EQ(std::ranges::count(task.records<tDeferredRoutingSettings>(), ofMaster,
                                 &tDeferredRoutingSettings::sourceDriverID),
              2);
}

TEST(OutputChassis, thatKeepsTimeIsWatchedForLossOfSynchronisationIfTheUserWants)
{
    tOutputBench bench{controller, fourOutputs};
    tOutputTask task(u"mod1/ao0");
    task.clock(1000).set(syncUnlockBehavior, values::syncUnlockBehavior::monitor);
    // Peeked before the verification below, because the value is expected to change from 1 to 0
    // once the task has been verified.
    EXPECT_EQ(task.peek<uint32_t>(onDevice(), outputSyncUnlocked), 1u) << "it has joined no domain yet";
    const auto& monitor = theRecord<tKMODChassisSyncMonitorSettings>(task.verify());
    EXPECT_EQ(monitor.isInitiallyCoherent, 1u);
    // The monitor finds its engine by this ID, so it has to equal the runtime ID of the timing
    // controller's own record.
    EXPECT_EQ(monitor.driverID, theRecord<tOutputTimingControllerSettings>(task).getRuntimePrimitiveID(task.status));
    EXPECT_EQ(task.get<uint32_t>(outputSyncUnlocked), 0u);
    task.set(syncUnlockBehavior, values::syncUnlockBehavior::ignore).verify();
    // The record must go at the next verification, not linger from the earlier one.
    EXPECT_TRUE(task.records<tKMODChassisSyncMonitorSettings>().empty());
}

TEST(OutputChassis, keepsTheMessagesOfAWatchdogsTaskFromItsFirstCommandToItsLast)
{
    tOutputBench bench{controller, fourOutputs};
    tOutputTask task(u"mod1/ao0");
    // The flag is given as 0 and the join is still expected, so a nonzero value is not what brings
    // the messages about.
    task.set(watchdogTaskFlag, 0u).reserve();
    // Cleared after the reservation, so that the log holds just what commit and unreserve send.
    bench.clearLog();
    task.commit().unreserve();
    const std::vector<uint32_t> sent = bench.codes(tRequest::primitiveOperation);
    // Stops the test before front() and back() are used on an empty list, and makes sure that
    // something was sent between joining and leaving.
    ASSERT_GT(sent.size(), 2u);
    EXPECT_EQ(sent.front(), controls::primitive::joinWatchdog);
    EXPECT_EQ(sent.back(), controls::primitive::leaveWatchdog);
}

TEST(OutputChassis, ofAnotherHostIsNotWatchedAndPutsOutNoSinglePoints)
{
    tOutputBench bench{controller, fourOutputs};
    bench.moveTo("far");
    tTestTask task(u"mod1/ao0", {}, "far");
    EXPECT_EQ(task.clock(1000).get<int32_t>(syncUnlockBehavior), values::syncUnlockBehavior::ignore);
    // Settles that reading the default raised no error, so the code below belongs to the single
    // points alone.
    ASSERT_EQ(task.takeCode(), 0);
    const tStatus2 status = task.set(acquisitionType, singlePoints).verify().takeStatus();
    EXPECT_EQ(status.code(), statuses::notSupported);
    EXPECT_TRUE(mentions(status, "247:\"far\"")) << descriptionText(status);
}

TEST(OutputChassis, withoutChannelsHasNothingToCheckAndCannotCompile)
{
    // The expert is made by its class name and driven by hand, since a task without channels would
    // not bring one along.
    tContextBench bench{fourOutputs};
    const auto chassis = newInstanceOf<nKVEXL200::iDeviceExpert>("nKVMEX100::tKMODChassisAODeviceExpert", bench.status);
    ASSERT_TRUE(chassis);
    chassis->initialize(bench.task, bench.entryOf("rack1"), bench.status);
    chassis->analyzeChannels(bench.status);
    chassis->analyzeTiming(bench.status);
    // Checked before compile, so that the fault below can come from nowhere else.
    EXPECT_EQ(bench.takeCode(), 0);
    chassis->compile(bench.status);
    EXPECT_EQ(bench.takeCode(), statuses::internalFault);
}

TEST(OutputChassis, andItsChannelsExportWhatTheUserHasSetAndNothingThatWasCoerced)
{
    tOutputBench bench{fourOutputs};
    tTestTask task(u"mod1/ao0");
    task.set(aoMaximum, 5.0).set(aoUsbRequestCount, 2u).set(outputBufferSize, uint64_t{70});
    task.set(sampleTimingType, values::sampleTimingType::sampleClock).set(sampleClockRate, 7000.0).verify();

    tTypedWriter writer;
    // Relies on the chassis being the first node among the task's experts.
    nKVEXL200::iDeviceExpert& chassis = *task.task.experts().nodes().front().expert;
    // The three exports share one writer, so the order of these calls is the order of the entries
    // in the expected string.
    task.task.channels()[0]->expert->exportChannelAttributes(writer, task.status);
    chassis.exportDeviceAttributes(writer, task.status);
    task.task.getInterface<nKVEXL200::iTimingExpert>(task.status)->exportTimingAttributes(writer, task.status);
    // Of each the ID and the value, without its kind and state.
    std::string exported;
    // The writer holds four strings for each attribute, hence the step of 4. The first loses its
    // four leading characters to leave the bare ID, and the fourth is the value.
    for (size_t i = 0; i + 3 < writer.values.size(); i += 4)
        exported += writer.values[i].substr(4) + ":" + writer.values[i + 3] + " ";
    // The rate appears as the 7000 that was set, although 80 MHz can only give 80e6 / 11429, about
    // 6999.74.
    EXPECT_EQ(exported, "4486:f64=5.000000 12289:u32=2 6253:u64=70 4932:f64=7000.000000 4935:i32=10388 ");
}
