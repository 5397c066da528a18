// Experts keep nothing outside their task.
#include "analogOutputs.h"
#include "analogSignals.h"
#include "fixtures/digitalTasks.h"
#include "fixtures/everyProduct.h"
#include "kvaqxfu/tWatchdogTask.h"
#include "kvdvcu/tStorageSession.h"
#include "kvdvcu/tStore.h"
#include "sim/tRecordWatch.h"
#include "sim/terminals.h"

#include <future>
#include <thread>

using namespace nSimulation;

namespace
{

constexpr size_t racks = 4;

// The modules of each rack stand in the order of the kinds in the test below, as a thread finds
// its module by its index alone.
std::vector<std::string> benchOfRacks()
{
    std::vector<std::string> products;
    for (size_t i = 0; i < racks; ++i)
        products.insert(products.end(), {"kMOD-Q123", "kMOD-Q142", "kMOD-Q190", "kMOD-Q199", "kMOD-Q197"});
    return products;
}

void measure(tTestBench&, const std::string& module)
{
    tTestTask task(wide(module + "/ai0:1"));
    const tSamples samples = task.clock(1000, 20).read(20);
    EXPECT_EQ(samples[1].size(), 20u);
    // Row 1 is ai1, the channel that the test gives 2 V. The tolerance is about 5 mV.
    for (const double volts : samples[1]) EXPECT_NEAR(volts, 2, 20.0 / 4096);
}

void putOut(tTestBench&, const std::string& module)
{
    // Nothing waits for the three scans, so the task may be destroyed while they are still going
    // out.
    tTestTask task(wide(module + "/ao0"));
    task.range(-10, 10).clock(1000, 3).write({{1, 2, 3}}).start();
}

void readLines(tTestBench&, const std::string& module)
{
    tTestTask task(wide(module + "/port0/line0:3"), lineInputs);
    EXPECT_EQ(task.clock(1000, 20).read(20)[0], std::vector<double>(20, 5));
}

void count(tTestBench&, const std::string& module)
{
    tTestTask task(wide(module + "/ctr0"),
                   {.type = values::channelType::counterInput, .usage = values::usageTypeCI::countEdges});
    // No edges are applied to the counter, so all 20 samples have to be 0.
    EXPECT_EQ(task.clock(1000, 20).read(20)[0], std::vector<double>(20, 0));
}

}

TEST(Tasks, workOneOnEachOfSixteenThreadsAtOnce)
{
    // Index i picks both the module and its use: with i = 5 a thread takes mod6, the second rack's
    // output, and runs putOut.
    constexpr void (*kinds[])(tTestBench&, const std::string&) = {measure, putOut, readLines, count};
    tTestBench bench{benchOfRacks()};
    const auto nameOf = [](size_t i) { return "mod" + std::to_string(i + 1); };
    // All signals are there before the first task runs: once threads use the devices, they are theirs.
    for (size_t i = 0; i < racks * std::size(kinds); i += std::size(kinds))
    {
        setSignal(bench.device(nameOf(i)), "ai1", constant(2));
        linesOf(bench, nameOf(i + 2)).apply(5);
    }
    std::vector<std::thread> threads;
    // The name and the function are copied into each thread, since i moves on. The bench is shared
    // by reference, which holds because all threads are joined before it goes.
    for (size_t i = 0; i < racks * std::size(kinds); ++i)
        threads.emplace_back([&bench, module = nameOf(i), use = kinds[i % std::size(kinds)]] {
            for (int round = 0; round < 5; ++round) use(bench, module);
        });
    for (std::thread& thread : threads) thread.join();
}

// A task has to verify again if the store has changed by then. A watchdog always verifies as it starts.
TEST(Tasks, leaveNoMomentForAnotherThreadToCalibrateTheirModules)
{
    tTestBench bench{"kMOD-Q139XT", "kMOD-Q190"};
    std::future<void> writer;
    bool isChangeDue = false, isKeptOut = false;
    // The first record after isChangeDue is set raises the store's revision, which makes the task
    // verify again. At other records a second thread asks for the store's writing lock, unless one
    // is already waiting for it.
    bench.states.get<tRecordWatch>().onRecord = [&](auto&) {
        if (std::exchange(isChangeDue, false))
            ++nKVDVC100::tStore::open({})->revision;
        else if (!isKeptOut)
            writer = std::async(std::launch::async,
                                [] { const nKVRSC100::tStoreLock store(nKVRSC100::tStoreLock::writing); });
        // A writer that hasn't finished after 10 ms is taken to be kept out. This is set anew at
        // each record, so in the end it tells how things stood at the last one.
        isKeptOut = writer.valid() && writer.wait_for(std::chrono::milliseconds(10)) == std::future_status::timeout;
    };

    tTestTask task(u"mod1/ao0");
    task.verify();
    // Set only after the first verify, so that the change falls into the reserve.
    isChangeDue = true;
    task.reserve().unreserve();
    EXPECT_TRUE(isKeptOut);
    // With the task unreserved the writer gets its lock. It has to be done before the watchdog's
    // part begins.
    writer.wait();

    nKVEXL200::tWatchdogTask watchdog;
    watchdog.open(u"rack1", task.status);
    watchdog.setAttribute(attributes::watchdogTimeout, 0.1, task.status);
    watchdog.setAttribute(u"mod1/ao0", attributes::aoExpirationType, values::watchdogAOExpirState::voltage,
                          task.status);
    // Cleared so that the check below speaks for the watchdog's start alone. The writer from that
    // start needs no wait here, as the destructor of a future from std::async waits for its
    // thread.
    isKeptOut = false;
    watchdog.start(task.status);
    EXPECT_TRUE(isKeptOut);
}
