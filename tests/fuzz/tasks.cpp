// Any bytes, as a bench of products, as what a user does to two tasks and a watchdog on it, and as what goes wrong
// meanwhile. Every step succeeds or is refused; verifying again changes nothing; each task ends like a new one with the
// same wishes; and in the end all hardware and memory are back. KVMRX_DEBUG_OUTPUT=1 shows the steps.
#include "fixtures/tWithKeptExperts.h"
#include "fixtures/taskComparison.h"
#include "kvaqxfu/iTimingExpert.h"
#include "kvtmx5ru/counterExperts.h"
#include "os/allocationScript.h"
#include "tasks/scene.h"

#include <cmath>

using namespace nTaskFuzzing;
using namespace std::chrono_literals;
namespace type = values::channelType;

namespace
{

using tFuzzedTask = tWithKeptExperts<tTask>;

// The second time with the experts of the first.
void verifyTwice(tScene& scene, tTask& task, tStatus2& status)
{
    // The given status keeps the verdict of this first run, which the caller sees; the second run
    // has its own.
    task.verify(status);
    // An expert refuses a channel of an unknown type only once.
    if (scene.isRefusing || status.code() == statuses::unknownDigitalChannelType) return;
    const std::vector<std::string> before = recordsOf(task);
    tStatus2 again;
    // The cast is unchecked, so each task that reaches this step must be a tFuzzedTask, as those
    // of play are. The flag is set for the second run alone; left on, it would change how the
    // later steps treat the experts.
    bool& keepsExperts = static_cast<tFuzzedTask&>(task).keepsExperts;
    keepsExperts = true;
    task.verify(again);
    keepsExperts = false;
    trace("verified twice:", status.code(), again.code(), again.path(), again.line());
    expect(again.code() == status.code(), "a second verification comes to the same end");
    // After an error the codes alone have to agree; the records are compared just when the
    // verification succeeded.
    expect(status.isError() || recordsOf(task) == before, "a second verification changes no record");
}

// Never -1, for that would wait for ever.
double anyTimeout(tScene& scene)
{
    // 0.01 and 0.1 are listed twice to make short waits more frequent than the long, negative and
    // NaN ones.
    return scene.oneOf({0.01, 0.0, 0.1, 0.01, 0.1, 2.0, -2.0, std::nan("")});
}

void read(tScene& scene, tTask& task, tStatus2& status)
{
    const size_t scans = 1 + scene.below(8);
    // One value for each channel in each scan: 5 scans of 3 channels need 15. What read returns is
    // compared with the scans, not with the values.
    std::vector<double> values(scans * task.channels().size());
    if (scene.onceIn(8)) task.setSampleForm(scene.oneOf({tSampleForm::codes, tSampleForm::currentCodes}));
    const size_t got = task.read(values, anyTimeout(scene), status);
    // Put back whether or not it was changed, so that the form chosen for one read doesn't leak
    // into the steps after it.
    task.setSampleForm(tSampleForm::values);
    expect(got == scans || status.isError(), "a read is whole or says that it isn't");
}

void write(tScene& scene, tTask& task, tStatus2& status)
{
    const size_t scans = 1 + scene.below(8);
    const double first = scene.onceIn(2) ? scene.anyNumber() : 0;
    // All values but the first stay 0, so the checks below need to look at that one alone.
    std::vector<double> values(scans * task.channels().size());
    if (!values.empty()) values.front() = first;
    trace("   ", scans, "scans, beginning with", first);
    const size_t taken = task.write(values, anyTimeout(scene), status);
    if (status.isError()) return;
    expect(taken == scans, "a write is whole or says that it isn't");

    const auto limit = [&](uint32_t id) {
        return task.getAttribute(onChannels(), id, status).convertTo<double>(status);
    };
    // The limits are read before the status is tested, so if reading them fails, that error
    // excuses the comparison. A NaN fails both comparisons and so must have been refused.
    if (typeOf(task) == type::analogOutput)
        expect((first >= limit(attributes::aoMinimum) && first <= limit(attributes::aoMaximum)) || status.isError(),
               "a value beyond the limits is refused");
    // Below 2 to the 53rd a double holds every whole number exactly. An accepted 5 is fine, while
    // 5.5, -1 or NaN should have ended in an error above.
    if (typeOf(task) == type::digitalOutput)
        expect(first >= 0 && first < 0x1p53 && first == std::floor(first), "what lines can't show is refused");
    if (!scene.onceIn(4)) task.start(status);
}

// Now and then in the wrong direction.
void readOrWrite(tScene& scene, tTask& task, tStatus2& status)
{
    const int32_t itsType = typeOf(task);
    const bool isOutput = itsType == type::analogOutput || itsType == type::digitalOutput;
    // The inequality works as an exclusive or: an output task writes and an input task reads,
    // unless the draw of one in eight turns it round.
    isOutput != scene.onceIn(8) ? write(scene, task, status) : read(scene, task, status);
}

// Picks one of three things to wait for. Where the task offers no such interface the step does
// nothing more, and any error stays in the status.
void waitForSomething(tScene& scene, tTask& task, tStatus2& status)
{
    using namespace values::timestampKind;
    const double timeout = anyTimeout(scene);
    bool isLate = false;
    tSSTimeAbsolute time;
    switch (scene.below(3))
    {
    case 0:
        if (auto* clock = task.getInterface<iWaitForNextSampleClockExpert>(status))
            clock->waitForNextSampleClock(timeout, isLate, status);
        return;
    case 1:
        if (auto* stamps = task.getInterface<iWaitForValidTimestamp>(status))
            stamps->waitForValidTimestamp(scene.oneOf({startTrigger, referenceTrigger, armStartTrigger, sampleClock}),
                                          timeout, time, status);
        return;
    default:
        if (auto* done = task.getInterface<nKVSYN100::iTaskDoneAccessor>(status)) done->waitUntilDone(timeout, status);
    }
}

void letTimePass(tScene& scene, tTask&, tStatus2&)
{
    // Moves the clock of the simulation, so even the hour costs no real time.
    scene.simulation.clock.advance(scene.oneOf<std::chrono::nanoseconds>({1ms, 30ms, 1s, 20s, 1h}));
}

// Gives a member function of the task the plain signature that tStep::take asks for. As the
// operation is a template argument, nothing has to be stored and the table can be constexpr.
template <void (tTask::*operation)(tStatus2&)> void call(tScene&, tTask& task, tStatus2& status)
{
    (task.*operation)(status);
}

struct tStep
{
    const char* name;
    // The weight in the draw, relative to the sum of all shares.
    size_t share;
    void (*take)(tScene&, tTask&, tStatus2&);
    // Makes stepOf stop a running task first, in three cases out of four.
    bool needsItStopped = false;
};

// The shares add up to 64, so "anything" is taken 20 times in 64. stepOf sums them itself, so a
// step can be added or weighted here without a change elsewhere.
constexpr tStep steps[] = {{"channels", 4, addChannels, true},
                           {"timing", 5, chooseTiming, true},
                           {"trigger", 3, chooseTrigger, true},
                           {"anything", 20, setAnything, true},
                           {"question", 3, getAnything},
                           {"change", 3, changeWhileRunning},
                           {"verify", 3, verifyTwice},
                           {"reserve", 1, call<&tTask::reserve>},
                           {"commit", 1, call<&tTask::commit>},
                           {"start", 3, call<&tTask::start>},
                           {"stop", 3, call<&tTask::stop>},
                           {"unreserve", 2, call<&tTask::unreserve>},
                           {"abort", 1, call<&tTask::abort>},
                           {"read or write", 6, readOrWrite},
                           {"wait", 2, waitForSomething},
                           {"time passes", 2, letTimePass},
                           {"reset", 1, [](tScene& scene, tTask&, tStatus2&) { scene.resetADevice(); }},
                           {"plug", 1, [](tScene& scene, tTask&, tStatus2&) { scene.unplugOrPlugIn(); }}};

void stepOf(tScene& scene, tTask& task, tStatus2& status)
{
    size_t shares = 0;
    for (const tStep& step : steps) shares += step.share;
    const tStep* step = steps;
    // Walks the table until the choice falls within a share. A choice of 10 loses 4 for the
    // channels and 5 for the timing, and the remaining 1 is below 3, so it is the trigger. As the
    // choice is below the sum, the walk ends before the table does.
    for (size_t choice = scene.below(shares); choice >= step->share; ++step) choice -= step->share;
    trace("--", step->name);
    // One time in four the step meets the running task. Otherwise the stop shares its status with
    // the step, which then begins with whatever the stop reported.
    if (step->needsItStopped && task.isRunning() && !scene.onceIn(4))
    {
        trace("stop first");
        task.stop(status);
    }
    step->take(scene, task, status);
}

// In place of the one that is there, whatever its state.
void beginTask(tScene& scene, std::optional<tFuzzedTask>& task, tStatus2& status)
{
    trace("-- new task");
    // Destroys the former task, if there is one, before the new one is made.
    task.emplace();
    // One rack gives one round, two give three. There must be at least one rack, for with none the
    // unsigned count would wrap round to a huge number.
    for (size_t i = 0; i < 2 * scene.racks.size() - 1; ++i)
        withOwnStatus(status, [&](tStatus2& own) { addChannels(scene, *task, own); });
    if (!task->channels().empty() && scene.below(4) != 0)
        withOwnStatus(status, [&](tStatus2& own) { chooseTiming(scene, *task, own); });
}

void play(tScene& scene)
{
    constexpr size_t mostSteps = 60;
    // The watchdog and the tasks end with this function, so their destructors have run before
    // fuzzTasks asks whether anything is left.
    tWatchdogTask watchdog;
    std::optional<tFuzzedTask> tasks[2];
    tStatus2 opening;
    watchdog.open(u"rack1", opening);

    // The first step is taken even when the input is empty; after that the bytes or the 60 steps
    // set the end.
    for (size_t i = 0; i < mostSteps && (i == 0 || !scene.areUsedUp()); ++i)
    {
        tStatus2 status;
        // 0 to 4 mean the first task, 5 and 6 the watchdog, and 7 the second task. If the watchdog
        // couldn't be opened, its two numbers go to the first task.
        const size_t who = scene.below(8);
        std::optional<tFuzzedTask>& task = tasks[who == 7];
        if (who == 7) trace("on the second task:");
        // One draw for two rare events, which therefore never meet: 30 and 31 plant a refusal, 1
        // begins the task anew.
        const size_t surprise = scene.below(32);
        if (surprise >= 30) scene.plantRefusal();

        if ((who == 5 || who == 6) && !opening.isError())
            useWatchdog(scene, watchdog, status);
        else if (!task || task->channels().empty() || surprise == 1)
            beginTask(scene, task, status);
        else
            stepOf(scene, *task, status);
        if (status.code() != 0) trace("   ", status.code(), status.path(), status.line());
        // A refusal lasts for one step at most, so the comparisons after the loop run without any.
        if (scene.isRefusing) scene.endRefusals();
        scene.simulation.clearLog();
    }
    for (std::optional<tFuzzedTask>& task : tasks)
    {
        if (!task) continue;
        // This also unreserves and verifies the task, so it is no longer in the state in which the
        // steps left it.
        const std::string difference = differenceFromNewTask(*task);
        if (!difference.empty()) std::cerr << "differs: " << difference;
        expect(difference.empty(), "a task ends like a new one with the same wishes");
        withDroppedStatus([&](tStatus2& dropped) { verifyTwice(scene, *task, dropped); });
        // Nothing stops the task after this, so its destructor may have to clean up a running one.
        withDroppedStatus([&](tStatus2& dropped) { task->start(dropped); });
    }
}

}

void fuzzTasks(std::span<const uint8_t> bytes)
{
    const int64_t blocksBefore = nAllocationScript::blocksInUse();
    {
        // The inner block destroys the scene before the blocks are counted again; otherwise its
        // own memory would look lost.
        tScene scene(bytes);
        play(scene);
        scene.expectNothingLeft();
    }
    expect(nAllocationScript::blocksInUse() == blocksBefore, "all memory is given back");
}
