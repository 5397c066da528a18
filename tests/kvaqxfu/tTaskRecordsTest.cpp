// The whole way of a settings record: from an expert's manager through task and runtime to its supervisor.
#include "kvaqxfu/tTaskRecords.h"

#include "fixtures/refusedAllocations.h"
#include "fixtures/runtimes.h"
#include "kvfwku/parameterBlocks.h"
#include "kvfwku/tDriverBroker.h"
#include "kvmior/records/tSettingsManager.h"
#include "kvrte2u/tRouteSpecifier.h"
#include "numbers/controls.h"
#include "sim/tSimulatedPrimitive.h"

namespace
{

using nKVEXL200::tTaskRecords;
using nKVRTL100::tControlOperation;
using nKVRTL100::tEnvironmentID;
using tManager = tSettingsManager<tProbeSettings>;

// A primitive that fails because its device is reset in the midst of a step.
class tCutOff final : public nSimulation::tSimulatedPrimitive
{
public:
    static constexpr char className[] = "nTests::tCutOff";
    static inline tClassKey<tCutOff> ___classID;
    enum class tStep
    {
        reserve,
        configure,
        control
    };
    static inline tStep step;

    tCutOff() : tSimulatedPrimitive(className) {}

    void reserve(tStatus2& status) override { report(status, _cutOff(tStep::reserve)); }
    void configure(tStatus2& status) override { report(status, _cutOff(tStep::configure)); }

private:
    nSimulation::tAnswer _answer(nSimulation::tSimulation&, uint32_t, const nSimulation::tBytes&) override
    {
        return {.status = _cutOff(tStep::control)};
    }
    int32_t _cutOff(tStep now) const
    {
        if (now != step) return 0;
        const tGUID device = castTo<tProbeSettings>(getSettings())->resource.getGUID();
        tStatus2 status;
        nKVRTL120::tDriverBroker::controlDriver(device, {}, controls::device::resetDevice, nullptr, nullptr, status);
        EXPECT_EQ(status.code(), 0);
        return scriptedRefusal;
    }
};

const tRegistration<tCutOff> cutOff{tCutOff::className};

class Task : public testing::Test
{
protected:
    // Two supervisors, a simulated primitive and a route go all the way up and down. Answers the code.
    int32_t run()
    {
        tStatus2 status;
        tTaskRecords task;
        tManager user, driver, engine;
        user.initialize(task, tEnvironmentID::userMode(), tProbeSupervisor::className, status);
        driver.initialize(task, tEnvironmentID::kernelMode(), tProbeSupervisor::className, status);
        engine.initialize(task, tEnvironmentID::kernelMode(), "nKVMRX100::tKMODCartridgeFIFOSupervisor", status);
        user.settings.label = "user";
        user.settings.driverID = engine.getSettingsID();
        driver.settings.label = "driver";
        driver.settings.words = {1, 2, 3};
        engine.settings.resource.assign(rack.guid, "AnEngineWithALongName", 0, status);
        for (tManager* manager : {&user, &driver, &engine}) manager->commit(tUpdateMode::plain, status);

        nKVRTE220::tRouteSpecifier route(task, status);
        route.setSource(u"/rack/Slot1/ConvertPulse", status);
        route.setDestination(rack.guid, "Slot2/ConvertPulse", status);
        route.compile(status);

        task.reserve(status);
        const uint32_t u = user.getSettingsID(), d = driver.getSettingsID(), e = engine.getSettingsID();
        const tControlOperation up[] = {
            route.getCommitControlOperation(status), {e, 1}, {d, 1}, {u, 1}, {d, 4100}, {u, 4100}, {d, 2}, {u, 2}};
        const tControlOperation down[] = {{u, 3}, {d, 3}, {u, 4101}, {d, 4101},
                                          {u, 4}, {d, 4}, {e, 4},    route.getUncommitControlOperation(status)};
        task.perform(up, status);
        task.perform(down, status);
        task.unreserve(status);

        // Before the destructors get a chance to clean up.
        EXPECT_EQ(simulation.leftovers(), tLines());
        EXPECT_FALSE(withDroppedStatus([&](tStatus2& own) { return task.isRuntimeAvailable(own); }));
        return status.code();
    }

    // The lines from the first one that equals `first` on.
    tLines journalFrom(const std::string& first)
    {
        const tLines lines = journal.take();
        return {std::ranges::find(lines, first), lines.end()};
    }

    // Whatever a supervisor began it has ended, the latest first.
    void expectAllUndoneInOrder()
    {
        static const std::map<std::string, std::string> undoing = {
            {"bind", "unbind"}, {"reserve", "unreserve"}, {"configure", "unconfigure"},
            {"1", "4"},         {"4100", "4101"},         {"2", "3"}};
        std::map<std::string, tLines> owed;
        for (const std::string& line : journal.take())
        {
            std::string who, work;
            std::istringstream(line) >> who >> work;
            if (undoing.contains(work))
                owed[who].push_back(undoing.at(work));
            else if (std::ranges::count(owed[who], work))
            {
                EXPECT_EQ(work, owed[who].back()) << who;
                owed[who].pop_back();
            }
        }
        for (const auto& [who, steps] : owed) EXPECT_EQ(steps, tLines()) << who;
    }

    tTestSimulation simulation;
    nSimulation::tDevice& rack = simulation.addDevice({.name = "rack"});
    tJournal journal;
};

TEST_F(Task, drivesTheSupervisorsOfItsRecordsUpAndDown)
{
    EXPECT_EQ(run(), 0);
    EXPECT_EQ(journal.take(),
              (tLines{"user settings",    "driver settings",    "driver bind",    "user bind",        "driver reserve",
                      "user reserve",     "driver configure",   "user configure", "driver 1",         "user 1",
                      "driver 4100",      "user 4100",          "driver 2",       "user 2",           "user 3",
                      "driver 3",         "user 4101",          "driver 4101",    "user 4",           "driver 4",
                      "user unconfigure", "driver unconfigure", "user unreserve", "driver unreserve", "user unbind",
                      "driver unbind"}));
}

TEST_F(Task, undoesAFailureOfASupervisorLastOneFirst)
{
    const tLines unconfigure = {"user unconfigure", "driver unconfigure"};
    const tLines unreserve = {"user unreserve", "driver unreserve"};
    const tLines unbind = {"user unbind", "driver unbind"};
    const std::pair<const char*, std::vector<tLines>> cases[] = {
        {"driver settings", {}},
        {"driver bind", {{"driver unbind"}}},
        {"driver reserve", {{"driver unreserve"}, unbind}},
        {"user configure", {unconfigure, unreserve, unbind}},
        {"user 1", {{"driver 4 (reset)"}, unconfigure, unreserve, unbind}},
        {"user 2",
         {{"user 4101 (reset)", "user 4 (reset)", "driver 3 (reset)", "driver 4101 (reset)", "driver 4 (reset)"},
          unconfigure,
          unreserve,
          unbind}},
        {"driver 4101", {{"user 4 (reset)", "driver 4 (reset)"}, unconfigure, unreserve, unbind}},
        {"user unreserve", {{"driver unreserve"}, unbind}}};
    for (const auto& [failing, afterwards] : cases)
    {
        tLines expected = {failing};
        for (const tLines& lines : afterwards) expected.insert(expected.end(), lines.begin(), lines.end());
        journal.failures = {{failing, scriptedRefusal}};
        EXPECT_EQ(run(), scriptedRefusal) << failing;
        EXPECT_EQ(journalFrom(failing), expected);
        simulation.expectClean();
    }
}

TEST_F(Task, leavesNothingBehindWhicheverRequestIsRefused)
{
    for (const tRequest kind :
         {tRequest::runtimeStep, tRequest::primitiveOperation, tRequest::route, tRequest::storeLookUp})
        simulation.expectEveryRefusalReported(kind, [&] {
            const int32_t code = run();
            expectAllUndoneInOrder();
            return code;
        });
}

TEST_F(Task, leavesNothingBehindWhicheverAllocationIsRefused)
{
    expectEveryRefusedAllocationReported([&] {
        const int32_t code = run();
        expectAllUndoneInOrder();
        return code;
    });
}

TEST_F(Task, knowsThisComputerByEachOfItsNames)
{
    for (const char* host : {"", "localhost", "127.0.0.1"})
    {
        SCOPED_TRACE(host);
        tStatus2 status;
        tTaskRecords task(host);
        EXPECT_FALSE(task.isRemoteHost(status));
        task.reserve(status);
        EXPECT_EQ(status.code(), 0);
        nKVRTL100::tDriverProxy(rack.guid, host, status)
            .control(controls::device::startDevice, nullptr, nullptr, status);
        EXPECT_EQ(status.code(), 0);
    }
}

TEST_F(Task, tellsTheResetThatHasCutOffAStep)
{
    for (const auto step : {tCutOff::tStep::reserve, tCutOff::tStep::configure, tCutOff::tStep::control})
    {
        tCutOff::step = step;
        tStatus2 status;
        tTaskRecords task;
        tManager engine;
        engine.initialize(task, tEnvironmentID::kernelMode(), tCutOff::className, status);
        engine.settings.resource.assign(rack.guid, "engine", 0, status);
        engine.commit(tUpdateMode::plain, status);
        task.reserve(status);
        EXPECT_EQ(status.isError(), step != tCutOff::tStep::control);
        const tControlOperation start[] = {{engine.getSettingsID(), controls::supervisor::start}};
        task.perform(start, status);
        EXPECT_EQ(status.code(), statuses::connectionLost50405);
    }
}

TEST_F(Task, passesQuestionsOnOnlyWhileItHoldsTheHardware)
{
    tStatus2 status;
    tTaskRecords task;
    tManager engine;
    nSimulation::playSupervisor(simulation, "engine");
    engine.initialize(task, tEnvironmentID::kernelMode(), "engine", status);
    engine.commit(tUpdateMode::plain, status);
    simulation.answer("engine", 256, bytesOf(uint32_t{9}));
    const tControlOperation question{engine.getSettingsID(), 256};
    nKVRTL100::tFixedSizeControlParameterBlock answer(4, status);

    task.queryControlOperation(question, nullptr, nullptr, status);
    EXPECT_EQ(status.code(), 0);
    task.queryControlOperation(question, nullptr, &answer, status);
    EXPECT_EQ(std::exchange(status, {}).code(), statuses::unknownPrimitive);

    task.reserve(status);
    EXPECT_TRUE(task.isRuntimeAvailable(status));
    task.queryControlOperation(question, nullptr, &answer, status);
    EXPECT_EQ(answer.readU32(status), 9u);
}

}
