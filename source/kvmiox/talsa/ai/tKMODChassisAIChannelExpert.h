// The chassis's link of an analog-input channel. Its samples differ in width from module to module.
#pragma once

#include "kvmiox/talsa/input/tChassisInputChannelExpert.h"

namespace nKVMRX100
{
struct tChannelCaps;
}

namespace nKVMEX100
{

// What the channels ask of the transfer that takes their samples to the host.
struct tAITransferWishes : tTransferWishes
{
    double dataRate = 0;
    uint32_t requestCount = 0;
    bool requestCountIsSet = false;
    // The answer of the transfer to requestCount.
    uint32_t requestResult = 0;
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

    // The rest are the steps of a compile, in their order. In this one the first channel that takes part gives the
    // values, and the others have to agree.
    void mergeTransferAttributes(tAITransferWishes&, tStatus2&);
    // Answers the bytes that a sample needs, or 0 for a format that isn't known.
    uint32_t getRawSampleBytes(tStatus2&);
    // Answers the bytes that a sample gets. Narrow samples are widened to the widest of the scan.
    uint32_t computeTransferWidth(bool buffered, int32_t chosenMechanism, uint32_t commonWidth, tStatus2&);
    // Answers where the channel's sample begins in the scan, and moves the place behind it. The samples of each segment
    // begin at a word.
    uint64_t takePlace(tPlaceInScan&, tStatus2&);
    // Shows the user what the task has settled on.
    void applyTransferValues(const tAITransferWishes&, tStatus2&);
    // Tells the framework where in the stream the channel's samples are.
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
