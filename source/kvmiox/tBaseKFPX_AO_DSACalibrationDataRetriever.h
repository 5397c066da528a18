// The calibration constants of analog outputs, of every family: an entry for each channel, so that output = gain x code
// + offset. Behind them a delta-sigma module has the code at which each channel puts out nothing.
#pragma once

#include "kvmiox/tKFPXCalibrationDataRetriever.h"

namespace nKVMEX100
{

class tBaseKFPX_AO_DSACalibrationDataRetriever final : public tKFPXCalibrationDataRetriever
{
public:
    static inline tClassKey<tBaseKFPX_AO_DSACalibrationDataRetriever> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iCalibrationDataRetriever>(this, key); }

    // Offset and gain of the line from a value to its code.
    void getScalingCoefficients(tVector<double>& out, nKVEXL200::iChannelExpert&, tStatus2&) override;
    // Replaces the list by the zero codes of all channels.
    void readChannelCoefficients(tVector<int32_t>& out, tStatus2&) const;

private:
    // Null, with an error, until it is initialized for an output module.
    const nKVMRX100::tModuleAOCaps* outputCaps(tStatus2&) const;
};

}
