// The retrievers of the calibration constants of analog inputs.
#pragma once

#include "kvmiorlp/commonCaps.h"
#include "kvmiorlp/tKFPXScaledQuantity.h"
#include "kvmiox/tKFPXCalibrationDataRetriever.h"

namespace nKVMEX100
{

class tBaseKFPX_AICalibrationDataRetriever : public tKFPXCalibrationDataRetriever
{
public:
    static inline tClassKey<tBaseKFPX_AICalibrationDataRetriever> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override { return castByKey<iCalibrationDataRetriever>(this, key); }

    // Offset and gain, for the range that the channel has chosen.
    void getScalingCoefficients(tVector<double>& out, nKVEXL200::iChannelExpert&, tStatus2&) override;

protected:
    // Without a channel number: of an internal channel.
    tConstants _inputConstants(const nKVMRX100::tLimits& range, std::optional<size_t> channel, tStatus2&) const;
    double _weightOfOneCode(const nKVMRX100::tLimits& range) const;
};

// For the modules that calibrate themselves, and have a comparator for analog triggers.
class tKFPX_PCalCalibrationDataRetriever final : public tBaseKFPX_AICalibrationDataRetriever
{
public:
    static inline tClassKey<tKFPX_PCalCalibrationDataRetriever> ___classID;
    void* ___CPPKRLDynamicCast(const void* key) override
    {
        return castByKey<tBaseKFPX_AICalibrationDataRetriever>(this, key);
    }

    // Appends what the comparator, which sits in front of the converter, needs for a range: the offset as it sees it,
    // and the gain.
    void retrieve(tVector<double>& out, const nKVMRX100::tKFPXScaledRange* range, tStatus2&) const;
};

}
