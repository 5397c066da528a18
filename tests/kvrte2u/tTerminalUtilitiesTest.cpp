#include "kvrte2u/tTerminalUtilities.h"

#include "fixtures/refusedAllocations.h"
#include "fixtures/simulation.h"
#include "kvaqxfu/tTaskRecords.h"

namespace
{

using nKVRTE220::tTerminalUtilitiesFactory;

class Terminals : public testing::Test
{
protected:
    tTestSimulation simulation;
    const tGUID rack = simulation.addDevice({.name = "rack", .terminalGroups = {{"Filterable", {"PFI0"}}}}).guid;
    const tGUID volts = simulation.addDevice({.name = "volts"}).guid;
    const tGUID far = simulation.addDevice({.name = "far", .host = "bench"}).guid;
    tStatus2 status;
    std::unique_ptr<nKVRTE220::iTerminalUtilities> terminals =
        tTerminalUtilitiesFactory::createTerminalUtilities(0, u"localhost", status);
};

TEST_F(Terminals, namesAreQualifiedAndSplit)
{
    const struct
    {
        const char16_t *name, *full;
        tGUID owner;
        const char* local;
    } cases[] = {{u"PFI0", u"/rack/PFI0", rack, "PFI0"},
                 {u"volts/PFI0", u"/rack/volts/PFI0", rack, "volts/PFI0"},
                 {u"/VOLTS/ai/SampleClock", u"/VOLTS/ai/SampleClock", volts, "ai/SampleClock"},
                 {u"T\u00FCr", u"/rack/T\u00FCr", rack, "T\xC3\xBCr"},
                 {u"", u"", {}, ""}};
    for (const auto& expected : cases)
    {
        SCOPED_TRACE(expected.local);
        tCaseInsensitiveWString name(expected.name);
        tGUID owner;
        tNarrowString local;
        terminals->splitTerminalNameForDevice(name, rack, owner, local, status);
        EXPECT_EQ(owner, expected.owner);
        EXPECT_EQ(local, expected.local);

        terminals->qualifyTerminalName(name, rack, name, status);
        EXPECT_TRUE(name.units() == expected.full);
        terminals->makeTerminalName(owner, local, name, status);
        EXPECT_TRUE(name == expected.full);
        EXPECT_EQ(status.code(), 0);
    }
}

TEST_F(Terminals, aNameThatCannotBeResolvedChangesNothing)
{
    const std::pair<const char16_t*, int32_t> cases[] = {
        {u"/nobody/PFI0", statuses::deviceNotFound}, {u"/far/PFI0", statuses::deviceNotFound},
        {u"/rack", statuses::terminalNameMalformed}, {u"/rack/", statuses::terminalNameMalformed},
        {u"PFI0", statuses::terminalNameMalformed},  {u"/rack/\xD800", statuses::terminalNameMalformed}};
    for (const auto& [name, code] : cases)
    {
        tGUID owner = volts;
        tNarrowString local = "as before";
        terminals->splitTerminalName(name, owner, local, status);
        EXPECT_EQ(std::exchange(status, {}).code(), code);
        EXPECT_EQ(owner, volts);
        EXPECT_EQ(local, "as before");
    }
}

TEST_F(Terminals, comparisonIgnoresCaseAndLetsAQuestionMarkStandForAnEngineOrANumber)
{
    const struct
    {
        const char16_t *a, *b;
        bool same;
    } cases[] = {{u"pfi0", u"/Rack/PFI0", true},
                 {u"PFI0", u"/volts/PFI0", false},
                 {u"PFI1", u"PFI10", false},
                 {u"?/SampleClock", u"te0/SampleClock", true},
                 {u"?/SampleClock", u"SampleClock", false},
                 {u"?/SampleClock", u"ai/StartTrigger", false},
                 {u"SyncPulse?", u"SyncPulse12", true},
                 {u"SyncPulse?", u"SyncPulse", false},
                 {u"SyncPulse?", u"SyncPulseOut", false},
                 {u"Ctr?Gate", u"ctr3gate", true},
                 {u"Ctr?Gate", u"Ctr3Gats", false},
                 {u"Slot1", u"Slot1/Timer", false},
                 {u"", u"", true},
                 {u"", u"PFI0", false}};
    for (const auto& [a, b, same] : cases)
    {
        SCOPED_TRACE(testing::PrintToString(a) + " and " + testing::PrintToString(b));
        EXPECT_EQ(terminals->denoteSameTerminal(a, b, rack, status), same);
        EXPECT_EQ(terminals->denoteSameTerminal(b, a, rack, status), same);
    }
    EXPECT_EQ(status.code(), 0);
}

TEST_F(Terminals, groupsAreKnownByLine)
{
    const uint32_t member = terminals->getTerminalLine(rack, "pfi0", status);
    const uint32_t outsider = terminals->getTerminalLine(rack, "PFI1", status);
    EXPECT_TRUE(terminals->isTerminalInGroup(rack, member, "Filterable", status));
    EXPECT_FALSE(terminals->isTerminalInGroup(rack, outsider, "Filterable", status));
    EXPECT_FALSE(terminals->isTerminalInGroup(rack, member, "Another", status));
    terminals->getTerminalLine(far, "PFI0", status);
    EXPECT_EQ(status.code(), statuses::deviceNotFound);
}

TEST_F(Terminals, aTaskOnAnotherHostSeesTheDevicesThere)
{
    nKVEXL200::tTaskRecords task("bench");
    expectEveryRefusedAllocationReported([&] {
        tStatus2 own;
        tGUID owner;
        tNarrowString local;
        if (const auto there = tTerminalUtilitiesFactory::createTerminalUtilities(task, own))
            there->splitTerminalNameForDevice(u"Segment1/Slot2/ConvertPulse", far, owner, local, own);
        return own.code();
    });
    EXPECT_EQ(tTerminalUtilitiesFactory::createTerminalUtilities(1, u"nowhere", status), nullptr);
    EXPECT_EQ(status.code(), statuses::storeReadFailed);
}

}
