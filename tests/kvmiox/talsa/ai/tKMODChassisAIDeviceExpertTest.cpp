/*
 * Checks what the analog-input expert of a chassis makes of a task: the defaults it derives, the
 * contradictions it refuses, the records it hands to the driver and the order in which subsystem
 * and stream then run. The tests build a simulated bench, put a task on it, change settings,
 * verify or start, and then look at attributes, records, the error text or the trace of
 * operations. Where kinds of chassis differ, a table pairs the cases with them, and a new bench
 * keeps one case from the next. The last test drives the expert directly through initialize and
 * compile.
 */
#include "analogSignals.h"
#include "fixtures/chassisKinds.h"
#include "fixtures/tScratchRegistry.h"
#include "fixtures/taskRecords.h"
#include "fixtures/taskSettings.h"
#include "fixtures/traces.h"
#include "kvaqxfu/iDeviceExpert.h"
#include "kvcnru/tConnectionReestablishingSettings.h"
#include "kvdvcu/tDVHConfiguration.h"
#include "kvmior/records/analogInputRecords.h"
#include "kvmior/records/inputSubsystemRecords.h"
#include "kvmior/records/userSideRecords.h"
#include "sim/tSyncService.h"

using namespace nKVMRX100;
using namespace nSimulation;
namespace id = attributes;

namespace
{

constexpr char narrow[] = "kMOD-Q142"; // 12 bits
constexpr char slow[] = "kMOD-Q149";   // 24 bits

// This sets the kind of timing without a rate, which is enough to make a case clocked when it is
// mixed into a list of settings. One test below has a local list of the same name that adds a
// rate.
const tSettings::value_type clocked{id::sampleTimingType, values::sampleTimingType::sampleClock};

// Verifying here makes each call compile the task as it stands, so a test can change something and
// simply ask again.
const tTalsaAISubsystemSettings& subsystemOf(tTestTask& task)
{
    return theRecord<tTalsaAISubsystemSettings>(task.verify());
}

TEST(ChassisAIDevice, theBufferAndItsModesFollowTheAcquisition)
{
    using namespace values::overwriteMode;
    struct tCase
    {
        const char* chassis;
        double rate;
        uint64_t samples; // 0: continuous
        uint64_t buffer;
        int32_t onOverflow;
    };
    // A finite acquisition must not overwrite, and 500 samples get a buffer of 500; but 2 samples
    // get 34 on the usb chassis and 2 on the controller. A continuous one may overwrite, and its
    // buffer follows the rate: 10000 at 1 kHz, 100000 at 100 kHz.
    for (const tCase& c : {tCase{usb, 1e3, 500, 500, doNotOverwrite}, tCase{usb, 1e3, 2, 34, doNotOverwrite},
                           tCase{controller, 1e3, 2, 2, doNotOverwrite}, tCase{usb, 1e3, 0, 10000, overwrite},
                           tCase{usb, 100e3, 0, 100000, overwrite}})
    {
        SCOPED_TRACE(testing::Message() << c.chassis << ", " << c.samples << " samples at " << c.rate);
        tTestBench bench{c.chassis, narrow};
        tTestTask task(u"mod1/ai0:1");
        // The default of an earlier compile is not the user's wish.
        task.clock(1e3, 77).verify().clock(c.rate, c.samples);
        EXPECT_EQ(task.get<uint64_t>(id::inputBufferSize), c.buffer);
        EXPECT_EQ(task.get<int32_t>(id::overwriteMode), c.onOverflow);
        EXPECT_EQ(task.get<int32_t>(id::inputWaitMode), values::waitMode::sleep);
        // In whole numbers 2045 / 2 = 1022 and 1022 / 2 = 511 samples for each channel. The
        // divisors are the two channels and the two bytes of a 16-bit sample, so rate, length and
        // chassis make no difference.
        EXPECT_EQ(task.get<uint64_t>(id::inputOnboardBufferSize), (2047u - 2) / 2 / 2);

        // What the user sets wins over the derived values, even over the overwrite mode of a
        // continuous acquisition.
        task.set(id::inputBufferSize, 5000).set(id::overwriteMode, doNotOverwrite);
        EXPECT_EQ(task.get<uint64_t>(id::inputBufferSize), 5000u);
        EXPECT_EQ(task.get<int32_t>(id::overwriteMode), doNotOverwrite);
    }
}

TEST(ChassisAIDevice, transfersThatContradictTheTimingAreRefusedWithTheirSettings)
{
    struct tCase
    {
        tSettings settings;
        int32_t code;
        // Only the beginning of the text is compared, as further entries may follow it.
        std::string description;
        const char* chassis = usb;
    };
    // These are the timing entries of an error text. Their place depends on the check that
    // refuses: -200218 names the timing first, -200217 names the buffer size first and the timing
    // after it.
    const std::string onDemand = "43:attribute 4935 | 25:enum of 4935 10390";
    const std::string sampleClock = "43:attribute 4935 | 25:enum of 4935 10388";
    // Timing and chassis decide together. With a clock, wait mode 12523 is refused on usb and
    // passes on the controller. A buffer of 0 is refused with a clock, but passes on demand when
    // it stands alone.
    const tCase cases[] = {
        {{clocked, {id::inputBufferSize, 0}}, -201025, sampleClock + " | 43:attribute 6252 | 25:0"},
        {{clocked, {id::aiTransferMechanism, 10264}},
         -201026,
         sampleClock + " | 43:attribute 6177 | 25:enum of 6177 10264"},
        {{clocked, {id::aiTransferMechanism, 10054}}, 0, "", controller},
        {{{id::aiTransferMechanism, 12590}}, -200218, onDemand + " | 43:attribute 6177 | 25:enum of 6177 12590"},
        {{{id::aiTransferMechanism, 12590}, {id::inputBufferSize, 0}}, -200218, onDemand},
        {{{id::inputBufferSize, 100}}, -200217, "43:attribute 6252 | 25:100 | " + onDemand},
        {{{id::aiUsbRequestSize, 2048}}, -200455, "43:attribute 10894"},
        {{{id::inputWaitMode, 12547}},
         -200924,
         "43:attribute 8754 | 36:enum of 8754 12547 | 197:enum of 8754 [12523, 12524, 12525]"},
        {{clocked, {id::acquisitionType, 12522}, {id::inputWaitMode, 12547}}, -200924, "43:attribute 8754", controller},
        {{clocked, {id::inputWaitMode, 12523}}, -200691, "43:attribute 8754 | 25:enum of 8754 12523 | " + sampleClock},
        {{clocked, {id::inputWaitMode, 12523}}, 0, "", controller},
        {{{id::inputBufferSize, 0}}, 0, ""},
        {{{id::syncUnlockBehavior, 15862}},
         -201298,
         "166:attribute 12604 | 25:enum of 12604 15862 | 86:attribute 4935",
         controller},
    };
    for (const tCase& c : cases)
    {
        // The pointer difference gives the index of the case for the failure message. It needs c
        // to be a reference into the array; a copy would have an unrelated address.
        SCOPED_TRACE(&c - cases);
        tTestBench bench{c.chassis, narrow};
        tTestTask task(u"mod1/ai0");
        const tStatus2 status = setAll(task, c.settings).verify().takeStatus();
        const std::string description = descriptionText(status);
        EXPECT_EQ(status.code(), c.code);
        EXPECT_TRUE(description.starts_with(c.description)) << description;
        // A refusal has to name the chassis by its guid, and an accepted case must not leave it in
        // the text.
        EXPECT_EQ(description.find(bench.device("rack1").guid.toString().data()) != std::string::npos, c.code != 0);
    }
}

TEST(ChassisAIDevice, aRequestCountIsRefusedAlsoFromWhoeverPassesItsRange)
{
    tTestBench bench{narrow};
    tTestTask task(u"mod1/ai0");
    // The range of the attribute stops the 4 while it is being set, before the task is verified.
    EXPECT_EQ(task.clock(1e3, 100).set(id::aiTransferRequestCount, 4).takeCode(), -200077);
    // Without its range the attribute lets the 4 through, so that the check of the expert itself
    // is reached. That one answers with a code of its own, -200260.
    task.task.completeExpertsBy([&] {
        castTo<nKVEXL200::tAttribute<uint32_t>>(task.attribute(onChannels(), id::aiTransferRequestCount))->range =
            nullptr;
    });

    tStatus2 status = task.set(id::aiTransferRequestCount, 4).verify().takeStatus();
    // No buffer size was set, so the text shows a dash in its place. Once 200 is set, the conflict
    // is between buffer and count: the code becomes -200215 and the buffer moves to the front.
    EXPECT_EQ(status.code(), -200260);
    EXPECT_TRUE(mentions(status, "43:attribute 6284 | 25:4 | 43:attribute 6177 | 25:enum of 6177 12590 | "
                                 "43:attribute 4935 | 25:enum of 4935 10388 | 43:attribute 6252 | 25:\"-\""));
    status = task.set(id::inputBufferSize, 200).verify().takeStatus();
    EXPECT_EQ(status.code(), -200215);
    EXPECT_TRUE(mentions(status, "43:attribute 6252 | 25:200 | 43:attribute 6284 | 25:4"));
}

TEST(ChassisAIDevice, channelsHaveToAgreeOnTheirTransfer)
{
    tTestBench bench{narrow, narrow};
    tTestTask task(u"mod1/ai0");
    // The order matters: the size is set while mod1 is alone, and mod2 has to take it over on
    // joining. Otherwise adding a channel could make the task contradict itself.
    task.clock(1e3, 100).set(id::aiUsbRequestSize, 2048).add(u"mod2/ai0");
    EXPECT_EQ(task.get<uint32_t>(onChannels(u"mod2/ai0"), id::aiUsbRequestSize), 2048u) << "a later channel follows";

    // The channels now ask for 2048 and 4096. The error tells the differing value and the channel
    // that has it.
    const tStatus2 status = task.set(onChannels(u"mod2/ai0"), id::aiUsbRequestSize, 4096).verify().takeStatus();
    EXPECT_EQ(status.code(), -200106);
    EXPECT_TRUE(descriptionText(status).starts_with("43:attribute 10894 | 83:4096")) << descriptionText(status);
    EXPECT_TRUE(mentions(status, "mod2/ai0"));
}

TEST(ChassisAIDevice, attributesAreThereOnlyWhereTheyMeanSomething)
{
    // An attribute has to be there exactly when the chassis tried equals the second of its pair.
    // That second is a std::string so that == compares the text; two character pointers would
    // compare addresses.
    for (const auto& [attribute, chassis] :
         std::initializer_list<std::pair<uint32_t, std::string>>{{id::aiUsbRequestSize, usb},
                                                                 {id::aiUsbRequestCount, usb},
                                                                 {id::singlePointInputSetting, controller},
                                                                 {id::syncUnlockBehavior, controller},
                                                                 {id::inputSyncUnlocked, controller},
                                                                 {id::inputSyncUnlockedChannels, controller},
                                                                 {id::aiTransferRequestResult, ""},
                                                                 {id::aiStatus5Reported, ""}})
        for (const char* tried : {usb, network, controller})
        {
            tTestBench bench{tried, narrow};
            tTestTask task(u"mod1/ai0");
            EXPECT_EQ(task.attribute(nKVEXL200::anywhere, attribute) != nullptr, tried == chassis)
                << attribute << " on " << tried;
        }
}

TEST(ChassisAIDevice, narrowSamplesAreWidenedToTheWidestOfTheScan)
{
    tTestBench bench{narrow, slow};
    setSignal(bench.device("mod1"), "ai0", constant(-3));
    setSignal(bench.device("mod2"), "ai0", constant(4));
    tTestTask task(u"mod1/ai0");
    // By itself the 12-bit module delivers samples of 16 bits. When the 24-bit module joins the
    // scan, the raw size of mod1/ai0 has to grow to 32 as well, although nothing was set on it.
    EXPECT_EQ(task.get<uint32_t>(id::aiRawSampleSize), 16u);

    const tSamples samples = task.add(u"mod2/ai0").read();
    EXPECT_EQ(task.get<uint32_t>(onChannels(u"mod1/ai0"), id::aiRawSampleSize), 32u);
    // Widening adds no resolution, so the tolerance is still one step of 12 bits, 20 / 4096 =
    // 0.0049. The 24-bit channel is held to a much closer one.
    EXPECT_NEAR(samples.at(0).at(0), -3, 20.0 / 4096);
    EXPECT_NEAR(samples.at(1).at(0), 4, 1e-5);
}

TEST(ChassisAIDevice, samplesOfEightBytesShareOnlyABufferedScanWithNarrowerOnes)
{
    tTestBench bench{narrow, "KTS-Q241"};
    tTestTask task(u"mod1/ai0, mod2/power");
    // On demand there is no buffered scan, and the mixture is refused. With a clock it is
    // accepted, and a scan takes 4 + 8 = 12 bytes: the narrow sample counts 4 bytes there, not the
    // 2 that it has by itself.
    EXPECT_EQ(task.verify().takeCode(), -201444);
    EXPECT_EQ(subsystemOf(task.clock(1e3, 10)).subsystem.control.bytesPerScan, 4u + 8u);
}

TEST(ChassisAIDevice, aSlowModuleConvertsAtEachClockOnlyWhileItKeepsUp)
{
    // A rate of 0 stands for no clock at all. The slow module keeps slowMode 1 on demand and at 1
    // Hz; at 10 kHz it can't keep up with the clock, and the mode has to be 0.
    for (const auto& [rate, slowMode] : {std::pair(0.0, 1u), {1.0, 1u}, {10e3, 0u}})
    {
        tTestBench bench{slow, narrow};
        tTestTask task(u"mod1/ai0, mod2/ai0");
        if (rate != 0) task.clock(rate, 10);
        // at(0) is the slow module, as it is the first on the bench. The narrow one is there only
        // to share the scan.
        const auto frontEnds = task.verify().records<tAIScanningFrontEndSettings>();
        EXPECT_EQ(frontEnds.at(0)->frontEnd.slowMode, slowMode) << rate;
    }
}

TEST(ChassisAIDevice, theSubsystemClaimsTheEngineByTheDriversNumber)
{
    // On usb the number moves on by one around three engines, (engine + 1) % 3: 0 becomes 1, 1
    // becomes 2 and 2 becomes 0. The controller keeps it. The mask, three bits or eight, depends
    // on the chassis and not on the choice.
    for (const auto& [chassis, engine, index, mask] :
         std::initializer_list<std::tuple<const char*, int, int, uint32_t>>{{usb, -1, -1, 7},
                                                                            {usb, 0, 1, 7},
                                                                            {usb, 1, 2, 7},
                                                                            {usb, 2, 0, 7},
                                                                            {controller, -1, -1, 0xFF},
                                                                            {controller, 2, 2, 0xFF}})
    {
        SCOPED_TRACE(testing::Message() << chassis << ", engine " << engine);
        tTestBench bench{chassis, narrow};
        tTestTask task(u"mod1/ai0");
        task.clock(1e3, 10);
        // An engine of -1 means that the user chose none, so the attribute is left alone; the
        // index in the record then has to be -1 too.
        if (engine >= 0) task.set(id::requestedTimingEngine, engine);
        const tTalsaAISubsystemData& data = subsystemOf(task).data;
        // Both identifiers have to carry the translated number. If they differed, the two parts of
        // the subsystem would refer to different engines.
        EXPECT_EQ(data.subsystem.getIndex(), index);
        EXPECT_EQ(data.inputSubsystem.getIndex(), index);
        EXPECT_EQ(data.engineMask, mask);
    }
}

TEST(ChassisAIDevice, theSubsystemIsToldWhetherItsClockStartsWithoutATrigger)
{
    // Within this test the list hides the pair of the same name above and adds a rate of 10 kHz.
    const tSettings clocked{{id::sampleTimingType, values::sampleTimingType::sampleClock}, {id::sampleClockRate, 1e4}};
    const tSettings triggered{{id::startTriggerType, values::triggerType::digitalEdge},
                              {id::startTriggerDigitalSource, u"PFI0"}};
    const tSettings byTimer{{id::acquisitionType, values::acquisitionType::finite},
                            {id::aiTransferCondition, values::inputDataTransferCondition::cartridgeTimer}};
    // The two flags part only with the cartridge timer: the clock has no trigger, 1, and yet the
    // mode must not say that it starts without one, 0. On demand both are 0 because there is no
    // clock, and a start trigger brings both back to 0.
    const struct
    {
        const char* module;
        tSettings settings;
        uint32_t clockedWithoutTrigger, startsWithoutTrigger;
    } cases[] = {{"kMOD-Q155", {}, 0, 0},
                 {"kMOD-Q155", clocked, 1, 1},
                 {"kMOD-Q155", clocked + triggered, 0, 0},
                 {"kMOD-Q227", clocked + byTimer, 1, 0}};
    for (const auto& c : cases)
    {
        SCOPED_TRACE(&c - cases);
        tTestBench bench{c.module};
        tTestTask task(u"mod1/ai0");
        const auto& subsystem = subsystemOf(setAll(task, c.settings)).subsystem;
        EXPECT_EQ(subsystem.clockedWithoutTrigger, c.clockedWithoutTrigger);
        EXPECT_EQ(subsystem.mode.startsWithoutTrigger, c.startsWithoutTrigger);
    }
}

TEST(ChassisAIDevice, onlyANetworkChassisHasItsConnectionBroughtBack)
{
    // The count is checked on all three kinds, so a record that slips in on usb or the controller
    // fails the test just as a missing one on the network does.
    for (const char* chassis : {usb, network, controller})
    {
        tTestBench bench{chassis, narrow};
        tTestTask task(u"mod1/ai0");
        EXPECT_EQ(task.verify().records<nKVCNR100::tConnectionReestablishingSettings>().size(),
                  chassis == network ? 1u : 0u);
    }
}

TEST(ChassisAIDevice, theAdministratorCanHoldTheTransferBackUntilTheTimingRuns)
{
    tTestBench bench{narrow};
    tTestTask task(u"mod1/ai0");
    EXPECT_EQ(subsystemOf(task).data.transferBeforeTiming, 1u);
    // The default of 1 is checked before the scratch registry exists. The new line has to follow
    // the heading of its section to be found. The second subsystemOf compiles the same task again
    // and gets 0, so the value isn't fixed by the first compile.
    const tScratchRegistry registry;
    registry.append(std::string(registry.parametersHeading) + "EnableDataTransferBeforeTiming = 0\n");
    EXPECT_EQ(subsystemOf(task).data.transferBeforeTiming, 0u);
}

TEST(ChassisAIDevice, subsystemAndStreamAreStartedAndStoppedInTheOrderOfTheirChassis)
{
    // On usb the 2 of the stream comes before the 4106 and 4100 of the subsystem, and its 3 after
    // 4101; on the controller the 2 comes after 4100 and the 3 before 4101. With kMOD-Q135 the
    // merger lies between them: its 4100 follows stream 2, its 4101 precedes stream 3.
    for (const auto& [chassis, expected] : std::initializer_list<std::pair<const char*, std::string>>{
             {usb, "ai 1, stream 1, stream 2, ai 4106, ai 4100, ai 2, ai 3, ai 4101, stream 3, stream 4, ai 4, "},
             {"kMOD-Q135", "ai 1, stream 1, merger 1, stream 2, merger 4100, ai 4106, ai 4100, ai 2, ai 3, ai 4101, "
                           "merger 4101, stream 3, "
                           "merger 4, stream 4, ai 4, "},
             {controller, "ai 1, stream 1, ai 4106, ai 4100, stream 2, stream 3, ai 4101, stream 4, ai 4, "}})
    {
        tTestBench bench{chassis, narrow};
        tTestTask task(u"mod1/ai0");
        // No stop() is called, so unreserve() has to bring the stopping steps of the running task
        // as well as the releasing ones.
        task.clock(1e3, 10).start().unreserve();

        // Each pair gives an object of the trace the short label that the expected texts use.
        const std::string sent =
            operationsOn(bench, {{"AISubsystem", "ai"}, {"DMAInputStream", "stream"}, {"StreamFPGA", "merger"}}, 440);
        EXPECT_EQ(sent, expected) << chassis;
    }
}

TEST(ChassisAIDevice, theSyncMonitorRunsAsLongAsOneChannelWantsIt)
{
    using namespace values::syncUnlockBehavior;
    tTestBench bench{controller, narrow};
    tTestTask task(u"mod1/ai0:1");
    // Only ai0 ignores a loss; ai1 keeps the default, which with a clock is monitor. One such
    // channel is enough for a record, and when ai1 ignores it too, the record has to go.
    task.clock(1e3).set(onChannels(u"mod1/ai0"), id::syncUnlockBehavior, ignore).verify();
    const auto monitors = task.records<tKMODChassisSyncMonitorSettings>();
    // This is an ASSERT because monitors[0] is read next and an empty list has no such element.
    ASSERT_EQ(monitors.size(), 1u);
    EXPECT_EQ(asciiOf(monitors[0]->syncDomainName), task.get<std::string>(id::syncDomainName));
    EXPECT_EQ(monitors[0]->isInitiallyCoherent, 1u);

    task.set(onChannels(u"mod1/ai1"), id::syncUnlockBehavior, ignore).verify();
    EXPECT_TRUE(task.records<tKMODChassisSyncMonitorSettings>().empty());

    // The default follows the timing. Without a clock it is ignore and there is no record; clock()
    // on the same task turns it into monitor and brings the record, though the user has set
    // nothing.
    tTestTask onDemand(u"mod1/ai0");
    EXPECT_EQ(onDemand.get<int32_t>(id::syncUnlockBehavior), ignore);
    EXPECT_TRUE(onDemand.records<tKMODChassisSyncMonitorSettings>().empty());
    EXPECT_EQ(onDemand.clock(1e3).get<int32_t>(id::syncUnlockBehavior), monitor);
    EXPECT_EQ(onDemand.records<tKMODChassisSyncMonitorSettings>().size(), 1u);
}

TEST(ChassisAIDevice, aLossOfSynchronisationIsToldWithAllChannelsUntilItIsOver)
{
    tTestBench bench{controller, narrow};
    tTestTask task(u"mod1/ai0:1");
    // With all channels on ignore no monitor record is made, as the test above shows. The
    // attributes have to tell of the loss even so.
    task.clock(1e3).set(id::syncUnlockBehavior, values::syncUnlockBehavior::ignore).start();
    const auto unlockedChannels = [&] {
        // The flag is read first; the list is then taken from the stored currentValue without
        // another query, and the two have to agree.
        const uint32_t unlocked = task.get<uint32_t>(id::inputSyncUnlocked);
        using tNames = nKVEXL200::tAttribute<tVector<tCaseInsensitiveWString>>;
        const size_t count =
            castTo<tNames>(task.attribute(onDevice(), id::inputSyncUnlockedChannels))->currentValue.size();
        EXPECT_EQ(unlocked, count != 0);
        return count;
    };
    // The domain is looked up after start(), and the map must hold one by then, since its first
    // entry is used at once.
    tSyncService::tDomain& domain = bench.states.get<tSyncService>().domains.begin()->second;
    EXPECT_EQ(unlockedChannels(), 0u);
    domain.endCoherence();
    EXPECT_EQ(unlockedChannels(), 2u);
    // Both flags of the domain are set again, and the list has to shrink from 2 channels to none:
    // a loss that is over isn't reported any longer.
    domain.isCoherent = domain.stayedCoherent = true;
    EXPECT_EQ(unlockedChannels(), 0u);
}

TEST(ChassisAIDevice, aSecondInitializeGivesBackWhatTheFirstTook)
{
    tTestBench bench{controller};
    tStatus2 status;
    nKVDVC100::IcfsObjectEZPtr entry;
    // The entry of the chassis is found in the configuration store by its guid. The store is
    // finalized before the expert is made, so from here on the test relies on the entry pointer
    // alone.
    nKVDVC100::tDVHConfiguration* store = nKVDVC100::tDVHConfiguration::initialize({}, 0, status);
    store->getStorage().getObject(bench.device("rack1").guid, entry);
    store->finalize(status);

    nKVEXL200::tTask first, second;
    auto expert = newInstanceOf<nKVEXL200::iDeviceExpert>("nKVMEX100::tKMODChassisAIDeviceExpert", status);
    expert->initialize(first, entry, status);
    const size_t taken = first.primitiveIDs().count();
    // The second task has to get as many IDs as the first one had, and the first has to be left
    // with none. Otherwise the first would keep IDs that its expert no longer serves.
    expert->initialize(second, entry, status);
    EXPECT_EQ(first.primitiveIDs().count(), 0u);
    EXPECT_EQ(second.primitiveIDs().count(), taken);
    EXPECT_NE(expert->queryDeviceAttributePtr(id::inputBufferSize, status), nullptr);
    // One status runs through all the calls above, so this check covers each of them.
    EXPECT_EQ(status.code(), 0);

    // Without an entry initialize has to fail. std::exchange takes the error out and clears the
    // status, so the -50004 after compile is a new one: an expert whose initialize failed must
    // refuse to compile, even though it worked before.
    expert->initialize(second, {}, status);
    EXPECT_EQ(std::exchange(status, {}).code(), -50004);
    expert->compile(status);
    EXPECT_EQ(status.code(), -50004);
}

}
