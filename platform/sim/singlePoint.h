// How the objects of the kernel component find the hardware-timed single-point transfer that they are named after.
#pragma once

#include "kvaqxfu/streams.h"

#include <string_view>

namespace nSimulation
{

// The transfer of a task that handles each sample as its clock ticks.
class iSinglePointTransfer
{
public:
    // Waits for the next tick. False when the time has run out first.
    virtual bool waitForSampleClock(uint32_t timeoutMs) = 0;
    // The stream to read from. Null for a transfer in the other direction.
    virtual nKVSCL100::iInputStream* inputStream() { return nullptr; }
    // The stream to write to. Null for a transfer in the other direction.
    virtual nKVSCL100::iOutputStream* outputStream() { return nullptr; }

protected:
    ~iSinglePointTransfer() = default;
};

// Makes the transfer known under the name of its wait object or its stream object, until it is withdrawn.
void publishSinglePointTransfer(std::string_view objectName, iSinglePointTransfer&);
void withdrawSinglePointTransfer(const iSinglePointTransfer&);
// The transfer of this name. Null while its task isn't reserved.
iSinglePointTransfer* findSinglePointTransfer(std::string_view objectName);

}
