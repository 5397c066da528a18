/*
 * Checks how a network chassis is reserved, connected, reset and released, and how the update
 * service registers it, all in a simulation. tFarChassis builds a rack with three modules; a test
 * sets the state of the simulated network or scripts answers, calls the driver client's
 * interfaces, then reads the code, the operations sent and the store's properties. Taking the code
 * or the operations empties them, so a check covers what happened since the last one. The tests at
 * the end use a fixture that has chassis and store objects but starts no driver.
 */
#include "sim/networkChassis.h"
#include "analogSignals.h"
#include "fixtures/everyProduct.h"
#include "fixtures/refusedAllocations.h"
#include "fixtures/tScratchRegistry.h"
#include "fixtures/tTestChassis.h"
#include "fixtures/tasks.h"
#include "kvaqxfu/deviceQuestions.h"
#include "kvaqxfu/networkDeviceInterfaces.h"
#include "kvcnru/iEthernetKMODStateController.h"
#include "kvdvcu/iOvraClientUpdateResourceProvider.h"
#include "kvdvcu/tDVHConfiguration.h"
#include "kvmior/talsa/orlen/chassisReservation.h"
#include "sim/storeEntries.h"
#include "sim/tKernelComponent.h"

using namespace nKVRTL120;
using namespace nKVTDM100;
using namespace nSimulation;
using namespace std::chrono_literals;
using nKVCNR100::iEthernetKMODStateController;
using tLines = std::vector<std::string>;

namespace
{

// Properties of the rack in the store. The first is 1 while the store claims that this host holds
// the chassis. The second is a request to the next start: in the table below 15955 has the chassis
// reserved, 15956 has it released, and 15954 asks for neither.
constexpr uint32_t heldFlag = 12233, pendingRequest = 12234;

// With three modules. Its driver is stopped at the end.
struct tFarChassis : tTestChassis
{
    explicit tFarChassis(const char* product = "kMOD-Q136") : tTestChassis(productNamed(product).productID)
    {
        for (uint32_t slot = 0; slot < 3; ++slot)
            modules.push_back(
                &addModule(*this, rack, slot, productNamed("kMOD-Q142"), "mod" + std::to_string(slot + 1)));
    }
    // The scripts go first, since a scripted answer could make the stop fail. The stop has its own
    // status, so an error left by the test can't get in its way.
    ~tFarChassis()
    {
        clearScripts();
        withDroppedStatus([&](tStatus2& own) { tDriverBroker::stopDriver(rack.guid, own); });
    }

    // Then the log is empty.
    tFarChassis& start()
    {
        tDriverBroker::startDriver(rack.guid, status);
        client = createClient();
        return *this;
    }
    // Needs start() to have run: the client is null until then.
    iEthernetKMODStateController& state() { return *interfaceOf<iEthernetKMODStateController>(*client, status); }
    iNetworkDeviceController2& controller() { return *interfaceOf<iNetworkDeviceController2>(*client, status); }
    int32_t takeCode() { return std::exchange(status, {}).code(); }
    bool isDetectionSuspended()
    {
        // A rack without a detection thread makes at() throw, so it can't pass for one whose
        // thread is running.
        return findHost("")->states.get<tKernelComponent>().detectionThreads.at(rack.guid).isSuspended;
    }
    // Goes by the bench's clock, not the system's, so tests can have answers that take an hour and
    // still expect exact durations. Fractions of a millisecond are cut off.
    template <class Work> std::chrono::milliseconds timeOf(Work work)
    {
        const auto before = clock.elapsed();
        work();
        return std::chrono::duration_cast<std::chrono::milliseconds>(clock.elapsed() - before);
    }

    tNetworkChassis& network = rack.states.get<tNetworkChassis>();
    std::vector<tDevice*> modules;
    tStatus2 status;
    std::unique_ptr<iDriverClient> client;
};

TEST(NetworkChassis, allSevenAreReservedAndRunATask)
{
    const tLines products = productsThat([](auto& it) { return it.busCaps && it.busCaps->kind == busKind::network; });
    // Without this count a filter that matched nothing would let the loop pass with no check made.
    EXPECT_EQ(products.size(), 7u);
    for (const std::string& product : products)
    {
        SCOPED_TRACE(product);
        tTestBench bench{product, "kMOD-Q142"};
        tDevice& rack = bench.device("rack1");
        tStatus2 status;
        tDriverBroker::startDriver(rack.guid, status);
        createClientOf(rack, status)->start(status);
        EXPECT_EQ(rack.states.get<tNetworkChassis>().holder, tNetworkChassis::thisHost);
        setSignal(bench.device("mod1"), "ai0", constant(2.5));
        EXPECT_NEAR(tTestTask(u"mod1/ai0").clock(1000, 5).read(5).at(0).at(4), 2.5, 0.01);
        tDriverBroker::stopDriver(rack.guid, status);
        EXPECT_EQ(status.code(), 0);
    }
}

TEST(NetworkChassis, aReservationNamesVersionsAndFiles)
{
    const tScratchRegistry registry;
    // The path ends in a forward slash. The names expected below have a single backslash there, so
    // the separator is replaced, not doubled.
    registry.append(registry.frameworkHeading + std::string("Path = \"D:\\Inst/\"\n"));
    tFarChassis chassis;
    EXPECT_EQ(chassis.start().network.reservationInfo,
              (tLines{"0x1680C0D4", "0x1310C000", "0x01000000", "0x1680C0CB",
                      "D:\\Inst\\fpgaFiles\\kvmrx\\network\\chassis.bin",
                      "D:\\Inst\\fpgaFiles\\kvmrx\\network\\chassis.fpga", "8"}));

    nKVMRX100::tProductDescriptor product = productNamed("kMOD-Q136");
    const nKVMRX100::tChassisFirmwareCaps withoutImage{"a/b.cfg", "", 0xAB};
    product.chassisFirmwareCaps = &withoutImage;
    nKVMRX100::requestReservation(chassis.rack.guid, 0, 1000, product, 1, chassis.status);
    // The missing image stays an empty string instead of becoming the bare directory. The other
    // path gets the directory in front and its slash turned, and 0xAB is padded to eight digits.
    EXPECT_EQ(chassis.network.reservationInfo, (tLines{"0x1680C0D4", "0x00000000", "0x000000AB", "0x1680C0CB", "",
                                                       "D:\\Inst\\fpgaFiles\\a\\b.cfg", "8"}));
}

TEST(NetworkChassis, theDriverStartsWithWhatTheStoreSaysAndKeepsItTrue)
{
    using enum tNetworkChassis::tHolder;
    tScratchRegistry registry;
    registry.set(nKVRTK100::driverParameters::overrideDisabledDevices, 0);
    const auto asIs = [](tFarChassis&) {};
    // Each row sets up store and network before the driver starts. Afterwards the flag may be 1
    // only if the chassis is held, except for disabled and simulated ones, whose flag is left
    // alone. The reverse isn't required: without detection the chassis ends up held with a flag of
    // 0.
    const struct
    {
        const char* name;
        uint32_t flag, request;
        tNetworkChassis::tHolder holder;
        std::function<void(tFarChassis&)> prepare;
        // The operations in the order sent. A bare number went to the rack, one with an m to
        // kvmrxk: when kvmrxk refuses 4, the row shows m4 and then a 2 to the rack.
        const char* operations;
        uint32_t flagAfter;
        tNetworkChassis::tHolder holderAfter;
    } cases[] = {
        {"never held", 0, 15954, nobody, asIs, "19 11 8 m5", 0, nobody},
        {"held", 1, 15954, nobody, asIs, "19 11 8 m5 3 32 m4", 1, thisHost},
        {"taken meanwhile", 1, 15954, anotherHost, asIs, "19 11 8 m5", 0, anotherHost},
        {"wanted", 0, 15955, nobody, asIs, "19 11 8 m5 3 32 m4", 1, thisHost},
        {"wanted but taken", 0, 15955, anotherHost, asIs, "19 11 8 m5", 0, anotherHost},
        {"to be released", 1, 15956, thisHost, asIs, "19 11 8 m5", 0, nobody},
        {"late", 1, 15954, nobody, [](auto& c) { c.network.answerTime = 5001ms; }, "19 11 8 m5", 0, nobody},
        {"no detection", 1, 15954, nobody, [](auto& c) { c.answer("rack", 32, bytesOf(1u)); }, "19 11 8 m5 3 32", 0,
         thisHost},
        {"detection stays off", 1, 15954, nobody, [](auto& c) { c.answer("kvmrxk", 4, {}, scriptedRefusal); },
         "19 11 8 m5 3 32 m4 2", 0, thisHost},
        {"disabled", 1, 15954, nobody, [](auto& c) { c.rack.productID = 0x7ADD; }, "19 11 8 m5", 1, nobody},
        {"simulated", 1, 15954, nobody, [](auto& c) { c.rack.saysItIsSimulated = true; }, "19 11 8 3 32", 1, nobody},
        {"simulated without detection", 1, 15954, nobody,
         [](auto& c) { c.rack.saysItIsSimulated = true, c.rack.wantsDetectionThread = false; }, "19 11 8 3 32 2", 1,
         nobody},
    };
    for (const auto& each : cases)
    {
        SCOPED_TRACE(each.name);
        tFarChassis chassis;
        chassis.rack.properties = {{heldFlag, each.flag}, {pendingRequest, each.request}, {1586, 77}};
        chassis.network.holder = each.holder;
        each.prepare(chassis);
        // The row called late answers after 5001 ms, just over what the start may take, so the
        // start has to give up. No row ends in an error, not even one that fails to get the
        // chassis.
        EXPECT_LE(chassis.timeOf([&] { tDriverBroker::startDriver(chassis.rack.guid, chassis.status); }), 5s);
        EXPECT_EQ(chassis.takeCode(), 0);
        EXPECT_EQ(chassis.takeOperations(), each.operations);
        EXPECT_EQ(chassis.rack.properties[heldFlag], each.flagAfter);
        // The start uses up the request even if it can't be met, as when another host has the
        // chassis.
        EXPECT_EQ(chassis.rack.properties[pendingRequest], 15954u);
        EXPECT_EQ(chassis.network.holder, each.holderAfter);
        EXPECT_EQ(chassis.network.nodeValues[3], 77u);
    }

    tFarChassis unknownToTheMachine;
    unknownToTheMachine.network.treeEntry.reset();
    tDriverBroker::startDriver(unknownToTheMachine.rack.guid, unknownToTheMachine.status);
    EXPECT_EQ(unknownToTheMachine.takeCode(), -50202);
}

TEST(NetworkChassis, aReleaseAtTheStartWaitsAsLongAsTheFrameworkSays)
{
    const tScratchRegistry registry;
    registry.append(registry.frameworkHeading + std::string("NetworkConfigTimeout = 700\n"));
    tFarChassis chassis;
    chassis.rack.properties = {{heldFlag, 0}, {pendingRequest, 15956}};
    chassis.network.answerTime = 1h;
    // The chassis would answer after an hour, so the whole 700 ms come from the configured limit.
    // Giving up isn't an error.
    EXPECT_EQ(chassis.timeOf([&] { chassis.start(); }), 700ms);
    EXPECT_EQ(chassis.takeCode(), 0);
}

TEST(NetworkChassis, afterAnyRefusalAtTheStartTheStoreClaimsNoChassisThatIsNotHeld)
{
    tFarChassis chassis;
    bool isClaimed = false;
    // Restores the request and the free chassis, since the run before may have changed both. The
    // flag is read before the driver stops, so that the stop can't hide a false claim.
    const auto flow = [&] {
        chassis.rack.properties = {{heldFlag, 0}, {pendingRequest, 15955}};
        chassis.network.holder = tNetworkChassis::nobody;
        tDriverBroker::startDriver(chassis.rack.guid, chassis.status);
        isClaimed = chassis.rack.properties[heldFlag] != 0;
        withDroppedStatus([&](tStatus2& own) { tDriverBroker::stopDriver(chassis.rack.guid, own); });
        return chassis.takeCode();
    };
    for (const tRequest kind : {tRequest::deviceOperation, tRequest::service, tRequest::storeLookUp})
        chassis.refuseEachInTurn(kind, flow, [&](const tLogEntry&, int32_t code) {
            EXPECT_TRUE(code == 0 || code == scriptedRefusal) << code;
            // Goes one way: a claim needs a held chassis, but a held chassis without a claim is
            // let pass. The holder is read after the stop, so stopping must not release a claimed
            // one.
            EXPECT_TRUE(!isClaimed || chassis.network.holder == tNetworkChassis::thisHost);
            // Whatever was refused, the next start has to work, and stopping after it has to leave
            // nothing behind.
            chassis.start();
            EXPECT_EQ(chassis.takeCode(), 0);
            chassis.client = nullptr;
            tDriverBroker::stopDriver(chassis.rack.guid, chassis.status);
            chassis.expectClean();
        });
}

TEST(NetworkChassis, oneThatAnotherHostHoldsIsRefusedUntilItIsTakenOver)
{
    tFarChassis chassis;
    chassis.network.holder = tNetworkChassis::anotherHost;
    chassis.start().client->start(chassis.status);
    EXPECT_EQ(chassis.takeCode(), -201388);
    chassis.client->reset(chassis.status);
    EXPECT_EQ(chassis.takeCode(), -201388);
    EXPECT_EQ(chassis.takeOperations(), "58 58");

    // With 0 as the first argument the chassis isn't taken from another host: the refusal comes
    // before a 3 is sent. With 1, below, it is taken, and the state goes from 7001 to 7000.
    chassis.controller().reserve(0, 1000, chassis.status);
    EXPECT_EQ(chassis.takeCode(), -50103);
    EXPECT_EQ(chassis.takeOperations(), "58 m3 2");
    EXPECT_EQ(chassis.controller().getReservationState(1000, chassis.status), 7001);

    chassis.controller().reserve(1, 1000, chassis.status);
    EXPECT_EQ(chassis.takeOperations(), "58 3 32 m4");
    EXPECT_EQ(chassis.controller().getReservationState(1000, chassis.status), 7000);
    EXPECT_EQ(chassis.rack.properties[heldFlag], 1u);

    chassis.controller().unreserve(1000, chassis.status);
    EXPECT_EQ(chassis.takeOperations(), "74 m3 2");
    EXPECT_EQ(chassis.network.holder, tNetworkChassis::nobody);
    EXPECT_EQ(chassis.rack.properties[heldFlag], 0u);
    EXPECT_EQ(chassis.takeCode(), 0);

    // A refused reservation must leave neither a holder nor a claim in the store.
    chassis.answer("rack", 3, {}, scriptedRefusal);
    chassis.controller().reserve(0, 1000, chassis.status);
    EXPECT_EQ(chassis.takeCode(), scriptedRefusal);
    EXPECT_EQ(chassis.network.holder, tNetworkChassis::nobody);
    EXPECT_EQ(chassis.rack.properties[heldFlag], 0u);
}

TEST(NetworkChassis, connectingCopesWithWhatTheChassisAnswers)
{
    const struct
    {
        // Runs after the driver has started, unlike in the earlier table. With the holder set to
        // nobody, a second 3 reserves the chassis again. The code -201190 also leads to a second 3
        // but ends in an error, while -201389 is passed over.
        std::function<void(tFarChassis&)> prepare;
        // An answer of 1 to operation 3 leads to the same reset as one that is really due. An
        // answer of 1 to operation 32 leaves out the m4.
        const char* operations;
        int32_t code = 0;
    } cases[] = {
        {[](auto& c) { c.rack.resetIsDue = true; }, "3 58 72 m3 1 m4 32 m4"},
        {[](auto& c) { c.answer("rack", 3, bytesOf(1u)); }, "3 58 72 m3 1 m4 32 m4"},
        {[](auto& c) { c.network.holder = tNetworkChassis::nobody; }, "3 3 32 m4"},
        {[](auto& c) { c.network.holder = tNetworkChassis::anotherHost; }, "3", -50103},
        {[](auto& c) { c.answer("rack", 3, {}, -201190); }, "3 3", -200961},
        {[](auto& c) { c.answer("rack", 3, {}, -201389); }, "3 32 m4"},
        {[](auto& c) { c.answer("rack", 32, bytesOf(1u)); }, "3 32"},
        {[](auto& c) { c.network.answerTime = 1h; }, "3", -201250},
    };
    for (const auto& each : cases)
    {
        SCOPED_TRACE(&each - cases);
        tFarChassis chassis;
        each.prepare(chassis.start());
        EXPECT_LE(chassis.timeOf([&] { chassis.state().connect(chassis.status); }), 10s);
        EXPECT_EQ(chassis.takeCode(), each.code);
        EXPECT_EQ(chassis.takeOperations(), each.operations);
        EXPECT_FALSE(chassis.rack.resetIsDue);
    }
}

TEST(NetworkChassis, aFlagThatIsNotSavedIsSavedOnceMore)
{
    tFarChassis chassis;
    chassis.start().state().connect(chassis.status);
    // An undisturbed connection shows which store request is the last save. The difference rend()
    // - lastSave is its place counted from 1: a save at index 6 gives 7.
    const auto requests = chassis.log(tRequest::storeLookUp);
    const auto lastSave = std::find_if(requests.rbegin(), requests.rend(), [](auto& it) { return it.name == "save"; });
    // With the flag back at 0, the second connection has to save it again, and that request is
    // refused. This relies on both connections making the same store requests up to that point.
    chassis.rack.properties[heldFlag] = 0;
    chassis.refuse(tRequest::storeLookUp, static_cast<uint32_t>(requests.rend() - lastSave), -201232);
    chassis.state().connect(chassis.status);
    EXPECT_EQ(chassis.takeCode(), 0);
    EXPECT_EQ(chassis.rack.properties[heldFlag], 1u);
}

TEST(NetworkChassis, oneThatComesBackIsWaitedForUntilItsModulesAreFound)
{
    tScratchRegistry registry;
    tFarChassis chassis;
    chassis.start().vanish("rack");
    EXPECT_FALSE(chassis.controller().isReachable(chassis.status));
    EXPECT_EQ(chassis.takeCode(), 0);
    EXPECT_EQ(chassis.controller().getReservationState(1000, chassis.status), 7000);
    EXPECT_EQ(chassis.takeCode(), -50405);

    chassis.clearScripts();
    // Clearing the scripts has brought the rack back, now without its reservation.
    chassis.network.holder = tNetworkChassis::nobody;
    EXPECT_TRUE(chassis.controller().isReachable(chassis.status));
    const auto connect = [&] { chassis.state().connect(chassis.status); };
    chassis.network.detectionTime = 1s;
    // The modules take 1 s each, one after another: three need 3 s, and with mod2 gone it is 2 s.
    EXPECT_EQ(chassis.timeOf(connect), 3s);
    chassis.vanish("mod2");
    EXPECT_EQ(chassis.timeOf(connect), 2s);

    chassis.network.detectionTime = 1h;
    // The wait ends after 15 s when nothing is configured. The registry value added next cuts it
    // to 400 ms without a restart of the driver.
    EXPECT_EQ(chassis.timeOf(connect), 15s);
    registry.append(registry.parametersHeading + std::string("CartridgeDetectionAfterReconnectionTimeout = 400\n"));
    EXPECT_EQ(chassis.timeOf(connect), 400ms);

    // More are back than the chassis said it has.
    chassis.network.detectionTime = 0s;
    chassis.modules[0]->productID = 0;
    EXPECT_EQ(chassis.timeOf(connect), 0s);
    EXPECT_EQ(chassis.takeCode(), 0);
}

TEST(NetworkChassis, aResetWaitsForTheModulesAndAFailedOneLeavesDetectionRunning)
{
    tFarChassis chassis;
    chassis.rack.isExemptFromReservation = true;
    chassis.start();
    // Three modules at 100 ms each, the detection time when a test sets none.
    EXPECT_EQ(chassis.timeOf([&] { chassis.state().resetDevice(chassis.status); }), 300ms);
    EXPECT_EQ(chassis.takeOperations(), "58 72 m3 1 m4");

    // One that the chassis doesn't know of isn't waited for.
    const uint32_t productID = std::exchange(chassis.modules[2]->productID, 0);
    EXPECT_EQ(chassis.timeOf([&] { chassis.state().resetDevice(chassis.status); }), 200ms);
    chassis.modules[2]->productID = productID;
    chassis.clearLog();

    // A chassis that needs a reservation is connected first, so its modules are found twice.
    chassis.rack.isExemptFromReservation = false;
    EXPECT_EQ(chassis.timeOf([&] { chassis.state().resetDevice(chassis.status); }), 600ms);
    EXPECT_EQ(chassis.takeOperations(), "58 3 32 m4 72 m3 1 m4");

    for (const int32_t code : {-201250, -50405, -50401, -50400, -50803, -50802, scriptedRefusal})
    {
        chassis.answer("rack", 1, {}, code);
        chassis.client->reset(chassis.status);
        // The six listed codes are turned into -201423; the scripted one comes through as it is.
        EXPECT_EQ(chassis.takeCode(), code == scriptedRefusal ? code : -201423);
        // After a reset that works, m4 turns detection on again. Here operation 1 has failed, so
        // that has to happen on the error path too.
        EXPECT_FALSE(chassis.isDetectionSuspended());
    }
}

TEST(NetworkChassis, reconnectingAndAModulesResetResetItOnlyWhenItAsks)
{
    tFarChassis chassis;
    const auto module = createClientOf(*chassis.start().modules[0], chassis.status);
    chassis.clearLog();
    module->reset(chassis.status);
    // The rack is asked with 59 before the module is reset. Since no reset of the rack is due, no
    // 1 goes to it.
    EXPECT_EQ(chassis.takeOperations(), "19 32 11 59 mod1:1");
    chassis.controller().refreshAndReconnect(chassis.status);
    EXPECT_EQ(chassis.takeOperations(), "59");

    chassis.rack.resetIsDue = true;
    module->reset(chassis.status);
    EXPECT_FALSE(chassis.rack.resetIsDue);
    // The order matters: the rack is reset and detects modules again before the module itself is
    // reset.
    EXPECT_TRUE(chassis.takeOperations().ends_with(" 1 m4 mod1:1"));

    // It tells of the reset that is due, but isn't held when that is tried.
    chassis.answerInTurn("rack", 59, {{bytesOf(1u)}});
    chassis.network.holder = tNetworkChassis::nobody;
    chassis.controller().refreshAndReconnect(chassis.status);
    EXPECT_EQ(chassis.takeOperations(), "59 58 3 3 32 m4");
    EXPECT_EQ(chassis.takeCode(), 0);
}

TEST(NetworkChassis, aSimulatedOneNeedsNoNetwork)
{
    tFarChassis chassis;
    chassis.rack.saysItIsSimulated = true;
    chassis.start().client->start(chassis.status);
    EXPECT_TRUE(chassis.state().isExemptFromReservation(chassis.status));
    EXPECT_FALSE(chassis.state().isResetNeeded(0, chassis.status));
    EXPECT_EQ(chassis.controller().getReservationState(1, chassis.status), 7000);
    chassis.controller().reserve(0, 1, chassis.status);
    chassis.controller().unreserve(1, chassis.status);
    chassis.controller().performUnsupportedOperation(chassis.status);
    // Covers everything since start(): none of these calls may send anything. The code taken at
    // the end shows that the unsupported operation is no error here, while a real chassis gives
    // -50256.
    EXPECT_TRUE(chassis.log().empty());

    chassis.client->reset(chassis.status);
    EXPECT_EQ(chassis.log(tRequest::deviceOperation).at(1).in, tBytes(128));
    const std::string operations = chassis.takeOperations();
    EXPECT_TRUE(operations.starts_with("72 1 ") && operations.ends_with(" mod3:1")) << operations;
    EXPECT_EQ(chassis.takeCode(), 0);
}

TEST(NetworkChassis, tellsItsFirmwareAndWhatAnyChassisTells)
{
    struct : nKVVLU100::iValueReceiver
    {
        void setValue(const nKVVLU100::iValue& told, tStatus2&) override { value = told; }
        nKVVLU100::iValue value = 0;
    } answer;
    tFarChassis chassis;
    chassis.start().network.firmwareVersion = 0x1680C0D4;
    tStatus2& status = chassis.status;
    auto& device = *interfaceOf<iDeviceAttributes>(*chassis.client, status);
    device.getAttribute(12224, {}, answer, status);
    // By its digits 0x1680C0D4 reads 16, which is 22, then 8 and 0, C for the f, and 0D4, which is
    // 212.
    EXPECT_EQ(asciiOf(answer.value.convertTo<tCaseInsensitiveWString>(status).units()), "22.8.0f212");
    device.getAttribute(attributes::deviceAOTimingEngineCount, {}, answer, status);
    EXPECT_EQ(answer.value.convertTo<uint32_t>(status), 1u);
    EXPECT_EQ(interfaceOf<iDeviceFirmwareManager2>(*chassis.client, status)->getDeviceGUID(), chassis.rack.guid);
    EXPECT_EQ(chassis.takeCode(), 0);
    chassis.controller().performUnsupportedOperation(status);
    EXPECT_EQ(chassis.takeCode(), -50256);
}

TEST(NetworkChassis, onlyOneThatKeepsTimeLeavesTheSyncServiceWhenItDisconnects)
{
    for (const auto& [product, unloads] : {std::pair("kMOD-Q136", 0), std::pair("kMOD-Q140", 1)})
    {
        tFarChassis chassis(product);
        chassis.start().state().disconnect(chassis.status);
        // Searches name and body together, so it doesn't matter which of them carries the address.
        const auto namesItsAddress = [](const tLogEntry& request) {
            return (request.name + std::string(request.in.begin(), request.in.end())).find("10.0.0.1") !=
                   std::string::npos;
        };
        EXPECT_EQ(std::ranges::count_if(chassis.log(tRequest::service), namesItsAddress), unloads) << product;
        EXPECT_TRUE(chassis.isDetectionSuspended());
        EXPECT_EQ(chassis.takeCode(), 0);
    }
}

TEST(NetworkChassis, anyRefusalIsReportedAndTheNextTryWorks)
{
    tFarChassis chassis;
    chassis.start().network.detectionTime = 10ms;
    // Each run has a reset due and a new client, so that reserving, connecting and resetting are
    // all gone through again. The code is taken once the client is destroyed.
    const auto flow = [&] {
        chassis.rack.resetIsDue = true;
        if (const auto client = createClientOf(chassis.rack, chassis.status))
        {
            castTo<iNetworkDeviceController>(client.get())->reserve(0, 1000, chassis.status);
            client->start(chassis.status);
        }
        return chassis.takeCode();
    };
    for (const tRequest kind : {tRequest::deviceOperation, tRequest::service, tRequest::storeLookUp})
        chassis.refuseEachInTurn(kind, flow, [&](const tLogEntry&, int32_t code) {
            // Stricter than at the driver's start, where a refusal may pass without an error.
            EXPECT_EQ(code, scriptedRefusal);
            EXPECT_EQ(chassis.leftovers().size(), 1u) << "more than the detection thread";
        });
    expectEveryRefusedAllocationReported(flow);
}

struct NetworkChassisUpdates : testing::Test, tTestSimulation
{
    using tProvider = nKVRSC100::iOvraClientUpdateResourceProvider;

    // Also appends the chassis's store object to objects, so the provider gets them in the order
    // of these calls.
    tDevice& add(const char* name)
    {
        tDevice& chassis = addChassis(*this, productNamed("kMOD-Q136"), name);
        auto* store = nKVDVC100::tDVHConfiguration::initialize({}, 0, status);
        store->getStorage().getObject(chassis.guid, objects.emplace_back());
        store->finalize(status);
        return chassis;
    }
    static std::u16string identityOf(const tDevice& chassis)
    {
        return wide(std::string("{") + chassis.guid.toString().data() + "}");
    }
    static auto& partsOf(tDevice& chassis) { return chassis.states.get<tEntryParts>().related; }

    tStatus2 status;
    std::vector<nKVDVC100::IcfsObjectEZPtr> objects;
    std::unique_ptr<tProvider> provider =
        newInstanceOf<tProvider>("nKVMRX100::tOrlenOvraClientUpdateResourceProvider", status);
    std::map<std::u16string, tRegisteredChassis::tEntry>& registered = states.get<tRegisteredChassis>().entries;
};

TEST_F(NetworkChassisUpdates, registersEachRealChassisWhateverTheOthersLack)
{
    add("simulated").saysItIsSimulated = true;
    partsOf(add("noFirmware")).erase(0xEEC00049);
    // An empty object amid the real ones; those after it must still be registered.
    objects.emplace_back();
    tDevice& noAddress = add("noAddress");
    // Without this part the last field of the entry is expected to be 0, while the chassis called
    // sound gets the 42 from it.
    partsOf(noAddress).erase(0x20C00012);
    partsOf(noAddress)[0xEEC00049][0].texts[0xB8C00015] = u"257.2";
    tDevice& sound = add("sound");
    partsOf(sound)[0x20C00012] = {{{{0x58C0000B, 42}}}};
    // Of the two firmware parts the one with 15947 has to be chosen, not the first.
    partsOf(sound)[0xEEC00049] = {{{{0x5AC00014, 1}}, {{0xB8C00015, u"9.9.9.9"}}},
                                  {{{0x5AC00014, 15947}}, {{0xB8C00015, u"22.8.0.212"}}}};

    provider->registerResources(objects, status);
    EXPECT_EQ(std::exchange(status, {}).code(), -50004);
    EXPECT_EQ(registered.size(), 2u);
    EXPECT_EQ(registered[identityOf(noAddress)], (tRegisteredChassis::tEntry{0x755F, 0x0201, u"10.0.0.3", 0}));
    EXPECT_EQ(registered[identityOf(sound)], (tRegisteredChassis::tEntry{0x755F, 0xD4000816, u"10.0.0.4", 42}));

    provider->releaseResources(objects, status);
    EXPECT_TRUE(registered.empty());
    EXPECT_EQ(status.code(), 0);
}

TEST_F(NetworkChassisUpdates, registersAChassisRightlyOrTellsOfItOrPassesItOver)
{
    const tDevice& chassis = add("rack");
    provider->registerResources(objects, status);
    const tRegisteredChassis::tEntry right = registered.at(identityOf(chassis));
    const auto flow = [&] {
        // An entry left by the run before would otherwise pass for one made in this run.
        registered.clear();
        provider->registerResources(objects, status);
        return std::exchange(status, {}).code();
    };
    refuseEachInTurn(tRequest::storeLookUp, flow, [&](const tLogEntry&, int32_t code) {
        // Without an error the chassis is either not registered at all or registered just as in
        // the undisturbed run; a wrong entry must not go unreported.
        EXPECT_TRUE(code == scriptedRefusal || registered.empty() || registered[identityOf(chassis)] == right);
    });
}

TEST_F(NetworkChassisUpdates, registersAChassisAfreshOnlyForAChangedRequest)
{
    tDevice& chassis = add("rack");
    // The values 15955 and 15956 in the first property have the chassis registered afresh, 15954
    // doesn't, and neither does 15955 when the change names the other property.
    const std::tuple<uint32_t, uint32_t, tLines> cases[] = {{0x5AC0004C, 15955, {"remove chassis", "add chassis"}},
                                                            {0x5AC0004C, 15956, {"remove chassis", "add chassis"}},
                                                            {0x5AC0004C, 15954, {}},
                                                            {0x5AC0004D, 15955, {}}};
    for (const auto& [changed, request, expected] : cases)
    {
        chassis.properties[0x5AC0004C] = request;
        clearLog();
        // The change tells which property is new; the value is the one set in the chassis above.
        const tProvider::tChange changes[] = {{objects[0], {1, changed}}};
        provider->acquireResources(changes, status);
        tLines requests;
        for (const tLogEntry& entry : log(tRequest::service)) requests.push_back(entry.name);
        // The removal is expected first although nothing in this test has registered the chassis.
        EXPECT_EQ(requests, expected);
    }
    EXPECT_EQ(status.code(), 0);
}

}
