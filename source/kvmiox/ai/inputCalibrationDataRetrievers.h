// The retrievers of the calibration constants of analog inputs, for which signal = gain * code - offset.
#pragma once

#include "kvmiorlp/commonCaps.h"
#include "kvmiorlp/tKFPXScaledQuantity.h"
#include "kvmiox/tKFPXCalibrationDataRetriever.h"

namespace nKVMEX100
{

// Serves most input modules. Their constants depend on the range, and unless all channels share a converter, also on
// the channel.
class tBaseKFPX_AICalibrationDataRetriever : public tKFPXCalibrationDataRetriever
{
public:
    static inline tClassKey<tBaseKFPX_AICalibrationDataRetriever> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iCalibrationDataRetriever>(this, key); }

    // Appends the negative offset and the gain, for the range that the channel has chosen.
    void getScalingCoefficients(tVector<double>& out, nKVEXL200::iChannelExpert&, tStatus2&) override;

protected:
    // Finds the constants for a range. An internal channel has no number and no entry of its own, so it is taken as
    // ideal unless all channels share one entry.
    tConstants _inputConstants(const nKVMRX100::tLimits& range, std::optional<size_t> channel, tStatus2&) const;
    // The signal by which an ideal converter tells one code from the next.
    double _weightOfOneCode(const nKVMRX100::tLimits& range) const;
};

// Serves the modules that calibrate themselves, and have a comparator for analog triggers.
class tKFPX_PCalCalibrationDataRetriever final : public tBaseKFPX_AICalibrationDataRetriever
{
public:
    static inline tClassKey<tKFPX_PCalCalibrationDataRetriever> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<tBaseKFPX_AICalibrationDataRetriever>(this, key);
    }

    // Appends offset and gain of a range for the comparator. It sits in front of the converter, so the gain error of
    // the converter is taken out of the offset.
    void retrieve(tVector<double>& out, const nKVMRX100::tKFPXScaledRange* range, tStatus2&) const;
};

}
