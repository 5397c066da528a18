// Initializer, client and finalizer together, as the framework drives them.
#include "fixtures/refusedAllocations.h"
#include "fixtures/tScratchRegistry.h"
#include "fixtures/tTestChassis.h"
#include "kvaqxfu/deviceQuestions.h"
#include "kvchcu/iDMAEndpointBufferSizeAccessor.h"
#include "numbers/controls.h"
#include "sim/tKernelComponent.h"

#include <barrier>

namespace
{

using namespace nKVRTL120;
using namespace nSimulation;
using nKVMRX100::tProductDescriptor;

// The log of a USB chassis after live(), where a plain number is a device operation and m with a
// number a message. The start gives 19 11 8 32 m1, the creation of the client 19 32 11, its start
// 16, its reset 72 m3 1 m4 and the stop m2.
constexpr char wholeLife[] = "19 11 8 32 m1 19 32 11 16 72 m3 1 m4 m2";
// Ends like wholeLife with 72 m3 1 m4 for the reset and m2 for the stop. On the way 3 32 m4 comes
// three times, and 58 and 59 join the 16.
constexpr char lifeOnTheNetwork[] = "19 11 8 m5 3 32 m4 19 32 11 58 3 32 m4 59 16 58 3 32 m4 72 m3 1 m4 m2";
constexpr uint32_t controller = 0x7903;
constexpr uint32_t disabledProduct = 0x7ADD;

void useClient(const tDevice& chassis, tStatus2& status)
{
    const auto client = createClientOf(chassis, status);
    // The failed creation has left its error in status, which is what the caller looks at.
    if (!client) return;
    client->start(status);
    client->reset(status);
}

// Start, reset and stop.
int32_t live(const tDevice& chassis)
{
    tStatus2 status;
    tDriverBroker::startDriver(chassis.guid, status);
    if (status.isError()) return status.code();
    useClient(chassis, status);
    // The driver has started, so it must be stopped even if the client failed. The stop gets a
    // status of its own, so that it isn't handed the client's error.
    withOwnStatus(status, [&](tStatus2& own) { tDriverBroker::stopDriver(chassis.guid, own); });
    return status.code();
}

// The library caches the parameter for good, so it is read before a simulation starts to count memory.
struct tOverride : tScratchRegistry
{
    explicit tOverride(uint32_t value) { set(nKVRTK100::driverParameters::overrideDisabledDevices, value); }
};

TEST(ChassisLife, everyChassisAndControllerComesUpAndGoesDown)
{
    std::map<uint32_t, int> seen;
    for (const tProductDescriptor& product : nKVMRX100::productDescriptors())
    {
        if (!product.driverCaps || product.unsupported) continue;
        SCOPED_TRACE(product.productName.c_str());
        const uint32_t bus = product.busCaps->kind;
        ++seen[bus];

        tTestChassis simulation(product.productID);
        // This module must not turn up in the log: a chassis that doesn't say it is simulated
        // leaves the resets of modules out.
        addModule(simulation, simulation.rack, 0, productWithID(0x72C5), "mod1");
        EXPECT_EQ(live(simulation.rack), 0);
        // The last string is for a controller: its client's creation adds no 19 32 11, and no m3
        // and m4 enclose the 1 of its reset.
        EXPECT_EQ(simulation.takeOperations(), bus == busKind::usb       ? wholeLife
                                               : bus == busKind::network ? lifeOnTheNetwork
                                                                         : "19 11 8 32 m1 16 72 1 m2");
    }
    // The counts, 45 in all, reveal a product that the condition at the top of the loop passes
    // over by mistake.
    EXPECT_EQ(seen, (std::map<uint32_t, int>{{busKind::usb, 16}, {busKind::controller, 22}, {busKind::network, 7}}));
}

TEST(ChassisLife, dependsOnWhatTheChassisSaysOfItself)
{
    // Compared with wholeLife, the first answer takes away m1, m3 and m4, and the second also the
    // 32 of the start and the 16. In the last two rows the start fails and live() returns without
    // a stop, so m2 comes from the start itself.
    const struct
    {
        uint32_t operation, answer;
        const char* operations;
        int32_t code;
    } cases[] = {
        {controls::device::getModuleDetectionMode, 2, "19 11 8 32 19 32 11 16 72 1 m2", 0},
        {controls::device::getSimulatedFlag, 2, "19 11 8 19 32 11 72 1 m2", 0},
        {controls::device::getProductID, 0x1234, "19 11 m2", -223747},
        {controls::device::getProductID, 0x715E, "19 11 m2", -209852},
    };
    for (const auto& [operation, answer, operations, code] : cases)
    {
        tTestChassis simulation;
        simulation.answer("rack", operation, bytesOf(answer));
        EXPECT_EQ(live(simulation.rack), code);
        EXPECT_EQ(simulation.takeOperations(), operations);
    }
}

TEST(ChassisLife, aDisabledProductIsLeftAloneAndItsClientRefuses)
{
    const tOverride notOverridden(0);
    tTestChassis simulation;
    simulation.rack.productID = disabledProduct;

    // Separate statuses, so that the code of the reset is its own and not the one that the
    // client's start left.
    tStatus2 driver, start, reset;
    tDriverBroker::startDriver(simulation.rack.guid, driver);
    EXPECT_EQ(driver.code(), 0);
    EXPECT_EQ(simulation.takeOperations(), "19 11");

    const auto client = simulation.createClient();
    client->start(start);
    client->reset(reset);
    EXPECT_EQ(start.code(), -201427);
    EXPECT_EQ(reset.code(), -201427);
    EXPECT_EQ(simulation.takeOperations(), "");
}

TEST(ChassisLife, theDriverParameterLetsADisabledProductLive)
{
    const tOverride overridden(1);
    tTestChassis simulation;
    simulation.rack.productID = disabledProduct;
    EXPECT_EQ(live(simulation.rack), 0);
    EXPECT_EQ(simulation.takeOperations(), wholeLife);

    // The product is no chassis, so there are no slots to walk.
    simulation.rack.saysItIsSimulated = true;
    EXPECT_EQ(live(simulation.rack), statuses::missingObject);
}

TEST(ChassisLife, afterAnyRefusedRequestTheNextStartWorks)
{
    for (const uint32_t product : {usualChassis, controller})
    {
        tTestChassis simulation(product);
        EXPECT_EQ(live(simulation.rack), 0);
        const std::vector<tLogEntry> services = simulation.log(tRequest::service);
        const std::string undisturbed = simulation.takeOperations();

        const auto check = [&](const tLogEntry& refused, int32_t code) {
            EXPECT_EQ(code, scriptedRefusal);
            // Only a stop that didn't get through leaves something: the thread, and the code that it runs. The stop's
            // three requests are the last ones: loading, creating the dispatcher, the message.
            const std::vector<tLogEntry> log = simulation.log(tRequest::service);
            // The number of service requests that got through before the refused one. If an
            // undisturbed life makes 10, a refusal after 7 hits the stop and leaves two things
            // behind, while one after 6 must leave nothing.
            const auto served = std::ranges::find(log, scriptedRefusal, &tLogEntry::status) - log.begin();
            if (refused.request == tRequest::service && size_t(served) + 3 >= services.size())
                EXPECT_EQ(simulation.leftovers().size(), 2u);
            else
                simulation.expectClean();

            simulation.clearLog();
            // Runs on top of whatever the refused life left, and has to clear that away too, as
            // the check for leftovers after it shows.
            EXPECT_EQ(live(simulation.rack), 0);
            EXPECT_EQ(simulation.takeOperations(), undisturbed);
            simulation.expectClean();
        };
        for (const tRequest kind : {tRequest::deviceOperation, tRequest::service})
            simulation.refuseEachInTurn(
                kind, [&] { return live(simulation.rack); }, check);
    }
}

TEST(ChassisLife, aChassisThatVanishesWhileItRunsCanStillBeStopped)
{
    tTestChassis simulation;
    tStatus2 driver, use;
    tDriverBroker::startDriver(simulation.rack.guid, driver);
    {
        const auto client = simulation.createClient();
        // The client was created while the chassis was there, so it is the reset that meets the
        // loss.
        simulation.vanish("rack");
        client->reset(use);
    }
    tDriverBroker::stopDriver(simulation.rack.guid, driver);
    EXPECT_EQ(use.code(), -50405);
    EXPECT_EQ(driver.code(), 0);
}

TEST(ChassisLife, afterAnyRefusedAllocationTheNextStartWorks)
{
    tTestChassis simulation;
    expectEveryRefusedAllocationReported([&] {
        tStatus2 status;
        tDriverBroker::startDriver(simulation.rack.guid, status);
        if (const auto client = createClientOf(simulation.rack, status))
        {
            // useClient doesn't ask for buffer sizes, so their allocations are brought in here.
            tVector<uint32_t> sizes;
            interfaceOf<nKVCHC100::iDMAEndpointBufferSizeAccessor>(*client, status)
                ->getDMAEndpointBufferSizes(sizes, status);
        }
        useClient(simulation.rack, status);
        withOwnStatus(status, [&](tStatus2& own) { tDriverBroker::stopDriver(simulation.rack.guid, own); });
        if (status.isError())
        {
            // The same simulation goes on, so anything that the failed run left half done would
            // get in the way here.
            EXPECT_EQ(live(simulation.rack), 0);
        }
        return status.code();
    });
}

TEST(ChassisLife, manyStartAndStopOnSeveralThreadsAtOnce)
{
    constexpr int threadCount = 6, rounds = 25;
    const tOverride overridden(1);
    tTestSimulation simulation;
    std::barrier together(threadCount);
    std::vector<std::thread> threads;
    for (int i = 0; i < threadCount; ++i)
        threads.emplace_back([&, i] {
            together.arrive_and_wait();
            // Between them they use the detection broker, the store and the driver parameters.
            tDevice& chassis = addChassis(simulation, productWithID(usualChassis), "rack" + std::to_string(i));
            {
                // Other threads are at work in the simulation by now, so the device is changed
                // under its lock.
                const auto lock = simulation.lock();
                // Six threads make two of each sort: 0 and 3 plain, 1 and 4 simulated, 2 and 5 a
                // disabled product that the override lets live.
                chassis.saysItIsSimulated = i % 3 == 1;
                if (i % 3 == 2) chassis.productID = disabledProduct;
            }
            for (int round = 0; round < rounds; ++round) EXPECT_EQ(live(chassis), 0);
        });
    for (std::thread& thread : threads) thread.join();

    // One reset of a chassis for each life, 6 * 25 = 150, so none was lost or doubled between the
    // threads.
    EXPECT_EQ(std::ranges::count(simulation.codes(tRequest::deviceOperation), controls::device::resetDevice),
              threadCount * rounds);
}

}
