// How raw scans become a channel's values, and back. An expert describes that as an expression; the task makes a scaler
// of it, which keeps nothing of the expression and allocates nothing while it works.
#pragma once

#include "kvdiagu/tStatus2.h"
#include "os/memory.h"

#include <memory>

namespace nKVSCL100
{

// The task puts the scans of all its streams side by side, and hands the scalers that as one scan.
class iScalerContext
{
public:
    // Where in that scan the given bytes of a stream lie. An unknown stream, or bytes beyond its scan, is an error.
    virtual size_t locate(uint32_t streamID, size_t offset, size_t bytes, tStatus2&) const = 0;

protected:
    ~iScalerContext() = default;
};

// Turns the scans of a task into the values of one channel.
class iInputScaler : public tPlatformAllocated
{
public:
    virtual ~iInputScaler() = default;
    // Gets each scan once, in order, so it may remember the one before.
    virtual double scale(const uint8_t* scan) = 0;
};

// Turns the values of one channel into the scans of a task.
class iOutputScaler : public tPlatformAllocated
{
public:
    virtual ~iOutputScaler() = default;
    // Puts the value into a scan that began as zeros, and leaves the bits of other channels alone.
    virtual void scale(double value, uint8_t* scan, tStatus2&) = 0;
};

}

namespace nKVEXS200
{

// One step on the way from a raw sample to a value. It names the steps before it.
class iInputExpression
{
public:
    virtual ~iInputExpression() = default;
    // Makes a scaler that does this step and all before it.
    virtual std::unique_ptr<nKVSCL100::iInputScaler> createScaler(const nKVSCL100::iScalerContext&,
                                                                  tStatus2&) const = 0;
    // The step next to this one on the way to the raw sample. Null for the last.
    virtual const iInputExpression* towardsSample() const { return nullptr; }
};

// One step on the way from a value to a raw sample. It names the step behind it.
class iOutputExpression
{
public:
    virtual ~iOutputExpression() = default;
    // Makes a scaler that does this step and all behind it.
    virtual std::unique_ptr<nKVSCL100::iOutputScaler> createScaler(const nKVSCL100::iScalerContext&,
                                                                   tStatus2&) const = 0;
    // The step next to this one on the way to the raw sample. Null for the last.
    virtual const iOutputExpression* towardsSample() const { return nullptr; }
};

}
