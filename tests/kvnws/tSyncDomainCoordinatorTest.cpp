/*
 * Drives the sync domain coordinator against a simulated service and compares the requests it
 * sends, the answers it passes on and what it leaves behind. A domain is created first, which
 * yields its uri and the two timescales; the correlator is then made from those timescales, and
 * times can be converted until both are deleted. The fixture shares one scratch registry, one
 * simulation with its clock and log, and one status among the steps of a test. Further tests
 * refuse requests or allocations one by one to see that errors are reported and that the clean-up
 * still runs.
 */
#include "kvnws/tSyncDomainCoordinator.h"

#include "fixtures/descriptionText.h"
#include "fixtures/refusedAllocations.h"
#include "fixtures/simulation.h"
#include "fixtures/tScratchRegistry.h"
#include "sim/tSyncService.h"

#include <thread>

using namespace nKVMEX100::tSyncDomainCoordinator;
using namespace nKVRTK100::driverParameters;
using namespace std::chrono_literals;
using nSimulation::tSyncService;

namespace
{

// The same moment in seconds, counted from 1970 for the chassis and from 1601 for the system; the
// two differ by 11644473600.
constexpr int64_t startSince1970 = 1704067200, startSince1601 = 13348540800;

// Fills the cache of parameters, whose memory stays, before the simulation starts to count.
struct tRegistryInUse : tScratchRegistry
{
    tRegistryInUse()
    {
        for (const auto& parameter : {syncCoherencyMaxOffset, addRawSyncInfoToErrorDescription})
            withDroppedStatus(
                [&](tStatus2& own) { getGlobalDriverParameter(parameter, nKVRTK100::tRead::fresh, own); });
    }
};

// A domain with its correlator, as a task keeps them.
struct tDomain
{
    // The host names carry their own quotation marks, because createSyncDomain puts them into the
    // list of its request as they are.
    explicit tDomain(tStatus2& status, std::vector<tNarrowString> hosts = {R"("a")", R"("b")"})
    {
        createSyncDomain(hosts, uri, timescale, system, status);
        // After a failure the destructor must not find the name of a domain that was never
        // finished.
        if (status.isError()) uri.clear();
        createTimestampCorrelator(timescale, system, status);
    }
    ~tDomain()
    {
        // A fresh status lets the clean-up run without regard to earlier errors, and keeps its own
        // failures out of the test's result.
        tStatus2 dropped;
        stopAndDeleteSyncDomain(uri, dropped);
        deleteTimestampCorrelator(timescale, system, dropped);
    }

    tCaseInsensitiveWString uri, timescale, system;
};

struct SyncDomains : testing::Test
{
    tSyncService& service() { return simulation.states.get<tSyncService>(); }

    // The last matching request wins. An empty result means that there was no such request, or one
    // without input.
    std::string argumentsOf(tSyncService::tFunction function) const
    {
        std::string last;
        for (const auto& entry : simulation.log())
            if (entry.code == function) last.assign(entry.in.begin(), entry.in.end());
        return last;
    }

    // The registry has to be declared before the simulation: members are built in this order, so
    // its cache is filled before counting starts, and it is destroyed after the simulation.
    tRegistryInUse registry;
    tTestSimulation simulation;
    tStatus2 status;
};

TEST_F(SyncDomains, aHostWhoseNameGotNoMemoryIsNotLeftOutSilently)
{
    nAllocationScript::refuse(1);
    // The name is too long to be kept without an allocation, so this is where the refusal strikes.
    // The string then carries the failure into createSyncDomain, which must report it and send no
    // request rather than go on with "b" alone.
    tNarrowString marked(R"("a host with a rather long name")");
    tCaseInsensitiveWString uri, timescale, system;
    createSyncDomain(std::vector<tNarrowString>{marked, R"("b")"}, uri, timescale, system, status);
    EXPECT_EQ(status.code(), statuses::outOfMemory);
    EXPECT_EQ(argumentsOf(tSyncService::createDomain), "");
}

TEST_F(SyncDomains, theServiceGetsItsParametersWordForWord)
{
    // The name ends in whole seconds, cut off and not rounded: 1704067200 + 5.9 gives 1704067205.
    // The 36 characters before it are the GUID.
    simulation.clock.advance(5900ms);
    const tDomain domain(status);
    const std::string name = asciiOf(domain.uri);
    EXPECT_EQ(name.substr(36), "_1704067205");
    EXPECT_EQ(argumentsOf(tSyncService::createDomain),
              "syncDomainCreateAndAddRemoteDevicesParams\n{ \"uri\" : \"" + name +
                  R"(" , "timescaleUri" : null , "remoteHosts" : ["a","b"] , "maxOffset_ns" : 200000 , )"
                  R"("minSyncDuration_ms" : 2 })");
    EXPECT_EQ(argumentsOf(tSyncService::createCorrelator),
              "cachingCorrelatorParams\n"
              R"({ "subType" : "linearCorrelatorParams" , "timescaleUri1" : ")" +
                  service().domains.at(name).timescale +
                  R"(" , "timescaleUri2" : "/localhost/kvclk/timescales/system" , "samplingIntervalMs" : 200 , )"
                  R"("maxSampleSize" : 200 } )");
    startSyncDomain(domain.uri, status);
    EXPECT_EQ(argumentsOf(tSyncService::start), name + "\n10");
    unloadNetworkDeviceResources("a", status);
    EXPECT_EQ(argumentsOf(tSyncService::unloadResources), "networkDeviceParams\n{ \"remoteHost\" : \"a\" } ");

    // The value is beyond a signed 32-bit integer (2147483647), and it is set after a first domain
    // has already used 200000, so it must be both read anew and written out unsigned.
    registry.append(tScratchRegistry::parametersHeading +
                    std::string("NetworkKMODSyncCoherencyMaxOffset = 4000000000\n"));
    const tDomain another(status, {});
    EXPECT_NE(argumentsOf(tSyncService::createDomain).find(R"([] , "maxOffset_ns" : 4000000000 ,)"), std::string::npos);
    EXPECT_EQ(status.code(), 0);
}

TEST_F(SyncDomains, aQuotationMarkInANameCannotEndIt)
{
    // Unescaped, the first quotation mark would end the name and the rest would become a member
    // "x" of the request. The trailing backslash must be doubled as well, or it would swallow the
    // closing mark.
    unloadNetworkDeviceResources(R"(a" , "x" : "\)", status);
    EXPECT_TRUE(argumentsOf(tSyncService::unloadResources).ends_with(R"( : "a\" , \"x\" : \"\\" } )"));

    // The service knows these timescales by their plain names, so the calls succeed only if the
    // escaped text decodes to exactly the same names.
    service().timescales["a\"b"] = service().timescales["c\\"] = {};
    createTimestampCorrelator(u"a\"b", u"c\\", status);
    deleteTimestampCorrelator(u"a\"b", u"c\\", status);
    EXPECT_EQ(status.code(), 0);
}

TEST_F(SyncDomains, coherenceIsToldForNowAndForTheTimeSinceTheLastQuestion)
{
    const tDomain domain(status);
    // The one scripted answer is empty and takes the place of the simulated start, so the domain
    // is not running until the second call.
    simulation.answerInTurn(tSyncService::name, tSyncService::start, {{}});
    EXPECT_FALSE(startSyncDomain(domain.uri, status));
    EXPECT_FALSE(isCoherent(domain.uri, status));
    EXPECT_TRUE(startSyncDomain(domain.uri, status));

    tSyncService::tDomain& simulated = service().domains.begin()->second;
    // Coherence is lost and regained between two questions. The present state is therefore true,
    // the first question about the past gives false, and asking it resets the record, so the
    // second gives true.
    simulated.endCoherence();
    simulated.isCoherent = true;
    EXPECT_TRUE(isCoherent(domain.uri, status));
    EXPECT_FALSE(isCoherentSinceLastChecked(domain.uri, status));
    EXPECT_TRUE(isCoherentSinceLastChecked(domain.uri, status));
    EXPECT_EQ(status.code(), 0);
}

TEST_F(SyncDomains, timesConvertBothWaysBetweenTheChassisAndTheSystem)
{
    const tDomain domain(status);
    // After 2 s the chassis clock has gained 2 s * 0.000001 = 2000 ns, less the offset of 7 ns,
    // which makes the 1993 ns below.
    service().timescales.at(asciiOf(domain.timescale)) = {.offset = -7ns, .rate = 1.000001};
    simulation.clock.advance(2s);
    const tTimescaleTime onChassis{startSince1970 + 2, 1993}, onHost{startSince1601 + 2, 0};

    tTimescaleTime time;
    getTimescaleTime(time, domain.timescale, status);
    EXPECT_EQ(time, onChassis);
    correlate(onChassis, time, domain.timescale, domain.system, status);
    EXPECT_EQ(time, onHost);
    correlate({startSince1601, 0}, time, domain.system, domain.timescale, status);
    // At the very start just the offset of -7 ns applies. The result borrows a second, so that the
    // nanoseconds stay between 0 and 999999999.
    EXPECT_EQ(time, (tTimescaleTime{startSince1970 - 1, 999'999'993}));
    EXPECT_EQ(status.code(), 0);
}

TEST_F(SyncDomains, aMissingCorrelationKeepsItsCodeAndLeavesTheOutputAlone)
{
    tTimescaleTime time{1, 2};
    correlate({}, time, u"one", u"other", status);
    EXPECT_EQ(status.code(), statuses::noTimeCorrelation);
    // An error in status would keep the next call from being made at all.
    status.clear();
    getTimescaleTime(time, u"one", status);
    EXPECT_EQ(status.code(), statuses::syncServiceFailed);
    EXPECT_EQ(time, (tTimescaleTime{1, 2}));
}

TEST_F(SyncDomains, threeRefusalsOfADomainHaveErrorsOfTheirOwn)
{
    // The raw text of the service is switched on to show that errors with a code of their own
    // still come without a description; syncServiceFailed is the one exempt from that.
    registry.set(addRawSyncInfoToErrorDescription, 1);
    for (const auto& [serviceCode, code] :
         {std::pair{-1074100996, -209861}, {-1074100995, -209859}, {-1074100993, -209860}, {-1074100994, -209836}})
    {
        tStatus2 outcome;
        simulation.refuse(tRequest::service, 1, serviceCode);
        const tDomain domain(outcome);
        EXPECT_EQ(outcome.code(), code);
        EXPECT_EQ(outcome.line() == 258 && !outcome.description(), code != statuses::syncServiceFailed);
        EXPECT_TRUE(domain.timescale.empty() && domain.system.empty());
    }
}

TEST_F(SyncDomains, noDomainIsMadeWithoutAGUIDForItsName)
{
    simulation.makesNullGUIDs = true;
    const tDomain domain(status);
    EXPECT_EQ(status.code(), statuses::internalFault);
    // The name is needed before the first request, so a null GUID must stop everything ahead of
    // the service.
    EXPECT_EQ(simulation.count(tRequest::service), 0u);
}

TEST_F(SyncDomains, theServicesOwnWordsAreShownOnlyOnRequest)
{
    EXPECT_FALSE(isCoherent(u"unknown", status));
    EXPECT_STREQ(status.path(), "source\\kvmiox\\tSyncDomainCoordinator");
    EXPECT_EQ(status.description(), nullptr);

    registry.set(addRawSyncInfoToErrorDescription, 1);
    // The question has to be asked again under a clean status, as the description is made when the
    // error is reported.
    status.clear();
    isCoherent(u"unknown", status);
    EXPECT_EQ(descriptionText(status), R"(311:"{"function":"is coherent","code":-50202}")");
}

TEST_F(SyncDomains, everyFailureOfTheServiceIsReportedButThatOfAStop)
{
    // Makes ten requests when nothing fails: two creations, start, two questions about coherence,
    // the time, one conversion, then the deletion of the correlator, the stop and the deletion of
    // the domain. The stop is thus the ninth. The code is taken before the destructor of domain
    // runs.
    const auto flow = [] {
        tStatus2 outcome;
        const tDomain domain(outcome);
        tTimescaleTime time;
        startSyncDomain(domain.uri, outcome);
        isCoherent(domain.uri, outcome);
        isCoherentSinceLastChecked(domain.uri, outcome);
        getTimescaleTime(time, domain.system, outcome);
        correlate(time, time, domain.system, domain.timescale, outcome);
        deleteTimestampCorrelator(domain.timescale, domain.system, outcome);
        stopAndDeleteSyncDomain(domain.uri, outcome);
        return outcome.code();
    };
    // Where a deletion is refused, the end of tDomain makes up for it.
    constexpr uint32_t requests = 10, theStop = 9;
    for (uint32_t n = 1; n <= requests; ++n)
    {
        // Moving the refusal from the first request to the tenth hits each step once, and
        // expectClean then checks that nothing was left over from that round.
        simulation.refuse(tRequest::service, n, scriptedRefusal);
        EXPECT_EQ(flow(), n == theStop ? 0 : statuses::syncServiceFailed) << n;
        simulation.expectClean();
    }
}

TEST_F(SyncDomains, underAnErrorOnlyTheCleanUpHappens)
{
    const tDomain domain(status);
    simulation.clearLog();
    report(status, -1);
    // Created under an error, this one must send nothing: the list of requests below holds the
    // four of the clean-up and no creation.
    const tDomain never(status);
    EXPECT_FALSE(startSyncDomain(domain.uri, status));

    unloadNetworkDeviceResources("a", status);
    EXPECT_EQ(service().domains.begin()->second.hosts, std::vector<std::string>{"b"});
    deleteTimestampCorrelator(domain.timescale, domain.system, status);
    stopAndDeleteSyncDomain(domain.uri, status);
    EXPECT_EQ(simulation.codes(tRequest::service),
              (std::vector<uint32_t>{tSyncService::unloadResources, tSyncService::deleteCorrelator, tSyncService::stop,
                                     tSyncService::deleteDomain}));
    EXPECT_TRUE(simulation.leftovers().empty());
    // The clean-up succeeded, yet it must not wipe out the error that led to it.
    EXPECT_EQ(status.code(), -1);
}

TEST_F(SyncDomains, unloadingWaitsForABusyServiceButNotForEver)
{
    // Each busy answer costs a wait of 500 ms. Three of them and a success make 4 calls and 1500
    // ms; a refusal after one busy answer is reported at once. After ten busy answers the
    // coordinator gives up at 5 s without an error, so the -1 prepared as the eleventh answer is
    // never fetched.
    const struct
    {
        size_t busyAnswers;
        int32_t lastAnswer;
        size_t calls;
        std::chrono::milliseconds waited;
        int32_t code;
    } cases[] = {{3, 0, 4, 1500ms, 0}, {1, scriptedRefusal, 2, 500ms, scriptedRefusal}, {10, -1, 10, 5s, 0}};
    for (const auto& c : cases)
    {
        // A simulation for each case, so that the count of requests and the clock start from zero.
        tTestSimulation fresh;
        fresh.answer(tSyncService::name, tSyncService::unloadResources, {}, c.lastAnswer);
        fresh.answerInTurn(tSyncService::name, tSyncService::unloadResources,
                           std::vector(c.busyAnswers, nSimulation::tAnswer{.status = statuses::syncServiceBusy}));
        tStatus2 outcome;
        unloadNetworkDeviceResources("a", outcome);
        EXPECT_EQ(outcome.code(), c.code);
        EXPECT_EQ(fresh.count(tRequest::service), c.calls);
        EXPECT_EQ(fresh.clock.elapsed(), c.waited);
    }
}

TEST_F(SyncDomains, lackOfMemoryLeavesNoDomainBehind)
{
    expectEveryRefusedAllocationReported([&] {
        tStatus2 outcome;
        tCaseInsensitiveWString uri, timescale, system;
        createSyncDomain({}, uri, timescale, system, outcome);
        // When memory runs out after the service has made the domain, createSyncDomain has to take
        // it back, as the caller gets no usable name to delete it by.
        EXPECT_EQ(service().domains.size(), outcome.isError() ? 0u : 1u);
        createTimestampCorrelator(timescale, system, outcome);
        if (!outcome.isError()) unloadNetworkDeviceResources("a", outcome);
        // The function runs again for further refusals, and a domain left from this run would
        // spoil the count in the next.
        service().domains.clear();
        service().correlators.clear();
        return outcome.code();
    });
}

TEST_F(SyncDomains, servesSeveralThreadsAtOnce)
{
    // The threads are joined when this vector is destroyed, which happens before the fixture goes.
    // Each works with its own status and domain, so the coordinator and the simulation are what
    // they share.
    std::vector<std::jthread> workers;
    for (int i = 0; i < 4; ++i)
        workers.emplace_back([] {
            for (int round = 0; round < 20; ++round)
            {
                tStatus2 own;
                const tDomain domain(own);
                EXPECT_TRUE(startSyncDomain(domain.uri, own) && isCoherent(domain.uri, own));
            }
        });
}

}
