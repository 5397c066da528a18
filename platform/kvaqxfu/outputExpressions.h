// The steps from a channel's value to its raw sample. An expression only points to the next step, which belongs to the
// same expert or to another of the task; one that lacks it makes no scaler.
#pragma once

#include "kvaqxfu/iExpression.h"

#include <limits>

namespace nKVEXS200
{

using tOutputScalerPtr = std::unique_ptr<nKVSCL100::iOutputScaler>;

// The least and the greatest value. By default there is no limit.
struct tOutputLimits
{
    double low = -std::numeric_limits<double>::infinity();
    double high = std::numeric_limits<double>::infinity();
};

// Where a channel's raw sample lies in the scans of a stream. It takes the nearest code that its format has.
struct tOutputDataSpecification final : iOutputExpression
{
    tOutputScalerPtr createScaler(const nKVSCL100::iScalerContext&, tStatus2&) const override;

    uint32_t streamID = 0xFFFFFFFF;
    uint32_t byteOffset = 0;
    // One of rawSampleFormat.
    uint32_t format = 0;
};

// Multiplies and adds, as a calibration does.
struct tOutputLinearScaleExpression final : iOutputExpression
{
    tOutputScalerPtr createScaler(const nKVSCL100::iScalerContext&, tStatus2&) const override;
    const iOutputExpression* towardsSample() const override { return output; }

    const iOutputExpression* output = nullptr;
    double slope = 1;
    double offset = 0;
    // The results at which the output saturates.
    tOutputLimits results;
};

// Refuses a value beyond the limits, and keeps any other to those that the hardware reaches.
struct tOutputLimitVerifyingExpression final : iOutputExpression
{
    tOutputScalerPtr createScaler(const nKVSCL100::iScalerContext&, tStatus2&) const override;
    const iOutputExpression* towardsSample() const override { return output; }

    const iOutputExpression* output = nullptr;
    // What the user may ask for.
    tOutputLimits limits;
    // What the hardware reaches, which may be a little less.
    tOutputLimits coercedLimits;
};

}
