// Where the supervisor of a settings record runs: (1, 0) is the user's process, (2, 0) the driver's side.
#pragma once

#include "kvobxu/objectStreams.h"

namespace nKVRTL100
{

// The place, as a pair of numbers and bytes that nobody uses here.
class tEnvironmentID
{
public:
    tEnvironmentID() = default;
    tEnvironmentID(uint32_t firstID, uint32_t secondID, tStatus2&);

    // The user's process, in which the library's own supervisors run.
    static tEnvironmentID userMode() { return tEnvironmentID(1); }
    // The driver's side, which gets the record as a stream.
    static tEnvironmentID kernelMode() { return tEnvironmentID(2); }

    // Whether the bytes got no memory, which happens when the ID is copied.
    bool allocationFailed() const { return bytes.allocationFailed(); }

    void writeExternal(iObjectWriter&, tStatus2&) const;
    void readExternal(iObjectReader&, tStatus2&);

    friend bool operator==(const tEnvironmentID&, const tEnvironmentID&) = default;

    uint32_t first = 0;
    uint32_t second = 0;
    tVector<uint8_t> bytes;

private:
    explicit tEnvironmentID(uint32_t firstID) : first(firstID) {}
};

// Copies a list, and reports a lack of memory on either side.
template <class T> void copyVectorWithStatus(tVector<T>& destination, const tVector<T>& source, tStatus2& status)
{
    if (!checkAllocation(destination, status) || !checkAllocation(source, status)) return;
    destination = source;
    checkAllocation(destination, status);
}

}
