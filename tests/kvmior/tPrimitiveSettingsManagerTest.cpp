// What it passes on to runtime and change list is tested with the routes that use it, in tRouteSpecifierTest.cpp.
#include "kvmior/tPrimitiveSettingsManager.h"

#include "fixtures/runtimes.h"

namespace
{

using PrimitiveSettingsManager = tRuntimeTest;

TEST_F(PrimitiveSettingsManager, tellsItsHostAndThatCalibrationIsTheOwner)
{
    // The number is the expected answer of isRemoteHost. An empty name counts as local, and the
    // comparison minds case: "localhost" gives 0 but "LOCALHOST" gives 1.
    const std::pair<std::u16string_view, uint32_t> hosts[] = {
        {u"", 0}, {u"localhost", 0}, {u"127.0.0.1", 0}, {u"LOCALHOST", 1}, {u"bench", 1}};
    for (const auto& [host, isRemote] : hosts)
    {
        nKVMRX100::tPrimitiveSettingsManager manager(host, *runtime, changes);
        tCaseInsensitiveWString name, owner;
        castTo<nKVRTE220::iPrimitiveSettingsManager>(&manager)->getHostName(name, status);
        castTo<nKVRTE220::iDescriptivePrimitiveSettingsManager>(&manager)->getDescriptionText(owner, status);
        EXPECT_EQ(manager.isRemoteHost(status), isRemote);
        EXPECT_TRUE(name.units() == host);
        EXPECT_TRUE(owner.units() == u"Calibration");
        EXPECT_EQ(manager.getDescriptionCode(status), 267u);
    }
}

TEST_F(PrimitiveSettingsManager, doesNotPassForLocalWhenItsHostNameGotNoMemory)
{
    // The refused allocation is that of the host name. A name left empty would look local, as the
    // first row above shows, so the answer of isRemoteHost is ignored here and the error in the
    // status is what counts.
    nAllocationScript::refuse(1);
    nKVMRX100::tPrimitiveSettingsManager manager(u"a-host-with-a-long-name", *runtime, changes);
    manager.isRemoteHost(status);
    EXPECT_EQ(takeCode(), statuses::outOfMemory);
}

}
