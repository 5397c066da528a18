/*
 * Searches for the cables between sync modules on a simulated bench and checks that drivers are
 * told of them. Each tSyncBench starts with its cables pulled, a test lays those it wants, and
 * search() passes connector names to the strategy object and returns its findings as plain text.
 * The helpers share one status, and taking its code clears it for the next call. The last tests
 * compare the bytes a module receives with a block from connectionsBlock().
 */
#include "fixtures/everyProduct.h"
#include "fixtures/refusedAllocations.h"
#include "fixtures/tTestChassis.h"
#include "fixtures/tasks.h"
#include "kvaqxfu/networkDeviceInterfaces.h"
#include "kvdvcu/iOvraClientUpdateResourceProvider.h"
#include "kvdvcu/tDVHConfiguration.h"
#include "sim/storeEntries.h"
#include "syncCables.h"

using namespace nSimulation;
using nKVTDM100::iSyncConnectionsConfigurationStrategy;
using tLines = std::vector<std::string>;

namespace
{

const std::string rack = "kMOD-Q123", syncModule = "kMOD-Q211";

// Without cables.
struct tSyncBench : tTestBench
{
    explicit tSyncBench(const tLines& products) : tTestBench(products) { pullSyncCables(*this); }

    // The number is the port by which the cable leaves the source. It ends at port0 of the
    // receiver: mod1, 1, mod5 is expected below as mod1/port1 and mod5/port0.
    void lay(const char* source, uint32_t connector, const char* receiver)
    {
        laySyncCable(device(source), connector, device(receiver));
    }
    tLines search(const tLines& names)
    {
        std::vector<tCaseInsensitiveWString> connectors;
        for (const std::string& name : names) connectors.emplace_back(wide(name));
        tVector<tCaseInsensitiveWString> found;
        // The result is a flat list in which two neighbours make one cable, the source before the
        // receiver.
        client->configureSyncConnections(connectors, found, status);
        tLines texts;
        for (const auto& name : found) texts.push_back(asciiOf(name.units()));
        return texts;
    }
    int32_t takeCode() { return std::exchange(status, {}).code(); }

    tStatus2 status;
    // Has to follow status, which its initializer writes to: members are initialized in the order
    // of their declaration.
    std::unique_ptr<iSyncConnectionsConfigurationStrategy> client =
        newInstanceOf<iSyncConnectionsConfigurationStrategy>("nKVMRX100::tKMODSyncDeviceClient", status);
};

TEST(SyncModules, theSearchFindsExactlyTheCablesBetweenModules)
{
    // The second chassis has more receivers than counters.
    tSyncBench bench({"kMOD-Q136", syncModule, rack, syncModule, syncModule, syncModule, syncModule, rack, syncModule});
    tLines all;
    for (const char* module : {"mod1", "mod2", "mod6", "mod3", "mod4", "mod5"})
        for (const char* connector : {"/port0", "/port1", "/port2"}) all.push_back(module + std::string(connector));
    bench.lay("mod1", 1, "mod5");
    bench.lay("mod1", 2, "mod6");
    bench.lay("mod6", 2, "mod1");
    bench.lay("mod4", 1, "mod2");
    bench.lay("mod3", 1, "mod3");
    // Four of the five cables are expected; the one from mod3 to itself must not turn up. The mod4
    // cable precedes that of mod6, although mod6 was named earlier, so the order isn't that of the
    // input.
    EXPECT_EQ(bench.search(all), (tLines{"mod1/port1", "mod5/port0", "mod1/port2", "mod6/port0", "mod4/port1",
                                         "mod2/port0", "mod6/port2", "mod1/port0"}));
    EXPECT_EQ(bench.takeCode(), 0);
    EXPECT_EQ(bench.leftovers(), tLines());
}

TEST(SyncModules, noTaskRunsForNamesThatAreWrongOrCannotPair)
{
    tSyncBench bench({rack, syncModule, rack, syncModule});
    bench.lay("mod1", 1, "mod2");
    // The first three rows hold good names that can't pair: the cabled port0 isn't named, no
    // sending port is, or both names are of one module, whatever their case. That is no error. In
    // the other rows one bad name spoils the whole search, even beside a real cable.
    const std::pair<tLines, int32_t> cases[] = {{{"mod1/port1", "mod2/port1"}, 0},
                                                {{"mod1/port0", "mod2/port0"}, 0},
                                                {{"mod1/port1", "MOD1/port0"}, 0},
                                                {{"mod1/port1", "mod2/port0", "port0"}, -50150},
                                                {{""}, -50150},
                                                {{"mod1/port1", "mod9/port0"}, statuses::deviceNotFound}};
    for (const auto& [names, code] : cases)
    {
        EXPECT_EQ(bench.search(names), tLines());
        EXPECT_EQ(bench.takeCode(), code);
    }
    EXPECT_EQ(bench.count(tRequest::primitiveOperation), 0u);
}

TEST(SyncModules, theSearchIsOnTheRemoteTarget)
{
    tSyncBench bench({rack, syncModule, rack, syncModule});
    bench.lay("mod1", 1, "mod2");
    for (tDevice& device : bench.devices()) device.host = bench.addHost("far").name;
    const tLines cable{"mod1/port1", "mod2/port0"};
    // The devices now belong to another host, so names that are right still fail until the target
    // is set.
    bench.search(cable);
    EXPECT_EQ(bench.takeCode(), statuses::deviceNotFound);

    using tRemote = nKVTDM100::iRemoteTargetSupportInitialization;
    castTo<tRemote>(bench.client->getInterface(staticGetClass<tRemote>(), bench.status))
        ->setRemoteTarget(u"far", bench.status);
    EXPECT_EQ(bench.search(cable), cable);
    EXPECT_EQ(bench.takeCode(), 0);
}

TEST(SyncModules, anotherThreadCancelsOneSearch)
{
    tSyncBench bench({rack, syncModule, rack, syncModule});
    bench.lay("mod1", 2, "mod2");
    const tLines names{"mod1/port1", "mod1/port2", "mod2/port0"};
    {
        // Waits for the first route, so that a search is under way, and uses its own status
        // because the main thread writes to the bench's. Leaving the block joins the thread before
        // the checks below.
        const std::jthread canceller([&] {
            while (bench.count(tRequest::route) == 0) std::this_thread::yield();
            withDroppedStatus([&](tStatus2& own) { bench.client->cancelConfiguration(own); });
        });
        // One that comes too late for a search ends the next.
        while (!bench.status.isError()) bench.search(names);
    }
    EXPECT_EQ(bench.takeCode(), -201452);
    EXPECT_EQ(bench.leftovers(), tLines());
    EXPECT_EQ(bench.search(names), (tLines{"mod1/port2", "mod2/port0"}));
}

TEST(SyncModules, anAbortedTaskGivesUpItsHardware)
{
    tTestBench bench{"kMOD-Q142"};
    tTestTask task(u"mod1/ai0");
    task.commit().start().task.abort(task.status);
    EXPECT_FALSE(task.stop().task.isRuntimeAvailable(task.status));
    EXPECT_EQ(task.read().at(0).size(), 1u);
}

TEST(SyncModules, anyRefusalEndsTheSearchAndLeavesNothingBehind)
{
    tSyncBench bench({rack, syncModule, rack, syncModule});
    bench.lay("mod1", 1, "mod2");
    const tCaseInsensitiveWString names[] = {u"mod1/port1", u"mod2/port0"};
    // A run must report an error or find both ends; a short result without an error would be a
    // silent loss. Taking the code clears it for the next run.
    const auto flow = [&] {
        tVector<tCaseInsensitiveWString> found;
        bench.client->configureSyncConnections(names, found, bench.status);
        EXPECT_TRUE(bench.status.isError() || found.size() == 2);
        EXPECT_EQ(bench.leftovers(), tLines());
        return bench.takeCode();
    };
    for (const tRequest kind : {tRequest::primitiveOperation, tRequest::route, tRequest::storeLookUp})
        bench.refuseEachInTurn(kind, flow, [](const tLogEntry& refused, int32_t code) {
            // A task that is destroyed tells nobody how closing its store went.
            EXPECT_TRUE(code == scriptedRefusal || (code == 0 && refused.name == "finalize")) << code;
        });
    expectEveryRefusedAllocationReported(flow);
}

// A count, three GUIDs of 16 bytes and nine numbers make 4 + 48 + 36 = 88 bytes; the resize adds
// zeros up to 264. Entry i of peers and ports tells which module and port are at the other end of
// connector i.
tBytes connectionsBlock(const std::array<tGUID, 3>& peers, const std::array<uint32_t, 3>& ports)
{
    tBytes block = bytesOf(3u);
    for (const tGUID& peer : peers) std::ranges::copy(peer.bytes, std::back_inserter(block));
    std::ranges::copy(bytesOf(3u, 0u, 1u, 2u, 3u, ports[0], ports[1], ports[2], 0xFFFFFFFFu),
                      std::back_inserter(block));
    block.resize(3 * 88);
    return block;
}

TEST(SyncModules, aResetTellsTheDriverItsCablesAgain)
{
    tSyncBench bench({rack, syncModule, rack, syncModule});
    bench.lay("mod1", 2, "mod2");
    createClientOf(bench.device("mod2"), bench.status)->reset(bench.status);
    // The cable from port2 of mod1 ends at port0 here, so entry 0 holds the GUID of mod1 and port
    // 2; the other entries stay zero.
    EXPECT_EQ(bench.device("mod2").syncConnections, connectionsBlock({bench.device("mod1").guid}, {2}));
    EXPECT_EQ(bench.takeCode(), 0);
}

TEST(SyncModules, theUpdateServiceHasEachPresentOneToldItsCables)
{
    using tProvider = nKVRSC100::iOvraClientUpdateResourceProvider;
    tSyncBench bench({rack, "kMOD-Q142", syncModule, syncModule, syncModule});
    bench.lay("mod4", 1, "mod2");
    bench.vanish("mod2");
    bench.device("mod3").states.get<tTextLists>().lists[storeProperty::syncConnections][1] = u"nobody/port0";

    tStatus2& status = bench.status;
    std::vector<nKVDVC100::IcfsObjectEZPtr> objects;
    std::vector<tProvider::tChange> changes;
    auto* store = nKVDVC100::tDVHConfiguration::initialize({}, 0, status);
    for (const tDevice& device : bench.devices())
    {
        store->getStorage().getObject(device.guid, objects.emplace_back());
        changes.push_back({objects.back(), {}});
    }
    store->finalize(status);

    const auto provider = newInstanceOf<tProvider>("nKVMRX100::tKMODSyncOvraClientUpdateResourceProvider", status);
    provider->releaseResources(objects, status);
    EXPECT_EQ(bench.count(tRequest::deviceOperation), 0u);
    provider->registerResources(objects, status);
    provider->acquireResources(changes, status);
    const auto sent = bench.log(tRequest::deviceOperation);
    // Both operations go to mod4, whose block still names the vanished mod2. Nothing is sent to
    // mod3, whose peer doesn't exist, and neither case is an error.
    EXPECT_EQ(sent.size(), 2u);
    for (const tLogEntry& operation : sent)
    {
        EXPECT_EQ(operation.target, "mod4");
        EXPECT_EQ(operation.in, connectionsBlock({tGUID(), bench.device("mod2").guid}, {}));
    }
    EXPECT_EQ(status.code(), 0);
}

}
