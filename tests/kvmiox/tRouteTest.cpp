// From an expert's rows to the connections of the simulated chassis, directly and through the deferred supervisor.
#include "fixtures/refusedAllocations.h"
#include "fixtures/tContextBench.h"
#include "kvaqxfu/tItemList.h"
#include "kvmior/records/resourceNames.h"
#include "kvmior/records/syncRecords.h"
#include "kvmiox/routeExperts.h"
#include "kvrte2u/tRoutingSettings.h"
#include "sim/routing.h"

namespace
{

using namespace nKVMEX100;
using nKVMRX100::tDeferredRoutingSettings;
using nKVRTL100::tEnvironmentID;
using nSimulation::connections;
using tLines = std::vector<std::string>;
using tOperations = nKVEXL200::tItemList<nKVRTL100::tControlOperation>;

constexpr uint32_t sourceID = 6226, edgeID = 4865, exportID = 5731;
constexpr int32_t rising = 10280, falling = 10171;
// The scripted answers are found by this name, so the engine record and engineIs() have to use the
// same one.
constexpr char engineName[] = "nKVMRX100::tKMODCartridgeFIFOSupervisor";

// A record of deferred routes, with a primitive that a script lets answer for the engine, and a real generator.
struct tDeferred : tSettingsManager<tDeferredRoutingSettings>
{
    // Commits the engine and the generator but not the record of the routes, which a test has to
    // commit itself once its routes and name kinds are set.
    tDeferred(nKVEXL200::tTaskRecords& task, const tGUID& chassis, tStatus2& status)
    {
        initialize(task, tEnvironmentID::userMode(), tDeferredRoutingSettings::supervisorName, status);
        engine.initialize(task, tEnvironmentID::kernelMode(), engineName, status);
        generator.initialize(task, tEnvironmentID::kernelMode(), "nKVMRX100::tKMODChassisSyncPulseGeneratorSupervisor",
                             status);
        // Leaves the choice of the line open, so that the reservation hands out a free one. This
        // has to be set before the commit of the generator.
        generator.settings.resource.assign(chassis, nKVMRX100::resourceNames::chassisSyncPulseGenerator,
                                           tGeneralIdentifier::anyIndex, status);
        engine.commit(tUpdateMode::plain, status);
        generator.commit(tUpdateMode::plain, status);
        // By default both ends of a route take their names from the engine. Tests that want the
        // generator's line replace these ids.
        settings.sourceDriverID = settings.destinationDriverID = engine.getSettingsID();
    }

    tSettingsManager<nKVMRX100::tEmptySettings> engine;
    tSettingsManager<nKVMRX100::tKMODChassisSyncPulseGeneratorSettings> generator;
};

// Holds a task, two chassis and a map, and collects errors in one status. Tests take the code out
// with takeCode(), which lets them go on after an expected error.
struct Routes : testing::Test, tContextBench
{
    Routes() : tContextBench(twoChassis)
    {
        // A map takes no attribute whose id its hash does not serve, so the ids of the experts
        // under test have to be listed here.
        map.initialize(&task, tAttributeHashOf<sourceID, edgeID, exportID, 4985, 4992>(), status);
    }

    // Takes the task up and down with the lists of the routes, and answers what was connected in between.
    template <class Contributor> tLines connected(const Contributor& routes, tDeferred* deferred = nullptr)
    {
        // Both lists are made before the reservation, as they name primitives and not the
        // resources that these will get.
        tOperations up, down;
        routes.addControlOperations(tStep::commit, up, status);
        routes.addControlOperations(tStep::uncommit, down, status);
        if (deferred)
        {
            deferred->commit(status);
            // Operation 1 makes the deferred routes and operation 4 takes them away again.
            addOperation(up, *deferred, 1, status);
            addOperation(down, *deferred, 4, status);
        }
        task.reserve(status);
        task.perform(up.items, status);
        // Copied before the way down, which removes the connections.
        const tLines made = connections();
        task.perform(down.items, status);
        // Whatever a route made, its own uncommit operations have to remove, even if the way up
        // ended in an error.
        EXPECT_EQ(connections(), tLines());
        task.unreserve(status);
        return made;
    }

    // What was connected, in order, and "-" for each disconnection.
    tLines takeRouteLog()
    {
        tLines lines;
        // Eight is the length of "connect ", so what remains is the source, the arrow and the
        // destination. A "(2)" at the end marks an inverted connection.
        for (const auto& entry : log(tRequest::route))
            lines.push_back(entry.name.starts_with("connect ") ? entry.name.substr(8) : "-");
        // The log starts empty again, so that the next call shows just what came after this one.
        clearLog();
        return lines;
    }

    // Scripts what the engine tells about itself: two bytes of index and then one byte of kind.
    void engineIs(uint16_t index, uint8_t kind) { answer(engineName, 440, bytesOf(index, kind)); }

    // The first chassis has segments, which show up in its terminal names as Segment1 and
    // Segment2. The second has none.
    const tExpertContext& wide = contextOf("rack1");
    const tExpertContext& narrow = contextOf("rack2");
    tMIOAttributeMap map;
};

TEST_F(Routes, ofAModuleAreMadeInTheOrderOfTheirRowsInItsSlotAndSegment)
{
    // With a falling edge the first row is inverted and the second is not. With a rising edge it
    // is the other way round. The third row is inverted in both cases.
    static constexpr tRouteRow rows[] = {
        {.source = valueOf(sourceID), .destination = inSlot(u"Timer"), .polarity = invertedIfFalling(edgeID)},
        {.source = inSlot(u"Timer"),
         .destination = nKVMEX100::onDevice(u"ai/SampleClock"),
         .polarity = invertedUnlessFalling(edgeID)},
        {.source = onChassis(u"80MHzTimebase"), .destination = inSlot(u"TimerTimebase"), .polarity = alwaysInverted}};
    tTextAttribute source(sourceID);
    tEnumAttribute edge(edgeID);
    map.addAttributes(listOf(&source, &edge), status);
    source.setAllValues(u"/rack1/ai/SampleClock", status);
    edge.setAllValues(falling, status);

    tRouteSet routes;
    // The module sits in slot 2 of the second segment, so inSlot(u"Timer") becomes
    // /rack1/Segment2/Slot2/Timer.
    routes.initialize(contextOf("mod2"), rows, &map, status);
    // The rows are compiled in another order than they stand in, yet the operations below still
    // follow the rows.
    routes.compile({2, 0, 1}, status);
    connected(routes);
    EXPECT_EQ(takeRouteLog(),
              (tLines{"/rack1/Segment2/ai/SampleClock -> /rack1/Segment2/Slot2/Timer (2)",
                      "/rack1/Segment2/Slot2/Timer -> /mod2/ai/SampleClock",
                      "/rack1/80MHzTimebase -> /rack1/Segment2/Slot2/TimerTimebase (2)", "-", "-", "-"}));
    // The way down runs backwards: its first operation belongs to the same primitive as the last
    // one of the way up.
    tOperations up, down;
    routes.addControlOperations(tStep::commit, up, status);
    routes.addControlOperations(tStep::uncommit, down, status);
    ASSERT_EQ(down.items.size(), 3u);
    EXPECT_EQ(down.items[0].runtimePrimitiveID, up.items[2].runtimePrimitiveID);

    // A terminal without a device belongs to the module, so PFI0 becomes /mod2/PFI0.
    source.setAllValues(u"PFI0", status);
    edge.setAllValues(rising, status);
    routes.compile(status);
    // Releases the third row alone, and the other two are still made.
    routes.release({2}, status);
    EXPECT_EQ(connected(routes), (tLines{"/mod2/PFI0 -> /rack1/Segment2/Slot2/Timer",
                                         "/rack1/Segment2/Slot2/Timer -> /mod2/ai/SampleClock (2)"}));
    routes.release(status);
    EXPECT_TRUE(task.records().empty());
    EXPECT_EQ(takeCode(), 0);
}

TEST_F(Routes, acrossTwoSegmentsGetABridgeFirst)
{
    // A trigger from PFI0 reaches its own segment, and the bridge carries it on to the other, so
    // two connections depend on each other. A timebase, or a source that exists in both segments,
    // is connected in each segment directly. A destination in a slot or on another device lies in
    // one place and gets one connection.
    const struct
    {
        const char16_t *source, *destination;
        tLines made;
    } cases[] = {{u"PFI0",
                  u"ai/StartTrigger",
                  {"/rack1/Segment2/ai/StartTrigger -> /rack1/Segment1/ai/StartTrigger",
                   "/rack1/PFI0 -> /rack1/Segment2/ai/StartTrigger", "-", "-"}},
                 {u"20MHzTimebase",
                  u"te0/SampleClockTimebase",
                  {"/rack1/20MHzTimebase -> /rack1/Segment1/te0/SampleClockTimebase",
                   "/rack1/20MHzTimebase -> /rack1/Segment2/te0/SampleClockTimebase", "-", "-"}},
                 {u"te1/SampleClock",
                  u"te0/SampleClockTimebase",
                  {"/rack1/Segment1/te1/SampleClock -> /rack1/Segment1/te0/SampleClockTimebase",
                   "/rack1/Segment2/te1/SampleClock -> /rack1/Segment2/te0/SampleClockTimebase", "-", "-"}},
                 {u"PFI0", u"Slot1/Timer", {"/rack1/PFI0 -> /rack1/Segment2/Slot1/Timer", "-"}},
                 {u"PFI0", u"/mod1/ai/SampleClock", {"/rack1/PFI0 -> /mod1/ai/SampleClock", "-"}}};
    // One route for all cases, which must keep nothing of the earlier ones.
    tRoute route;
    route.initialize(wide, {}, status);
    // Segments count from 0, so this is Segment2. The bridge therefore leads from Segment2 to
    // Segment1.
    route.setSegment(1);
    route.setCrossSegmentRouting(true);
    for (const auto& [source, destination, made] : cases)
    {
        route.compile(source, destination, status);
        connected(route);
        EXPECT_EQ(takeRouteLog(), made);
    }
    route.compile(u"PFI0", u"ai/StartTrigger", status);
    tOperations up, down;
    route.addControlOperations(tStep::commit, up, status);
    route.addControlOperations(tStep::uncommit, down, status);
    // One operation belongs to the route and one to its bridge. The bridge is made first and
    // removed last, so that it never carries less than the route feeds into it.
    ASSERT_EQ(down.items.size(), 2u);
    EXPECT_EQ(down.items[1].runtimePrimitiveID, up.items[0].runtimePrimitiveID) << "the bridge goes last";

    // The same route has to drop its bridge when it is compiled again without crossing.
    route.setCrossSegmentRouting(false);
    route.compile(u"PFI0", u"ai/StartTrigger", status);
    EXPECT_EQ(connected(route), tLines{"/rack1/PFI0 -> /rack1/Segment2/ai/StartTrigger"});
    EXPECT_EQ(takeCode(), 0);
}

// A deferred route hands its connections to the record instead of making them. A bridge that is no
// longer needed keeps its place there and is marked for release, so the record still has two
// routes after each pass and the bridge can come back.
TEST_F(Routes, thatAreDeferredGiveUpTheirBridgeWhenTheyNoLongerCross)
{
    tDeferred deferred(task, wide.chassis, status);
    tRoute route;
    route.initialize(wide, {.deferred = true}, status);
    route.setCollector(deferred.settings);
    // The third pass checks that a released bridge can be requested again.
    for (const bool crosses : {true, false, true})
    {
        route.setCrossSegmentRouting(crosses);
        route.compile(u"PFI0", u"ai/StartTrigger", status);
        ASSERT_EQ(deferred.settings.routes.size(), 2u);
        EXPECT_TRUE(deferred.settings.routes[0]->isCommitRequested());
        EXPECT_EQ(deferred.settings.routes[1]->isCommitRequested(), crosses);
        EXPECT_EQ(deferred.settings.routes[1]->isReleaseRequested(), !crosses);
    }
    EXPECT_EQ(takeCode(), 0);
}

TEST_F(Routes, thatAreDeferredGetTheNamesOfEachNewReservation)
{
    tDeferred deferred(task, narrow.chassis, status);
    tRoute route;
    route.initialize(narrow, {.deferred = true}, status);
    route.setCollector(deferred.settings);
    // The question marks are filled in when the task is reserved. In the source that is the first
    // one, and the second stays as it is.
    route.compile(u"From?/?", u"To?", status);
    // These answers are numbers that the engine hands out. The 7, for example, appears as the
    // destination in the row with the kinds 3 and 4.
    answer(engineName, 1200, bytesOf(uint16_t{4}));
    answer(engineName, 1100, bytesOf(uint16_t{7}));
    answer(engineName, 450, bytesOf(uint16_t{8}));

    // The kinds choose how a name is built from the engine's answer: index 2 with engine kind 1
    // gives "ai", and index 7 with engine kind 0 gives "ot7" as a source and "it7" as a
    // destination. Kind 0 fills in nothing. Kind 4 is refused for a source and kind 3 for a
    // destination.
    const struct
    {
        uint32_t sourceKind, destinationKind;
        uint16_t engine;
        uint8_t engineKind;
        std::string from, to;
        int32_t code = 0;
    } cases[] = {{1, 1, 2, 1, "ai", "ai"},     {1, 2, 1, 1, "te1", "do"},    {2, 1, 7, 0, "ot7", "it7"},
                 {3, 4, 0, 0, "4", "7"},       {6, 0, 0, 0, "4", ""},        {0, 0, 0, 0, "", ""},
                 {1, 0, 4, 1, "", "", -50003}, {0, 2, 2, 1, "", "", -50003}, {5, 0, 0, 0, "", "", -50003},
                 {4, 0, 0, 0, "", "", -50150}, {0, 3, 0, 0, "", "", -50150}, {1, 1, 3, 5, "di", "di"}};
    for (const auto& [sourceKind, destinationKind, engine, engineKind, from, to, code] : cases)
    {
        deferred.settings.sourceNameKind = sourceKind;
        deferred.settings.destinationNameKind = destinationKind;
        engineIs(engine, engineKind);
        // The other rows use the route as it was compiled before, so the question marks must
        // outlast each reservation and take the new names.
        if (sourceKind == 0) route.compile(u"From?/?", u"To?", status);
        // With an error nothing at all is connected. takeCode() then clears the status for the
        // next row.
        EXPECT_EQ(connected(route, &deferred), code ? tLines() : tLines{"/rack2/From" + from + "/? -> /rack2/To" + to});
        EXPECT_EQ(takeCode(), code) << sourceKind << " " << destinationKind;
    }
}

TEST_F(Routes, thatAreDeferredUseTheLineThatTheChassisHandedOut)
{
    // A second task whose generator competes for the same lines of the chassis.
    nKVEXL200::tTaskRecords earlierTask;
    const tDeferred earlier(earlierTask, wide.chassis, status);
    tDeferred deferred(task, wide.chassis, status);
    // Both names now come from the generator, and kind 5 asks it for the line it holds.
    deferred.settings.destinationDriverID = deferred.generator.getSettingsID();
    deferred.settings.sourceDriverID = deferred.generator.getSettingsID();
    deferred.settings.sourceNameKind = deferred.settings.destinationNameKind = 5;
    tRoute route;
    route.initialize(wide, {.deferred = true}, status);
    route.setCollector(deferred.settings);
    route.setCrossSegmentRouting(true);
    route.compile(u"PFI0", u"SyncPulse?", status);

    earlierTask.reserve(status);
    EXPECT_EQ(connected(route, &deferred), (tLines{"/rack1/PFI0 -> /rack1/Segment1/SyncPulse1",
                                                   "/rack1/Segment1/SyncPulse1 -> /rack1/Segment2/SyncPulse1"}));
    earlierTask.unreserve(status);
    route.setCrossSegmentRouting(false);
    route.compile(status);
    EXPECT_EQ(connected(route, &deferred), tLines{"/rack1/PFI0 -> /rack1/Segment1/SyncPulse0"});

    // It stays in the record, and must not come back with later reservations.
    route.release(status);
    for (int i = 0; i < 2; ++i) EXPECT_EQ(connected(route, &deferred), tLines());
    EXPECT_EQ(takeCode(), 0);
}

TEST_F(Routes, thatAreDeferredAreMadeAllOrNoneAndWatchTheirModules)
{
    tDeferred deferred(task, narrow.chassis, status);
    static constexpr tRouteRow rows[] = {
        {.deferred = true, .source = onChassis(u"PFI0"), .destination = onChassis(u"A")},
        {.deferred = true, .source = onChassis(u"PFI0"), .destination = onChassis(u"B")},
        {.deferred = true, .source = onChassis(u"PFI0"), .destination = onChassis(u"C")}};
    tRouteSet routes;
    routes.initialize(narrow, rows, nullptr, status);
    routes.setCollector(deferred.settings);
    routes.compile(status);
    const nKVMRX100::tSharedRoute unwanted = nKVMRX100::tSharedRoute::create(status);
    deferred.settings.addRouteSpecifier(unwanted, status);
    // Compiling again must not enter the three routes a second time.
    routes.compile(status);
    // Removing the route a second time finds nothing and does no harm, so exactly the three rows
    // remain.
    for (int i = 0; i < 2; ++i) deferred.settings.removeRouteSpecifier(unwanted, status);
    EXPECT_EQ(deferred.settings.routes.size(), 3u);
    // A module that is named twice is watched once, which gives two resources and not three.
    for (const char* module : {"mod1", "mod3", "mod1"}) deferred.settings.addDevice(device(module).guid, status);
    deferred.commit(status);
    task.reserve(status);
    EXPECT_EQ(std::ranges::count(leftovers(), "resource Removal 0"), 2);

    // The second connection is refused, so the first is taken back and the third is never tried.
    refuse(tRequest::route, 2, scriptedRefusal);
    task.queryControlOperation({deferred.getSettingsID(), 1}, nullptr, nullptr, status);
    EXPECT_EQ(takeCode(), scriptedRefusal);
    EXPECT_EQ(takeRouteLog(), (tLines{"/rack2/PFI0 -> /rack2/A", "/rack2/PFI0 -> /rack2/B", "-"}));
    // The record knows no such request in this state and answers with an error instead of ignoring
    // it.
    task.queryControlOperation({deferred.getSettingsID(), 2}, nullptr, nullptr, status);
    EXPECT_EQ(takeCode(), -50256);
    task.unreserve(status);

    deferred.settings.addDevice(tGUID(), status);
    EXPECT_EQ(takeCode(), -50150);
}

// A route may name a device that does not exist yet. Its commit request stays set after a failed
// compilation, so that a later reservation can try again.
TEST_F(Routes, thatFailedToCompileAreTriedAgainAndThoseThatCameAsAStreamAreMade)
{
    nKVMRX100::tSharedRoute proxy = nKVMRX100::tSharedRoute::create(status);
    proxy->setSource(u"/later/PFI0", status);
    proxy->setDestination(u"/rack2/PFI1", status);
    tSettingsManager<tDeferredRoutingSettings> streamed;
    streamed.initialize(task, tEnvironmentID::kernelMode(), tDeferredRoutingSettings::supervisorName, status);
    streamed.settings.addRouteSpecifier(proxy, status);
    streamed.commit(tUpdateMode::plain, status);
    // The reservation compiles the waiting route and fails, since no device is called "later" so
    // far.
    task.reserve(status);
    EXPECT_EQ(takeCode(), statuses::deviceNotFound);

    proxy->requestCommit();
    proxy->compileRoute(task, status);
    EXPECT_EQ(takeCode(), statuses::deviceNotFound);
    EXPECT_TRUE(proxy->isCommitRequested());
    // The route already belongs to the first task and is refused by any other.
    nKVEXL200::tTaskRecords otherTask;
    proxy->compileRoute(otherTask, status);
    EXPECT_EQ(takeCode(), -50150);

    // With the device in place the same reservation succeeds, and operation 1 makes the
    // connection.
    addDevice({.name = "later"});
    task.reserve(status);
    task.queryControlOperation({streamed.getSettingsID(), 1}, nullptr, nullptr, status);
    EXPECT_EQ(connections(), tLines{"/later/PFI0 -> /rack2/PFI1"});
    task.unreserve(status);
    EXPECT_EQ(takeCode(), 0);
}

TEST_F(Routes, reportEveryRefusalAndLeaveNothing)
{
    // The contexts of the fixture hold things of their own, so the flow is measured against this
    // list and not against an empty one.
    const tLines heldByTheFixture = leftovers();
    const auto flow = [&] {
        engineIs(0, 1);
        // The status and the task are new in each run. The task is declared before the objects
        // that keep records in it and is therefore destroyed after them.
        tStatus2 own;
        nKVEXL200::tTaskRecords ownTask;
        tExpertContext context;
        context.openChassis(ownTask, wide.configuration, own);
        tDeferred deferred(ownTask, wide.chassis, own);
        deferred.settings.destinationNameKind = 1;
        deferred.settings.addDevice(device("mod1").guid, own);
        static constexpr tRouteRow rows[] = {
            {.source = onChassis(u"PFI0"), .destination = onChassis(u"te1/StartTrigger")},
            {.deferred = true,
             .source = onChassis(u"100kHzTimebase"),
             .destination = onChassis(u"?/SampleClockTimebase")}};
        tRouteSet routes;
        routes.initialize(context, rows, nullptr, own);
        routes.setCollector(deferred.settings);
        routes.setCrossSegmentRouting(true);
        routes.compile(own);
        deferred.commit(own);
        tOperations list;
        routes.addControlOperations(tStep::commit, list, own);
        // The deferred routes go up after the immediate ones and come down before them.
        addOperations(list, {{deferred, 1}, {deferred, 4}}, own);
        routes.addControlOperations(tStep::uncommit, list, own);
        ownTask.reserve(own);
        ownTask.perform(list.items, own);
        // Has to clean up although the status may hold an error by now, which the next line
        // checks.
        ownTask.unreserve(own);
        EXPECT_EQ(leftovers(), heldByTheFixture);
        return own.code();
    };
    expectEveryRefusedAllocationReported(flow);
    // These are the requests that the flow makes of the simulation, and each is refused once at
    // every place where it occurs.
    for (const tRequest kind :
         {tRequest::route, tRequest::runtimeStep, tRequest::primitiveOperation, tRequest::storeLookUp})
        refuseEachInTurn(kind, flow, [](const auto& refused, int32_t code) {
            // The context closes the store in its destructor, where nobody can be told.
            EXPECT_EQ(code, refused.name == "finalize" ? 0 : scriptedRefusal);
        });
}

// Takes the polarity from the edge attribute and puts a master timebase on the terminal whose name
// ends in HF. The source is recognized although its spelling differs in case.
TEST_F(Routes, ofAnInputExpertFollowItsEdgeAndTakeAMasterTimebaseOnTheFastPath)
{
    tEdgeInvertibleInputRouteExpert route(sourceID, edgeID, true);
    route.initialize(wide, map, nullptr, status);
    route.setCrossSegmentRouting(true);
    route.edge.setAllValues(falling, status);
    route.setSource(u"10mhzTimebase", status);
    route.setDestination(u"te0/SampleClockTimebase", status);
    // The second pass must change nothing: one more HF or another inversion would show in the
    // connections below.
    for (int pass = 0; pass < 2; ++pass) route.specifyEdge("Group", status);
    EXPECT_EQ(connected(route), (tLines{"/rack1/10mhzTimebase -> /rack1/Segment1/te0/SampleClockTimebaseHF (2)",
                                        "/rack1/10mhzTimebase -> /rack1/Segment2/te0/SampleClockTimebaseHF"}));
    EXPECT_EQ(castTo<nKVRTE220::tRoutingSettings>(task.records()[0].settings.get())->path.passthroughGroup, "Group");
    // Reaches the record that is already compiled, without another call of specifyEdge().
    route.setPassthroughTerminalGroupName("Later", status);
    EXPECT_EQ(castTo<nKVRTE220::tRoutingSettings>(task.records()[0].settings.get())->path.passthroughGroup, "Later");

    // Sets the default as well, with which the names below are compared. A name counts as the same
    // with or without its device.
    route.source.setAllValues(u"20MHzTimebase", status);
    for (const auto& [name, isDefault] :
         {std::pair{u"", true}, {u"onboardclock", true}, {u"/rack1/20MHzTimebase", true}, {u"PFI0", false}})
        EXPECT_EQ(route.matchesDefaultSource(name, status), isDefault);
    // Writes the full name back into the attribute, so that a reader sees which device the
    // terminal belongs to.
    route.qualifySourceAttribute(status);
    EXPECT_EQ(route.source.currentValue, u"/rack1/20MHzTimebase");
    EXPECT_EQ(takeCode(), 0);

    // Both names mean the same terminal once the device is added and case is ignored, and a
    // terminal cannot be routed to itself.
    route.route(u"PFI0", u"/rack1/pfi0", 0, status);
    EXPECT_EQ(takeCode(), statuses::routeConflict);
}

TEST_F(Routes, ofAPauseTriggerTurnThePolarityRound)
{
    tLevelInvertibleInputRouteExpert route;
    route.initialize(narrow, map, nullptr, status);
    EXPECT_FALSE(route.isDefaultSource(u"OnboardClock", status));
    // The bit with the value 2 is turned round: 0 becomes 2, and 2 becomes 0. In 5 that bit is not
    // set, so it ends up inverted as well.
    for (const auto& [modifiers, suffix] : {std::pair{0u, " (2)"}, {2u, ""}, {5u, " (2)"}})
    {
        route.route(u"High", u"di/PauseTrigger", modifiers, status);
        EXPECT_EQ(connected(route), tLines{std::string("/rack2/High -> /rack2/di/PauseTrigger") + suffix});
    }
}

TEST_F(Routes, ofAnOutputExpertGoToTheTerminalsThatTheUserListed)
{
    tDeferred deferred(task, narrow.chassis, status);
    deferred.settings.destinationNameKind = 1;
    // Index 2 with engine kind 1 gives "ai", which replaces the question mark of the source.
    engineIs(2, 1);
    tOutputRouteExpert route(exportID);
    route.initialize(narrow, map, &deferred.settings, status);
    // The empty entry is dropped, and PFI0 gets the chassis as its device. The attribute then
    // shows the list that is really used.
    route.terminals.setAllValues({u"", u"PFI0", u"/mod3/PFI1"}, status);
    route.exportToTerminals(u"?/StartTrigger", 0, status);
    EXPECT_EQ(route.terminals.currentValue, (tVector<tCaseInsensitiveWString>{u"/rack2/PFI0", u"/mod3/PFI1"}));
    EXPECT_EQ(connected(route, &deferred),
              (tLines{"/rack2/ai/StartTrigger -> /mod3/PFI1", "/rack2/ai/StartTrigger -> /rack2/PFI0"}));

    // An emptied list has to withdraw the two routes that the record still holds from before.
    route.terminals.setAllValues({}, status);
    route.exportToTerminals(u"?/StartTrigger", 0, status);
    EXPECT_EQ(connected(route, &deferred), tLines());
    EXPECT_EQ(takeCode(), 0);
}

TEST_F(Routes, anOperationOnTerminalsIsAPrimitiveOnlyWhileItHasSome)
{
    nKVRTE230::tTerminalOperationSpecifier operation;
    operation.initialize(task, status);
    operation.setDefaultDevice(narrow.chassis, status);
    // Goes from one terminal to two and then to none with the same object, so an earlier list must
    // not leave anything behind.
    for (const tVector<tCaseInsensitiveWString>& terminals :
         {tVector<tCaseInsensitiveWString>{u"PFI0"}, {u"PFI1", u"PFI2"}, {}})
    {
        operation.setTerminals(terminals, status);
        operation.compile(status);
        ASSERT_EQ(operation.expectsCommitControlOperation(status), !terminals.empty());
        // The record leaves the task with the last terminal, and comes as a single one however
        // many terminals there are.
        ASSERT_EQ(task.records().size(), terminals.empty() ? 0u : 1u);
        if (terminals.empty()) continue;
        const auto* record = castTo<nKVRTE230::tTerminalOperationSettings>(task.records()[0].settings.get());
        EXPECT_EQ(record->terminals.size(), terminals.size());
        // A terminal without a device gets the default device that was set above.
        EXPECT_EQ(record->terminals[0].device, narrow.chassis);
        task.reserve(status);
        task.perform(
            std::array{operation.getCommitControlOperation(status), operation.getUncommitControlOperation(status)},
            status);
        task.unreserve(status);
    }
    EXPECT_EQ(takeCode(), 0);
}

// The engine is chosen at the reservation, so the exported trigger starts at a terminal that is
// unknown while the task is compiled.
TEST(RoutesOfTasks, startFromTheEngineThatEachTaskGot)
{
    tTestBench bench{"kMOD-Q142", "kMOD-Q142"};
    tTestTask first(u"mod1/ai0"), second(u"mod2/ai0");
    first.clock(1e3, 10).set(attributes::startTriggerExportTerminals, tVector<tCaseInsensitiveWString>{u"PFI0"});
    second.clock(1e3, 10).set(attributes::startTriggerExportTerminals, tVector<tCaseInsensitiveWString>{u"PFI1"});
    // Looks among the present connections for one that ends at the terminal and gives its source,
    // or an empty text if there is none.
    const auto sourceOf = [](const std::string& terminal) {
        for (const std::string& line : connections())
            if (line.ends_with(" -> /rack1/" + terminal)) return line.substr(0, line.find(' '));
        return std::string();
    };

    first.commit();
    second.commit();
    const std::string firstFree = sourceOf("PFI0"), secondFree = sourceOf("PFI1");
    EXPECT_NE(firstFree, secondFree);
    // What the attribute tells must agree with the connection that was really made.
    EXPECT_EQ(firstFree, first.get<std::string>(attributes::startTriggerTerminal));
    EXPECT_EQ(secondFree, second.get<std::string>(attributes::startTriggerTerminal));

    // The other way round each gets the other's engine, without being compiled again.
    first.unreserve();
    // The second task lets go and reserves first this time, so it gets the engine that the first
    // one had.
    second.unreserve().commit();
    EXPECT_EQ(sourceOf("PFI0"), "");
    first.commit();
    EXPECT_EQ(sourceOf("PFI1"), firstFree);
    EXPECT_EQ(sourceOf("PFI0"), secondFree);
}

// The line belongs to the reservation, so the attribute cannot be read before it.
TEST(RoutesOfTasks, tellTheirSyncPulseLineOnlyWhileTheyHoldOne)
{
    tTestBench bench{"kFPX-Q108", "kMOD-Q165", "kMOD-Q165", "kMOD-Q165", "kMOD-Q165"};
    tTestTask first(u"mod1/ai0, mod2/ai0"), second(u"mod3/ai0, mod4/ai0");
    // The second task asks before it is reserved and gets an error, which the next line takes out
    // so that the task can go on.
    second.clock(5e3, 10).get<std::string>(attributes::syncPulseTerminal);
    EXPECT_EQ(second.takeCode(), -200983);
    EXPECT_EQ(first.clock(5e3, 10).reserve().get<std::string>(attributes::syncPulseTerminal), "/rack1/SyncPulse0");
    EXPECT_EQ(second.reserve().get<std::string>(attributes::syncPulseTerminal), "/rack1/SyncPulse1");
}

}
