// For simulated hardware, which has no status to report a lack of memory in: real hardware needs none of the host's.
#pragma once

#include <cstdint>

namespace nAllocationScript
{

// While this exists, no allocation of its thread is refused, or brings a refusal nearer.
class tUnscriptedAllocations
{
public:
    tUnscriptedAllocations();
    tUnscriptedAllocations(const tUnscriptedAllocations&) = delete;
    tUnscriptedAllocations& operator=(const tUnscriptedAllocations&) = delete;
    ~tUnscriptedAllocations();

private:
    uint32_t _requestsUntilRefusal;
};

}
