// The calibration constants of analog outputs, whatever family the class's name says. There is an entry for each
// channel, with output = gain * code + offset. Behind them a delta-sigma module also has each channel's *zero code*, at
// which the channel puts out nothing.
#pragma once

#include "kvmiox/tKFPXCalibrationDataRetriever.h"

namespace nKVMEX100
{

class tBaseKFPX_AO_DSACalibrationDataRetriever final : public tKFPXCalibrationDataRetriever
{
public:
    static inline tClassKey<tBaseKFPX_AO_DSACalibrationDataRetriever> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iCalibrationDataRetriever>(this, key); }

    // Appends offset and gain of the line from a value to its code, which is the inverse of the stored one.
    void getScalingCoefficients(tVector<double>& out, nKVEXL200::iChannelExpert&, tStatus2&) override;
    // Replaces the list by the zero codes of all channels. They are all 0 for a simulated module.
    void readZeroCodes(tVector<int32_t>& out, tStatus2&) const;

private:
    // Answers null, and reports an error, until this is initialized for an output module.
    const nKVMRX100::tModuleAOCaps* outputCaps(tStatus2&) const;
};

}
