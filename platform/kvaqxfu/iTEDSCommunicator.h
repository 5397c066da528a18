// The electronic data sheets (TEDS) in the sensors on a device's channels. Their bytes pass through unchanged.
#pragma once

#include "kvobxu/tObject.h"

#include <span>

namespace nKVTDM100
{

// Offered by the driver client of a module that can reach such sensors.
class iTEDSCommunicator : public virtual tObject
{
public:
    static tClassKey<iTEDSCommunicator> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    // Reads from a sheet. Mind that count and address change places between reading and writing.
    virtual void readBytes(uint32_t channel, uint32_t count, uint32_t address, uint8_t* buffer, tStatus2&) = 0;
    virtual void writeBytes(uint32_t channel, uint32_t address, uint32_t count, const uint8_t* bytes, tStatus2&) = 0;

    // Only the driver knows what this question and the next ones mean, so they go by its operations. A query that fails
    // answers zeros.
    virtual void queryBytes412(uint32_t channel, std::span<uint8_t, 8>, tStatus2&) = 0;
    virtual void queryBytes413(uint32_t channel, std::span<uint8_t, 8>, tStatus2&) = 0;
    virtual void sendBytes414(uint32_t channel, std::span<const uint8_t, 8>, tStatus2&) = 0;
    virtual uint32_t queryWord415(uint32_t channel, tStatus2&) = 0;
};

}
