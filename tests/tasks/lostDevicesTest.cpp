// Tasks whose device is unplugged, lost by the network or reset while they run.
#include "fixtures/chassisKinds.h"
#include "fixtures/digitalTasks.h"
#include "fixtures/taskSettings.h"
#include "kvfwku/tDriverBroker.h"
#include "kvmior/talsa/skmod/exports.h"

#include <cstring>

using namespace nSimulation;

namespace
{

struct tUse
{
    const char* name;
    const char* module;
    const char16_t* channels;
    nKVEXL200::tChannelOptions options{};
    bool isClocked = true;

    bool isOutput() const { return name[0] == 'o'; }
};

const tUse uses[] = {{"input", "kMOD-Q142", u"mod1/ai0"},
                     {"input on demand", "kMOD-Q142", u"mod1/ai0", {}, false},
                     {"output", "kMOD-Q190", u"mod1/ao0"},
                     {"output on demand", "kMOD-Q190", u"mod1/ao0", {}, false},
                     {"counter", "kMOD-Q197", u"mod1/ctr0", {.type = values::channelType::counterInput}},
                     {"input of lines", "kMOD-Q199", u"mod1/port0", lineInputs},
                     {"input of lines on demand", "kMOD-Q199", u"mod1/port0", lineInputs, false},
                     {"input of serial lines on demand", "kMOD-Q201", u"mod1/port0", lineInputs, false},
                     {"output of lines", "kMOD-Q199", u"mod1/port0", lineOutputs},
                     {"output of lines on demand", "kMOD-Q199", u"mod1/port0", lineOutputs, false}};

void transfer(tTestTask& task, const tUse& use)
{
    if (use.isOutput())
        task.write({{0, 0}});
    else
        task.read();
}

void begin(tTestTask& task, const tUse& use)
{
    if (use.isClocked) task.clock(1000);
    transfer(task, use);
    task.start();
}

void reset(const tDevice& device)
{
    tPlainGUID guid;
    std::memcpy(&guid, &device.guid, sizeof guid);
    tPlainStatus status;
    deviceReset(&guid, &status);
    // Outputs that a task holds can't be brought to zero after the reset of their module.
    const bool isRefused = device.kind == tDeviceKind::module && status.code == statuses::deviceTaken;
    EXPECT_TRUE(status.code == 0 || isRefused) << status.code;
}

}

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
                task.unreserve().takeStatus();

                tTestTask another(use.channels, use.options);
                begin(another, use);
                EXPECT_TRUE(another.takeStatus().isError());
                bench.clearScripts();
                transfer(task, use);
                EXPECT_EQ(task.takeCode(), 0) << "plugged in again";
            }
}

TEST(LostDevices, endTheDataOfTheirTasksByAReset)
{
    for (const char* chassis : {usb, network, controller})
        for (const tUse& use : uses)
            for (const char* device : {"rack1", "mod1"})
            {
                SCOPED_TRACE(std::string(use.name) + " on " + chassis + " after a reset of " + device);
                tTestBench bench{chassis, use.module};
                tStatus2 status;
                nKVRTL120::tDriverBroker::startDriver(bench.device("rack1").guid, status);
                tTestTask task(use.channels, use.options);
                begin(task, use);
                ASSERT_EQ(task.takeCode(), 0);
                reset(bench.device(device));
                transfer(task, use);
                EXPECT_EQ(task.takeCode(), statuses::connectionLost50405);

                task.unreserve().commit();
                if (use.isOutput()) transfer(task, use);
                ASSERT_EQ(task.takeCode(), 0) << "begun again";
                reset(bench.device(device));
                EXPECT_EQ(task.start().takeCode(), statuses::connectionLost50405);
                transfer(task, use);
                EXPECT_EQ(task.unreserve().takeCode(), 0) << "begun again";
                nKVRTL120::tDriverBroker::stopDriver(bench.device("rack1").guid, status);
                EXPECT_EQ(status.code(), 0);
            }
}

TEST(LostDevices, stayWithTheirNextTaskWhenTheOneThatLostThemEnds)
{
    tTestBench bench{usb, "kMOD-Q199"};
    tTestTask first(u"mod1/port0", lineOutputs), second(u"mod1/port0", lineOutputs), third(u"mod1/port0", lineOutputs);
    first.write({{1}});
    reset(bench.device("mod1"));
    second.write({{2}});
    first.unreserve();
    EXPECT_EQ(third.reserve().takeCode(), statuses::deviceTaken);
}
