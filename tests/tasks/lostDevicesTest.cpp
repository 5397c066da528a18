// Tasks whose device is unplugged, lost by the network or reset while they run.
#include "analogOutputs.h"
#include "fixtures/chassisKinds.h"
#include "fixtures/digitalTasks.h"
#include "fixtures/taskFlows.h"
#include "fixtures/taskSettings.h"
#include "kvfwku/tDriverBroker.h"
#include "kvmior/talsa/skmod/exports.h"

#include <cstring>
#include <thread>

using namespace nSimulation;

namespace
{

// One way to use a module, as a row of the table that most tests here go through. Unless a row
// says otherwise, it is clocked and has nothing to change while it runs.
struct tUse
{
    const char* name;
    const char* module;
    const char16_t* channels;
    nKVEXL200::tChannelOptions options{};
    bool isClocked = true;
    // What the user may change while it runs.
    tSettings changes{};

    // The name decides the direction: names of outputs must begin with an o, and those of inputs
    // must not.
    bool isOutput() const { return name[0] == 'o'; }
};

const tUse uses[] = {{"input", "kMOD-Q142", u"mod1/ai0"},
                     {"input on demand", "kMOD-Q142", u"mod1/ai0", {}, false},
                     {"output", "kMOD-Q190", u"mod1/ao0", {}, true, {{attributes::sampleClockRate, 500.0}}},
                     {"output of a delta-sigma module", "kMOD-Q188", u"mod1/ao0"},
                     {"output on demand", "kMOD-Q190", u"mod1/ao0", {}, false},
                     {"counter", "kMOD-Q197", u"mod1/ctr0", {.type = values::channelType::counterInput}},
                     {"input of lines", "kMOD-Q199", u"mod1/port0", lineInputs},
                     {"input of lines on demand", "kMOD-Q199", u"mod1/port0", lineInputs, false},
                     {"input of serial lines on demand", "kMOD-Q201", u"mod1/port0", lineInputs, false},
                     {"output of lines", "kMOD-Q199", u"mod1/port0", lineOutputs, true, {{attributes::tristate, 1}}},
                     {"output of lines on demand", "kMOD-Q199", u"mod1/port0", lineOutputs, false}};

// One read, or one write of two samples to the single channel. The code stays in the task, for the
// caller to take.
void transfer(tTestTask& task, const tUse& use)
{
    if (use.isOutput())
        task.write({{0, 0}});
    else
        task.read();
}

// The clock is set before the first transfer, and an output is written before the start so that it
// has samples to begin with. Errors of all steps are left for the caller's takeCode.
void begin(tTestTask& task, const tUse& use)
{
    if (use.isClocked) task.clock(1000);
    transfer(task, use);
    task.start();
}

// A started driver. That of a network chassis connects it, which has to be done before a reset.
struct tStartedDriver
{
    // Starts the driver for as long as this object lives. Both calls get the same status, which is
    // checked once, after the stop.
    explicit tStartedDriver(const tDevice& device) : guid(device.guid)
    {
        nKVRTL120::tDriverBroker::startDriver(guid, status);
    }
    ~tStartedDriver()
    {
        nKVRTL120::tDriverBroker::stopDriver(guid, status);
        EXPECT_EQ(status.code(), 0);
    }

    // A copy, so that the destructor doesn't need the device.
    const tGUID guid;
    tStatus2 status;
};

// Resets through the exported function, which takes plain structures, and expects the reset itself
// to succeed.
void reset(const tDevice& device)
{
    tPlainGUID guid;
    // Copied byte by byte, which needs both types to have the same layout.
    std::memcpy(&guid, &device.guid, sizeof guid);
    tPlainStatus status;
    deviceReset(&guid, &status);
    EXPECT_EQ(status.code, 0);
}

}

// Each task has to report the loss at its next transfer. While the device is away, a second task
// for the same channels must fail, with whatever error. Once the device is back, the first task
// has to work again without being set up anew.
TEST(LostDevices, endTheDataOfTheirTasksAndStartNoOthers)
{
    for (const char* chassis : {usb, network, controller})
        for (const tUse& use : uses)
            for (const char* lost : {"rack1", "mod1"})
            {
                SCOPED_TRACE(std::string(use.name) + " on " + chassis + " without " + lost);
                tTestBench bench{chassis, use.module};
                tTestTask task(use.channels, use.options);
                begin(task, use);
                ASSERT_EQ(task.takeCode(), 0);
                bench.vanish(lost);
                transfer(task, use);
                EXPECT_EQ(task.takeCode(), statuses::connectionLost50405);
                // Gives up the reservation and drops whatever status is left, so that the last
                // check sees only what happens after the return.
                task.unreserve().takeStatus();

                tTestTask another(use.channels, use.options);
                begin(another, use);
                EXPECT_TRUE(another.takeStatus().isError());
                bench.clearScripts();
                transfer(task, use);
                EXPECT_EQ(task.takeCode(), 0) << "plugged in again";
            }
}

// Tries a reset at two moments: while the task runs, and after it was committed again but before
// start is called. Either way the loss must be reported once, and then the task can go on.
TEST(LostDevices, endTheDataOfTheirTasksByAReset)
{
    for (const char* chassis : {usb, network, controller})
        for (const tUse& use : uses)
            for (const char* device : {"rack1", "mod1"})
            {
                SCOPED_TRACE(std::string(use.name) + " on " + chassis + " after a reset of " + device);
                tTestBench bench{chassis, use.module, use.module};
                // Declared between the bench and the task, so it is stopped after the task has
                // ended and while the bench still exists.
                const tStartedDriver driver(bench.device("rack1"));
                tTestTask task(use.channels, use.options);
                begin(task, use);
                // The neighbour goes first, to show that its reset leaves the task on mod1 alone.
                reset(bench.device("mod2"));
                transfer(task, use);
                ASSERT_EQ(task.takeCode(), 0) << "another module was reset";
                reset(bench.device(device));
                // Only two of the uses have such changes. For the others this loop does nothing.
                for (const tSetting& change : use.changes)
                    EXPECT_EQ(task.set(change.id, change.value).takeCode(), statuses::connectionLost50405);
                transfer(task, use);
                EXPECT_EQ(task.takeCode(), statuses::connectionLost50405);

                task.unreserve().commit();
                // An output needs samples again before it can start.
                if (use.isOutput()) transfer(task, use);
                ASSERT_EQ(task.takeCode(), 0) << "begun again";
                reset(bench.device(device));
                // Here start has to notice the loss, without a transfer before it.
                EXPECT_EQ(task.start().takeCode(), statuses::connectionLost50405);
                transfer(task, use);
                EXPECT_EQ(task.unreserve().takeCode(), 0) << "begun again";
            }
}

// The counter belongs to the chassis, and only a route leads to the module.
TEST(LostDevices, endThePulsesOnTheirLinesByAReset)
{
    for (const char* chassis : {usb, network, controller})
        for (const char* device : {"rack1", "mod1"})
        {
            SCOPED_TRACE(std::string(chassis) + " after a reset of " + device);
            tTestBench bench{chassis, "kMOD-Q199", "kMOD-Q199"};
            const tStartedDriver driver(bench.device("rack1"));
            // Counts on the terminal itself and doesn't ask the task. Pulses that outlast a reset
            // would show up even if the task reported its loss.
            const auto countPulses = [&] {
                const tTime start = now();
                return terminalOf(bench.device("mod1"), "PFI7")
                    .signal()
                    .countEdges(tEdge::rising, start, start + std::chrono::seconds(1), 9)
                    .count;
            };
            tTestTask task(u"mod1/ctr1",
                           {values::channelType::counterOutput, values::counterOutputUsageType::pulseFrequency});
            task.set(attributes::sampleTimingType, values::sampleTimingType::implicit)
                .set(attributes::acquisitionType, values::acquisitionType::continuous)
                .commit()
                .start();
            reset(bench.device("mod2"));
            ASSERT_EQ(task.stop().start().takeCode(), 0) << "another module was reset";
            EXPECT_EQ(countPulses(), 9u);
            reset(bench.device(device));
            // Checked before any call to the task, as the reset alone has to end the pulses.
            EXPECT_EQ(countPulses(), 0u);
            // The loss is reported here, once. The next start succeeds and brings the pulses back.
            EXPECT_EQ(task.stop().start().takeCode(), statuses::connectionLost50405);
            EXPECT_EQ(task.start().takeCode(), 0) << "begun again";
            EXPECT_EQ(countPulses(), 9u);
        }
}

TEST(LostDevices, endTheTransfersThatRunOnOtherThreadsDuringAReset)
{
    for (const tUse& use : uses)
        for (const char* device : {"rack1", "mod1"})
        {
            SCOPED_TRACE(use.name + std::string(" during a reset of ") + device);
            tTestBench bench{usb, use.module};
            tTestTask task(use.channels, use.options);
            begin(task, use);
            // This has to stay ahead of the thread: a failed ASSERT leaves the test, and
            // destroying a thread that wasn't joined ends the program.
            ASSERT_EQ(task.takeCode(), 0);
            std::atomic<int> transfers = 0;
            std::atomic<bool> wasReset = false;
            std::thread user([&] {
                while (!task.status.isError())
                {
                    // Read before the transfer. If it is set, the transfer began after the reset
                    // was over and must fail. If it doesn't, the loop ends, and the check after
                    // the join fails instead of the thread running forever.
                    const bool isLost = wasReset;
                    transfer(task, use);
                    if (isLost && !task.status.isError()) break;
                    ++transfers;
                }
            });
            while (transfers < 3) std::this_thread::yield();
            // At least three transfers are done by now, so the reset meets a thread in full swing.
            reset(bench.device(device));
            wasReset = true;
            // Until here the task belongs to the other thread. Only after the join may this one
            // touch its status.
            user.join();
            EXPECT_EQ(task.takeCode(), statuses::connectionLost50405);
            task.unreserve();
            // No task holds the device now, so this reset must leave no loss for the next
            // beginning to report.
            reset(bench.device(device));
            begin(task, use);
            EXPECT_EQ(task.takeCode(), 0) << "begun again";
        }
}

TEST(LostDevices, areAtRestAfterAResetWhoeverHeldThem)
{
    for (const tFlow& flow : taskFlows())
        for (const tDeviceKind kind : {tDeviceKind::module, tDeviceKind::chassis})
        {
            SCOPED_TRACE(flow.name + std::string(kind == tDeviceKind::chassis ? " after a reset of the chassis" : ""));
            tFlowBench bench(flow);
            std::list<tDevice>& devices = bench.bench->devices();
            // A list never moves its elements. A container that copied them would stop a driver
            // once more with each copy it destroys.
            std::list<tStartedDriver> drivers;
            for (const tDevice& device : devices)
                if (device.kind == tDeviceKind::chassis) drivers.emplace_back(device);
            bench.prepare();
            bench.run(1);
            ASSERT_EQ(bench.task.takeCode(), 0);
            for (const tDevice& device : devices)
                if (device.kind == kind) reset(device);
            waitUntil(now() + std::chrono::seconds(1));
            // Looks at all devices, not only those that were reset: a reset of the chassis has to
            // bring its modules to rest too.
            for (tDevice& device : devices)
            {
                EXPECT_NEAR(analogOutputOf(device, "ao0").valueAt(now()), 0, 1e-2) << device.name;
                EXPECT_EQ(linesOf(device).latchedAt(now()), 0u) << device.name;
            }
            bench.task.unreserve();
            bench.run(2);
        }
}

// The first task loses the device, the second takes it over, and only then does the first let go.
// That must neither free what the second has reserved nor disturb its output.
TEST(LostDevices, stayWithTheirNextTaskWhenTheOneThatLostThemEnds)
{
    for (const tUse& use : uses)
        for (const char* device : {"rack1", "mod1"})
        {
            if (!use.isOutput()) continue;
            SCOPED_TRACE(use.name + std::string(" after a reset of ") + device);
            // It has engines for more than one task.
            tTestBench bench{controller, use.module};
            tDevice& module = bench.device("mod1");
            tTestTask first(use.channels, use.options), second(use.channels, use.options),
                third(use.channels, use.options);
            // A range that the first task isn't given, so that the two differ in their settings.
            if (productOf(module)->aoCaps.module) second.range(-4, 4);
            // With this, the first task would switch the output off if its end still reached the
            // module.
            if (first.attribute(onChannels(), attributes::aoIdleOutputBehavior))
                first.set(attributes::aoIdleOutputBehavior, values::idleOutputBehavior::off);
            begin(first, use);
            reset(bench.device(device));
            for (tTestTask* next : {&second, &third})
                if (use.isClocked) next->clock(1000);
            second.write({{2, 2}}).start();
            first.unreserve();
            // A refusal shows that the module still belongs to the second task.
            EXPECT_EQ(third.reserve().takeCode(), statuses::deviceTaken);
            waitUntil(now() + std::chrono::seconds(1));
            // One of the two terms is 0, depending on whether the use drives a voltage or lines.
            // The other is the 2 that the second task wrote, as the first wrote only zeros.
            EXPECT_NEAR(analogOutputOf(module, "ao0").valueAt(now()) + linesOf(module).levelsAt(), 2, 1e-2);
        }
}
