#include "kvmior/tKMODCartridgeDetectionThreadBroker.h"

#include "fixtures/refusedAllocations.h"
#include "fixtures/simulation.h"
#include "sim/tKernelComponent.h"

#include <thread>

using nKVMRX100::tKMODCartridgeDetectionThreadBroker;
using nSimulation::tKernelComponent;

namespace
{

constexpr tGUID rack = tGUID::fromText("00010203-0405-0607-0809-0A0B0C0D0E0F");
constexpr tGUID otherRack = tGUID::fromText("04050607-0001-0203-0809-0A0B0C0D0E0F");

struct DetectionBroker : testing::Test
{
    auto& threads(std::string_view host = "")
    {
        return simulation.findHost(host)->states.get<tKernelComponent>().detectionThreads;
    }

    ptrdiff_t loadedClasses() const
    {
        return std::ranges::count(simulation.leftovers(),
                                  "kernel component: load class nKVMRX100::tKMODCartridgeDetectionThread");
    }

    std::vector<uint32_t> messages(tRequest kind) const
    {
        std::vector<uint32_t> codes = simulation.codes(kind);
        std::erase(codes, 0);
        return codes;
    }

    // As a driver does it: the end comes whatever happened before, and is repeated when it fails itself.
    int32_t liveAndEnd(const tGUID& chassis, std::string_view host = "")
    {
        tStatus2 outcome;
        broker.createDetectionThread(chassis, outcome);
        broker.beginRuntimeChange(host, chassis, outcome);
        broker.endRuntimeChange(host, chassis, outcome);
        tStatus2 end;
        broker.destroyDetectionThread(chassis, end);
        if (end.isError()) withOwnStatus(end, [&](tStatus2& own) { broker.destroyDetectionThread(chassis, own); });
        outcome.merge(end);
        return outcome.code();
    }

    tTestSimulation simulation;
    tKMODCartridgeDetectionThreadBroker broker;
    tStatus2 status;
};

TEST_F(DetectionBroker, loadsTheThreadsClassAndThenNamesTheChassisInAMessage)
{
    broker.createDetectionThread(rack, status);
    const auto log = simulation.log();
    ASSERT_EQ(log.size(), 4u);
    EXPECT_EQ(log[0].name, "load class nKVMRX100::tKMODCartridgeDetectionThread");
    nSimulation::tBytes block(rack.bytes.begin(), rack.bytes.end());
    block.resize(80);
    EXPECT_EQ(log[3].in, block);

    broker.beginRuntimeChange("", rack, status);
    EXPECT_TRUE(threads().at(rack).isSuspended);
    broker.endRuntimeChangeForChassis(rack, status);
    EXPECT_FALSE(threads().at(rack).isSuspended);
    broker.destroyDetectionThread(rack, status);
    EXPECT_EQ(messages(tRequest::service), (std::vector<uint32_t>{1, 3, 4, 2}));
    EXPECT_EQ(status.code(), 0);
    simulation.expectClean();
}

TEST_F(DetectionBroker, keepsOneLoaderForEachLocalChassis)
{
    broker.createDetectionThread(rack, status);
    broker.beginRuntimeChange("", rack, status);
    broker.createDetectionThread(rack, status);
    EXPECT_FALSE(threads().at(rack).isSuspended);
    EXPECT_EQ(loadedClasses(), 1);

    broker.createDetectionThread(otherRack, status);
    EXPECT_EQ(loadedClasses(), 2);
    broker.attachDetectionThread(rack, status);
    EXPECT_TRUE(threads().at(rack).isForNetworkChassis);
    EXPECT_EQ(loadedClasses(), 1);

    broker.destroyDetectionThread(rack, status);
    EXPECT_EQ(loadedClasses(), 1);
    broker.destroyDetectionThread(otherRack, status);
    EXPECT_EQ(status.code(), 0);
    simulation.expectClean();
}

TEST_F(DetectionBroker, tellsTheKernelOfTheEndOfAChassisThatItNeverSaw)
{
    broker.destroyDetectionThread(rack, status);
    EXPECT_EQ(status.code(), 0);
    EXPECT_EQ(messages(tRequest::service), std::vector<uint32_t>{2});
}

TEST_F(DetectionBroker, changesOnAnotherHostGoOnlyToThatHost)
{
    simulation.addHost("far");
    broker.beginRuntimeChange("far", rack, status);
    broker.endRuntimeChange("far", rack, status);
    EXPECT_EQ(status.code(), 0);
    EXPECT_EQ(messages(tRequest::rpc), (std::vector<uint32_t>{3, 4}));
    EXPECT_EQ(simulation.count(tRequest::service), 0u);
}

TEST_F(DetectionBroker, doesNothingUnderAnError)
{
    report(status, -1);
    broker.createDetectionThread(rack, status);
    broker.attachDetectionThread(rack, status);
    broker.beginRuntimeChange("far", rack, status);
    broker.destroyDetectionThread(rack, status);
    EXPECT_TRUE(simulation.log().empty());
    status.clear();
    simulation.expectClean();
}

TEST_F(DetectionBroker, aThreadThatWasNotEndedKeepsItsClassUntilTheBrokerEnds)
{
    {
        tKMODCartridgeDetectionThreadBroker shortLived;
        shortLived.createDetectionThread(rack, status);
        simulation.answer(tKernelComponent::name, 2, {}, scriptedRefusal);
        shortLived.destroyDetectionThread(rack, status);
        EXPECT_EQ(status.code(), scriptedRefusal);
        EXPECT_STREQ(status.component(), "kvmrxk");
        EXPECT_EQ(loadedClasses(), 1);
    }
    EXPECT_EQ(loadedClasses(), 0);
    EXPECT_EQ(threads().erase(rack), 1u);
}

TEST_F(DetectionBroker, reportsEveryRefusalAndLeavesNothingBehind)
{
    simulation.addHost("far");
    simulation.expectEveryRefusalReported(tRequest::service, [&] { return liveAndEnd(rack); });
    simulation.expectEveryRefusalReported(tRequest::rpc, [&] { return liveAndEnd(rack, "far"); });
    expectEveryRefusedAllocationReported([&] { return liveAndEnd(rack, "far"); });
}

TEST_F(DetectionBroker, servesSeveralThreadsAtOnce)
{
    std::vector<std::jthread> workers;
    for (uint8_t i = 0; i < 6; ++i)
        workers.emplace_back([this, i] {
            // Two threads to each chassis.
            const tGUID chassis{{static_cast<uint8_t>(i / 2)}};
            for (int round = 0; round < 50; ++round) EXPECT_EQ(liveAndEnd(chassis), 0);
        });
    workers.clear();
    simulation.expectClean();
}

}
