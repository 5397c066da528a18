/*
 * Covers three helpers for addressing devices over a network: recognising the loopback host,
 * splitting a name from its port, and streaming a socket address. The host check exists for wide,
 * narrow and plain C texts, and the same table is run through each. Splitting and streaming report
 * their failures through the status they are passed.
 */
#include "kvkiwano/hosts.h"

#include "fixtures/descriptionText.h"
#include "fixtures/refusedAllocations.h"
#include "kvobxu/byteStreams.h"

#include <numeric>

using namespace nKVKIWANO_1_0;

TEST(LoopbackHost, isSpelledExactlyAndNeverFoundUnderAnError)
{
    const std::pair<std::u16string, bool> hosts[] = {
        {u"", true},          {u"localhost", true},   {u"127.0.0.1", true}, {u"LOCALHOST", false},
        {u"localhos", false}, {u"127.0.0.10", false}, {u"localhosŴ", false}}; // the low byte of that letter is a 't'
    // 300 is a warning and changes nothing; under the error -1 even a loopback spelling is
    // answered with false.
    for (const int32_t code : {0, 300, -1})
    {
        tStatus2 status;
        report(status, code);
        // A null host counts as loopback, like the empty one in the table.
        EXPECT_EQ(isLoopbackHost(nullptr, {.code = code}), code >= 0);
        for (const auto& [host, isLoopback] : hosts)
        {
            const std::string narrow = asciiOf(host);
            EXPECT_EQ(isLoopbackHostWide(host, status), isLoopback && code >= 0) << narrow;
            EXPECT_EQ(isLoopbackHostNarrow(narrow, status), isLoopback && code >= 0) << narrow;
            EXPECT_EQ(isLoopbackHost(narrow.c_str(), {.code = code}), isLoopback && code >= 0) << narrow;
        }
    }
}

TEST(NameAndPort, isSplitAtTheSlash)
{
    expectEveryRefusedAllocationReported([] {
        tStatus2 status;
        // The word before the digits matches in either case, and leading zeros do not count
        // towards an overflow: the digits give 4294967295, the largest port.
        const tNameAndPort parts = splitNameAndPort(u"the chassis in the hall/PoRt0004294967295", status);
        // After a refused allocation the parts are not filled, so just the code is handed back for
        // checking.
        if (status.isError()) return status.code();
        EXPECT_EQ(parts.name.units(), u"the chassis in the hall");
        EXPECT_EQ(parts.connector.units(), u"PoRt0004294967295");
        EXPECT_EQ(parts.port, UINT32_MAX);
        return status.code();
    });
}

TEST(NameAndPort, takesNothingButANameAndAPortWithDigits)
{
    // 4294967296 is one more than 32 bits hold, and a second slash is refused rather than taken
    // into the name.
    for (const char16_t* text : {u"", u"port1", u"/port1", u"dev1/", u"dev1/port", u"dev1/line1", u"dev1/port1x",
                                 u"dev1/port-1", u"dev1/port 1", u"dev1/port4294967296", u"a/b/port1"})
    {
        tStatus2 status;
        EXPECT_TRUE(splitNameAndPort(text, status).name.empty());
        EXPECT_EQ(status.code(), -201449) << asciiOf(text);
    }
}

TEST(SocketAddress, streamsOnlyTheBytesThatItsFamilyUses)
{
    const struct
    {
        uint8_t family;
        size_t length;
        // An unknown family is an error, yet its own two bytes have been written by then.
        int32_t code;
    } cases[] = {{0, 2, 0}, {2, 8, 0}, {23, 28, 0}, {10, 2, -50150}};
    for (const auto& c : cases)
    {
        std::array<uint8_t, 128> bytes{c.family};
        // Counting up from the third byte makes the bytes differ, so a swapped or skipped one
        // would show.
        std::iota(bytes.begin() + 2, bytes.end(), 1);
        tVector<uint8_t> written;
        nKVOBX100::tByteWriter out(written);
        tStatus2 status;
        std::bit_cast<tSockAddrStorage>(bytes).writeExternal(out, status);
        EXPECT_EQ(status.code(), c.code);
        EXPECT_TRUE(std::ranges::equal(written, std::span(bytes).first(c.length))) << +c.family;
    }
}
