// How the objects of the kernel component find the hardware-timed single-point transfer that they are named after.
#pragma once

#include "kvaqxfu/streams.h"

#include <string_view>

namespace nSimulation
{

class iSinglePointTransfer
{
public:
    // False when the time has run out first.
    virtual bool waitForSampleClock(uint32_t timeoutMs) = 0;
    // Null for a transfer in the other direction.
    virtual nKVSCL100::iInputStream* inputStream() { return nullptr; }
    virtual nKVSCL100::iOutputStream* outputStream() { return nullptr; }

protected:
    ~iSinglePointTransfer() = default;
};

// Under the name of its wait object and that of its stream object, until it withdraws.
void publishSinglePointTransfer(std::string_view objectName, iSinglePointTransfer&);
void withdrawSinglePointTransfer(const iSinglePointTransfer&);
// Null while its task isn't reserved.
iSinglePointTransfer* findSinglePointTransfer(std::string_view objectName);

}
