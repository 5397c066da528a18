#include "kvrte2u/tRouteSpecifier.h"

#include "fixtures/descriptionText.h"
#include "fixtures/runtimes.h"
#include "kvmior/tPrimitiveSettingsManager.h"
#include "sim/routing.h"

namespace
{

using nKVRTE220::tRouteSpecifier;
using nSimulation::connections;

class Route : public tRuntimeTest
{
protected:
    void compile(tRouteSpecifier& which, const char16_t* source, tVector<tCaseInsensitiveWString> destinations)
    {
        which.setDefaultDevice(rack.guid, status);
        which.setSource(source, status);
        which.setDestinations(destinations, status);
        which.compile(status);
    }
    void commit(const tRouteSpecifier& which)
    {
        runtime->control(which.getCommitControlOperation(status), nullptr, nullptr, status);
    }

    nKVMRX100::tPrimitiveSettingsManager manager{u"", *runtime, changes};
    tRouteSpecifier route{manager, status};
};

TEST_F(Route, connectsAtCommitAndDisconnectsAtUncommit)
{
    simulation.addDevice({.name = "volts"});
    compile(route, u"PFI0", {u"Slot1/Timer"});
    route.setSignalModifiers(signalModifier::inverted, status);
    compile(route, u"PFI1", {u"Slot1/Timer", u"/VOLTS/ai/SampleClock", u"pfi1"});
    EXPECT_TRUE(route.expectsCommitControlOperation(status));
    bringUp();
    EXPECT_EQ(connections(), tLines());

    commit(route);
    EXPECT_EQ(connections(),
              (tLines{"/rack/PFI1 -> /rack/Slot1/Timer (2)", "/rack/PFI1 -> /volts/ai/SampleClock (2)"}));
    runtime->control(route.getUncommitControlOperation(status), nullptr, nullptr, status);
    EXPECT_EQ(connections(), tLines());
    EXPECT_EQ(takeCode(), 0);
}

TEST_F(Route, doesNotCompileWithoutTwoEndsThatExist)
{
    route.setErrorOnIdenticalTerminals(true, status);
    const struct
    {
        const char16_t* source;
        tVector<tCaseInsensitiveWString> destinations;
        int32_t code;
    } cases[] = {{u"PFI0", {u"PFI1"}, 0},
                 {u"", {u"PFI1"}, statuses::terminalNameMalformed},
                 {u"PFI0", {u""}, statuses::terminalNameMalformed},
                 {u"PFI0", {u"/nobody/PFI1"}, statuses::deviceNotFound},
                 {u"PFI0", {u"/rack/pfi0"}, statuses::routeConflict},
                 {u"PFI0", {u"PFI1"}, 0}};
    for (const auto& [source, destinations, code] : cases)
    {
        compile(route, source, destinations);
        EXPECT_EQ(takeCode(), code);
        EXPECT_EQ(route.expectsUncommitControlOperation(status), code == 0);
    }

    tRouteSpecifier withoutManager;
    compile(withoutManager, u"PFI0", {u"PFI1"});
    EXPECT_EQ(takeCode(), statuses::missingObject);
}

TEST_F(Route, withAnEmptyListOfDestinationsIsWithdrawn)
{
    compile(route, u"PFI0", {u"PFI1"});
    compile(route, u"PFI0", {});
    EXPECT_FALSE(route.expectsCommitControlOperation(status));
    bringUp();
    EXPECT_EQ(takeCode(), 0);
    commit(route);
    EXPECT_EQ(takeCode(), statuses::unknownPrimitive);
}

TEST_F(Route, namesTheAttributeOfTheEndThatIsWrong)
{
    route.attachAttributeToSource(6226, status);
    route.attachAttributeToDestination(5731, status);
    for (const bool sourceIsWrong : {true, false})
    {
        compile(route, sourceIsWrong ? u"/nobody/PFI0" : u"PFI0", {u"/nobody/PFI1"});
        EXPECT_EQ(bool(mentions(status, "6226")), sourceIsWrong);
        EXPECT_EQ(bool(mentions(status, "5731")), !sourceIsWrong);
        EXPECT_EQ(takeCode(), statuses::deviceNotFound);
    }
}

TEST_F(Route, sharesADestinationOnlyWithTheSameSignal)
{
    tRouteSpecifier same(manager, status), other(manager, status);
    compile(route, u"PFI0", {u"Slot1/Timer"});
    compile(same, u"pfi0", {u"slot1/timer"});
    compile(other, u"PFI1", {u"Slot2/Timer", u"Slot1/Timer"});
    bringUp();
    commit(route);
    commit(same);
    same.release(status);
    EXPECT_EQ(takeCode(), 0);
    commit(other);
    EXPECT_EQ(takeCode(), statuses::deviceTaken);
    EXPECT_EQ(connections(), tLines{"/rack/PFI0 -> /rack/Slot1/Timer"});
}

TEST_F(Route, releaseDisconnectsAtOnceButThePrimitiveStaysUntilTheListIsApplied)
{
    compile(route, u"PFI0", {u"PFI1"});
    bringUp();
    for (int i = 0; i < 2; ++i)
    {
        commit(route);
        EXPECT_EQ(connections().size(), 1u);
        route.release(status);
        EXPECT_EQ(connections(), tLines());
    }
    EXPECT_FALSE(route.expectsCommitControlOperation(status));
    bringUp();
    EXPECT_EQ(takeCode(), 0);
    commit(route);
    EXPECT_EQ(takeCode(), statuses::unknownPrimitive);
}

TEST_F(Route, endsWithItsRuntimesStopItsSpecifierOrAResetOfItsDevice)
{
    std::optional<tRouteSpecifier> own(std::in_place, manager, status);
    compile(*own, u"PFI0", {u"PFI1"});
    const uint32_t id = own->getCommitControlOperation(status).runtimePrimitiveID;
    const std::function<void()> endings[] = {
        [&] { runtime->stop(status); },
        [&] { nKVRTL100::tDriverProxy(rack.guid, status).control(1, nullptr, nullptr, status); }, [&] { own.reset(); }};
    for (const auto& end : endings)
    {
        bringUp();
        commit(*own);
        EXPECT_EQ(connections().size(), 1u);
        end();
        EXPECT_EQ(connections(), tLines());
        EXPECT_EQ(takeCode(), 0);
    }
    runtime->freeRuntimePrimitiveID(id, status);
    EXPECT_EQ(takeCode(), statuses::internalFault) << "the specifier has kept its ID";
}

}
