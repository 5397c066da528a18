/*
 * Packs each stream operation into a fixed request block, passes it to the kernel object through
 * call, and picks the result out of the reply block. The operations of one direction share one
 * request and one reply layout, and the call code tells them apart, so members that an operation
 * doesn't use stay zero. Failures come back in the caller's status, beside a count of zero if the
 * component wasn't reached.
 */
#include "kvmior/streamProxies.h"

#include "kvdiagu/tReport.h"
#include "kvobxu/tClass.h"

#include <array>
#include <bit>

namespace nKVMRX100
{
namespace
{

const tRegistration<tInputStreamProxy> input{"nKVMRX100::tInputStreamProxy"};
const tRegistration<tOutputStreamProxy> output{"nKVMRX100::tOutputStreamProxy"};

// The structs below are the blocks of the calls, byte for byte. The kernel component reads them as little-endian
// numbers.
static_assert(std::endian::native == std::endian::little);

// What a stream is called for. Both directions use the same numbers.
enum tCall : uint32_t
{
    transfer,
    count,
    setCopyBuffer
};

struct tInputRequest
{
    uint32_t scans = 0;
    uint32_t timeoutMs = 0;
    // The component reads or writes the caller's buffer directly.
    uint64_t address = 0;
    uint64_t bytes = 0;
    uint32_t wantsTimes = 0;
    uint32_t copyBufferSize = 0;
    int32_t callersCode = 0; // The component is told of a warning that the caller brings.
    // As a named member these last four bytes go out as zero. Left to the compiler they would be
    // padding, whose content isn't defined.
    uint32_t unused = 0;
};

struct tInputReply
{
    uint32_t scansRead;
    uint32_t scansAvailable;
    tSSTimeAbsolute firstScanTime;
    tSSTimeAbsolute lastScanTime;
    uint64_t unused;
};

// This is as long as the input request but laid out differently: the copy buffer size has eight
// bytes at offset 8 here, and four at offset 28 there.
struct tOutputRequest
{
    uint32_t scans = 0;
    uint32_t timeoutMs = 0;
    uint64_t copyBufferSize = 0;
    uint64_t address = 0;
    uint64_t bytes = 0;
    int32_t callersCode = 0;
    uint32_t unused = 0;
};

struct tOutputReply
{
    uint32_t unused;
    uint32_t scansWritten;
    uint32_t room;
    uint32_t alsoUnused;
};

// The input request adds up to 4 + 4 + 8 + 8 + 4 + 4 + 4 + 4 = 40 bytes. Two members of the same
// width could be swapped without failing these checks, and the component would then read the wrong
// values.
static_assert(sizeof(tInputRequest) == 40 && sizeof(tInputReply) == 48);
static_assert(sizeof(tOutputRequest) == 40 && sizeof(tOutputReply) == 16);

template <class Reply, class Request>
Reply call(std::optional<tKernelObject>& object, tCall code, Request request, tStatus2& status)
{
    if (!object) report(status, statuses::missingObject);
    // The zeros are the answer when there is no object to call, so that callers needn't look at
    // the status before they take a count from the reply.
    std::array<uint8_t, sizeof(Reply)> reply{};
    // This is read before the call can change it.
    request.callersCode = status.code();
    if (object) object->invoke(code, std::bit_cast<std::array<uint8_t, sizeof request>>(request), reply, status);
    return std::bit_cast<Reply>(reply);
}

}

uint32_t tInputStreamProxy::read(uint32_t scans, uint32_t timeoutMs, std::span<uint8_t> buffer,
                                 nKVSCL100::iReadCompletion* completion, tStatus2& status)
{
    // An error that the caller brings ends the read before the completion is touched.
    if (status.isError()) return 0;
    const tInputRequest request{scans, timeoutMs, reinterpret_cast<uintptr_t>(buffer.data()), buffer.size(),
                                completion != nullptr};
    const auto reply = call<tInputReply>(_object, transfer, request, status);
    // The times are handed over even if the call has failed, under a status of their own, so that
    // the earlier error doesn't stop the setters.
    if (completion)
        withOwnStatus(status, [&](tStatus2& own) {
            completion->setFirstScanTime(reply.firstScanTime, own);
            completion->setLastScanTime(reply.lastScanTime, own);
        });
    return reply.scansRead;
}

uint32_t tInputStreamProxy::getAvailableScans(tStatus2& status)
{
    return call<tInputReply>(_object, count, tInputRequest(), status).scansAvailable;
}

void tInputStreamProxy::setCopyBufferSize(uint32_t size, tStatus2& status)
{
    call<tInputReply>(_object, setCopyBuffer, tInputRequest{.copyBufferSize = size}, status);
}

uint32_t tOutputStreamProxy::write(uint32_t scans, uint32_t timeoutMs, std::span<const uint8_t> buffer,
                                   tStatus2& status)
{
    const tOutputRequest request{.scans = scans,
                                 .timeoutMs = timeoutMs,
                                 .address = reinterpret_cast<uintptr_t>(buffer.data()),
                                 .bytes = buffer.size()};
    return call<tOutputReply>(_object, transfer, request, status).scansWritten;
}

uint32_t tOutputStreamProxy::getRoomInScans(tStatus2& status)
{
    return call<tOutputReply>(_object, count, tOutputRequest(), status).room;
}

void tOutputStreamProxy::setCopyBufferSize(uint32_t size, tStatus2& status)
{
    call<tOutputReply>(_object, setCopyBuffer, tOutputRequest{.copyBufferSize = size}, status);
}

}
