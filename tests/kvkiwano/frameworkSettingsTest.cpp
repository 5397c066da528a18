/*
 * Reads two framework settings from a scratch registry whose text grows line by line under one
 * heading. The timeout falls back to a default when its entry is unusable, whereas a missing or
 * unusable install path is an error.
 */
#include "kvkiwano/frameworkSettings.h"

#include "fixtures/refusedAllocations.h"
#include "fixtures/tScratchRegistry.h"

using namespace nKVKIWANO_1_0;

TEST(FrameworkSettings, theTimeoutIsTheDefaultUnlessANumberIsThere)
{
    const tScratchRegistry registry;
    registry.append(registry.frameworkHeading);
    // Lines pile up in the registry, and the last entry counts: after 0 was read, the quoted "1"
    // brings back 3000.
    const std::pair<const char*, uint32_t> edits[] = {{"", 3000},
                                                      {"NetworkConfigTimeout = 0", 0},
                                                      {"NetworkConfigTimeout = \"1\"", 3000},
                                                      {"NetworkConfigTimeout = soon", 3000}};
    for (const auto& [line, timeout] : edits)
    {
        registry.append(line);
        EXPECT_EQ(getNetworkConfigTimeout(), timeout) << line;
    }
}

TEST(FrameworkSettings, theInstallPathMustBeAText)
{
    const tScratchRegistry registry;
    registry.append(registry.frameworkHeading);
    // The entries fail in turn as absent, a number, unquoted, and a byte that cannot occur in
    // UTF-8.
    for (const char* line : {"", "Path = 1", "Path = /opt", "Path = \"\xFF\""})
    {
        registry.append(line);
        tCaseInsensitiveWString path;
        tPlainStatus status;
        getInstallPath(path, status);
        EXPECT_EQ(status.code, -50204) << line;
    }

    // The text read back ends before the embedded zero, while the equals sign and the # inside the
    // quotes belong to the path.
    registry.append(std::string("Path = \"/opt/Meßtechnik/a=b #1") + '\0' + '"');
    expectEveryRefusedAllocationReported([] {
        tCaseInsensitiveWString path = u"before";
        tPlainStatus status;
        getInstallPath(path, status);
        // On an error the caller's old path must be left as it was.
        EXPECT_EQ(path.units(), status.isError() ? u"before" : u"/opt/Meßtechnik/a=b #1");
        return status.code;
    });
}
