// The chassis's link of an analog-input channel. Its samples differ in width from module to module.
#pragma once

#include "kvmiox/talsa/input/tChassisInputChannelExpert.h"

namespace nKVMRX100
{
struct tChannelCaps;
}

namespace nKVMEX100
{

struct tAITransferWishes : tTransferWishes
{
    double dataRate = 0;
    uint32_t requestCount = 0;
    bool requestCountIsSet = false;
    uint32_t requestResult = 0; // the transfer's answer
};

// Where the next channel's sample goes.
struct tPlaceInScan
{
    uint64_t byteOffset = 0;
    uint32_t segment = 0;
};

class tKMODChassisAIChannelExpert final : public tChassisInputChannelExpert
{
public:
    static inline tClassKey<tKMODChassisAIChannelExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tChassisInputChannelExpert>(this, key); }

    tKMODChassisAIChannelExpert();

    void setUp(const tExpertContext&, const tCaseInsensitiveWString& name,
               const nKVEXL200::tPhysicalChannelConfiguration&, iChannelExpert* parent, tStatus2&);

    using tChassisInputChannelExpert::queryChannelAttributePtr;
    iAttribute* queryChannelAttributePtr(uint32_t id, tStatus2&) override;

    const nKVMRX100::tChannelCaps& getChannelCaps() const { return *_caps; }

    // The steps of a compile, in their order. The first channel that takes part gives the values, the others have to
    // agree.
    void mergeTransferAttributes(tAITransferWishes&, tStatus2&);
    // The bytes that a sample needs; 0 for a format that isn't known.
    uint32_t getRawSampleBytes(tStatus2&);
    // The bytes that it gets: narrow samples are widened to the widest of the scan.
    uint32_t computeTransferWidth(bool buffered, int32_t chosenMechanism, uint32_t commonWidth, tStatus2&);
    // Answers its offset, and moves on. Each segment's samples begin at a word.
    uint64_t takePlace(tPlaceInScan&, tStatus2&);
    void applyTransferValues(const tAITransferWishes&, tStatus2&);
    void layOutInScan(uint32_t dataID, tPlaceInScan&, tStatus2&);

    tDoubleAttribute dataRate{attributes::aiDataRate};
    tU32Attribute requestCount{attributes::aiTransferRequestCount};

private:
    const nKVMRX100::tChannelCaps* _caps = nullptr;
    tU32Attribute _requestResult{attributes::aiTransferRequestResult};
    tEnumAttribute _justification{attributes::aiDataJustification};
    tU32Attribute _rawSampleBits{attributes::aiRawSampleSize};

    uint32_t _bytesPerSample = 0;
};

}
