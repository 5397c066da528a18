// Any bytes as the reply of a remote call.
#include "fixtures/tRepliesWith.h"
#include "numbers/others.h"
#include "os/allocationScript.h"

#include <cstdlib>

void fuzzRemoteStatus(std::span<const uint8_t> bytes)
{
    // Empty items are some fifteen times larger here than in the reply, lists double, and a merge copies it all.
    constexpr uint64_t mostMemory = 128 * byteCount::remoteReply;

    tRepliesWith other;
    other.reply.assign(bytes.begin(), bytes.end());
    other.remoteCode = -1;
    const uint64_t askedBefore = nAllocationScript::askedByThisThread().bytes;
    const int64_t blocksBefore = nAllocationScript::blocksInUse();

    if (!other.outcome().isError()) std::abort();
    if (nAllocationScript::askedByThisThread().bytes - askedBefore > mostMemory) std::abort();
    if (nAllocationScript::blocksInUse() != blocksBefore) std::abort();
}
