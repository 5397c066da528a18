/*
 * Turns the byte blocks of calls on three kinds of named object into calls on a single-point
 * transfer, and packs the results into bytes again. An object holds only its name and a time-out:
 * each call looks the transfer up by that name, and answers notBound while none is found. The
 * prefix of the name then picks the wait, the input stream or the output stream. Code and block
 * size are checked before the fields are read in their fixed order.
 */
#include "sim/tSinglePointObject.h"

#include "kvobxu/byteStreams.h"
#include "numbers/controls.h"
#include "sim/singlePoint.h"

namespace nSimulation
{
namespace
{

constexpr std::string_view waitPrefix = "nKVMRX100::tWFNSCSupervisor//";
constexpr std::string_view inputPrefix = "nKVMRX100::tInputSupervisor//";
constexpr std::string_view outputPrefix = "nKVMRX100::tOutputSupervisor//";

// The size of the block of every call to a stream object.
constexpr size_t streamRequestBytes = 40;
// The calls that stream objects know.
enum tStreamCall : uint32_t
{
    transfer,
    count,
    // Nothing is copied here: both sides share one address space.
    setCopyBuffer
};

// Keeps the times of a read for the answer.
struct tScanTimes final : nKVSCL100::iReadCompletion
{
    void setFirstScanTime(const tSSTimeAbsolute& time, tStatus2&) override { first = time; }
    void setLastScanTime(const tSSTimeAbsolute& time, tStatus2&) override { last = time; }

    tSSTimeAbsolute first;
    tSSTimeAbsolute last;
};

// The caller's buffer comes as its address and its size.
std::span<uint8_t> readBuffer(nKVOBX100::tByteReader& request, tStatus2& status)
{
    const uint64_t address = request.readU64(status);
    return {reinterpret_cast<uint8_t*>(address), request.readU64(status)};
}

// Reads the fields whatever the code is, then asks the stream only what the code calls for; the
// other number stays 0. The fields take 4 + 4 + 8 + 8 + 4 = 28 of the 40 bytes, and the rest is
// left unread.
tAnswer answerInput(nKVSCL100::iInputStream& stream, uint32_t code, nKVOBX100::tByteReader& request)
{
    tStatus2 status;
    const uint32_t scans = request.readU32(status);
    const uint32_t timeoutMs = request.readU32(status);
    const std::span<uint8_t> buffer = readBuffer(request, status);
    const bool wantsTimes = request.readU32(status) != 0;
    tScanTimes times;
    const uint32_t read =
        code == transfer ? stream.read(scans, timeoutMs, buffer, wantsTimes ? &times : nullptr, status) : 0;
    const uint32_t available = code == count ? stream.getAvailableScans(status) : 0;
    return {
        bytesOf(read, available, times.first.fraction, times.first.seconds, times.last.fraction, times.last.seconds),
        status.code()};
}

tAnswer answerOutput(nKVSCL100::iOutputStream& stream, uint32_t code, nKVOBX100::tByteReader& request)
{
    tStatus2 status;
    const uint32_t scans = request.readU32(status);
    const uint32_t timeoutMs = request.readU32(status);
    // Skips the eight bytes between the time-out and the buffer. Without this, they would be taken
    // for the buffer's address.
    request.readU64(status);
    const std::span<uint8_t> buffer = readBuffer(request, status);
    const uint32_t written = code == transfer ? stream.write(scans, timeoutMs, buffer, status) : 0;
    const uint32_t room = code == count ? stream.getRoomInScans(status) : 0;
    return {bytesOf(uint32_t{0}, written, room), status.code()};
}

}

// Looks at the prefix alone. Whether a transfer exists under the name shows only when the object
// is called.
std::optional<tSinglePointObject> tSinglePointObject::named(std::string_view name)
{
    if (name.starts_with(waitPrefix) || name.starts_with(inputPrefix) || name.starts_with(outputPrefix))
        return tSinglePointObject(name);
    return {};
}

tAnswer tSinglePointObject::call(uint32_t code, std::span<const uint8_t> in)
{
    using namespace controls::primitive;
    iSinglePointTransfer* const found = findSinglePointTransfer(_name);
    if (!found) return {.status = statuses::notBound};
    nKVOBX100::tByteReader request(in);

    if (_name.starts_with(waitPrefix))
    {
        if (code != waitForSampleClock && code != waitForSampleClockTimeout) return {.status = statuses::notSupported};
        // The plain wait takes no bytes, the one with a time-out exactly four.
        if (in.size() != (code == waitForSampleClock ? 0 : sizeof _timeoutMs))
            return {.status = statuses::unknownValue};
        // The new time-out is stored, so it also holds for later plain waits on this object.
        if (!in.empty()) _timeoutMs = withDroppedStatus([&](tStatus2& dropped) { return request.readU32(dropped); });
        return {.status = found->waitForSampleClock(_timeoutMs) ? 0 : statuses::sampleMissing};
    }

    // The codes run from 0 to 2, so this turns away 3 and above.
    if (code > setCopyBuffer) return {.status = statuses::notSupported};
    if (in.size() != streamRequestBytes) return {.status = statuses::unknownValue};
    // A transfer without the wanted stream falls through to notSupported.
    if (_name.starts_with(inputPrefix) && found->inputStream())
        return answerInput(*found->inputStream(), code, request);
    if (_name.starts_with(outputPrefix) && found->outputStream())
        return answerOutput(*found->outputStream(), code, request);
    return {.status = statuses::notSupported};
}

}
