// Tasks whose device is unplugged, lost by the network or reset while they run.
#include "fixtures/chassisKinds.h"
#include "fixtures/digitalTasks.h"
#include "fixtures/taskSettings.h"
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
    EXPECT_EQ(status.code, 0);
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
    for (const char* chassis : {usb, controller})
        for (const tUse& use : uses)
        {
            SCOPED_TRACE(std::string(use.name) + " on " + chassis);
            tTestBench bench{chassis, use.module};
            tTestTask task(use.channels, use.options);
            begin(task, use);
            ASSERT_EQ(task.takeCode(), 0);
            reset(bench.device("rack1"));
            transfer(task, use);
            EXPECT_EQ(task.takeCode(), statuses::connectionLost50405);
            transfer(task.unreserve(), use);
            EXPECT_EQ(task.takeCode(), 0) << "begun again";
        }
}
