// Any bytes, as the stream of every class of record.
#include "fixtures/registeredRecords.h"
#include "kvobxu/byteStreams.h"
#include "os/allocationScript.h"

#include <cstdlib>

using nKVOBX100::iCloneableExternalizable;

namespace
{

// Bytes of memory for a byte of the stream. The worst is a record of deferred routes, whose three levels may each claim
// the whole stream: what lies beyond its end reads as zeros.
// An empty route has 60 bytes on the stream, and some 400 in memory.
constexpr size_t forEmptyRoutes = 8;
// An empty destination has five, and two string objects.
constexpr size_t forEmptyDestinations = 2 * sizeof(tCaseInsensitiveWString) / 5 + 4;
// A text that the end cuts is filled up to three times the stream, and kept twice.
constexpr size_t forACutText = 2 * 3;
constexpr size_t memoryPerStreamByte = forEmptyRoutes + forEmptyDestinations + forACutText;
// The record itself, and the details of a status.
constexpr size_t fixedMemory = 4096;

std::unique_ptr<iCloneableExternalizable> receive(const std::string& name, std::span<const uint8_t> bytes,
                                                  tStatus2& status)
{
    const uint64_t before = nAllocationScript::askedByThisThread().bytes;
    auto record = newInstanceOf<iCloneableExternalizable>(name, status);
    nKVOBX100::tByteReader reader(bytes);
    record->readExternal(reader, status);
    const uint64_t taken = nAllocationScript::askedByThisThread().bytes - before;
    if (taken > fixedMemory + memoryPerStreamByte * bytes.size()) std::abort();
    return record;
}

tVector<uint8_t> send(const iCloneableExternalizable& record)
{
    tStatus2 status;
    tVector<uint8_t> bytes;
    nKVOBX100::tByteWriter writer(bytes);
    record.writeExternal(writer, status);
    if (status.code() != 0) std::abort();
    return bytes;
}

}

void fuzzRecords(std::span<const uint8_t> bytes)
{
    static const std::vector<std::string> names = registeredRecordNames();
    for (const std::string& name : names)
    {
        tStatus2 status;
        const auto record = receive(name, bytes, status);
        if (status.isError()) continue;

        // What was accepted is a whole record: it needed no more bytes than it was given, unless it warned, and it
        // travels on unchanged.
        const tVector<uint8_t> sent = send(*record);
        if (status.code() == 0 && sent.size() > bytes.size()) std::abort();
        status.clear();
        if (send(*receive(name, sent, status)) != sent || status.code() != 0) std::abort();
    }
}
