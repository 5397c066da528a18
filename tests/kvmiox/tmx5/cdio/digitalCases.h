// What the tests of the timing chip's digital tasks share.
#pragma once

#include "fixtures/chassisKinds.h"
#include "fixtures/digitalTasks.h"
#include "fixtures/triggeredTasks.h"

namespace digitalCases
{

inline constexpr char parallel[] = "kMOD-Q199"; // eight lines, either way
inline constexpr char serialInput[] = "kMOD-Q206";
inline constexpr char serialOutput[] = "kMOD-Q201";

using tValues = std::vector<double>;

inline const tSettings startEdge{{attributes::startTriggerType, values::triggerType::digitalEdge},
                                 {attributes::startTriggerDigitalSource, u"PFI0"}};
inline const tSettings referenceEdge{{attributes::referenceTriggerType, values::triggerType::digitalEdge},
                                     {attributes::referenceTriggerDigitalSource, u"PFI0"}};
inline const tSettings pauseLevel{{attributes::pauseTriggerType, values::triggerType::digitalLevel},
                                  {attributes::pauseTriggerDigitalSource, u"PFI0"}};
inline const tSettings onDemand{{attributes::sampleTimingType, values::sampleTimingType::onDemand}};
inline const tSettings retriggered{{attributes::startTriggerRecordSwitch, 1}};
inline const tSettings changeDetection{{attributes::sampleTimingType, values::sampleTimingType::changeDetection},
                                       {attributes::risingEdgeLines, nameList(u"mod1/port0/line0")}};
inline const tSettings unbuffered{{attributes::inputBufferSize, 0}};
inline const tSettings singlePoint{{attributes::acquisitionType, values::acquisitionType::hardwareTimedSinglePoint}};

// Counts milliseconds from the moment of its making. Make it after the task is committed, which takes time.
class tLineClock
{
public:
    // The lines of the module then show the nearest whole millisecond, up to 255.
    void showOn(nSimulation::tDevice& module) const
    {
        std::vector<std::pair<nSimulation::tTime, uint32_t>> levels{{_zero, 0}};
        for (uint32_t count = 1; count < 256; ++count) levels.emplace_back(at(count - 0.5), count);
        nSimulation::linesOf(module).apply(levels);
    }

    // The terminal starts low, and changes at each of the times.
    void toggle(nSimulation::tDevice& device, const char* terminal, const tValues& milliseconds) const
    {
        std::vector<nSimulation::tTime> times;
        for (const double time : milliseconds) times.push_back(at(time));
        nSimulation::terminalOf(device, terminal).apply(nSimulation::edgesAt(times));
    }

    // Waits until the last of the times.
    tValues levelsAt(nSimulation::tDevice& module, const tValues& milliseconds) const
    {
        nSimulation::waitUntil(at(milliseconds.back()));
        tValues levels;
        for (const double time : milliseconds) levels.push_back(nSimulation::linesOf(module).levelsAt(at(time)));
        return levels;
    }

    nSimulation::tTime at(double milliseconds) const { return _zero + nSimulation::timeOf(milliseconds / 1000); }

private:
    const nSimulation::tTime _zero = nSimulation::now();
};

inline void dropRange(tTestTask& task, uint32_t id)
{
    nKVEXL200::iAttribute* attribute = task.attribute(nKVEXL200::anywhere, id);
    if (auto* number = castTo<nKVEXL200::tAttribute<uint32_t>>(attribute)) number->range = nullptr;
    if (auto* choice = castTo<nKVEXL200::tAttribute<int32_t>>(attribute)) choice->range = nullptr;
}

// New experts hear of the direction only after they were completed, and each direction has a timing expert of its own.
inline void tellDirection(tTestTask& task, int32_t type)
{
    for (const auto* channel : task.task.channels())
        if (auto* attribute = castTo<nKVEXL200::tAttribute<int32_t>>(
                channel->expert->queryChannelAttributePtr(attributes::channelType, task.status)))
            attribute->set(attributeState::setByUser, type, task.status);
}

struct tRefusal
{
    tSettings settings;
    int32_t code;
    std::string description{}; // its beginning
    uint32_t line = 0;
    uint32_t unrangedID = 0; // an attribute whose range would refuse the setting first
};

// Each case is a task of 100 samples at 1 kHz, with its settings on top.
inline void expectRefusals(const char* chassis, const nKVEXL200::tChannelOptions& direction,
                           const std::vector<tRefusal>& cases)
{
    tTestBench bench{chassis, parallel};
    for (const tRefusal& refusal : cases)
    {
        SCOPED_TRACE(std::string(chassis) + ", case " + std::to_string(&refusal - cases.data()));
        tTestTask task(u"mod1/port0", direction);
        if (refusal.unrangedID)
            task.task.completeExpertsBy([&] {
                tellDirection(task, direction.type);
                dropRange(task, refusal.unrangedID);
            });
        ASSERT_EQ(setAll(task.clock(1000, 100), refusal.settings).takeCode(), 0);
        const tStatus2 status = task.verify().takeStatus();
        EXPECT_EQ(status.code(), refusal.code);
        EXPECT_EQ(descriptionText(status).substr(0, refusal.description.size()), refusal.description);
        EXPECT_EQ(status.line() == 0, refusal.code == 0);
        EXPECT_TRUE(refusal.line == 0 || status.line() == refusal.line) << status.line();
    }
}

}
