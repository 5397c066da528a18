// The timing chip's counter experts know no product. They ask an RVI initializer for the ranges and initial values of
// their attributes.
#pragma once

#include "kvaqxfu/tAttribute.h"
#include "kvtmx5ru/tTMX5Caps.h"

#include <array>

namespace nKVTMX5X100
{

// The terminals that each counter uses unless a task names others.
struct tCounterNameTable
{
    static constexpr uint32_t counterCount = 8;
    using tNames = std::array<const char*, counterCount>;

    // The signal that is measured. It also resets the count, and is the index of an encoder.
    tNames measured;
    // The signal whose edges are counted. It is also input A of an encoder.
    tNames counted;
    // Where the counter puts its pulses out.
    tNames output;
    // The count direction, the first of two edges, or input B of an encoder.
    tNames auxiliary;
};

// Installs defaults and ranges for counter input and pulse output. The opaque arguments are the timing chip's own
// affair.
class iCounterRVIInitializer : public tObject
{
public:
    using iAttributeProvider = nKVEXL200::iAttributeProvider;

    static tClassKey<iCounterRVIInitializer> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual void initializeDeviceAttributes(const void*, iAttributeProvider&, tStatus2&) = 0;
    virtual void initializeTimingAttributes(const nKVTMX5RLP100::tTMX5Caps&, iAttributeProvider&, tStatus2&) = 0;
    virtual void initializeChannelAttributes(const void*, const void*, iAttributeProvider&, tStatus2&) = 0;

    // There is such an operation for each usage type.
    virtual void initializeCountEdgesChannel(uint32_t counter, const tCounterNameTable&, iAttributeProvider&,
                                             tStatus2&) = 0;
    // The kind is a pulseSpecification.
    virtual void initializePulseOutputChannel(uint32_t counter, uint32_t kind, const tCounterNameTable&,
                                              iAttributeProvider&, tStatus2&) = 0;
    virtual void initializePeriodChannel(uint32_t counter, const tCounterNameTable&, iAttributeProvider&,
                                         tStatus2&) = 0;
    virtual void initializeFrequencyChannel(uint32_t counter, const tCounterNameTable&, iAttributeProvider&,
                                            tStatus2&) = 0;
    virtual void initializeSemiPeriodChannel(uint32_t counter, const tCounterNameTable&, iAttributeProvider&,
                                             tStatus2&) = 0;
    virtual void initializeTwoEdgeSeparationChannel(uint32_t counter, const tCounterNameTable&, iAttributeProvider&,
                                                    tStatus2&) = 0;
    virtual void initializePulseWidthChannel(uint32_t counter, const tCounterNameTable&, iAttributeProvider&,
                                             tStatus2&) = 0;
    virtual void initializeLinearEncoderChannel(uint32_t counter, const tCounterNameTable&, iAttributeProvider&,
                                                tStatus2&) = 0;
    virtual void initializeAngularEncoderChannel(uint32_t counter, const tCounterNameTable&, iAttributeProvider&,
                                                 tStatus2&) = 0;
    // The kind is a pulseSpecification.
    virtual void initializePulseInputChannel(uint32_t counter, uint32_t kind, const tCounterNameTable&,
                                             iAttributeProvider&, tStatus2&) = 0;
};

// What the chip tells of a frequency output.
struct tFREQOUTChannelParameters
{
    const char* outputTerminal = nullptr;
};

// What the chip tells of its timing.
struct tFREQOUTTimingParameters
{
    // The record is opaque, but it must be there.
    const void* timingRecord = nullptr;
};

// Installs defaults and ranges for the frequency output.
class iFREQOUTRVIInitializer : public tObject
{
public:
    using iAttributeProvider = nKVEXL200::iAttributeProvider;

    static tClassKey<iFREQOUTRVIInitializer> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tObject>(this, key); }

    virtual void initializeDeviceAttributes(iAttributeProvider&, tStatus2&) = 0;
    virtual void initializeChannelAttributes(const tFREQOUTChannelParameters*, iAttributeProvider&, tStatus2&) = 0;
    virtual void initializeTimingAttributes(const tFREQOUTTimingParameters*, iAttributeProvider&, tStatus2&) = 0;
};

}
