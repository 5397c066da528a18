/*
 * Checks how a status from another host reaches the caller, at two levels. The first tests feed
 * hand-made or serialized reply bytes and a separate remote code to tRepliesWith and look at the
 * status that comes out. The later ones send calls through tStatus2NetworkProxy to a simulated
 * host, including one that vanishes and one that was never there. In both, the result is merged
 * into a status the caller already holds, so tests clear it or use a second one where an earlier
 * error would stay.
 */
#include "kvnws/remoteStatus.h"

#include "fixtures/descriptionText.h"
#include "fixtures/simulation.h"
#include "fixtures/tRepliesWith.h"
#include "kvobxu/byteStreams.h"
#include "numbers/controls.h"

using nKVNWS100::tStatus2NetworkProxy;

namespace
{

constexpr char dispatcher[] = "nKVMRX100::tKMODCartridgeDetectionThreadBrokerDispatcher";
constexpr std::array<uint8_t, 80> message{};

std::vector<uint8_t> replyWith(const tStatus2& remote)
{
    // These four bytes stand ahead of the status, as in the hand-made replies below that start
    // with 1. The status itself follows in big-endian order, whatever the order of the machine.
    tVector<uint8_t> bytes{1, 0, 0, 0};
    nKVOBX100::tByteWriter writer(bytes, std::endian::big);
    withDroppedStatus([&](tStatus2& own) { remote.writeExternal(writer, own); });
    return {bytes.begin(), bytes.end()};
}

TEST(RemoteStatus, arrivesWithItsOwnPlaceAndDescription)
{
    tStatus2 remote;
    report(remote, -7, "far/away", 258, "other").attribute(43, 4932).item(83, u"ai0");
    tRepliesWith other;
    other.reply = replyWith(remote);
    other.remoteCode = -7;

    const tStatus2 status = other.outcome();
    EXPECT_EQ(status.code(), -7);
    EXPECT_STREQ(status.component(), "other");
    EXPECT_STREQ(status.path(), "far/away");
    EXPECT_EQ(status.line(), 258u);
    EXPECT_EQ(descriptionText(status), descriptionText(remote));
}

TEST(RemoteStatus, aBareCodeIsMarkedAsNotOurs)
{
    tRepliesWith other;
    // The last four bytes would read as -1, but with a leading 0 the expected code is the one
    // delivered beside the reply, -50103.
    other.reply = {0, 0, 0, 0, 0xFF, 0xFF, 0xFF, 0xFF};
    other.remoteCode = -50103;

    const tStatus2 status = other.outcome();
    EXPECT_EQ(status.code(), -50103);
    EXPECT_STREQ(status.component(), "kvmrxu proxy");
    EXPECT_STREQ(status.path(), "This is NOT an error in kvmrxu. See kvnws/tStatus2KernelProxyWrapper for information");
    EXPECT_EQ(status.line(), 363u);
}

TEST(RemoteStatus, joinsTheCallersByTheUsualRuleEvenWhenDamaged)
{
    // Read as big-endian numbers after the first four bytes, 0, 0, 1, 2 is the warning 258 and
    // 0xFF, 0xFF, 0xFF, 0xFE is the error -2.
    const std::vector<uint8_t> warning = {1, 0, 0, 0, 0, 0, 1, 2}, error = {1, 0, 0, 0, 0xFF, 0xFF, 0xFF, 0xFE};
    const std::vector<uint8_t> blank = {1};
    // After the code, both endless replies announce 0xFFFFFFFF of something that the reply does
    // not hold. Under success this shows as endOfBlock, while the error -2 outranks it.
    const std::vector<uint8_t> endlessSuccess = {1, 0, 0, 0, 0, 0, 0, 0, 0xFF, 0xFF, 0xFF, 0xFF};
    const std::vector<uint8_t> endlessError = {1, 0, 0, 0, 0xFF, 0xFF, 0xFF, 0xFE, 0xFF, 0xFF, 0xFF, 0xFF};
    // An error replaces a warning (5 becomes -2), but a second warning does not replace the first
    // (5 stays) and a later error does not replace an earlier one (-1 stays).
    const struct
    {
        int32_t before;
        std::vector<uint8_t> reply;
        int32_t remoteCode, after;
    } cases[] = {
        {0, {}, 0, 0},
        {0, warning, 258, 258},
        {5, warning, 258, 5},
        {5, error, -2, -2},
        {-1, error, -2, -1},
        {0, blank, -2, -2},
        {0, endlessError, -2, -2},
        {0, endlessSuccess, 0, statuses::endOfBlock},
    };
    for (const auto& c : cases)
    {
        tRepliesWith other;
        other.reply = c.reply;
        other.remoteCode = c.remoteCode;
        EXPECT_EQ(other.outcome(c.before).code(), c.after) << &c - cases;
    }
}

TEST(NetworkProxy, bringsBackTheStatusOfTheHostsObject)
{
    tTestSimulation simulation;
    simulation.addHost("far");
    tStatus2 status;
    tStatus2NetworkProxy proxy("far", dispatcher, status);
    proxy.invoke(controls::detection::endRuntimeChange, message, status);
    EXPECT_EQ(status.code(), 0);

    // The connection works here; it is the far side that does not know control 99, hence its own
    // component in the status.
    proxy.invoke(99, message, status);
    EXPECT_EQ(status.code(), statuses::notSupported);
    EXPECT_STREQ(status.component(), "kvmrxk");

    simulation.vanish("far");
    // Without this the notSupported from above would remain, since the first error wins.
    status.clear();
    proxy.invoke(controls::detection::endRuntimeChange, message, status);
    EXPECT_EQ(status.code(), statuses::connectionLost50405);
}

TEST(NetworkProxy, saysWhyItHasNoObjectAndRefusesCalls)
{
    tTestSimulation simulation;
    simulation.addHost("far");
    const struct
    {
        const char *host, *className;
        int32_t code;
    } cases[] = {{"nowhere", dispatcher, statuses::connectionLost50405}, {"far", "tNothing", statuses::unknownClass}};
    for (const auto& c : cases)
    {
        tStatus2 status, later;
        tStatus2NetworkProxy proxy(c.host, c.className, status);
        EXPECT_EQ(status.code(), c.code);
        // The call gets a status of its own, so that missingObject is not hidden by the error from
        // the constructor.
        proxy.invoke(controls::detection::endRuntimeChange, message, later);
        EXPECT_EQ(later.code(), statuses::missingObject);
    }
}

}
