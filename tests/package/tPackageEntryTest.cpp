#include "package/tPackageEntry.h"

#include "os/eventLog.h"

#include <gtest/gtest.h>

#include <optional>

using namespace nKVMRX100;

namespace
{

std::optional<tPackageEvent> failingEvent;

// Writes to the log too, which so shows what came first. Its warning must stop nothing.
int32_t handler(tPackageEvent event)
{
    logEvent("call %u", static_cast<uint32_t>(event));
    return event == failingEvent ? -5 : 7;
}

std::string takeSteps()
{
    std::string steps;
    for (const std::string& line : takeLoggedEvents())
    {
        const size_t event = line.find("event ");
        steps += line.starts_with("ssUser") ? "failure" : event != line.npos ? line.substr(event, 7) : line;
        steps += "; ";
    }
    return steps;
}

}

TEST(PackageEntry, undoesExactlyTheStagesThatSucceeded)
{
    const struct
    {
        std::optional<tPackageEvent> failing;
        const char *attach, *detach;
    } cases[] = {
        {{}, "event 0; call 0; event 2; call 2; ", "call 3; event 3; call 1; event 1; "},
        {tPackageEvent::initialize, "event 0; call 0; failure; ", ""},
        {tPackageEvent::start, "event 0; call 0; event 2; call 2; failure; ", "call 1; event 1; "},
    };
    takeLoggedEvents();
    for (const auto& c : cases)
    {
        failingEvent = c.failing;
        tPackageEntry entry(handler);
        EXPECT_EQ(entry.attachProcess(), !c.failing);
        EXPECT_EQ(takeSteps(), c.attach);
        entry.detachProcess();
        EXPECT_EQ(takeSteps(), c.detach);
    }
}

TEST(PackageEntry, aFailedStageNamesTheModuleAndTheCode)
{
    failingEvent = tPackageEvent::start;
    tPackageEntry(handler).attachProcess();
    const std::string line = takeLoggedEvents().back();
    EXPECT_NE(line.find("tmplW32:84 - DllMain(DLL_PROCESS_ATTACH) of "), line.npos) << line;
    EXPECT_TRUE(line.ends_with("kvmrxu-tests failed with status -5\n")) << line;
}

TEST(PackageEntry, threadsLeaveALineOnlyWhenTheyFail)
{
    tPackageEntry entry(handler);
    failingEvent = tPackageEvent::detachThread;
    takeLoggedEvents();
    EXPECT_TRUE(entry.attachThread());
    entry.detachThread();
    EXPECT_EQ(takeSteps(), "call 4; call 5; ");

    failingEvent = tPackageEvent::attachThread;
    EXPECT_FALSE(entry.attachThread());
    EXPECT_NE(takeLoggedEvents().back().find("tmplW32:94 - DllMain(DLL_THREAD_ATTACH)"), std::string::npos);
}
