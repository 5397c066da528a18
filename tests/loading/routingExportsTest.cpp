#include "kvdvcu/tStorageSession.h"
#include "kvfwku/tDriverBroker.h"
#include "kvobxu/tClass.h"
#include "kvrte2u/topographies.h"
#include "loading/tUtility.h"
#include "sim/routing.h"
#include "topographyOf.h"

#include <latch>
#include <thread>

using namespace std::chrono_literals;
using nSimulation::connections;
using tLines = std::vector<std::string>;

namespace
{

struct RoutingExports : tUtility
{
    uint32_t add(uint32_t session, const char16_t* from, const char16_t* to, tPlainStatus& record)
    {
        const tStored<tPlainWideText> source(from), destination(to);
        uint32_t route = 99;
        EXPORTED(addRoute)(session, &source, &destination, 0, &route, &record);
        return route;
    }

    uint32_t sessionWithRoute()
    {
        const uint32_t session = EXPORTED(createRoutingSession)(&status);
        add(session, u"/rack/PFI0", u"/rack/Slot1/Timer", status);
        return session;
    }

    const std::string first = "/rack/PFI0 -> /rack/Slot1/Timer";
};

struct tTerminalList : tTerminalCallback
{
    static void take(tTerminalCallback* self, const tPlainWideText* name, tPlainStatus* record)
    {
        auto& list = *static_cast<tTerminalList*>(self);
        list.names.emplace(name->begin, name->end);
        if (list.names.size() == 3) record->code = list.thirdAnswer;
    }
    static constexpr tTerminalCallbackOperations table{nullptr, take};

    explicit tTerminalList(int32_t answer = 0) : tTerminalCallback{&table}, thirdAnswer(answer) {}

    int32_t thirdAnswer;
    std::set<std::string> names;
};

using Topographies = tUtility;

std::unique_ptr<nKVRTE230::iReferenceCountingTopography> topography(std::string_view name)
{
    return withDroppedStatus(
        [&](tStatus2& own) { return newInstanceOf<nKVRTE230::iReferenceCountingTopography>(name, own); });
}

}

TEST_F(RoutingExports, routesExistFromCommitToUncommitAndChangeOnlyOutsideOfThat)
{
    const uint32_t session = sessionWithRoute();
    const tStored<tPlainText> from("Trigger"), to("PFI1");
    const tPlainGUID rackID = guidOf(rack), moduleID = guidOf(module);
    uint32_t second = 0;
    EXPORTED(addRouteWithGUID)(session, &moduleID, &from, &rackID, &to, 2, &second, &status);
    EXPECT_EQ(connections(), tLines());
    const tLines both = {"/mod1/Trigger -> /rack/PFI1 (2)", first};

    for (int round = 0; round < 2; ++round)
    {
        EXPORTED(commit)(session, &status);
        EXPORTED(commit)(session, &status);
        EXPECT_EQ(connections(), both);
        EXPORTED(uncommit)(session, &status);
        EXPECT_EQ(connections(), tLines());
    }

    EXPORTED(removeRoute)(session, second, &status);
    add(session, u"/rack/PFI2", u"/rack/PFI1", status);
    EXPORTED(commit)(session, &status);
    EXPECT_EQ(connections(), (tLines{first, "/rack/PFI2 -> /rack/PFI1"}));
    ASSERT_EQ(takeCode(), 0);

    add(session, u"/rack/PFI3", u"/rack/PFI4", status);
    EXPECT_EQ(takeCode(), -224626);
    EXPORTED(removeRoute)(session, second, &status);
    EXPECT_EQ(takeCode(), -224626);
    EXPORTED(destroyRoutingSession)(session, &status);
    EXPECT_EQ(takeCode(), 0);
    EXPECT_EQ(connections(), tLines());
}

TEST_F(RoutingExports, aCommitThatFailsMakesNoRouteAndCanBeMended)
{
    const uint32_t session = sessionWithRoute();
    const std::pair<const char16_t*, int32_t> faults[] = {{u"/rack/PFI1", statuses::deviceTaken},
                                                          {u"/nobody/PFI1", statuses::deviceNotFound}};
    for (const auto& [source, code] : faults)
    {
        const uint32_t bad = add(session, source, u"/rack/Slot1/Timer", status);
        EXPORTED(commit)(session, &status);
        EXPECT_EQ(takeCode(), code);
        EXPECT_EQ(connections(), tLines());
        EXPORTED(removeRoute)(session, bad, &status);
        EXPORTED(commit)(session, &status);
        EXPECT_EQ(connections(), tLines{first});
        EXPORTED(uncommit)(session, &status);
    }
    EXPECT_EQ(takeCode(), 0);
}

TEST_F(RoutingExports, aSessionThatIsOpenAtUnloadLeavesNoRoute)
{
    EXPORTED(commit)(sessionWithRoute(), &status);
    EXPECT_EQ(connections(), tLines{first});
    library.reset();
    EXPECT_EQ(connections(), tLines());
}

TEST_F(RoutingExports, unknownHandlesAndRoutesAndEmptySessionsAreRefused)
{
    for (uint32_t handle : {1u, 2u, 3u}) EXPECT_EQ(EXPORTED(createRoutingSession)(&status), handle);
    EXPORTED(destroyRoutingSession)(2, &status);
    EXPECT_EQ(EXPORTED(createRoutingSession)(&status), 4u);

    for (uint32_t handle : {0u, 2u})
    {
        EXPORTED(commit)(handle, &status);
        EXPECT_STREQ(status.component, "kvmrxu");
        EXPECT_STREQ(status.path, "source/kvmior/talsa/skmod/tRoutingSessionManager");
        EXPECT_EQ(takeCode(), -229852);
        EXPORTED(destroyRoutingSession)(handle, &status);
        EXPECT_EQ(takeCode(), -229852);
    }
    EXPORTED(commit)(1, &status);
    EXPECT_EQ(takeCode(), -224623);
    EXPORTED(uncommit)(1, &status);
    EXPECT_EQ(takeCode(), -224623);
    EXPORTED(removeRoute)(1, 12345, &status);
    EXPECT_EQ(takeCode(), -229851);
}

TEST_F(RoutingExports, ofTwoWrongArgumentsTheFirstIsReported)
{
    const uint32_t session = EXPORTED(createRoutingSession)(&status);
    const tPlainGUID device = guidOf(rack);
    const tPlainWideText wide{nullptr, nullptr, true, nullptr};
    const tPlainText narrow{nullptr, nullptr, true, nullptr};
    uint32_t route = 0;
    EXPORTED(addRoute)(session, nullptr, &wide, 0, &route, &status);
    EXPECT_EQ(takeCode(), -50004);
    EXPORTED(addRoute)(session, &wide, nullptr, 0, &route, &status);
    EXPECT_EQ(takeCode(), -50352);
    EXPORTED(addRouteWithGUID)(session, nullptr, &narrow, &device, &narrow, 0, &route, &status);
    EXPECT_EQ(takeCode(), -50004);
    EXPORTED(addRouteWithGUID)(session, &device, &narrow, nullptr, &narrow, 0, &route, &status);
    EXPECT_EQ(takeCode(), -50352);
}

TEST_F(RoutingExports, aCallersErrorStopsAnExportAndAWarningDoesNot)
{
    status.code = 77;
    const uint32_t session = sessionWithRoute();
    EXPORTED(commit)(session, &status);
    EXPECT_EQ(connections(), tLines{first});
    EXPECT_EQ(status.code, 77);
    EXPORTED(commit)(0, &status);
    EXPECT_EQ(status.code, -229852);

    status.code = -5;
    EXPECT_EQ(EXPORTED(createRoutingSession)(&status), 0u);
    EXPORTED(destroyRoutingSession)(session, &status);
    EXPECT_EQ(connections(), tLines{first});
    EXPECT_EQ(add(session, u"/rack/PFI3", u"/rack/PFI4", status), 0u);
    uint32_t route = 99;
    EXPORTED(addRouteWithGUID)(session, nullptr, nullptr, nullptr, nullptr, 0, &route, &status);
    EXPECT_EQ(route, 99u);
    EXPECT_EQ(status.code, -5);
}

TEST_F(RoutingExports, aShortRecordGetsOnlyTheCode)
{
    std::memset(static_cast<void*>(&status), 0xAB, sizeof status);
    status.size = 8;
    status.code = 0;
    EXPORTED(commit)(0, &status);
    EXPECT_EQ(status.code, -229852);
    const auto bytes = std::bit_cast<std::array<uint8_t, sizeof status>>(status);
    EXPECT_EQ(std::count(bytes.begin() + 8, bytes.end(), 0xAB), 200);
}

TEST_F(RoutingExports, anyRefusalLeavesNothingBehind)
{
    // A session that is destroyed tells nobody how that went.
    isDropped = [](const nSimulation::tLogEntry& refused) {
        return refused.name.starts_with("un") || refused.name == "stop" || refused.name.starts_with("reset") ||
               refused.name.starts_with("destroy");
    };
    expectNothingLeftAfterAnyRefusal(
        {tRequest::route, tRequest::runtimeStep, tRequest::primitiveOperation, tRequest::storeLookUp}, [&] {
            const uint32_t session = sessionWithRoute();
            add(session, u"/rack/PFI3", u"/rack/PFI4", status);
            EXPORTED(commit)(session, &status);
            EXPECT_EQ(connections().size(), status.isError() ? 0u : 2u);
            EXPORTED(uncommit)(session, &status);
            tPlainStatus own;
            EXPORTED(destroyRoutingSession)(session, &own);
            return takeCode();
        });
}

TEST_F(RoutingExports, threadsUseAndDestroySessionsAtOnce)
{
    const uint32_t shared = sessionWithRoute();
    const auto work = [&](const char16_t* destination) {
        for (int round = 0; round < 30; ++round)
        {
            tPlainStatus own, onShared;
            const uint32_t session = EXPORTED(createRoutingSession)(&own);
            add(session, u"/rack/PFI0", destination, own);
            EXPORTED(commit)(session, &own);
            EXPORTED(commit)(shared, &onShared);
            EXPORTED(uncommit)(shared, &onShared);
            if (round == 20) EXPORTED(destroyRoutingSession)(shared, &onShared);
            tTerminalList list;
            if (round % 10 == 0) EXPORTED(queryRTETerminals)(0, &list, &own);
            EXPORTED(destroyRoutingSession)(session, &own);
            EXPECT_EQ(own.code, 0);
            EXPECT_TRUE(onShared.code == 0 || onShared.code == -229852) << onShared.code;
        }
    };
    {
        const std::jthread threads[] = {std::jthread(work, u"/rack/PFI1"), std::jthread(work, u"/rack/PFI2"),
                                        std::jthread(work, u"/rack/PFI3")};
    }
    EXPECT_EQ(connections(), tLines());
}

TEST_F(RoutingExports, terminalsOfEveryDeviceAreListedUntilTheCallbackFails)
{
    tTerminalList all(5);
    EXPORTED(queryRTETerminals)(0, &all, &status);
    EXPECT_EQ(takeCode(), 5);
    for (const char* name : {"/rack/80MHzTimebase", "/rack/Slot8/Timer", "/mod1/Oversample"})
        EXPECT_TRUE(all.names.contains(name)) << name;

    tTerminalList stopped(-7);
    EXPORTED(queryRTETerminals)(0, &stopped, &status);
    EXPECT_EQ(takeCode(), -7);
    EXPECT_EQ(stopped.names.size(), 3u);

    simulation.refuse(tRequest::route, 1, scriptedRefusal);
    tTerminalList withoutRack;
    EXPORTED(queryRTETerminals)(0, &withoutRack, &status);
    EXPECT_EQ(takeCode(), 0);
    EXPECT_FALSE(withoutRack.names.contains("/rack/80MHzTimebase"));
    EXPECT_TRUE(withoutRack.names.contains("/mod1/Oversample"));

    static constexpr tTerminalCallbackOperations noOperation{};
    for (tTerminalCallback incomplete : {tTerminalCallback{}, tTerminalCallback{&noOperation}})
    {
        EXPORTED(queryRTETerminals)(0, &incomplete, &status);
        EXPECT_EQ(takeCode(), -50004);
    }
}

// The callback of the first terminal has another thread list them all while a third waits to write, and then changes
// the store itself.
struct tCuriousCallback : tTerminalCallback
{
    static void take(tTerminalCallback* self, const tPlainWideText*, tPlainStatus* record)
    {
        auto& callback = *static_cast<tCuriousCallback*>(self);
        if (!std::exchange(callback.isFirst, false)) return;
        callback.writer = std::jthread(
            [] { withDroppedStatus([](tStatus2& own) { const nKVRSC100::tStorageSession store({}, own); }); });
        std::this_thread::sleep_for(20ms); // until it waits
        std::jthread([&] { callback.query(0, &callback.list, record); }).join();
        callback.reset(&callback.chassis, record);
    }
    static constexpr tTerminalCallbackOperations table{nullptr, take};

    decltype(queryRTETerminals)* query;
    decltype(deviceReset)* reset;
    tPlainGUID chassis;
    tTerminalList list{};
    bool isFirst = true;
    std::jthread writer{};
};

TEST_F(RoutingExports, aCallbackCanWaitForAThreadThatAlsoReadsTheStore)
{
    nSimulation::tDevice& far = addChassis(simulation, productNamed("kMOD-Q136"), "far");
    withDroppedStatus([&](tStatus2& own) { nKVRTL120::tDriverBroker::startDriver(far.guid, own); });
    tCuriousCallback callback{
        {&tCuriousCallback::table}, EXPORTED(queryRTETerminals), EXPORTED(deviceReset), guidOf(far)};
    EXPORTED(queryRTETerminals)(0, &callback, &status);
    EXPECT_EQ(takeCode(), 0);
    EXPECT_TRUE(callback.list.names.contains("/mod1/Oversample"));
    withDroppedStatus([&](tStatus2& own) { nKVRTL120::tDriverBroker::stopDriver(far.guid, own); });
}

TEST_F(RoutingExports, aThreadCanWriteTheStoreWhileOthersListTerminalsWithoutAPause)
{
    std::latch begun(4);
    std::atomic<bool> isWritten = false;
    const auto listTerminals = [&] {
        const auto end = std::chrono::steady_clock::now() + 10s;
        for (bool isFirst = true; !isWritten && std::chrono::steady_clock::now() < end; isFirst = false)
        {
            tPlainStatus own;
            tTerminalList list;
            EXPORTED(queryRTETerminals)(0, &list, &own);
            if (isFirst) begun.count_down();
        }
        EXPECT_TRUE(isWritten);
    };
    const std::jthread threads[] = {std::jthread(listTerminals), std::jthread(listTerminals),
                                    std::jthread(listTerminals), std::jthread(listTerminals)};
    begun.wait();
    tStatus2 own;
    const nKVRSC100::tStorageSession store({}, own);
    isWritten = true;
}

TEST_F(Topographies, allInflateAndEveryProductHasOne)
{
    tStatus2 own;
    std::set<std::string> names;
    for (const tNarrowString& name : tClass::registeredNames(own))
        if (name.units().ends_with("::tTopography")) names.emplace(name.units());
    EXPECT_EQ(names.size(), 27u);
    EXPECT_EQ(simulation.count(tRequest::service), 0u) << "something was inflated at load";

    for (const std::string& name : names)
    {
        const auto each = topography(name);
        each->addReference(own);
        ASSERT_EQ(own.code(), 0) << name;
        EXPECT_EQ(each->getTopographyInformation()->tags[1], 0x756B776Eu);
        EXPECT_FALSE(each->getTopographyInformation()->routes.empty());
        each->releaseReference(own);
    }
    for (const nKVMRX100::tProductDescriptor& product : nKVMRX100::productDescriptors())
        EXPECT_TRUE(names.contains(topographyOf(product))) << topographyOf(product);
}

TEST_F(Topographies, areInflatedOnceFromTheFirstReferenceToTheLast)
{
    tStatus2 own;
    const auto one = topography("nTovin::tTopography");
    const auto other = nKVOBX100::cloneOf(*one, own);
    EXPECT_EQ(one->getTopographyInformation(), nullptr);
    one->addReference(own);
    other->addReference(own);
    one->releaseReference(own);
    const nKVRTE210::tTopographyInformation* shared = one->getTopographyInformation();
    ASSERT_NE(shared, nullptr);
    EXPECT_EQ(shared, other->getTopographyInformation());
    EXPECT_EQ(std::ranges::count(shared->terminals, "Segment2/Slot7/Timer"), 1);
    EXPECT_EQ(shared->terminalSets[30], "RTESTARTRIG");
    EXPECT_EQ(shared->terminalSets[31], "RTEThisIsNotATerminalSet");
    other->releaseReference(own);
    EXPECT_EQ(one->getTopographyInformation(), nullptr);
    EXPECT_EQ(simulation.count(tRequest::service), 2u);
    ASSERT_EQ(own.code(), 0);

    one->releaseReference(own);
    EXPECT_EQ(std::exchange(own, {}).code(), -50150);

    simulation.refuse(tRequest::service, 1, scriptedRefusal);
    one->addReference(own);
    EXPECT_EQ(std::exchange(own, {}).code(), scriptedRefusal);
    other->addReference(own);
    EXPECT_EQ(other->getTopographyInformation(), nullptr);
    one->releaseReference(own);
    other->releaseReference(own);
    one->addReference(own);
    EXPECT_NE(one->getTopographyInformation(), nullptr);
    EXPECT_EQ(own.code(), 0);
}

TEST_F(Topographies, oneThatIsHeldAtUnloadIsFreed)
{
    withDroppedStatus([](tStatus2& own) { topography("nVardo::tTopography")->addReference(own); });
    library.reset();
    EXPECT_EQ(simulation.log(tRequest::service).back().name, "clean up");
}

TEST_F(Topographies, threadsTakeAndReleaseOneAtOnce)
{
    const auto work = [] {
        tStatus2 own;
        const auto each = topography("nkMODQ145::tTopography");
        for (int round = 0; round < 100; ++round)
        {
            each->addReference(own);
            EXPECT_EQ(each->getTopographyInformation()->terminals.front(), "Oversample");
            each->releaseReference(own);
        }
        EXPECT_EQ(own.code(), 0);
    };
    const std::jthread threads[] = {std::jthread(work), std::jthread(work), std::jthread(work)};
}
