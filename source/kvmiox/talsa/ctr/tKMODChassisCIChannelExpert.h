// The chassis's link of a channel on a counter module: a counter, or the channel that tells the status of its counters.
#pragma once

#include "kvmiox/talsa/input/tChassisInputChannelExpert.h"

namespace nKVMEX100
{

class tKMODChassisCIChannelExpert final : public tChassisInputChannelExpert
{
public:
    static constexpr uint32_t sampleBytes = 8;

    static inline tClassKey<tKMODChassisCIChannelExpert> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<tChassisInputChannelExpert>(this, key); }

    tKMODChassisCIChannelExpert();

    void setUp(const tExpertContext&, const tCaseInsensitiveWString& name,
               const nKVEXL200::tPhysicalChannelConfiguration&, iChannelExpert* parent, tStatus2&);

    bool isStatusChannel() const;
    // Whether the module sends 64 bits for each sample, which is all that a chassis takes.
    bool hasWideSamples(tStatus2&);

    // Compares the channel's transfer with that of the task. The first channel that takes part gives the values, and
    // the others have to agree.
    void mergeTransferAttributes(tTransferWishes&, tStatus2&);

private:
    tU32Attribute _fixedFlag{11986};
};

inline tKMODChassisCIChannelExpert& asCIChannel(const std::unique_ptr<tChassisChannelExpert>& channel)
{
    return static_cast<tKMODChassisCIChannelExpert&>(*channel);
}

}
